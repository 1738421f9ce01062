import type { IpcResult } from '../../records/result.ts';
import type { OfflineSale, OnlineSaleMirror } from '../../records/sale.ts';
import { addSaleToBalances, addSaleToDebt } from '../balances.ts';
import { readRecord } from '../json-records.ts';
import { copySaleIdsToRefunds } from '../outbox.ts';
import { withMissingRefundFields } from '../refund-fields.ts';
import { saleSearchText } from '../sale-search-text.ts';
import { applyStockMoves, stockMovesOfSale } from '../stock.ts';
import { inTransaction, runSql, type Store, selectOne, tryInSavepoint } from '../store.ts';
import { SET_ASIDE } from '../unreadable-records.ts';
import { isId, selectUsableRows, type UnusableField, unusableField } from '../unusable-rows.ts';

/**
 * Stores the sale and takes its goods off stock in one durable transaction: both are on the disk before the
 * answer, or neither. A stock change that fails does not undo the sale; `stock_error` then tells why. The
 * customer's paper carries the receipt number of the answer.
 */
export function saveSaleWithStock(
  db: Store,
  sale: OfflineSale,
): IpcResult & { local_id?: number; receipt_number?: string; stock_error?: string } {
  const saveSaleAndStock = () => {
    const { isNew, ...kept } = insertOrUpdateSale(db, sale);
    const stock_error = isNew
      ? tryInSavepoint(db, () => applyStockMoves(db, stockMovesOfSale(db, sale.items)))
      : null;
    return { success: true, ...kept, ...(stock_error && { stock_error }) };
  };
  return inTransaction(db, saveSaleAndStock, true);
}

/** Stores the sale alone, not yet sent. */
export function saveOfflineSale(db: Store, sale: OfflineSale): IpcResult & { local_id?: number } {
  return { success: true, local_id: inTransaction(db, () => insertOrUpdateSale(db, sale)).local_id };
}

/**
 * The page keeps the operation id until it knows that the sale is saved. The same id again therefore means
 * that an answer was lost, and the sale takes the place of its first attempt: the customer gets his paper only
 * now. The first may have been sent meanwhile; then the server has it, under its first receipt number, and
 * counts it by itself.
 */
function insertOrUpdateSale(
  db: Store,
  sale: OfflineSale,
): { local_id: number; receipt_number: string; isNew: boolean } {
  const operationId = sale.operation_id ?? null;
  const earlier = selectOne<{ id: number; synced: number; created_ms: number; record: string }>(
    db,
    'SELECT id, synced, created_ms, record FROM sales WHERE operation_id = ?',
    operationId,
  );
  if (earlier) {
    const first = readRecord<OfflineSale>(earlier.record) ?? {
      ...sale,
      created_at: new Date(earlier.created_ms).toISOString(),
    };
    if (!earlier.synced) {
      addSaleToBalances(db, first, -1);
      addSaleToBalances(db, sale);
    }
    const { receipt_number, created_at } = first;
    const record = JSON.stringify({ ...sale, receipt_number, created_at });
    // A first attempt that could not be read any more is whole again, and waits.
    const synced = earlier.synced === SET_ASIDE ? 0 : earlier.synced;
    const words = saleSearchText({ ...sale, receipt_number });
    runSql(
      db,
      'UPDATE sales SET record = ?, words = ?, synced = ? WHERE id = ?',
      record,
      words,
      synced,
      earlier.id,
    );
    return { local_id: earlier.id, receipt_number, isNew: false };
  }
  addSaleToBalances(db, sale);
  const receipt_number = freeReceiptNumber(db, sale.receipt_number);
  const now = new Date();
  const { id } = selectOne<{ id: number }>(
    db,
    `INSERT INTO sales (origin, operation_id, local_number, created_ms, synced, words, record)
     VALUES ('till', ?, ?, ?, 0, ?, ?) RETURNING id`,
    operationId,
    receipt_number ?? null,
    now.getTime(),
    saleSearchText({ ...sale, receipt_number }),
    JSON.stringify({ ...sale, receipt_number, created_at: now.toISOString() }),
  )!;
  return { local_id: id, receipt_number, isNew: true };
}

/**
 * A receipt made here ends in the clock's last six digits, which come round every 17 minutes, and refunds go by
 * its number: one that is taken is followed by the next free one.
 */
