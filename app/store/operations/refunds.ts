import type { Flag } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import type { RefundRecord } from '../../records/sale.ts';
import { rowsWithReadableRecords } from '../json-records.ts';
import { addToOutbox, markSent, unsentRecords } from '../outbox.ts';
import { applyStockMoves, stockMovesOfRefund } from '../stock.ts';
import { inTransaction, type Store, selectAll, selectOne, tryInSavepoint } from '../store.ts';
import { IS_STUCK_SQL } from '../unbooked-records.ts';

/**
 * Stores the refund and returns the components of its bundles to the stock, both in one durable transaction.
 * The POS page itself returns plain products to the stock.
 */
export function saveRefundWithStock(db: Store, refund: RefundRecord): IpcResult & { stock_error?: string } {
  const saveRefundAndStock = () => {
    if (isRefundStored(db, refund)) return { success: true };
    addToOutbox(db, 'refund', refund, refund.local_id);
    // The server has already booked this refund and updated the stock, so the till only keeps a copy.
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

/** The page saves a refund again if the first answer was lost. */
function isRefundStored(db: Store, { local_id }: RefundRecord): boolean {
  return Boolean(selectOne(db, `SELECT 1 FROM outbox WHERE kind = 'refund' AND key = ?`, local_id));
}

/** All refunds with their `synced` flag, newest first. */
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

/**
 * Leaves out refunds of unsent sales. The server could not link such a refund to its sale, and would let the
 * sale be refunded again.
 */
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

/**
 * Adds the server's id of the sale. A sale that was made offline gets this id when it is uploaded, which may
 * happen after the refund was saved. If the sale is stuck, its refund is marked as stuck, too.
 */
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
