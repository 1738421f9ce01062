/**
 * Reads and changes the parked receipts in the till's database. If the host fails, these functions return a
 * failure. They never throw.
 */

import type { CartLine } from '../../../../../records/cart-line.ts';
import type { IpcResult } from '../../../../../records/result.ts';
import type { HeldReceipt } from '../../../../../records/sale.ts';
import { formatTime } from '../../../lib/format.ts';
import type { ParkedEntry, ParkedStore, RegisteredReceipt } from './parked-store.ts';

export const isTombstone = (row: HeldReceipt) => row.synced === 2;
const hasOfflineNumber = (row: HeldReceipt) => String(row.receipt_number).startsWith('OFF-');
export const isUnsentRow = (row: HeldReceipt) =>
  row.synced == null ? hasOfflineNumber(row) : row.synced === 0;
export const needsUpload = (row: HeldReceipt) => !isTombstone(row) && hasOfflineNumber(row);

async function callHost<Answer>(call: Promise<Answer> | undefined): Promise<Partial<Answer> & IpcResult> {
  try {
    return { success: false, ...(await call) } as Answer & IpcResult;
  } catch (error) {
    console.error('[held]', error);
    return { success: false } as Partial<Answer> & IpcResult;
  }
}

/** Returns null if the rows can't be read. */
export async function readRows({ host }: ParkedStore): Promise<HeldReceipt[] | null> {
  const { success, receipts } = await callHost(host?.getPendingReceiptsOffline?.());
  return success ? (receipts ?? []) : null;
}

/** Replaces a row with the same token in one step, so a crash can't leave both rows or none. */
export function saveRow({ host }: ParkedStore, row: HeldReceipt): Promise<IpcResult> {
  return callHost(host?.savePendingReceiptOffline?.(row));
}

export function deleteRow({ host }: ParkedStore, row: HeldReceipt): Promise<IpcResult> {
  return callHost(host?.deletePendingReceiptOffline?.(row.id!));
}

/**
 * Reads the rows and calls `change`. Until `change` has ended, no other call can change the rows. So `change`
 * must not wait for the server.
 */
export function withLockedRows<Result>(
  store: ParkedStore,
  change: (rows: HeldReceipt[]) => Promise<Result>,
): Promise<Result> {
  const done = store.lastRowChange.then(async () => change((await readRows(store)) ?? []));
  store.lastRowChange = done.catch(() => undefined);
  return done;
}

/**
 * True if the card of the list (`entry`) and the row are the same receipt, even if the row has become a copy
 * of the server's receipt since the card was drawn.
 */
export function isRowOfEntry(entry: ParkedEntry, row: HeldReceipt): boolean {
  if (!entry.is_offline) {
    const numbers = [entry.receipt_number, entry.origin_offline_number];
    return (
      row.server_id === entry.id || (Boolean(row.receipt_number) && numbers.includes(row.receipt_number))
    );
  }
  if (entry.client_token) return row.client_token === entry.client_token;
  return row.id === entry.id && rowReceiptNumber(row) === entry.receipt_number;
}

/**
 * True if the server may have this receipt: the row is a copy of the server's receipt, or the server may have
 * parked it although the answer was lost.
 */
function _needsTombstone(row: HeldReceipt): boolean {
  return row.synced === 1 ? Boolean(row.server_id) : Boolean(row.client_token) && hasOfflineNumber(row);
}

export const restoreReason = () => `restore@${Date.now()}`;

/**
 * Removes the row from the list, because the receipt was restored or deleted. If the server may have this
 * receipt, the row becomes a tombstone, so that `sendTombstones` tells the server.
 */
export async function deleteRowOrLeaveTombstone(
  store: ParkedStore,
  row: HeldReceipt,
  action: 'restore' | 'delete',
): Promise<IpcResult> {
  const markConsumed = store.host?.markPendingConsumedOffline;
  if (!markConsumed || !_needsTombstone(row)) return deleteRow(store, row);
  const marked = await callHost(markConsumed(row.id!, action === 'restore' ? restoreReason() : action));
  if (marked.success) store.track('pos.pending.tombstone', { action, number: row.receipt_number ?? '' });
  return marked;
}

export function serverCopyOf(
  row: HeldReceipt,
  { id, receipt_number, chain_id }: RegisteredReceipt,
): HeldReceipt {
  return {
    receipt_number,
    items: row.items ?? [],
    total_amount: row.total_amount || 0,
    cashier_id: row.cashier_id || 0,
    synced: 1,
    server_id: id ?? null,
    chain_id: chain_id ?? row.chain_id ?? null,
    client_token: row.client_token ?? null,
  };
}

/** The server has the receipt now, so the till's own row becomes a copy. */
export async function replaceByServerCopy(
  store: ParkedStore,
  row: HeldReceipt,
  registered: RegisteredReceipt,
): Promise<void> {
  const { success } = await saveRow(store, serverCopyOf(row, registered));
  if (success && !row.client_token) await deleteRow(store, row);
}

export function itemsTotal(items: (CartLine & { total?: number })[]): number {
  return items.reduce((sum, { total, price, quantity }) => sum + (total ?? price * (quantity || 1)), 0) || 0;
}

const rowReceiptNumber = (row: HeldReceipt) => row.receipt_number || `OFFLINE-${row.id}`;

export function entryFromRow(row: HeldReceipt): ParkedEntry {
  const items = (row.items ?? []) as CartLine[];
  return {
    id: row.id!,
    is_offline: true,
    receipt_number: rowReceiptNumber(row),
    items,
    items_count: items.length,
    total_amount: Number(row.total_amount) || itemsTotal(items),
    created_at: formatTime(row.created_at),
    client_token: row.client_token,
  };
}
