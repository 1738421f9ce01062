import type { IpcResult } from '../records/result.ts';
import { isStuck, type UploadNotes } from '../records/sale.ts';
import { readRecord } from './json-records.ts';
import type { OutboxKind } from './outbox.ts';
import { inTransaction, runSql, type Store, selectOne } from './store.ts';
import { findSaleId, type UploadedRecord } from './uploaded-record.ts';

export type QueueName = 'sales' | OutboxKind;

/** A waiting record that the server has answered without taking it. */
export interface UnbookedRecord<Row = UploadedRecord> {
  row: Row;
  reason: string;
  /** The shop's last word: it is not booked, and will not be as it is. */
  refused?: boolean;
  /** The answer tells something about this very record. */
  countsAsError?: boolean;
}

/** Of a waiting record: it stands in nobody's way any more. */
export const IS_STUCK_SQL = `iif(json_valid(record), record ->> 'rejected_for_good', 0)`;

export function countStuckRecords(db: Store, queue: QueueName): number {
  const rows = queue === 'sales' ? 'sales WHERE true' : `outbox WHERE kind = '${queue}'`;
  const sql = `SELECT count(*) AS count FROM ${rows} AND synced = 0 AND ${IS_STUCK_SQL}`;
  return selectOne<{ count: number }>(db, sql)!.count;
}

/**
 * The records stay queued, each with the latest reason and the moment of the first such answer. After three that count,
 * or the shop's last word, the shift no longer waits for them. For a sale that word counts as one of three: its cause may
 * still be removed, and without the sale the sums of the shift are wrong.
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
