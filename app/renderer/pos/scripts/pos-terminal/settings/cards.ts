import type { TerminalRecord } from '../../../../../records/terminal.ts';
import { make } from '../../../../lib/elements.ts';
import { isDesktop } from '../../../lib/context.ts';
import { icon } from '../../../lib/parts.ts';
import { HALYK_MIN_EXE } from '../halyk/answer.ts';
import { _terminalTokenExpiresMs } from '../kaspi/tokens.ts';
import { _isHalyk, addressOf, terminalBankLabel } from '../list.ts';
import { button } from '../windows/parts.ts';

export type Action = 'test' | 'register' | 'edit' | 'toggle' | 'remove';

function stateOf(terminal: TerminalRecord): { text: string; isReady?: true } {
  const { is_enabled, has_token, token_expires: end, kaspi_device_terminal_id: number } = terminal;
  if (!is_enabled) return { text: 'Отключён — в оплате не участвует' };
  if (_isHalyk(terminal)) {
    if (has_token)
      return {
        text: `Готов к оплате${number ? ` · терминал № ${number}` : ' — нажмите «Проверить»'}`,
        isReady: true,
      };
    const tooOld = `Нужна программа кассы ${HALYK_MIN_EXE} или новее: Доп. функции → «Обновление»`;
    return { text: isDesktop() ? tooOld : 'Работает только из программы «Torvel Касса»' };
  }
  if (!has_token) return { text: 'Без токена — нужна регистрация' };
  if ((_terminalTokenExpiresMs(terminal) ?? Number.POSITIVE_INFINITY) < Date.now()) {
    return { text: `Токен истёк ${end} — касса продлит при оплате, если нет — нажмите «Регистрировать»` };
  }
  return { text: end ? `Подключён (до ${end})` : 'Подключён', isReady: true };
}

export function cardOf(terminal: TerminalRecord, act: (action: Action) => unknown): HTMLElement {
  const { text, isReady } = stateOf(terminal);
  /** A terminal may take twenty seconds to answer, and a second press would ask it twice. */
  const key = (label: string, action: Action, style = '') => {
    const own = button(label, style, async () => {
      Object.assign(own, { disabled: true, title: 'Дождитесь ответа' });
      await act(action);
      Object.assign(own, { disabled: false, title: '' });
    });
    return own;
  };
  const remove = key('Удалить', 'remove', 'terminal-remove');
  remove.prepend(icon('trash-2'));
  const needsRegistration = terminal.is_enabled && !isReady;
  return make(
    'section',
    { className: 'terminal-card' },
    make('h3', {}, terminal.name ?? ''),
    make(
      'p',
      { className: 'muted' },
      `${terminalBankLabel(terminal)} · ${addressOf(terminal)} · Счёт: `,
      terminal.account_name || make('b', {}, 'не привязан'),
    ),
    make('p', { className: `terminal-state${isReady ? ' ready' : ''}` }, `${isReady ? '●' : '○'} ${text}`),
    make(
      'div',
      { className: 'terminal-keys' },
      key('Проверить', 'test'),
      ...(_isHalyk(terminal) ? [] : [key('Регистрировать', 'register', needsRegistration ? 'btn-main' : '')]),
      key('Изменить', 'edit'),
      key(terminal.is_enabled ? 'Отключить' : 'Включить', 'toggle'),
      remove,
    ),
  );
}
