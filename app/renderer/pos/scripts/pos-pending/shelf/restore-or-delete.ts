/** Takes parked receipts off the list: restores them into the cart, or deletes them. */

import type { CartLine } from '../../../../../records/cart-line.ts';
import type { HeldReceipt } from '../../../../../records/sale.ts';
import { changeIdempotently } from '../../../lib/idempotent-change.ts';
import { isParkedReceiptGone } from '../../../lib/parked-list.ts';
import { NO_TIMEOUT, type Reply, type RequestOptions } from '../../../lib/reply.ts';
import { _findLocalSaleMatchingPending } from './likely-sale.ts';
import type { LikelySale, ParkedEntry, ParkedStore } from './parked-store.ts';
import {
  deleteRow,
  deleteRowOrLeaveTombstone,
  isRowOfEntry,
  isTombstone,
  restoreReason,
  saveRow,
  withLockedRows,
} from './rows.ts';

const RESTORE_TIMEOUT_MS = 8000;
const NOT_FOUND = 'Отложка не найдена';

export interface RestoredReceipt {
  items: CartLine[];
  receipt_number: string;
  chain_id?: string | null;
}

export interface TakeResult {
  goods?: RestoredReceipt;
  /** The sale in which the goods were probably sold. The receipt stays parked until the cashier decides. */
  sold?: LikelySale;
  error?: string;
}

const findRowOfEntry = (entry: ParkedEntry, rows: HeldReceipt[]) =>
  rows.find((row) => isRowOfEntry(entry, row));

function takeFromServer<Fields>(
  { ask }: ParkedStore,
  { id }: ParkedEntry,
  path: string,
  question: RequestOptions & { timeoutMs: number },
): Promise<Reply<Fields>> {
  const startedAt = performance.now();
  return changeIdempotently(
    () => isParkedReceiptGone(ask, id),
    // `changeIdempotently` first asks the server for the list of parked receipts. That time counts, too, so
    // that the cashier doesn't wait longer.
    () => ask<Fields>(path, { ...question, timeoutMs: question.timeoutMs - (performance.now() - startedAt) }),
  );
}

/** Returns null if only the server has the receipt. */
export function restoreFromTill(
  store: ParkedStore,
  entry: ParkedEntry,
  force: boolean,
): Promise<TakeResult | null> {
  return withLockedRows(store, async (rows) => {
    const row = findRowOfEntry(entry, rows);
    if (!row && !entry.is_offline) return null;
    if (!row || isTombstone(row)) return { error: NOT_FOUND };
    const sold = !force && (entry.probably_sold ?? (await _findLocalSaleMatchingPending(store, row)));
    if (sold) return { sold };
    // Even if this fails, the goods go into the cart. Their sale will name the parked receipt, so the till
    // can warn if somebody restores it again.
    await deleteRowOrLeaveTombstone(store, row, 'restore');
    return { goods: row as RestoredReceipt };
  });
}

export async function restoreFromServer(
  store: ParkedStore,
  entry: ParkedEntry,
  force: boolean,
): Promise<TakeResult> {
  const { ok, status, answer, failure } = await takeFromServer<
    RestoredReceipt & { code: string; sale: LikelySale }
  >(store, entry, `/api/pos/restore-receipt/${entry.id}${force ? '?force=1' : ''}`, {
    method: 'POST',
    timeoutMs: RESTORE_TIMEOUT_MS,
  });
  if (failure) return (await restoreFromTill(store, entry, force)) ?? restoreFromEntry(store, entry, force);
  if (status === 409 && answer.code === 'PENDING_LIKELY_SOLD') return { sold: answer.sale ?? {} };
  if (!ok || !answer.success) return { error: answer.error || 'Ошибка восстановления' };
  await deleteCopies(store, entry);
  return { goods: { ...entry, ...answer } };
}

/**
 * The server did not answer, but it may have removed the receipt from its list. Then only the card on the
 * screen still has the goods, so they are taken from there.
 */
async function restoreFromEntry(store: ParkedStore, entry: ParkedEntry, force: boolean): Promise<TakeResult> {
  if (entry.probably_sold && !force) return { sold: entry.probably_sold };
  if (!entry.items?.length) return { error: 'Ошибка сервера' };
  const { id: server_id, receipt_number, items } = entry;
  const tombstone: HeldReceipt = {
    receipt_number,
    items,
    server_id,
    synced: 2,
    tomb_reason: restoreReason(),
  };
  if (store.host) await withLockedRows(store, () => saveRow(store, tombstone));
  else store.browserTombstones.add(tombstone);
  return { goods: entry };
}

/** Returns null if only the server has the receipt. */
export function deleteOnTill(store: ParkedStore, entry: ParkedEntry): Promise<TakeResult | null> {
  return withLockedRows(store, async (rows) => {
    const row = findRowOfEntry(entry, rows);
    if (!row) return entry.is_offline ? { error: NOT_FOUND } : null;
    if (isTombstone(row)) return {};
    const { success, error } = await deleteRowOrLeaveTombstone(store, row, 'delete');
    return success ? {} : { error: error || 'Ошибка удаления' };
  });
}

export async function deleteOnServer(
  store: ParkedStore,
  entry: ParkedEntry,
  adminId?: number,
): Promise<TakeResult> {
  const query = adminId ? `?admin_id=${encodeURIComponent(adminId)}` : '';
  const { answer, failure } = await takeFromServer(
    store,
    entry,
    `/api/pos/pending-receipt/${entry.id}${query}`,
    {
      method: 'DELETE',
      timeoutMs: NO_TIMEOUT,
    },
  );
  if (failure) return { error: 'Ошибка сервера' };
  if (!answer.success) return { error: answer.error || 'Ошибка удаления' };
  await deleteCopies(store, entry);
  return {};
}

function deleteCopies(store: ParkedStore, entry: ParkedEntry): Promise<void> {
  return withLockedRows(store, async (rows) => {
    for (const row of rows) if (isRowOfEntry(entry, row)) await deleteRow(store, row);
  });
}
