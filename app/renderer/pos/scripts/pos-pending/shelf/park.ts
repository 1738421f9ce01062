import type { HeldReceipt } from '../../../../../records/sale.ts';
import { isInconclusiveReply, LATE_BOOKING_MS, NO_TIMEOUT, type Reply } from '../../../lib/reply.ts';
import type { ParkedStore, RegisteredReceipt } from './parked-store.ts';
import { restoreReason, saveRow, serverCopyOf, withLockedRows } from './rows.ts';

/**
 * A request to park a receipt. When it is sent again, `row` keeps its token, so the server parks it only
 * once.
 */
export interface ParkingRequest {
  /** The receipt in the form in which the till would store it. */
  row: HeldReceipt & { client_token: string };
  /** The receipt was parked, or the request was taken back. An answer that comes now changes nothing. */
  isEnded?: boolean;
}

export interface ParkingResult {
  /** Missing if nothing was parked. */
  number?: string;
  chain_id?: string | null;
  /** The receipt is stored on this till. The server may not have it. */
  isHere?: boolean;
  /** The server gave no usable answer. It may have parked the receipt nevertheless. */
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
  const isRepeated = store.mayArriveUntil.has(row.client_token);
  store.mayArriveUntil.set(row.client_token, Number.POSITIVE_INFINITY);
  const reply = await store.ask<{ pending: RegisteredReceipt }>('/api/pos/hold-receipt', { body, timeoutMs });
  // An error that comes from a proxy, even as JSON, doesn't tell whether the server has parked the receipt.
  if (isInconclusiveReply(reply)) reply.failure ??= new Error(`HTTP ${reply.status}`);
  // If the server refuses a repeated request, it may still have parked the receipt at an earlier one.
  if (reply.failure || (isRepeated && !reply.answer.pending)) expectLateArrival(store, row);
  else store.mayArriveUntil.delete(row.client_token);
  return reply;
}

export function expectLateArrival(
  { mayArriveUntil }: ParkedStore,
  { client_token }: ParkingRequest['row'],
): void {
  mayArriveUntil.set(client_token, performance.now() + LATE_BOOKING_MS);
}

export async function parkOnTill(store: ParkedStore, { row }: ParkingRequest): Promise<ParkingResult> {
  const { success, error } = await withLockedRows(store, () => saveRow(store, row));
  return success ? { number: row.receipt_number, isHere: true } : { error: error || 'Ошибка сохранения' };
}

/**
 * If the server doesn't answer or the cashier's session has ended, the desktop program stores the receipt on
 * the till under the same token. By this token the server will recognise the receipt later.
 */
export async function parkOnServer(
  store: ParkedStore,
  request: ParkingRequest,
  timeoutMs = NO_TIMEOUT,
): Promise<ParkingResult> {
  const { ok, answer, failure, signedOut } = await postParking(store, request.row, timeoutMs);
  if (request.isEnded) return {};
  if (signedOut && store.host) return parkOnTill(store, request);
  if (failure) {
    const kept = store.host && (await parkOnTill(store, request));
    return { isUnanswered: true, ...(kept?.number ? kept : { error: 'Ошибка сервера' }) };
  }
  const { success, pending, error } = answer;
  if (!ok || !success || !pending) return { error: error || 'Ошибка при создании отложки' };
  if (store.host) await withLockedRows(store, () => saveRow(store, serverCopyOf(request.row, pending)));
  return { number: pending.receipt_number, chain_id: pending.chain_id };
}

/**
 * Call this when the goods were sold, may have been sold, or were parked by another request. The server may
 * have parked them by this request, too. The tombstone makes the next `sendTombstones` delete that receipt on
 * the server.
 */
export async function takeBackParking(store: ParkedStore, request: ParkingRequest): Promise<void> {
  request.isEnded = true;
  const tombstone: HeldReceipt = { ...request.row, synced: 2, tomb_reason: restoreReason() };
  if (store.host) await withLockedRows(store, () => saveRow(store, tombstone));
  else store.browserTombstones.add(tombstone);
}
