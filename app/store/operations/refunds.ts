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
 * The POS page itself returns plain products to the stock. The answer contains `local_id` only if the refund
 * was stored under another number than the wanted one.
 */
export function saveRefundWithStock(
  db: Store,
  refund: RefundRecord,
): IpcResult & { local_id?: string; stock_error?: string } {
  const saveRefundAndStock = () => {
    const { isNew, local_id } = insertRefund(db, refund);
    const answer = { success: true, ...(local_id !== refund.local_id && { local_id }) };
    if (!isNew) return answer;
    // The server has already booked this refund and updated the stock, so the till only keeps a copy.
    if (refund.refund_id !== undefined) {
      return { ...answer, ...markRefundSynced(db, local_id, refund.refund_id) };
    }
    const stock_error = tryInSavepoint(db, () => applyStockMoves(db, stockMovesOfRefund(db, refund.items)));
    return { ...answer, ...(stock_error && { stock_error }) };
  };
  return inTransaction(db, saveRefundAndStock, true);
}

export function saveOfflineRefund(db: Store, refund: RefundRecord): IpcResult {
  insertRefund(db, refund);
  return { success: true };
}

/**
 * The page saves a refund again if the first answer was lost. But if another refund has the same number, for
 * example because the clock was set back, the new refund gets the next free number.
 */
function insertRefund(db: Store, refund: RefundRecord): { isNew: boolean; local_id: string } {
  const { local_id, operation_id = null } = refund;
  const stored = selectOne<{ operation_id: unknown }>(
    db,
    `SELECT iif(json_valid(record), record ->> 'operation_id', NULL) AS operation_id FROM outbox
     WHERE kind = 'refund' AND key = ?`,
    local_id,
  );
  if (!stored) addToOutbox(db, 'refund', refund, local_id);
  if (!stored || stored.operation_id === operation_id) return { isNew: !stored, local_id };
  return insertRefund(db, { ...refund, local_id: `REF-${Number(local_id.slice('REF-'.length)) + 1}` });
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
