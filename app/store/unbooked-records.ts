import type { IpcResult } from '../records/result.ts';
import { isStuck, type UploadNotes } from '../records/sale.ts';
import { readRecord } from './json-records.ts';
import type { OutboxKind } from './outbox.ts';
import { inTransaction, runSql, type Store, selectOne } from './store.ts';
import { findSaleId, type UploadedRecord } from './uploaded-record.ts';

export type QueueName = 'sales' | OutboxKind;

/** An unsent record whose upload the server has answered without booking the record. */
export interface UnbookedRecord<Row = UploadedRecord> {
  row: Row;
  reason: string;
  /** The server has refused the record: it will not book it in this form. */
  refused?: boolean;
  /** The answer counts as an error of this record. After three such errors the record is stuck. */
  countsAsError?: boolean;
}

/** SQL condition for a stuck record, for which the shift does not wait any more. */
export const IS_STUCK_SQL = `iif(json_valid(record), record ->> 'rejected_for_good', 0)`;

export function countStuckRecords(db: Store, queue: QueueName): number {
  const rows = queue === 'sales' ? 'sales WHERE true' : `outbox WHERE kind = '${queue}'`;
  const sql = `SELECT count(*) AS count FROM ${rows} AND synced = 0 AND ${IS_STUCK_SQL}`;
  return selectOne<{ count: number }>(db, sql)!.count;
}

/**
 * Notes that the server has not booked these records. They stay in the upload queue, with the latest reason
 * and the time of the first such answer. After three errors a record is stuck, and the shift no longer waits
 * for it. A refused refund or repayment is stuck immediately. For a sale, a refusal is only one error of
 * three: its cause may still be removed, and without the sale the sums of the shift are wrong.
 */
export function markNotTaken(db: Store, queue: QueueName, unbooked: UnbookedRecord[]): IpcResult {
  const table = queue === 'sales' ? 'sales' : 'outbox';
  const findRowId = (row: UploadedRecord) =>
    queue === 'sales'
      ? findSaleId(db, row)
      : selectOne<{ id: number }>(db, 'SELECT id FROM outbox WHERE kind = ? AND key = ?', queue, row.local_id)
          ?.id;
  inTransaction(db, () => {
    for (const { row, reason, refused, countsAsError = false } of unbooked) {
      const id = findRowId(row) ?? null;
      const sql = `SELECT record FROM ${table} WHERE id = ? AND synced = 0`;
      const record = readRecord<UploadNotes>(selectOne<{ record: string }>(db, sql, id)?.record);
      if (!record) continue;
      const errors = (record.errors ?? 0) + Number(countsAsError);
      const becomesStuck = isStuck({ errors }) || (refused && queue !== 'sales');
      const noted: UploadNotes = {
        ...record,
        errors,
        refused,
        reject_reason: reason,
        rejected_at: record.rejected_at ?? new Date().toISOString(),
        rejected_for_good: record.rejected_for_good || becomesStuck,
      };
      runSql(db, `UPDATE ${table} SET record = ? WHERE id = ?`, JSON.stringify(noted), id);
    }
  });
  return { success: true };
}
