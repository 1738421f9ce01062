/** The shop's terminals: every change goes to the server, whose list is then drawn and becomes the page's. */
import type { TerminalRecord } from '../../../../../records/terminal.ts';
import { byId, make } from '../../../../lib/elements.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { icon } from '../../../lib/parts.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { _isDesktopTerminal, getTerminals, initTerminals } from '../list.ts';
import { askTerminals, failureText } from '../server.ts';
import { button, show } from '../windows/parts.ts';
import {
  deleteTerminalUI,
  registerTerminalUI,
  testTerminalConnection,
  toggleTerminalEnabled,
} from './actions.ts';
import { type Action, cardOf } from './cards.ts';
import { closeTerminalForm, openTerminalForm, saveForm } from './form.ts';

defineWindow('terminalSettingsModal', {
  close: closeTerminalSettingsModal,
  scan: 'ignored',
  serial: 'ignored',
});

const BROWSER_NOTE =
  'Регистрация и проверка связи работают только из приложения «Torvel Касса» — браузер не видит локальную сеть магазина. ' +
  'Оплата через терминал Halyk — тоже только из приложения.';

const actions = {
  test: testTerminalConnection,
  register: registerTerminalUI,
  edit: openTerminalForm,
  toggle: toggleTerminalEnabled,
  remove: deleteTerminalUI,
} satisfies Record<Action, (terminal: TerminalRecord) => unknown>;

const drawings = latestOnly();
const notice = (text: string) => make('p', { className: 'terminal-notice muted' }, text);

export function openTerminalSettings(): void {
  closeTerminalForm();
  byId('terminalSettingsBody').replaceChildren(notice('Загрузка...'));
  show('terminalSettingsModal');
  renderTerminalSettings();
}

export function closeTerminalSettingsModal(): void {
  closeTerminalForm();
  show('terminalSettingsModal', false);
  window.focusSearchInput?.();
}

async function renderTerminalSettings(): Promise<void> {
  const isLatest = drawings();
  const reply = await askTerminals<{ terminals: TerminalRecord[] }>();
  if (!isLatest()) return;
  const body = byId('terminalSettingsBody');
  if (!reply.ok) {
    body.replaceChildren(
      notice(reply.status ? `Ошибка ${reply.status}` : `Ошибка связи: ${failureText(reply)}`),
    );
    return;
  }
  initTerminals(reply.answer.terminals);
  const cards = getTerminals().map((terminal) =>
    cardOf(terminal, async (action) => (await actions[action](terminal)) && renderTerminalSettings()),
  );
  const warning = icon('triangle-alert');
  body.replaceChildren(
    ...(_isDesktopTerminal() ? [] : [make('p', { className: 'note' }, warning, BROWSER_NOTE)]),
    ...(cards.length > 0 ? cards : [notice('Терминалы ещё не добавлены')]),
    button('+ Добавить терминал', 'terminal-add', () => openTerminalForm()),
  );
}

export async function saveTerminalForm(): Promise<void> {
  if (!(await saveForm())) return;
  closeTerminalForm();
  await renderTerminalSettings();
}
