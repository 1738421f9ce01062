/** How a receipt leaves the list: into the cart, or for good. */

import type { CartLine } from '../../../../../records/cart-line.ts';
import type { HeldReceipt } from '../../../../../records/sale.ts';
import { changeOnce } from '../../../lib/change-once.ts';
import { hasLeftList } from '../../../lib/held-list.ts';
import { NO_TIMEOUT, type Question, type Reply } from '../../../lib/reply.ts';
import { deleteRow, isRowOf, isTombstone, restoredNow, saveRow, useUp, withRows } from './rows.ts';
import type { Entry, Shelf, SoldAs } from './shelf.ts';
import { _findLocalSaleMatchingPending } from './sold.ts';

const RESTORE_TIMEOUT_MS = 8000;
const NOT_FOUND = 'Отложка не найдена';

export interface Goods {
  items: CartLine[];
  receipt_number: string;
  chain_id?: string | null;
}

export interface Taken {
  goods?: Goods;
  /** Nothing was taken: the cashier must decide. */
  sold?: SoldAs;
  error?: string;
}

const rowOf = (entry: Entry, rows: HeldReceipt[]) => rows.find((row) => isRowOf(entry, row));

function takeOff<Fields>(
  { ask }: Shelf,
  { id }: Entry,
  path: string,
  question: Question & { timeoutMs: number },
): Promise<Reply<Fields>> {
  const pressed = performance.now();
  return changeOnce(
    () => hasLeftList(ask, id),
    // Of a silent shop the cashier waits no longer for the look before.
    () => ask<Fields>(path, { ...question, timeoutMs: question.timeoutMs - (performance.now() - pressed) }),
  );
}

/** Null when only the shop has it. */
export function restoreHere(shelf: Shelf, entry: Entry, force: boolean): Promise<Taken | null> {
  return withRows(shelf, async (rows) => {
    const row = rowOf(entry, rows);
    if (!row && !entry.is_offline) return null;
    if (!row || isTombstone(row)) return { error: NOT_FOUND };
    const sold = !force && (entry.probably_sold ?? (await _findLocalSaleMatchingPending(shelf, row)));
    if (sold) return { sold };
    // Should this fail, the goods go to the cart all the same: their sale will name the receipt.
    await useUp(shelf, row, 'restore');
    return { goods: row as Goods };
  });
}

export async function restore(shelf: Shelf, entry: Entry, force: boolean): Promise<Taken> {
  const { ok, status, answer, failure } = await takeOff<Goods & { code: string; sale: SoldAs }>(
    shelf,
    entry,
    `/api/pos/restore-receipt/${entry.id}${force ? '?force=1' : ''}`,
    { method: 'POST', timeoutMs: RESTORE_TIMEOUT_MS },
  );
  if (failure) return (await restoreHere(shelf, entry, force)) ?? restoreFromCard(shelf, entry, force);
  if (status === 409 && answer.code === 'PENDING_LIKELY_SOLD') return { sold: answer.sale ?? {} };
  if (!ok || !answer.success) return { error: answer.error || 'Ошибка восстановления' };
  await dropCopies(shelf, entry);
  return { goods: { ...entry, ...answer } };
}

/** The shop may have given the receipt away, and then the card on the screen is all that is left of it. */
async function restoreFromCard(shelf: Shelf, entry: Entry, force: boolean): Promise<Taken> {
  if (entry.probably_sold && !force) return { sold: entry.probably_sold };
  if (!entry.items?.length) return { error: 'Ошибка сервера' };
  const { id: server_id, receipt_number, items } = entry;
  const tombstone: HeldReceipt = { receipt_number, items, server_id, synced: 2, tomb_reason: restoredNow() };
  if (shelf.host) await withRows(shelf, () => saveRow(shelf, tombstone));
  else shelf.owed.add(tombstone);
  return { goods: entry };
}

/** Null when only the shop has it. */
export function removeHere(shelf: Shelf, entry: Entry): Promise<Taken | null> {
  return withRows(shelf, async (rows) => {
    const row = rowOf(entry, rows);
    if (!row) return entry.is_offline ? { error: NOT_FOUND } : null;
    if (isTombstone(row)) return {};
    const { success, error } = await useUp(shelf, row, 'delete');
    return success ? {} : { error: error || 'Ошибка удаления' };
  });
}

export async function remove(shelf: Shelf, entry: Entry, adminId?: number): Promise<Taken> {
  const query = adminId ? `?admin_id=${encodeURIComponent(adminId)}` : '';
  const { answer, failure } = await takeOff(shelf, entry, `/api/pos/pending-receipt/${entry.id}${query}`, {
    method: 'DELETE',
    timeoutMs: NO_TIMEOUT,
  });
  if (failure) return { error: 'Ошибка сервера' };
  if (!answer.success) return { error: answer.error || 'Ошибка удаления' };
  await dropCopies(shelf, entry);
  return {};
}

function dropCopies(shelf: Shelf, entry: Entry): Promise<void> {
  return withRows(shelf, async (rows) => {
    for (const row of rows) if (isRowOf(entry, row)) await deleteRow(shelf, row);
  });
}
