import type { IpcResult } from '../../records/result.ts';
import type { UnsyncedSale } from '../../records/sale.ts';
import { inTransaction, runSql, type Store, selectAll, selectOne } from '../store.ts';
import { setAsideUnreadableRows } from '../unreadable-records.ts';
import { findSaleId, type UploadedRecord } from '../uploaded-record.ts';

interface UnsentRow {
  id: number;
  operation_id: string | null;
  record: string;
}

/** Sales that the server does not have yet, oldest first. */
export function getUnsyncedSales(db: Store): UnsyncedSale[] {
  const sql = 'SELECT id, operation_id, record FROM sales WHERE synced = 0 ORDER BY id';
  return setAsideUnreadableRows<UnsyncedSale, UnsentRow>(db, 'sales', selectAll(db, sql)).map(
    ({ id, operation_id, record }) => ({
      reject_reason: null,
      rejected_at: null,
      ...record,
      // A damaged record may lack its operation id. The column still has it.
      operation_id: record.operation_id ?? operation_id ?? undefined,
      id,
      local_id: id,
      synced: 0,
    }),
  );
}

export function getUnsyncedCount(db: Store): number {
  return selectOne<{ count: number }>(db, 'SELECT count(*) AS count FROM sales WHERE synced = 0')!.count;
}

export function markSaleSynced(db: Store, sale: UploadedRecord, serverId?: number | null): IpcResult {
  inTransaction(db, () => {
    const id = findSaleId(db, sale);
    if (id === null) return;
    // The server's list of sales may have brought this sale already, as a second row.
    runSql(db, 'DELETE FROM sales WHERE server_sale_id = ? AND id <> ?', serverId ?? null, id);
    runSql(db, 'UPDATE sales SET synced = 1, server_sale_id = ? WHERE id = ?', serverId ?? null, id);
    db.balanceChanges++;
  });
  return { success: true };
}
