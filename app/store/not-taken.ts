import { isStuck } from '../records/sale.ts';
import type { OutboxKind } from './outbox.ts';
import { readRecord } from './record.ts';
import { change, one, run, type Store } from './store.ts';

type Queue = 'sales' | OutboxKind;

/** Presses in a row, or the quick loop after an outage, meet one and the same trouble. */
const APART_MS = 20_000;
const FEW = 3;
/** A server that still takes nothing may never take these: the shift can't stay open for good. */
const LONG_MS = 3_600_000;

const rowsOf = (queue: Queue) => (queue === 'sales' ? 'sales WHERE true' : `outbox WHERE kind = '${queue}'`);

/** Of a waiting record: the server has refused it for good, or answered often enough without taking it. */
export const IS_STUCK = `iif(json_valid(record), record ->> 'rejected_for_good' OR record ->> 'refused', 0)`;

/**
 * Counts an answer of the server that did not take this record, and tells how many there were. A server in trouble
 * takes nothing, which says nothing about one record of many. So it counts from the first answer that is about this one
 * (`isItsOwn`: the server names it, or takes others), or when hardly any wait since the latest that the server has. A
 * record that is stuck in the end stays in its queue, but in nobody's way.
 */
export function countNotTaken(
  db: Store,
  queue: Queue,
  name: number | string | null,
  isItsOwn: boolean,
  reason?: string,
): number {
  const [rows, table, key] = [rowsOf(queue), ...(queue === 'sales' ? ['sales', 'id'] : ['outbox', 'key'])];
  return change(db, () => {
    const sql = `SELECT id, record FROM ${rows} AND synced = 0 AND ${key} = ?`;
    const row = one<{ id: number; record: string }>(db, sql, name);
    const record = readRecord<{ errors?: number; rejected_at?: string }>(row?.record);
    if (!row || !record) return 0;
    const { errors = 0, rejected_at = new Date().toISOString() } = record;
    // The clock may have been set back since the first.
    const age = Math.abs(Date.now() - Date.parse(rejected_at));
    const counts = errors
      ? age >= errors * APART_MS
      : isItsOwn || age >= LONG_MS || countSinceTaken(db, queue) <= FEW;
    if (!counts && record.rejected_at) return errors;
    const noted = { ...record, errors: errors + Number(counts), rejected_at, reject_reason: reason };
    const kept = isStuck(noted) ? { ...noted, rejected_for_good: true } : noted;
    run(db, `UPDATE ${table} SET record = ? WHERE id = ?`, JSON.stringify(kept), row.id);
    return noted.errors;
  });
}

function countSinceTaken(db: Store, queue: Queue): number {
  const latest = `SELECT coalesce(max(id), 0) FROM ${rowsOf(queue)} AND synced = 1`;
  const sql = `SELECT count(*) AS count FROM ${rowsOf(queue)} AND synced = 0 AND id > (${latest})`;
  return one<{ count: number }>(db, sql)!.count;
}

export function countStuck(db: Store, queue: Queue): number {
  const sql = `SELECT count(*) AS count FROM ${rowsOf(queue)} AND synced = 0 AND ${IS_STUCK}`;
  return one<{ count: number }>(db, sql)!.count;
}
