/**
 * Tells the server which parked receipts were restored or deleted on this till. A tombstone stays until the
 * server has confirmed it.
 */
import type { HeldReceipt } from '../../../../../records/sale.ts';
import { isWorkRunning, type ParkedStore, runWork } from './parked-store.ts';
import { deleteRow, isTombstone, readRows, withLockedRows } from './rows.ts';

const TOMBSTONE_TIMEOUT_MS = 8000;

export interface FlushResult {
  total: number;
  deleted: number;
  failed: number;
  /** Nothing was sent, because an earlier call is still running. */
  busy?: true;
}

export async function sendTombstones(store: ParkedStore, reason = ''): Promise<FlushResult> {
  const result = { total: 0, deleted: 0, failed: 0 };
  if (isWorkRunning(store, 'flush')) return { ...result, busy: true };
  return runWork(store, 'flush', async () => {
    const tombstones = [...store.browserTombstones, ...((await readRows(store)) ?? []).filter(isTombstone)];
    result.total = tombstones.length;
    for (const row of tombstones) {
      const isGone =
        (await sendTombstone(store, row)) &&
        (store.browserTombstones.delete(row) || (await deleteTombstone(store, row)));
      result[isGone ? 'deleted' : 'failed']++;
    }
    if (result.total > 0) store.track('pos.pending.tombstone_flush', { reason, ...result });
    return result;
  });
}

async function sendTombstone(
  store: ParkedStore,
  { server_id, client_token, tomb_reason }: HeldReceipt,
): Promise<boolean> {
  // Without an id and a token the server couldn't know which receipt is meant. So this tombstone can go.
  if (!server_id && !client_token) return true;
  const mayStillArrive = (store.mayArriveUntil.get(client_token ?? '') ?? 0) > performance.now();
  const receiptPath = server_id || `by-token/${encodeURIComponent(client_token!)}`;
  const [, reason, at] = /^(restore|delete)(?:@(\d{10,16}))?$/.exec(tomb_reason ?? '') ?? [];
  const query = new URLSearchParams({ tombstone: '1', ...(reason && { reason }), ...(at && { at }) });
  const { ok, status, answer } = await store.ask(`/api/pos/pending-receipt/${receiptPath}?${query}`, {
    method: 'DELETE',
    timeoutMs: TOMBSTONE_TIMEOUT_MS,
  });
  return (ok && answer.success === true) || (status === 404 && !mayStillArrive);
}

/** The id may belong to another row by now, so the receipt number must be the same, too. */
function deleteTombstone(store: ParkedStore, { id, receipt_number }: HeldReceipt): Promise<boolean> {
  return withLockedRows(store, async (rows) => {
    const row = rows.find((row) => row.id === id && row.receipt_number === receipt_number);
    return !row || (await deleteRow(store, row)).success;
  });
}
