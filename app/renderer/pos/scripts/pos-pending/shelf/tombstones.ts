/** Tells the shop of what was used up here. A tombstone goes when the shop has confirmed it, never before. */
import type { HeldReceipt } from '../../../../../records/sale.ts';
import { deleteRow, isTombstone, readRows, withRows } from './rows.ts';
import { isRunning, run, type Shelf } from './shelf.ts';

const TOMBSTONE_TIMEOUT_MS = 8000;

export interface Flushed {
  total: number;
  deleted: number;
  failed: number;
  /** Refused, for another flush runs. */
  busy?: true;
}

export async function flush(shelf: Shelf, reason = ''): Promise<Flushed> {
  const result = { total: 0, deleted: 0, failed: 0 };
  if (isRunning(shelf, 'flush')) return { ...result, busy: true };
  return run(shelf, 'flush', async () => {
    const tombstones = [...shelf.owed, ...((await readRows(shelf)) ?? []).filter(isTombstone)];
    result.total = tombstones.length;
    for (const row of tombstones) {
      const isGone = (await deliver(shelf, row)) && (shelf.owed.delete(row) || (await remove(shelf, row)));
      result[isGone ? 'deleted' : 'failed']++;
    }
    if (result.total > 0) shelf.track('pos.pending.tombstone_flush', { reason, ...result });
    return result;
  });
}

async function deliver(
  shelf: Shelf,
  { server_id, client_token, tomb_reason }: HeldReceipt,
): Promise<boolean> {
  // The shop could not tell which receipt is meant.
  if (!server_id && !client_token) return true;
  const mayStillArrive = (shelf.sending.get(client_token ?? '') ?? 0) > performance.now();
  const which = server_id || `by-token/${encodeURIComponent(client_token!)}`;
  const [, reason, at] = /^(restore|delete)(?:@(\d{10,16}))?$/.exec(tomb_reason ?? '') ?? [];
  const query = new URLSearchParams({ tombstone: '1', ...(reason && { reason }), ...(at && { at }) });
  const { ok, status, answer } = await shelf.ask(`/api/pos/pending-receipt/${which}?${query}`, {
    method: 'DELETE',
    timeoutMs: TOMBSTONE_TIMEOUT_MS,
  });
  return (ok && answer.success === true) || (status === 404 && !mayStillArrive);
}

/** Its id may be another row's by now. */
function remove(shelf: Shelf, { id, receipt_number }: HeldReceipt): Promise<boolean> {
  return withRows(shelf, async (rows) => {
    const row = rows.find((row) => row.id === id && row.receipt_number === receipt_number);
    return !row || (await deleteRow(shelf, row)).success;
  });
}
