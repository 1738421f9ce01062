import type { HeldReceipt } from '../../../../../records/sale.ts';
import { isInconclusiveReply, LATE_BOOKING_MS, NO_TIMEOUT, type Reply } from '../../../lib/reply.ts';
import type { ParkedStore, RegisteredReceipt } from './parked-store.ts';
import { restoreReason, saveRow, serverCopyOf, withLockedRows } from './rows.ts';

/** One wish to park these goods, however often it is sent. */
export interface ParkingRequest {
  /** As it would lie on this computer. */
  row: HeldReceipt & { client_token: string };
  /** It was parked or taken back: an answer that comes now changes nothing. */
  isEnded?: boolean;
}

export interface ParkingResult {
  /** Absent when nothing was parked. */
  number?: string;
  chain_id?: string | null;
  /** Only this computer is known to have it. */
  isHere?: boolean;
  /** The shop gave no answer; it may have the receipt all the same. */
  isUnanswered?: boolean;
  error?: string;
}

export async function postParking(
  store: ParkedStore,
  row: ParkingRequest['row'],
  timeoutMs: number,
): Promise<Reply<{ pending: RegisteredReceipt }>> {
  const body = {
    items: row.items ?? [],
    note: '',
    client_token: row.client_token,
    origin_offline_number: store.host ? row.receipt_number : undefined,
    source_chain_id: row.chain_id ?? undefined,
    source_pending_number: row.source_pending_number ?? undefined,
  };
  store.mayArriveUntil.set(row.client_token, Number.POSITIVE_INFINITY);
  const reply = await store.ask<{ pending: RegisteredReceipt }>('/api/pos/hold-receipt', { body, timeoutMs });
  // A gateway's JSON tells nothing of the receipt.
  if (isInconclusiveReply(reply)) reply.failure ??= new Error(`HTTP ${reply.status}`);
  if (reply.failure) noteLateArrival(store, row);
  else store.mayArriveUntil.delete(row.client_token);
  return reply;
}

export function noteLateArrival(
  { mayArriveUntil }: ParkedStore,
  { client_token }: ParkingRequest['row'],
): void {
  mayArriveUntil.set(client_token, performance.now() + LATE_BOOKING_MS);
}

export async function parkOnTill(store: ParkedStore, { row }: ParkingRequest): Promise<ParkingResult> {
  const { success, error } = await withLockedRows(store, () => saveRow(store, row));
  return success ? { number: row.receipt_number, isHere: true } : { error: error || 'Ошибка сохранения' };
}

/** Without an answer the program keeps the receipt under the same token, by which the shop will know it. */
export async function parkOnServer(
  store: ParkedStore,
  request: ParkingRequest,
  timeoutMs = NO_TIMEOUT,
): Promise<ParkingResult> {
  const { ok, answer, failure } = await postParking(store, request.row, timeoutMs);
  if (request.isEnded) return {};
  if (failure) {
    const kept = store.host && (await parkOnTill(store, request));
    return { isUnanswered: true, ...(kept?.number ? kept : { error: 'Ошибка сервера' }) };
  }
  const { success, pending, error } = answer;
  if (!ok || !success || !pending) return { error: error || 'Ошибка при создании отложки' };
  if (store.host) await withLockedRows(store, () => saveRow(store, serverCopyOf(request.row, pending)));
  return { number: pending.receipt_number, chain_id: pending.chain_id };
}

/** Its goods were paid for, or parked anew: whatever the shop has made of this hold must go, with the next flush. */
export async function takeBackParking(store: ParkedStore, request: ParkingRequest): Promise<void> {
  request.isEnded = true;
  const tombstone: HeldReceipt = { ...request.row, synced: 2, tomb_reason: restoreReason() };
  if (store.host) await withLockedRows(store, () => saveRow(store, tombstone));
  else store.browserTombstones.add(tombstone);
}
