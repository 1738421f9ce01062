import { isStuck } from '../records/sale.ts';
import type { OutboxKind } from './outbox.ts';
import { readRecord } from './record.ts';
import { change, one, run, type Store } from './store.ts';

type Queue = 'sales' | OutboxKind;

/** Presses in a row, or the quick loop after an outage, meet one and the same trouble. */
const APART_MS = 20_000;
const FEW = 3;

const rowsOf = (queue: Queue) => (queue === 'sales' ? 'sales WHERE true' : `outbox WHERE kind = '${queue}'`);

/** Of a waiting record: the server has refused it for good, or answered often enough without taking it. */
export const IS_STUCK = `iif(json_valid(record), record ->> 'rejected_for_good' OR record ->> 'refused', 0)`;

/**
 * Counts an answer of the server that did not take this record, and tells how many there were. A server in trouble
 * takes nothing, which says nothing about one record of many: it must have taken a later one, or hardly any may have
 * come since the latest that it took. A record that is stuck in the end stays in its queue, but in nobody's way.
 */
export function countNotTaken(
  db: Store,
  queue: Queue,
  name: number | string | null,
  reason?: string,
): number {
  const [rows, table, key] = [rowsOf(queue), ...(queue === 'sales' ? ['sales', 'id'] : ['outbox', 'key'])];
  return change(db, () => {
    const sql = `SELECT id, record FROM ${rows} AND synced = 0 AND ${key} = ?`;
    const row = one<{ id: number; record: string }>(db, sql, name);
    const record = readRecord<{ errors?: number; rejected_at?: string }>(row?.record);
    if (!row || !record) return 0;
    const { errors = 0, rejected_at } = record;
    const taken = one<{ latest: number | null }>(db, `SELECT max(id) AS latest FROM ${rows} AND synced = 1`);
    const latest = taken?.latest ?? 0;
    const since = `SELECT count(*) AS count FROM ${rows} AND synced = 0 AND id > ?`;
    const isItsOwn = row.id < latest || one<{ count: number }>(db, since, latest)!.count <= FEW;
    // The clock may have been set back since the first, of which an older program did not note the time.
    const age = Math.abs(Date.now() - Date.parse(rejected_at ?? ''));
    if (!isItsOwn || age < errors * APART_MS) return errors;
    const counted = {
      ...record,
      errors: errors + 1,
      rejected_at: rejected_at ?? new Date().toISOString(),
    };
    const noted = isStuck(counted) ? { ...counted, reject_reason: reason, rejected_for_good: true } : counted;
    run(db, `UPDATE ${table} SET record = ? WHERE id = ?`, JSON.stringify(noted), row.id);
    return counted.errors;
  });
}

export function countStuck(db: Store, queue: Queue): number {
  const sql = `SELECT count(*) AS count FROM ${rowsOf(queue)} AND synced = 0 AND ${IS_STUCK}`;
  return one<{ count: number }>(db, sql)!.count;
}
