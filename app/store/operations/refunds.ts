import type { Flag } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import type { RefundRecord } from '../../records/sale.ts';
import { rowsWithReadableRecords } from '../json-records.ts';
import { addToOutbox, markSent, unsentRecords } from '../outbox.ts';
import { applyStockMoves, stockMovesOfRefund } from '../stock.ts';
import { inTransaction, type Store, selectAll, selectOne, tryInSavepoint } from '../store.ts';
import { IS_STUCK_SQL } from '../unbooked-records.ts';

/**
 * Stores the refund and puts its bundles' components back in one durable transaction, as `saveSaleWithStock`
 * does for a sale. Plain goods are put back by the refund page itself.
 */
export function saveRefundWithStock(db: Store, refund: RefundRecord): IpcResult & { stock_error?: string } {
  const saveRefundAndStock = () => {
    if (isRefundStored(db, refund)) return { success: true };
    addToOutbox(db, 'refund', refund, refund.local_id);
    // The server has made this one, and moved the stock.
    if (refund.refund_id !== undefined) return markRefundSynced(db, refund.local_id, refund.refund_id);
    const stock_error = tryInSavepoint(db, () => applyStockMoves(db, stockMovesOfRefund(db, refund.items)));
    return { success: true, ...(stock_error && { stock_error }) };
  };
  return inTransaction(db, saveRefundAndStock, true);
}

export function saveOfflineRefund(db: Store, refund: RefundRecord): IpcResult {
  if (!isRefundStored(db, refund)) addToOutbox(db, 'refund', refund, refund.local_id);
  return { success: true };
}

/** The same refund again means that the answer to its first saving was lost. */
function isRefundStored(db: Store, { local_id }: RefundRecord): boolean {
  return Boolean(selectOne(db, `SELECT 1 FROM outbox WHERE kind = 'refund' AND key = ?`, local_id));
}

/** Each refund as it was saved, with `synced`; newest first. */
export function getOfflineRefunds(db: Store): RefundRecord[] {
  const sql = `SELECT synced, record FROM outbox WHERE kind = 'refund' ORDER BY id DESC`;
  return rowsWithReadableRecords<RefundRecord, { synced: 0 | 1; record: string }>(selectAll(db, sql)).map(
    ({ synced, record }) => ({
      ...withSaleIdOrStuckMark(db, record),
      synced,
    }),
  );
}

/** Oldest first. */
export function getUnsyncedRefunds(db: Store): RefundRecord[] {
  return unsentRecords<RefundRecord>(db, 'refund').map((refund) => withSaleIdOrStuckMark(db, refund));
}

/** Without its sale the server could tie a refund to nothing, and would let the sale be refunded again. */
export function getSendableRefunds(db: Store): RefundRecord[] {
  return getUnsyncedRefunds(db).filter(
    (refund) => refund.original_sale_id || findLocalSale(db, refund)?.synced !== 0,
  );
}

function findLocalSale(db: Store, { original_receipt }: RefundRecord) {
  const sql = `SELECT synced, server_sale_id, synced = 0 AND ${IS_STUCK_SQL} AS is_stuck FROM sales WHERE local_number = ?`;
  return selectOne<{ synced: number; server_sale_id: number | null; is_stuck: Flag }>(
    db,
    sql,
    String(original_receipt ?? ''),
  );
}

/** A sale made here gets its id only with its upload, which may come after its refund, or never. */
function withSaleIdOrStuckMark(db: Store, refund: RefundRecord): RefundRecord {
  if (refund.original_sale_id) return refund;
  const { server_sale_id, is_stuck } = findLocalSale(db, refund) ?? {};
  if (server_sale_id) return { ...refund, original_sale_id: server_sale_id };
  return is_stuck ? { ...refund, rejected_for_good: true } : refund;
}

export function markRefundSynced(db: Store, localId: string, serverId?: number | null): IpcResult {
  markSent(db, 'refund', 'key', [localId], serverId);
  return { success: true };
}
