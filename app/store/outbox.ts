import { inTransaction, runSql, type Store, selectAll, selectOne } from './store.ts';
import { setAsideUnreadableRows } from './unreadable-records.ts';

export type OutboxKind = 'refund' | 'debt_payment' | 'cancelled_item' | 'price_check' | 'admin_authorization';

interface OutboxRow {
  id: number;
  key: string | null;
  record: string;
}

export type UnsentRecord<Item> = Item & { local_id: number };

/** Stores a record for its upload and returns its row id. */
export function addToOutbox(db: Store, kind: OutboxKind, record: object, key: string | null = null): number {
  return inTransaction(db, () => {
    runSql(
      db,
      'INSERT INTO outbox (kind, key, created_ms, synced, record) VALUES (?, ?, ?, 0, ?)',
      kind,
      key,
      Date.now(),
      JSON.stringify(record),
    );
    return selectOne<{ id: number }>(db, 'SELECT last_insert_rowid() AS id')!.id;
  });
}

/**
 * The oldest records first. `local_id` is the record's key or, if it has none, its row id. `markSent` takes
 * the same value.
 */
export function unsentRecords<Item>(db: Store, kind: OutboxKind): UnsentRecord<Item>[] {
  const sql = 'SELECT id, key, record FROM outbox WHERE kind = ? AND synced = 0 ORDER BY id';
  return setAsideUnreadableRows<Item, OutboxRow>(db, 'outbox', selectAll<OutboxRow>(db, sql, kind)).map(
    ({ id, key, record }) => ({ ...record, local_id: key ?? id }) as UnsentRecord<Item>,
  );
}

/**
 * Copies the server's ids of sent sales to their unsent refunds. Call this function before these sales are
 * deleted. Otherwise the server could not find the sale of such a refund.
 */
export function copySaleIdsToRefunds(db: Store): void {
  runSql(
    db,
    `UPDATE outbox SET record = json_set(outbox.record, '$.original_sale_id', sales.server_sale_id) FROM sales
     WHERE kind = 'refund' AND outbox.synced = 0 AND sales.server_sale_id IS NOT NULL
       AND sales.local_number = iif(json_valid(outbox.record), outbox.record ->> 'original_receipt', NULL)`,
  );
}

export function countUnsent(db: Store, kind: OutboxKind): number {
  const sql = 'SELECT count(*) AS count FROM outbox WHERE kind = ? AND synced = 0';
  return selectOne<{ count: number }>(db, sql, kind)!.count;
}

export function markSent(
  db: Store,
  kind: OutboxKind,
  column: 'id' | 'key',
  keys: (number | string)[],
  serverId: number | null = null,
): void {
  inTransaction(db, () => {
    for (const key of keys) {
      runSql(
        db,
        `UPDATE outbox SET synced = 1, server_id = ? WHERE kind = ? AND ${column} = ?`,
        serverId,
        kind,
        key,
      );
    }
  });
}
