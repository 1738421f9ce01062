import type { IpcResult } from '../../records/result.ts';
import type { HeldReceipt } from '../../records/sale.ts';
import { rowsWithReadableRecords } from '../json-records.ts';
import { inTransaction, runSql, type Store, selectAll, selectOne } from '../store.ts';

interface ReceiptRow {
  id: number;
  record: string;
}

const toReceipts = (rows: ReceiptRow[]): HeldReceipt[] =>
  rowsWithReadableRecords<HeldReceipt, ReceiptRow>(rows).map(({ id, record }) => ({ ...record, id }));

/**
 * The customer will come back for a parked receipt. So each change is on the disk before the caller gets its
 * answer, also during the save batch of a sync.
 */
const changeDurably = <Result>(db: Store, work: () => Result) => inTransaction(db, work, true);

export function savePendingReceipt(db: Store, receipt: HeldReceipt): IpcResult & { id?: number } {
  const created_at = new Date().toISOString();
  const { id } = changeDurably(db, () => {
    // The same token comes again if the answer to the first attempt was lost. The new row replaces the first
    // one.
    runSql(db, 'DELETE FROM held_receipts WHERE client_token = ?', receipt.client_token ?? null);
    return selectOne<{ id: number }>(
      db,
      'INSERT INTO held_receipts (receipt_number, client_token, record) VALUES (?, ?, ?) RETURNING id',
      receipt.receipt_number ?? null,
      receipt.client_token ?? null,
      JSON.stringify({ ...receipt, created_at }),
    )!;
  });
  return { success: true, id };
}

/** All rows, also those that `markPendingReceiptConsumed` has marked. */
export function getPendingReceipts(db: Store): HeldReceipt[] {
  return toReceipts(selectAll(db, 'SELECT id, record FROM held_receipts ORDER BY id'));
}

export function getPendingReceiptById(db: Store, id: number): HeldReceipt | null {
  return toReceipts(selectAll(db, 'SELECT id, record FROM held_receipts WHERE id = ?', id))[0] ?? null;
}

export function deletePendingReceipt(db: Store, id: number): IpcResult {
  changeDurably(db, () => runSql(db, 'DELETE FROM held_receipts WHERE id = ?', id));
  return { success: true };
}

export function deletePendingReceiptByNumber(db: Store, receiptNumber: string): IpcResult {
  changeDurably(db, () => runSql(db, 'DELETE FROM held_receipts WHERE receipt_number = ?', receiptNumber));
  return { success: true };
}

/**
 * Marks a parked receipt that was restored or deleted on the till. The server may still have this receipt, so
 * the row stays until the page has told the server.
 */
export function markPendingReceiptConsumed(db: Store, id: number, reason: string): IpcResult {
  changeDurably(db, () =>
    runSql(
      db,
      `UPDATE held_receipts SET record = json_set(record, '$.synced', 2, '$.tomb_reason', ?) WHERE id = ?`,
      reason,
      id,
    ),
  );
  return { success: true };
}
