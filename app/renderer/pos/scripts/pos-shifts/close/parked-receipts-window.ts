/**
 * The window "Смену пока не закрыть": there are still parked receipts. Receipts that only the server knows
 * can be deleted here.
 */

import type { AdminAuth } from '../../../../../records/people.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { askAdminIfRequired } from '../../../lib/admin.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { isDesktop } from '../../../lib/context.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { changeIdempotently } from '../../../lib/idempotent-change.ts';
import { isParkedReceiptGone } from '../../../lib/parked-list.ts';
import { askServer } from '../../../lib/server.ts';
import { icon } from '../../../lib/small-elements.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';
import { closeCloseShiftModal } from './wizard-steps.ts';

/**
 * Lists the parked receipts that hold up the closing of a shift and lets the cashier delete them
 * one at a time. A delete button leads to the question for an admin, then to the request to the
 * server, and only after that to the local copies and the row on the screen. The rows themselves
 * are the window's state: a row is found by its data-id, and the number of rows left decides when
 * the window closes. The modal also remembers whether it was opened from the closing of a shift,
 * which matters when the cashier goes on to the parked receipts.
 */
const DELETE_TIMEOUT_MS = 8000;

/** A parked receipt, as the server lists it when it refuses to close the shift. */
export interface ParkedOnServer {
  /**
   * The server's id. A copy on the till has an id of its own and refers to this one as server_id.
   */
  id: number;
  receipt_number: string;
  items_count?: number;
  total_amount: number;
  created_at?: string;
}

defineWindow('pendBlockModal', { close: closePendBlockModal });

/**
 * The count comes from the caller and is shown even without a list; then only the list's block is
 * hidden. On a page without this window, a toast carries the same message.
 */
export function openPendBlockModal(count: number, fromShift: boolean, list?: ParkedOnServer[]): void {
  const modal = findById('pendBlockModal');
  if (!modal) {
    const text = `Есть отложенные чеки (${count}). Завершите или удалите их перед закрытием смены.`;
    showToast(text, 'warning', 6000);
    return;
  }
  setText('pendBlockCount', count);
  // A data attribute holds only text, so the flag is '1' or empty. It is written at each opening,
  // so the value of an earlier opening can't remain.
  modal.dataset.fromShift = fromShift ? '1' : '';
  _renderPendBlockList(list);
  setWindowOpen('pendBlockModal');
}

function _renderPendBlockList(list: ParkedOnServer[] = []): void {
  setShown('pendBlockList', list.length > 0);
  findById('pendBlockList')?.replaceChildren(...list.map(parkedReceiptRow));
}

function parkedReceiptRow({
  id,
  receipt_number,
  items_count,
  total_amount,
  created_at,
}: ParkedOnServer): HTMLElement {
  // A missing date is filtered out, so no separator is left at the end. Three items for 4500
  // without a date give two parts, the number of items and the sum.
  const details = [`${items_count ?? 0} поз.`, formatTenge(total_amount), created_at].filter(Boolean);
  const deleteButton = makeElement(
    'button',
    {
      type: 'button',
      className: 'btn btn-icon',
      ariaLabel: 'Удалить отложку',
      // The next receipt's button may have appeared under the finger, so ignore a double touch.
      onclick: (click: MouseEvent) => isSecondTouch(click) || pendBlockDelete(id),
    },
    icon('trash-2'),
  );
  const info = makeElement(
    'div',
    { className: 'pend-block-info' },
    makeElement('b', {}, receipt_number),
    ` · ${details.join(' · ')}`,
  );
  const row = makeElement('div', { className: 'pend-block-row' }, info, deleteButton);
  row.dataset.id = String(id);
  return row;
}

function findReceiptRow(id: number): HTMLElement | null {
  // Number() keeps anything but a number out of the selector.
  return document.querySelector(`.pend-block-row[data-id="${Number(id)}"]`);
}

function pendBlockDelete(id: number): void {
  if (!window._doDeletePendingReceipt) return;
  // The admin question names the receipt by the text of its row, or by its id if the row is gone.
  const name = findReceiptRow(id)?.querySelector('.pend-block-info')?.textContent || `Отложка #${id}`;
  askAdminIfRequired('delete_item', { name }, (admin) => deleteParkedReceipt(id, admin));
}

async function deleteParkedReceipt(id: number, admin: AdminAuth | null): Promise<void> {
  const query = admin ? `?admin_id=${encodeURIComponent(admin.admin_id)}` : '';
  const path = `/api/pos/pending-receipt/${id}${query}`;
  const { status, answer } = await changeIdempotently(
    () => isParkedReceiptGone(askServer, id),
    () => askServer(path, { method: 'DELETE', timeoutMs: DELETE_TIMEOUT_MS }),
  );
  // Without an answer, the row and the local copies stay as they are, so the cashier can press the
  // button again.
  if (status === 0) {
    showToast('Нет связи с сервером', 'error');
    return;
  }
  // With status 404, somebody has already deleted the receipt.
  if (!answer.success && status !== 404) {
    showToast(answer.error || 'Ошибка удаления', 'error');
    return;
  }
  // The local copies go only after the server has deleted the receipt or no longer knows it.
  await deleteLocalCopies(id);
  findReceiptRow(id)?.remove();
  // Counted after the row is removed, and from the page, not from the count given at the opening:
  // of three rows, two are left.
  const leftCount = document.querySelectorAll('.pend-block-row').length;
  setText('pendBlockCount', leftCount);
  showToast('Отложка удалена');
  // Not awaited, and a failure is ignored, because the receipt is already deleted by now.
  window.loadPendingReceipts?.().catch(() => undefined);
  if (leftCount > 0) return;
  closePendBlockModal();
  showToast('Отложек нет — можно закрывать смену');
}

async function deleteLocalCopies(serverId: number): Promise<void> {
  const host = window.DesktopBridge;
  if (!isDesktop()) return;
  try {
    const parked = await host?.getPendingReceiptsOffline?.();
    // Copies are matched by server_id but deleted by their local id. The loop doesn't stop at the
    // first match, so several copies of one receipt all get their turn.
    for (const row of parked?.receipts ?? []) {
      if (row.server_id === serverId) await host?.deletePendingReceiptOffline?.(row.id!);
    }
  } catch {
    // The copies that are left disappear when the parked receipts are loaded again.
  }
}

export function pendBlockOpenPending(): void {
  const fromShift = findById('pendBlockModal')?.dataset.fromShift === '1';
  closePendBlockModal();
  // The closing window is left only if this window was opened from it.
  if (fromShift) closeCloseShiftModal();
  window.openPendingModal?.();
}

export function closePendBlockModal(): void {
  setWindowOpen('pendBlockModal', false);
  dropFocus();
}
