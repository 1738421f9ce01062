/*
 * Builds the dialog for an ended session from scratch each time and removes it from the document
 * on closing. The cashier can either close it and go on selling offline or restart the app.
 * Opening starts with the same close function that the button uses, so one dialog exists at most.
 */
import { makeElement } from '../../../lib/elements.ts';
import { findById } from '../../lib/dom.ts';
import { mayLeavePage } from '../../lib/leave-page.ts';
import { makeButton } from '../../lib/small-elements.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';

const CONTINUE_OFFLINE_TEXT = 'Можно продолжить работу оффлайн — продажи синхронизируются после перезапуска.';

/** Tells the cashier that the server has ended the session. A new message replaces an earlier one. */
export function showSessionInvalidModal(message?: string, title?: string): void {
  closeSessionInvalidModal();
  // An empty message gets the standard text too, as does an empty title below.
  const text =
    message || 'Сессия истекла. Для продолжения работы онлайн необходимо перезапустить приложение.';
  const modal = makeElement(
    'div',
    { id: 'sessionInvalidModal', className: 'modal-overlay modal-top' },
    makeElement(
      'div',
      { className: 'modal' },
      makeElement('div', { className: 'modal-header' }, makeElement('h2', {}, title || 'Сессия истекла')),
      makeElement(
        'div',
        { className: 'modal-body' },
        makeElement('p', {}, text),
        makeElement('p', {}, CONTINUE_OFFLINE_TEXT),
      ),
      makeElement(
        'div',
        { className: 'modal-footer' },
        makeButton('btn', closeSessionInvalidModal, 'Продолжить оффлайн'),
        makeButton('btn btn-main', restartCashierApp, 'Перезапустить'),
      ),
    ),
  );
  // The dialog must be in the document before it is registered and opened by its id.
  document.body.append(modal);
  defineWindow('sessionInvalidModal', { close: closeSessionInvalidModal });
  setWindowOpen('sessionInvalidModal');
}

export function closeSessionInvalidModal(): void {
  // Does nothing when no dialog exists, so it can run before the first one is shown.
  findById('sessionInvalidModal')?.remove();
}

export async function restartCashierApp(): Promise<void> {
  // Nothing restarts unless leaving the page is permitted, and in a browser there is no host to do
  // it.
  if (await mayLeavePage()) window.DesktopBridge?.restartApp?.();
}
