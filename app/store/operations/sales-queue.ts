import type { IpcResult } from '../../records/result.ts';
import type { UnsyncedSale } from '../../records/sale.ts';
import { readWaiting } from '../set-aside.ts';
import { all, change, one, run, type Store } from '../store.ts';
import { numberOf, type Uploaded } from '../uploaded.ts';

interface UnsentRow {
  id: number;
  operation_id: string | null;
  record: string;
}

/** Sales that the server does not have yet, oldest first. */
export function getUnsyncedSales(db: Store): UnsyncedSale[] {
  const sql = 'SELECT id, operation_id, record FROM sales WHERE synced = 0 ORDER BY id';
  return readWaiting<UnsyncedSale, UnsentRow>(db, 'sales', all(db, sql)).map(
    ({ id, operation_id, record }) => ({
      reject_reason: null,
      rejected_at: null,
      ...record,
      // A spoilt record may have lost it.
      operation_id: record.operation_id ?? operation_id ?? undefined,
      id,
      local_id: id,
      synced: 0,
    }),
  );
}

export function getUnsyncedCount(db: Store): number {
  return one<{ count: number }>(db, 'SELECT count(*) AS count FROM sales WHERE synced = 0')!.count;
}

export function markSaleSynced(db: Store, sale: Uploaded, serverId?: number | null): IpcResult {
  change(db, () => {
    const id = numberOf(db, sale);
    if (id === null) return;
    // The server's own list may have brought this sale already, as a row of its own.
    run(db, 'DELETE FROM sales WHERE server_sale_id = ? AND id <> ?', serverId ?? null, id);
    run(db, 'UPDATE sales SET synced = 1, server_sale_id = ? WHERE id = ?', serverId ?? null, id);
    db.balanceChanges++;
  });
  return { success: true };
}
