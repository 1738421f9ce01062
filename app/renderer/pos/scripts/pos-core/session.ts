import { make } from '../../../lib/elements.ts';
import { find } from '../../lib/dom.ts';
import { key } from '../../lib/parts.ts';
import { mayLeavePage } from '../../lib/way-out.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';

const WHAT_NOW = 'Можно продолжить работу оффлайн — продажи синхронизируются после перезапуска.';

/** The server ended the cashier's session. A later notice takes the place of an earlier one. */
export function showSessionInvalidModal(message?: string, title?: string): void {
  closeSessionInvalidModal();
  const text =
    message || 'Сессия истекла. Для продолжения работы онлайн необходимо перезапустить приложение.';
  const modal = make(
    'div',
    { id: 'sessionInvalidModal', className: 'modal-overlay modal-top' },
    make(
      'div',
      { className: 'modal' },
      make('div', { className: 'modal-header' }, make('h2', {}, title || 'Сессия истекла')),
      make('div', { className: 'modal-body' }, make('p', {}, text), make('p', {}, WHAT_NOW)),
      make(
        'div',
        { className: 'modal-footer' },
        key('btn', closeSessionInvalidModal, 'Продолжить оффлайн'),
        key('btn btn-main', restartCashierApp, 'Перезапустить'),
      ),
    ),
  );
  document.body.append(modal);
  defineWindow('sessionInvalidModal', { close: closeSessionInvalidModal });
  showWindow('sessionInvalidModal');
}

export function closeSessionInvalidModal(): void {
  find('sessionInvalidModal')?.remove();
}

export async function restartCashierApp(): Promise<void> {
  if (await mayLeavePage()) window.DesktopBridge?.restartApp?.();
}
