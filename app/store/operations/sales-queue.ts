import type { IpcResult } from '../../records/result.ts';
import type { UnsyncedSale } from '../../records/sale.ts';
import { readWaiting } from '../set-aside.ts';
import { all, change, one, run, type Store } from '../store.ts';

interface UnsentRow {
  id: number;
  reject_reason: string | null;
  rejected_at: string | null;
  record: string;
}

/** Sales that the server does not have yet, oldest first. */
export function getUnsyncedSales(db: Store): UnsyncedSale[] {
  const sql = 'SELECT id, reject_reason, rejected_at, record FROM sales WHERE synced = 0 ORDER BY id';
  return readWaiting<UnsyncedSale, UnsentRow>(db, 'sales', all(db, sql)).map(
    ({ id, record, ...refusal }) => ({ ...record, ...refusal, id, local_id: id, synced: 0 }),
  );
}

export function getUnsyncedCount(db: Store): number {
  return one<{ count: number }>(db, 'SELECT count(*) AS count FROM sales WHERE synced = 0')!.count;
}

export function markSaleSynced(db: Store, localId: number, serverId?: number | null): IpcResult {
  change(db, () => {
    // The server's own list may have brought this sale already, as a row of its own.
    run(db, 'DELETE FROM sales WHERE server_sale_id = ? AND id <> ?', serverId ?? null, localId);
    run(db, 'UPDATE sales SET synced = 1, server_sale_id = ? WHERE id = ?', serverId ?? null, localId);
  });
  return { success: true };
}

/** The sale stays unsent; the reason and the moment of the first refusal are kept with it. */
export function markSaleRejected(db: Store, localId: number, reason: string): IpcResult {
  const now = new Date().toISOString();
  change(db, () =>
    run(
      db,
      'UPDATE sales SET reject_reason = ?, rejected_at = coalesce(rejected_at, ?) WHERE id = ?',
      reason,
      now,
      localId,
    ),
  );
  return { success: true };
}
