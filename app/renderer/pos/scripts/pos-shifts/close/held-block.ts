/** "Смену пока не закрыть": receipts are still held. Those that only the server knows can be deleted here. */

import type { AdminAuth } from '../../../../../records/people.ts';
import { make } from '../../../../lib/elements.ts';
import { askAdminIfWanted } from '../../../lib/admin.ts';
import { tenge } from '../../../lib/amounts.ts';
import { changeOnce } from '../../../lib/change-once.ts';
import { isDesktop } from '../../../lib/context.ts';
import { find, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { hasLeftList } from '../../../lib/held-list.ts';
import { icon } from '../../../lib/parts.ts';
import { askServer } from '../../../lib/server.ts';
import { showWindow } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';
import { closeCloseShiftModal } from './steps.ts';

const DELETE_TIMEOUT_MS = 8000;

/** A held receipt as the server's refusal names it. */
export interface HeldEntry {
  /**
   * The server's id. Copies on the till have ids of their own and are matched by server_id in
   * deleteLocalTwins.
   */
  id: number;
  receipt_number: string;
  items_count?: number;
  total_amount: number;
  created_at?: string;
}

defineWindow('pendBlockModal', { close: closePendBlockModal });

/**
 * Without the window in the page a message with the count has to do. The list is optional: if it
 * is missing, the window shows only the number.
 */
export function openPendBlockModal(count: number, fromShift: boolean, list?: HeldEntry[]): void {
  const modal = find('pendBlockModal');
  if (!modal) {
    const text = `Есть отложенные чеки (${count}). Завершите или удалите их перед закрытием смены.`;
    showToast(text, 'warning', 6000);
    return;
  }
  setText('pendBlockCount', count);
  // Kept on the element for pendBlockOpenPending, which must know whether the shift window is open
  // behind. Data attributes hold strings, so an empty one stands for no.
  modal.dataset.fromShift = fromShift ? '1' : '';
  _renderPendBlockList(list);
  showWindow('pendBlockModal');
}

/**
 * A missing list also empties the element, so rows from an earlier opening do not stay.
 */
function _renderPendBlockList(list: HeldEntry[] = []): void {
  const element = find('pendBlockList');
  if (!element) return;
  element.hidden = list.length === 0;
  element.replaceChildren(...list.map(heldRow));
}

function heldRow({ id, receipt_number, items_count, total_amount, created_at }: HeldEntry): HTMLElement {
  // A missing created_at drops out together with its separator, while a missing items_count is
  // shown as "0 поз.".
  const rest = [`${items_count ?? 0} поз.`, tenge(total_amount), created_at].filter(Boolean);
  const remove = make(
    'button',
    {
      type: 'button',
      className: 'btn btn-icon',
      ariaLabel: 'Удалить отложку',
      // The next receipt's key comes up under the finger.
      onclick: (click: MouseEvent) => isSecondTouch(click) || pendBlockDelete(id),
    },
    icon('trash-2'),
  );
  const info = make(
    'div',
    { className: 'pend-block-info' },
    make('b', {}, receipt_number),
    ` · ${rest.join(' · ')}`,
  );
  const row = make('div', { className: 'pend-block-row' }, info, remove);
  // rowOf finds the row by this attribute, both for the name in the question and for removing it
  // later.
  row.dataset.id = String(id);
  return row;
}

function rowOf(id: number): HTMLElement | null {
  return document.querySelector(`.pend-block-row[data-id="${Number(id)}"]`);
}

/**
 * Does nothing unless the page has _doDeletePendingReceipt, although the deletion itself goes
 * through deleteHeld. The name for the admin question is the text of the row, or "Отложка #17" for
 * id 17 if there is no such text.
 */
function pendBlockDelete(id: number): void {
  if (!window._doDeletePendingReceipt) return;
  const name = rowOf(id)?.querySelector('.pend-block-info')?.textContent || `Отложка #${id}`;
  askAdminIfWanted('delete_item', { name }, (admin) => deleteHeld(id, admin));
}

async function deleteHeld(id: number, admin: AdminAuth | null): Promise<void> {
  // Without an admin the parameter is left out altogether.
  const query = admin ? `?admin_id=${encodeURIComponent(admin.admin_id)}` : '';
  const path = `/api/pos/pending-receipt/${id}${query}`;
  const { status, answer } = await changeOnce(
    () => hasLeftList(askServer, id),
    () => askServer(path, { method: 'DELETE', timeoutMs: DELETE_TIMEOUT_MS }),
  );
  // Status 0 is treated as no connection. The row stays, so the cashier can try again.
  if (status === 0) {
    showToast('Нет связи с сервером', 'error');
    return;
  }
  // 404: somebody has deleted it already.
  if (!answer.success && status !== 404) {
    showToast(answer.error || 'Ошибка удаления', 'error');
    return;
  }
  // The copies on the till go only after the server has deleted the receipt or answered 404; after
  // any other refusal both remain.
  await deleteLocalTwins(id);
  rowOf(id)?.remove();
  // Counted after the row is gone: of three rows two are left. The number comes from the rows on
  // the screen, not from the count given when the window was opened.
  const left = document.querySelectorAll('.pend-block-row').length;
  setText('pendBlockCount', left);
  showToast('Отложка удалена');
  // The reload is not awaited, and its failure is ignored, because the receipt is deleted either
  // way.
  window.loadPendingReceipts?.().catch(() => undefined);
  if (left > 0) return;
  closePendBlockModal();
  showToast('Отложек нет — можно закрывать смену');
}

/**
 * Only for the desktop program. The loop does not stop at the first match, so several copies of
 * one receipt all go. An error ends it quietly, and the deletion still counts as done.
 */
async function deleteLocalTwins(serverId: number): Promise<void> {
  const host = window.DesktopBridge;
  if (!isDesktop()) return;
  try {
    const held = await host?.getPendingReceiptsOffline?.();
    for (const row of held?.receipts ?? []) {
      if (row.server_id === serverId) await host?.deletePendingReceiptOffline?.(row.id!);
    }
  } catch {
    // The next load of the held receipts puts it right.
  }
}

/**
 * If the cashier came from closing the shift, that window is closed too before the held receipts
 * open.
 */
export function pendBlockOpenPending(): void {
  const fromShift = find('pendBlockModal')?.dataset.fromShift === '1';
  closePendBlockModal();
  if (fromShift) closeCloseShiftModal();
  window.openPendingModal?.();
}

export function closePendBlockModal(): void {
  showWindow('pendBlockModal', false);
  dropFocus();
}
