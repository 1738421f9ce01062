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
 * Stores the sale and lowers the stock in one transaction, which is on the disk before the answer. A stock
 * change that fails does not undo the sale; `stock_error` then has the reason. The customer's paper must show
 * the receipt number of the answer, because it can differ from the number in `sale`.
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

/** Stores an unsent sale without changing the stock. */
export function saveOfflineSale(db: Store, sale: OfflineSale): IpcResult & { local_id?: number } {
  return { success: true, local_id: inTransaction(db, () => insertOrUpdateSale(db, sale)).local_id };
}

/**
 * If an operation id comes again, the answer to the first attempt was lost. The new record then replaces the
 * first one, but keeps its receipt number and time. If the first one was uploaded meanwhile, the server has
 * already counted its debt and bonuses, so the till does not count them again.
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
    // An unreadable first record was taken out of the upload queue. The new record is readable, so it is
    // unsent again.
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
  const receipt_number = nextFreeReceiptNumber(db, sale.receipt_number);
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
 * A receipt number of the till ends with the last six digits of the clock, which repeat every 17 minutes.
 * Refunds find their sale by this number. So a number that is already used is replaced by the next free one.
 */
function nextFreeReceiptNumber(db: Store, wanted: string): string {
  const [, day, digits] = /^(OFF-\d{6}-)(\d{6})$/.exec(wanted) ?? [];
  const isTaken = (number: string) => selectOne(db, 'SELECT 1 FROM sales WHERE local_number = ?', number);
  let free = wanted;
  for (let next = Number(digits) + 1; digits && isTaken(free); next++) {
    free = day + String(next).slice(-6).padStart(6, '0');
  }
  return free;
}

/**
 * Stores a copy of a sale that the server has booked. The history and refunds need it when the till is
 * offline.
 */
export function saveOnlineSale(db: Store, sale: OnlineSaleMirror): IpcResult {
  const created_at = sale.created_at ?? new Date().toISOString();
  inTransaction(db, () => {
    // Add the debt now and not with the next list of customers: the till may go offline before this list
    // comes, and must still respect the customer's debt limit.
    if (storeServerSale(db, 'mirror', { ...sale, created_at })) addSaleToDebt(db, sale);
  });
  return { success: true };
}

/** Stores the server's list of the current shift's sales, so that they can be refunded offline. */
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
 * Stores a sale that the server has, or updates its row. The data in the server's list win, except for a sale
 * that was made offline: its record stays the same as the customer's paper. Returns true if the till has not
 * counted the sale's debt yet. This is also the case if only the list of shift sales has brought the sale
 * before.
 */
function storeServerSale(db: Store, origin: 'mirror' | 'shift', sent: Record<string, unknown>): boolean {
  const row = selectOne<{ origin: string; record: string }>(
    db,
    'SELECT origin, record FROM sales WHERE server_sale_id = ?',
    serverSaleId(sent),
  );
  const storedSale = readRecord(row?.record);
  // Whichever copy comes first, the data from the server's list win. The other copy only adds missing fields.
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

/** The server's list may have the sale's id in `id`. */
function serverSaleId(sale: Record<string, unknown>): number {
  return (sale.server_sale_id ?? sale.id) as number;
}

/** Deletes sent records that are older than this number of days. Unsent records are never deleted. */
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
