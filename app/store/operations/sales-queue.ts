import type { IpcResult } from '../../records/result.ts';
import type { UnsyncedSale } from '../../records/sale.ts';
import { countNotTaken } from '../not-taken.ts';
import { readWaiting } from '../set-aside.ts';
import { all, change, one, run, type Store } from '../store.ts';

interface UnsentRow {
  id: number;
  operation_id: string | null;
  reject_reason: string | null;
  rejected_at: string | null;
  record: string;
}

/** Sales that the server does not have yet, oldest first. */
export function getUnsyncedSales(db: Store): UnsyncedSale[] {
  const sql =
    'SELECT id, operation_id, reject_reason, rejected_at, record FROM sales WHERE synced = 0 ORDER BY id';
  return readWaiting<UnsyncedSale, UnsentRow>(db, 'sales', all(db, sql)).map(
    ({ id, operation_id, reject_reason, rejected_at, record }) => ({
      ...record,
      // A spoilt record may have lost it.
      operation_id: record.operation_id ?? operation_id ?? undefined,
      reject_reason: reject_reason ?? record.reject_reason ?? null,
      rejected_at: rejected_at ?? record.rejected_at ?? null,
      id,
      local_id: id,
      synced: 0,
    }),
  );
}

export function getUnsyncedCount(db: Store): number {
  return one<{ count: number }>(db, 'SELECT count(*) AS count FROM sales WHERE synced = 0')!.count;
}

/** A sale as it was uploaded. Its number alone may be another's by now, if the database was replaced. */
type Uploaded = Pick<UnsyncedSale, 'local_id' | 'operation_id'>;

function numberOf(db: Store, { local_id, operation_id }: Uploaded): number | null {
  const row = operation_id
    ? (one<{ id: number }>(db, 'SELECT id FROM sales WHERE operation_id = ?', operation_id) ??
      // A bad spot on the disk may have spoilt the id in one of its two places, and the sale would wait for ever.
      one<{ id: number }>(
        db,
        `SELECT id FROM sales WHERE id = ? AND iif(json_valid(record), record ->> 'operation_id', NULL) = ?`,
        local_id,
        operation_id,
      ))
    : one<{ id: number }>(
        db,
        `SELECT id FROM sales WHERE id = ? AND coalesce(operation_id, '') = ''`,
        local_id,
      );
  return row?.id ?? null;
}

export function markSaleSynced(db: Store, sale: Uploaded, serverId?: number | null): IpcResult {
  change(db, () => {
    const id = numberOf(db, sale);
    if (id === null) return;
    // The server's own list may have brought this sale already, as a row of its own.
    run(db, 'DELETE FROM sales WHERE server_sale_id = ? AND id <> ?', serverId ?? null, id);
    run(db, 'UPDATE sales SET synced = 1, server_sale_id = ? WHERE id = ?', serverId ?? null, id);
  });
  return { success: true };
}

/** The sale stays unsent; the reason and the moment of the first refusal are kept with it. */
export function markSaleRejected(db: Store, sale: Uploaded, reason: string): IpcResult {
  const sql = 'UPDATE sales SET reject_reason = ?, rejected_at = coalesce(rejected_at, ?) WHERE id = ?';
  change(db, () => {
    run(db, sql, reason, new Date().toISOString(), numberOf(db, sale));
    markSaleNotTaken(db, sale, reason, true);
  });
  return { success: true };
}

/** The server has answered, but neither taken this sale nor refused it for good: it may have booked it all the same. */
export function markSaleNotTaken(
  db: Store,
  sale: Uploaded,
  reason: string,
  isItsOwn: boolean,
): IpcResult & { errors: number } {
  return { success: true, errors: countNotTaken(db, 'sales', numberOf(db, sale), isItsOwn, reason) };
}
