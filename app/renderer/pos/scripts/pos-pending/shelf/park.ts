import type { HeldReceipt } from '../../../../../records/sale.ts';
import { DOUBT_MS, isWithoutWord, NO_TIMEOUT, type Reply } from '../../../lib/reply.ts';
import { copyOf, restoredNow, saveRow, withRows } from './rows.ts';
import type { Registered, Shelf } from './shelf.ts';

/** One wish to park these goods, however often it is sent. */
export interface Hold {
  /** As it would lie on this computer. */
  row: HeldReceipt & { client_token: string };
  /** It was parked or taken back: an answer that comes now changes nothing. */
  isOver?: boolean;
}

export interface Parked {
  /** Absent when nothing was parked. */
  number?: string;
  chain_id?: string | null;
  /** Only this computer is known to have it. */
  isHere?: boolean;
  /** The shop gave no answer; it may have the receipt all the same. */
  isUnanswered?: boolean;
  error?: string;
}

export async function postHold(
  shelf: Shelf,
  row: Hold['row'],
  timeoutMs: number,
): Promise<Reply<{ pending: Registered }>> {
  const body = {
    items: row.items ?? [],
    note: '',
    client_token: row.client_token,
    origin_offline_number: shelf.host ? row.receipt_number : undefined,
    source_chain_id: row.chain_id ?? undefined,
    source_pending_number: row.source_pending_number ?? undefined,
  };
  shelf.sending.set(row.client_token, Number.POSITIVE_INFINITY);
  const reply = await shelf.ask<{ pending: Registered }>('/api/pos/hold-receipt', { body, timeoutMs });
  // A gateway's JSON tells nothing of the receipt.
  if (isWithoutWord(reply)) reply.failure ??= new Error(`HTTP ${reply.status}`);
  if (reply.failure) mayArriveLate(shelf, row);
  else shelf.sending.delete(row.client_token);
  return reply;
}

export function mayArriveLate({ sending }: Shelf, { client_token }: Hold['row']): void {
  sending.set(client_token, performance.now() + DOUBT_MS);
}

export async function parkHere(shelf: Shelf, { row }: Hold): Promise<Parked> {
  const { success, error } = await withRows(shelf, () => saveRow(shelf, row));
  return success ? { number: row.receipt_number, isHere: true } : { error: error || 'Ошибка сохранения' };
}

/** Without an answer the program keeps the receipt under the same token, by which the shop will know it. */
export async function park(shelf: Shelf, hold: Hold, timeoutMs = NO_TIMEOUT): Promise<Parked> {
  const { ok, answer, failure } = await postHold(shelf, hold.row, timeoutMs);
  if (hold.isOver) return {};
  if (failure) {
    const kept = shelf.host && (await parkHere(shelf, hold));
    return { isUnanswered: true, ...(kept?.number ? kept : { error: 'Ошибка сервера' }) };
  }
  const { success, pending, error } = answer;
  if (!ok || !success || !pending) return { error: error || 'Ошибка при создании отложки' };
  if (shelf.host) await withRows(shelf, () => saveRow(shelf, copyOf(hold.row, pending)));
  return { number: pending.receipt_number, chain_id: pending.chain_id };
}

/** Its goods were paid for, or parked anew: whatever the shop has made of this hold must go, with the next flush. */
export async function takeBack(shelf: Shelf, hold: Hold): Promise<void> {
  hold.isOver = true;
  const tombstone: HeldReceipt = { ...hold.row, synced: 2, tomb_reason: restoredNow() };
  if (shelf.host) await withRows(shelf, () => saveRow(shelf, tombstone));
  else shelf.owed.add(tombstone);
}
