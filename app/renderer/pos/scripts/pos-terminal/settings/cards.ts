/*
 * Turns one terminal record into a card for the settings window. The record is first reduced to a
 * state text and a ready flag, and the flag then sets the dot, the style of the state line and the
 * emphasis on the registration button. The card changes no terminal itself: a press passes the
 * name of an action to the `act` callback, and the caller decides what to run.
 */
import type { TerminalRecord } from '../../../../../records/terminal.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { isDesktop } from '../../../lib/context.ts';
import { icon } from '../../../lib/small-elements.ts';
import { HALYK_MIN_EXE } from '../halyk/answer.ts';
import { _terminalTokenExpiresMs } from '../kaspi/tokens.ts';
import { _isHalyk, terminalAddress, terminalBankLabel } from '../terminals.ts';
import { createButton } from '../windows/parts.ts';

/**
 * The settings window has a table with one function for each of these names, so a name added here
 * needs an entry there before the code compiles.
 */
export type TerminalAction = 'test' | 'register' | 'edit' | 'toggle' | 'remove';

/**
 * The order of the checks matters: a disabled terminal is reported as disabled whatever its token
 * is. `isReady` is set only for the states in which the terminal can take a payment.
 */
function terminalState(terminal: TerminalRecord): { text: string; isReady?: true } {
  const { is_enabled, has_token, token_expires: end, kaspi_device_terminal_id: number } = terminal;
  if (!is_enabled) return { text: 'Отключён — в оплате не участвует' };
  if (_isHalyk(terminal)) {
    // For Halyk, `has_token` is no real token: `initTerminals` sets it to whether this host can
    // send requests to the terminal. So when it is false, the advice is about the program and not
    // about registration.
    if (has_token)
      return {
        text: `Готов к оплате${number ? ` · терминал № ${number}` : ' — нажмите «Проверить»'}`,
        isReady: true,
      };
    const tooOld = `Нужна программа кассы ${HALYK_MIN_EXE} или новее: Доп. функции → «Обновление»`;
    return { text: isDesktop() ? tooOld : 'Работает только из программы «Torvel Касса»' };
  }
  if (!has_token) return { text: 'Без токена — нужна регистрация' };
  // A token without a known end counts as endless: infinity is never less than the current time,
  // so the terminal falls through to the connected state.
  if ((_terminalTokenExpiresMs(terminal) ?? Number.POSITIVE_INFINITY) < Date.now()) {
    return { text: `Токен истёк ${end} — касса продлит при оплате, если нет — нажмите «Регистрировать»` };
  }
  return { text: end ? `Подключён (до ${end})` : 'Подключён', isReady: true };
}

export function drawTerminalCard(
  terminal: TerminalRecord,
  act: (action: TerminalAction) => unknown,
): HTMLElement {
  const { text, isReady } = terminalState(terminal);
  /**
   * The button is off until the answer comes. A terminal may need 20 seconds, and a second press would ask it
   * twice.
   */
  const actionButton = (label: string, action: TerminalAction, style = '') => {
    const newButton = createButton(label, style, async () => {
      Object.assign(newButton, { disabled: true, title: 'Дождитесь ответа' });
      await act(action);
      Object.assign(newButton, { disabled: false, title: '' });
    });
    return newButton;
  };
  const removeButton = actionButton('Удалить', 'remove', 'terminal-remove');
  removeButton.prepend(icon('trash-2'));
  // An enabled terminal with an expired token gets the highlighted "Регистрировать" button. A
  // disabled one does not, because its state is not about the token.
  const needsRegistration = terminal.is_enabled && !isReady;
  return makeElement(
    'section',
    { className: 'terminal-card' },
    makeElement('h3', {}, terminal.name ?? ''),
    makeElement(
      'p',
      { className: 'muted' },
      `${terminalBankLabel(terminal)} · ${terminalAddress(terminal)} · Счёт: `,
      terminal.account_name || makeElement('b', {}, 'не привязан'),
    ),
    makeElement(
      'p',
      { className: `terminal-state${isReady ? ' ready' : ''}` },
      `${isReady ? '●' : '○'} ${text}`,
    ),
    makeElement(
      'div',
      { className: 'terminal-keys' },
      actionButton('Проверить', 'test'),
      ...(_isHalyk(terminal)
        ? []
        : [actionButton('Регистрировать', 'register', needsRegistration ? 'btn-main' : '')]),
      actionButton('Изменить', 'edit'),
      actionButton(terminal.is_enabled ? 'Отключить' : 'Включить', 'toggle'),
      removeButton,
    ),
  );
}
