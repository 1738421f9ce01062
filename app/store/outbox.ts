import { readWaiting } from './set-aside.ts';
import { all, change, one, run, type Store } from './store.ts';

export type OutboxKind = 'refund' | 'debt_payment' | 'cancelled_item' | 'price_check' | 'admin_authorization';

interface Row {
  id: number;
  key: string | null;
  record: string;
}

export type Waiting<Item> = Item & { local_id: number };

/** Keeps a record for its upload and answers its number. */
export function send(db: Store, kind: OutboxKind, record: object, key: string | null = null): number {
  return change(db, () => {
    run(
      db,
      'INSERT INTO outbox (kind, key, created_ms, synced, record) VALUES (?, ?, ?, 0, ?)',
      kind,
      key,
      Date.now(),
      JSON.stringify(record),
    );
    return one<{ id: number }>(db, 'SELECT last_insert_rowid() AS id')!.id;
  });
}

/** Oldest first, each with the `local_id` by which it is marked as sent: its own key or else its number. */
export function waiting<Item>(db: Store, kind: OutboxKind): Waiting<Item>[] {
  const sql = 'SELECT id, key, record FROM outbox WHERE kind = ? AND synced = 0 ORDER BY id';
  return readWaiting<Item, Row>(db, 'outbox', all<Row>(db, sql, kind)).map(
    ({ id, key, record }) => ({ ...record, local_id: key ?? id }) as Waiting<Item>,
  );
}

/** A sale made here gets its id with its upload. Before sent sales are removed, their waiting refunds take it over. */
export function handSaleIdsToRefunds(db: Store): void {
  run(
    db,
    `UPDATE outbox SET record = json_set(outbox.record, '$.original_sale_id', sales.server_sale_id) FROM sales
     WHERE kind = 'refund' AND outbox.synced = 0 AND sales.server_sale_id IS NOT NULL
       AND sales.local_number = iif(json_valid(outbox.record), outbox.record ->> 'original_receipt', NULL)`,
  );
}

export function countWaiting(db: Store, kind: OutboxKind): number {
  const sql = 'SELECT count(*) AS count FROM outbox WHERE kind = ? AND synced = 0';
  return one<{ count: number }>(db, sql, kind)!.count;
}

export function markSent(
  db: Store,
  kind: OutboxKind,
  by: 'id' | 'key',
  names: (number | string)[],
  serverId: number | null = null,
): void {
  change(db, () => {
    for (const name of names) {
      run(
        db,
        `UPDATE outbox SET synced = 1, server_id = ? WHERE kind = ? AND ${by} = ?`,
        serverId,
        kind,
        name,
      );
    }
  });
}
