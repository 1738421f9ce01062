import type { IpcResult } from '../../records/result.ts';
import type { RefundRecord } from '../../records/sale.ts';
import { markSent, send, waiting } from '../outbox.ts';
import { readable } from '../record.ts';
import { moveStock, returnedStock } from '../stock.ts';
import { all, attempt, change, one, type Store } from '../store.ts';

/**
 * Stores the refund and puts its bundles' components back in one durable transaction, as `saveSaleWithStock`
 * does for a sale. Plain goods are put back by the refund page itself.
 */
export function saveRefundWithStock(db: Store, refund: RefundRecord): IpcResult & { stock_error?: string } {
  const save = () => {
    if (isKept(db, refund)) return { success: true };
    send(db, 'refund', refund, refund.local_id);
    const stock_error = attempt(db, () => moveStock(db, returnedStock(db, refund.items)));
    return { success: true, ...(stock_error && { stock_error }) };
  };
  return change(db, save, true);
}

export function saveOfflineRefund(db: Store, refund: RefundRecord): IpcResult {
  if (!isKept(db, refund)) send(db, 'refund', refund, refund.local_id);
  return { success: true };
}

/** The same refund again means that the answer to its first saving was lost. */
function isKept(db: Store, { local_id }: RefundRecord): boolean {
  return Boolean(one(db, `SELECT 1 FROM outbox WHERE kind = 'refund' AND key = ?`, local_id));
}

/** Each refund as it was saved, with `synced`. */
export function getOfflineRefunds(db: Store): RefundRecord[] {
  const sql = `SELECT synced, record FROM outbox WHERE kind = 'refund' ORDER BY id`;
  return readable<RefundRecord, { synced: 0 | 1; record: string }>(all(db, sql)).map(
    ({ synced, record }) => ({ ...record, synced }),
  );
}

/** Oldest first. */
export function getUnsyncedRefunds(db: Store): RefundRecord[] {
  return waiting<RefundRecord>(db, 'refund');
}

export function markRefundSynced(db: Store, localId: string, serverId?: number | null): IpcResult {
  markSent(db, 'refund', 'key', [localId], serverId);
  return { success: true };
}
