/**
 * The window with the shop's terminals. Every change goes to the server. Then the page loads the server's
 * list again, draws it, and uses it for payments.
 */
import type { TerminalRecord } from '../../../../../records/terminal.ts';
import { byId, makeElement } from '../../../../lib/elements.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { SIGNED_OUT } from '../../../lib/reply.ts';
import { icon } from '../../../lib/small-elements.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { callTerminalsApi } from '../server-requests.ts';
import { _isDesktopTerminal, getTerminals, initTerminals } from '../terminals.ts';
import { createButton, setTerminalWindowOpen } from '../windows/parts.ts';
import {
  deleteTerminalUI,
  registerTerminalUI,
  replyErrorText,
  testTerminalConnection,
  toggleTerminalEnabled,
} from './actions.ts';
import { drawTerminalCard, type TerminalAction } from './cards.ts';
import { closeTerminalForm, openTerminalForm, saveForm } from './form.ts';

defineWindow('terminalSettingsModal', {
  close: closeTerminalSettingsModal,
  scan: 'ignored',
  serial: 'ignored',
});

const BROWSER_NOTE =
  'Регистрация и проверка связи работают только из приложения «Torvel Касса» — браузер не видит локальную сеть магазина. ' +
  'Оплата через терминал Halyk — тоже только из приложения.';

/**
 * A truthy result makes the window reload the list. `openTerminalForm` returns nothing, so "edit"
 * only opens the form.
 */
const cardActions = {
  test: testTerminalConnection,
  register: registerTerminalUI,
  edit: openTerminalForm,
  toggle: toggleTerminalEnabled,
  remove: deleteTerminalUI,
} satisfies Record<TerminalAction, (terminal: TerminalRecord) => unknown>;

/**
 * Shared by all drawings, so that starting a new one makes the earlier ones outdated.
 */
const startDrawing = createLatestTracker();
const drawNotice = (text: string) => makeElement('p', { className: 'terminal-notice muted' }, text);

/**
 * The form is closed first because an open form hides the body, where the notice goes. The window
 * then opens at once with the notice, without waiting for the server.
 */
export function openTerminalSettings(): void {
  closeTerminalForm();
  byId('terminalSettingsBody').replaceChildren(drawNotice('Загрузка...'));
  setTerminalWindowOpen('terminalSettingsModal');
  renderTerminalSettings();
}

/**
 * Closing the form as well drops its unsaved input, so the window does not come back with a
 * half-filled form.
 */
export function closeTerminalSettingsModal(): void {
  closeTerminalForm();
  setTerminalWindowOpen('terminalSettingsModal', false);
  window.focusSearchInput?.();
}

async function renderTerminalSettings(): Promise<void> {
  const isLatest = startDrawing();
  const reply = await callTerminalsApi<{ terminals: TerminalRecord[] }>();
  // If two loads overlap and the first reply comes last, it is dropped here, before it can replace
  // the newer list on the screen and in payments.
  if (!isLatest()) return;
  const body = byId('terminalSettingsBody');
  // After an error the page keeps the terminals that it knows. Otherwise it would sell by card without them.
  if (!reply.ok || reply.answer.error) {
    // A status of 500 is shown as "Ошибка 500". A failure with a lower status gets the text from
    // `replyErrorText`. If the user is signed out, that message replaces both.
    const errorText = reply.status >= 400 ? `Ошибка ${reply.status}` : replyErrorText(reply, '');
    body.replaceChildren(drawNotice(reply.signedOut ? SIGNED_OUT : errorText));
    return;
  }
  // This must come before the cards are drawn: it stores the records that payments use and fills
  // in `has_token` for Halyk, which the card's state depends on.
  initTerminals(reply.answer.terminals);
  // The list is loaded again only if the action returns a truthy value. After a failure the card
  // stays as it was, under the message.
  const cards = getTerminals().map((terminal) =>
    drawTerminalCard(
      terminal,
      async (action) => (await cardActions[action](terminal)) && renderTerminalSettings(),
    ),
  );
  const warning = icon('triangle-alert');
  body.replaceChildren(
    ...(_isDesktopTerminal() ? [] : [makeElement('p', { className: 'note' }, warning, BROWSER_NOTE)]),
    ...(cards.length > 0 ? cards : [drawNotice('Терминалы ещё не добавлены')]),
    createButton('+ Добавить терминал', 'terminal-add', () => openTerminalForm()),
  );
}

/**
 * After a failed save the form stays open with everything typed in it. The form is closed before
 * the reload, so the cards are visible again while the list is being fetched.
 */
export async function saveTerminalForm(): Promise<void> {
  if (!(await saveForm())) return;
  closeTerminalForm();
  await renderTerminalSettings();
}
