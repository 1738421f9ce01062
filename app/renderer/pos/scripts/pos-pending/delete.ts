import type { AdminAuth } from '../../../../records/people.ts';
import { askAdminIfWanted } from '../../lib/admin.ts';
import { tenge } from '../../lib/amounts.ts';
import { find, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { dropEntry, loadPendingReceipts } from './load.ts';
import { findEntry, hereOrAtShop, shelf } from './place.ts';
import type { Entry } from './shelf/shelf.ts';
import { remove, removeHere } from './shelf/take.ts';

let _pendDelCtx: Entry | null = null;

defineWindow('pendDeleteModal', { close: closePendDeleteModal });

/** An administrator's PIN is confirmation enough. */
export function deletePendingReceipt(id: number, isOffline = false): void {
  const entry = findEntry(id, isOffline);
  if (!entry) return;
  askAdminIfWanted('delete_item', { name: `Отложка #${entry.receipt_number || id}` }, (admin) => {
    if (admin || !find('pendDeleteModal')) deleteEntry(entry, admin);
    else askToConfirm(entry);
  });
}

function askToConfirm(entry: Entry): void {
  const { receipt_number, items_count, total_amount, created_at } = entry;
  _pendDelCtx = entry;
  setText(
    'pendDeleteInfo',
    `${receipt_number} · ${items_count} поз. · ${tenge(total_amount)} · отложен в ${created_at}`,
  );
  dropFocus();
  showWindow('pendDeleteModal');
}

export async function pendDeleteConfirm(): Promise<void> {
  const entry = _pendDelCtx;
  closePendDeleteModal();
  if (entry) await deleteEntry(entry, null);
}

export function closePendDeleteModal(): void {
  _pendDelCtx = null;
  dropFocus();
  showWindow('pendDeleteModal', false);
}

export async function _doDeletePendingReceipt(
  id: number,
  isOffline = false,
  admin: AdminAuth | null = null,
): Promise<void> {
  const entry = findEntry(id, isOffline);
  if (entry) await deleteEntry(entry, admin);
  else showToast('Отложка не найдена', 'error');
}

export async function deleteEntry(entry: Entry, admin: AdminAuth | null): Promise<void> {
  const { error } = await hereOrAtShop(
    entry,
    () => removeHere(shelf, entry),
    () => remove(shelf, entry, admin?.admin_id),
  );
  if (error) showToast(error, 'error');
  else showToast('Отложка удалена');
  await (error ? loadPendingReceipts() : dropEntry(entry));
}