function freeReceiptNumber(db: Store, wanted: string): string {
  const [, day, digits] = /^(OFF-\d{6}-)(\d{6})$/.exec(wanted) ?? [];
  const isTaken = (number: string) => selectOne(db, 'SELECT 1 FROM sales WHERE local_number = ?', number);
  let free = wanted;
  for (let next = Number(digits) + 1; digits && isTaken(free); next++) {
    free = day + String(next).slice(-6).padStart(6, '0');
  }
  return free;
}

/** The local copy of a sale that the server has, for the history and refunds without it. */
export function saveOnlineSale(db: Store, sale: OnlineSaleMirror): IpcResult {
  const created_at = sale.created_at ?? new Date().toISOString();
  inTransaction(db, () => {
    // The link may go before the next list of customers comes, and the limit must hold then too.
    if (storeServerSale(db, 'mirror', { ...sale, created_at })) addSaleToDebt(db, sale);
  });
  return { success: true };
}

/** The current shift's sales as the server lists them, for refunds without it. */
export function syncShiftSales(
  db: Store,
  sent: Record<string, unknown>[],
): IpcResult & UnusableField & { count: number } {
  const { rows: sales, unusable } = selectUsableRows(
    sent,
    (sale) => Boolean(sale) && isId(serverSaleId(sale)),
  );
  const ids = JSON.stringify(sales.map(serverSaleId).map(Number));
  inTransaction(db, () => {
    runSql(
      db,
      `DELETE FROM sales WHERE origin = 'shift' AND server_sale_id NOT IN (SELECT value FROM json_each(?))`,
      ids,
    );
    for (const sale of sales) storeServerSale(db, 'shift', sale);
  });
  return { success: true, count: sales.length, ...unusableField(unusable) };
}

/**
 * A sale that the server has stands here once. The server's own list knows it best, except for a sale made
 * here without the server: that one stays as its customer has it on paper.
 * True for this till's first copy. The shift's list may have brought the sale before; but until it is answered, the
 * list of customers leaves its debt out (`unansweredDebtChanges`).
 */
function storeServerSale(db: Store, origin: 'mirror' | 'shift', sent: Record<string, unknown>): boolean {
  const row = selectOne<{ origin: string; record: string }>(
    db,
    'SELECT origin, record FROM sales WHERE server_sale_id = ?',
    serverSaleId(sent),
  );
  const storedSale = readRecord(row?.record);
  // While a sale's answer is slow, the list can be here before this till's own copy.
  const sale =
    origin === 'shift'
      ? withMissingRefundFields(sent, storedSale)
      : withMissingRefundFields(storedSale ?? sent, sent);
  runSql(
    db,
    `INSERT INTO sales (origin, server_sale_id, created_ms, synced, words, record) VALUES (?, ?, ?, 1, ?, ?)
     ON CONFLICT (server_sale_id) WHERE server_sale_id IS NOT NULL
     DO UPDATE SET record = excluded.record, words = excluded.words, created_ms = excluded.created_ms,
       origin = iif(excluded.origin = 'mirror', 'mirror', origin)
     WHERE origin <> 'till'`,
    origin,
    serverSaleId(sent),
    Date.parse(String(sale.created_at)) || 0,
    saleSearchText(sale),
    JSON.stringify(sale),
  );
  return !row || row.origin === 'shift';
}

/** In the server's own list a sale may carry its number as its `id`. */
function serverSaleId(sale: Record<string, unknown>): number {
  return (sale.server_sale_id ?? sale.id) as number;
}

/** Removes what the server has had for so many days; what it does not have stays for good. */
export function cleanupOldSales(db: Store, days: number): IpcResult & { deleted: number } {
  const oldest = Date.now() - days * 24 * 60 * 60 * 1000;
  return inTransaction(db, () => {
    copySaleIdsToRefunds(db);
    const deleted = runSql(db, 'DELETE FROM sales WHERE synced = 1 AND created_ms < ?', oldest);
    runSql(db, 'DELETE FROM outbox WHERE synced = 1 AND created_ms < ?', oldest);
    return { success: true, deleted };
  });
}

export function clearSyncedSales(db: Store): IpcResult & { deleted: number } {
  return inTransaction(db, () => {
    copySaleIdsToRefunds(db);
    return { success: true, deleted: runSql(db, 'DELETE FROM sales WHERE synced = 1') };
  });
}
