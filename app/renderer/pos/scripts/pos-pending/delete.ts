/*
 * Deletes a parked receipt once an administrator or the cashier has agreed. A press on the card
 * either leads straight to deleteParkedEntry or leaves the entry in _pendDelCtx while the
 * confirmation window is open. Confirming takes it from there, and closing the window forgets it.
 * Each way to a deletion ends in deleteParkedEntry, which reports the result and refreshes the
 * list.
 */
import type { AdminAuth } from '../../../../records/people.ts';
import { askAdminIfRequired } from '../../lib/admin.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { findById, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { loadPendingReceipts, removeEntryAndReloadList } from './load-list.ts';
import { actOnTillOrServer, findEntry, parkedStore } from './page-store.ts';
import type { ParkedEntry } from './shelf/parked-store.ts';
import { deleteOnServer, deleteOnTill } from './shelf/restore-or-delete.ts';

/**
 * Holds the entry itself, so a list reloaded while the window is open does not change what gets
 * deleted.
 */
let _pendDelCtx: ParkedEntry | null = null;

defineWindow('pendDeleteModal', { close: closePendDeleteModal });

/** An administrator's PIN counts as the confirmation. Without a PIN the cashier is asked to confirm. */
export function deletePendingReceipt(id: number, isOffline = false): void {
  const entry = findEntry(id, isOffline);
  if (!entry) return;
  askAdminIfRequired('delete_item', { name: `Отложка #${entry.receipt_number || id}` }, (admin) => {
    // On a page without the confirmation window the entry is deleted at once, even without an
    // administrator.
    if (admin || !findById('pendDeleteModal')) deleteParkedEntry(entry, admin);
    else askToConfirmDeletion(entry);
  });
}

function askToConfirmDeletion(entry: ParkedEntry): void {
  const { receipt_number, items_count, total_amount, created_at } = entry;
  _pendDelCtx = entry;
  setText(
    'pendDeleteInfo',
    `${receipt_number} · ${items_count} поз. · ${formatTenge(total_amount)} · отложен в ${created_at}`,
  );
  dropFocus();
  setWindowOpen('pendDeleteModal');
}

export async function pendDeleteConfirm(): Promise<void> {
  // Read before closing, which sets it to null. A second press then finds nothing to delete.
  const entry = _pendDelCtx;
  closePendDeleteModal();
  if (entry) await deleteParkedEntry(entry, null);
}

export function closePendDeleteModal(): void {
  _pendDelCtx = null;
  dropFocus();
  setWindowOpen('pendDeleteModal', false);
}

/**
 * Asks for neither PIN nor confirmation, so the caller must have settled that.
 */
export async function _doDeletePendingReceipt(
  id: number,
  isOffline = false,
  admin: AdminAuth | null = null,
): Promise<void> {
  const entry = findEntry(id, isOffline);
  if (entry) await deleteParkedEntry(entry, admin);
  else showToast('Отложка не найдена', 'error');
}

export async function deleteParkedEntry(entry: ParkedEntry, admin: AdminAuth | null): Promise<void> {
  // The administrator's id goes only with a deletion on the server.
  const { error } = await actOnTillOrServer(
    entry,
    () => deleteOnTill(parkedStore, entry),
    () => deleteOnServer(parkedStore, entry, admin?.admin_id),
  );
  if (error) showToast(error, 'error');
  else showToast('Отложка удалена');
  // After an error the card is not taken off first; the reloaded list decides whether it stays.
  await (error ? loadPendingReceipts() : removeEntryAndReloadList(entry));
}
