import { setImmediate as nextTurn } from 'node:timers/promises';
import { readable, readRecord } from './record.ts';
import { all, change, getSetting, one, run, type Store } from './store.ts';

export type ListKind =
  | 'cashier'
  | 'admin'
  | 'customer'
  | 'member'
  | 'member_b'
  | 'bank_account'
  | 'quick_category'
  | 'quick_product'
  | 'article';

/** One record of a list, with what it is looked up by besides its place. */
export interface Entry {
  record: object;
  id?: number;
  code?: string | null;
  phone?: string | null;
  words?: string | null;
}

interface Stored {
  record: string;
}

const read = <Item>(rows: Stored[]): Item[] => readable<Item>(rows).map(({ record }) => record);

/** The members are too many for one step: like the catalogue, they live under two names in turn. */
export function membersInForce(db: Store): 'member' | 'member_b' {
  return getSetting(db, 'members') ?? 'member';
}

export function replaceList(db: Store, kind: ListKind, entries: Entry[]): void {
  change(db, () => {
    run(db, 'DELETE FROM lists WHERE kind = ?', kind);
    appendToList(db, kind, entries);
  });
}

export function appendToList(db: Store, kind: ListKind, entries: Entry[]): void {
  const sql = 'INSERT INTO lists (kind, id, code, phone, words, record) VALUES (?, ?, ?, ?, ?, ?)';
  for (const { record, id = null, code = null, phone = null, words = null } of entries) {
    run(db, sql, kind, id, code, phone, words, JSON.stringify(record));
  }
}

/** For a long list that is not in force: a sale can be saved between any two steps. */
export async function clearListInTurns(db: Store, kind: ListKind): Promise<void> {
  const sql = 'DELETE FROM lists WHERE position IN (SELECT position FROM lists WHERE kind = ? LIMIT 1000)';
  while (change(db, () => run(db, sql, kind), false) > 0) await nextTurn();
}

/** The whole list in its order, or what `code` narrows it to. */
export function readList<Item>(db: Store, kind: ListKind, code?: string): Item[] {
  const rows =
    code === undefined
      ? all<Stored>(db, 'SELECT record FROM lists WHERE kind = ? ORDER BY position', kind)
      : all<Stored>(db, 'SELECT record FROM lists WHERE kind = ? AND code = ? ORDER BY position', kind, code);
  return read(rows);
}

/** Records whose words hold all those asked for. */
export function searchList<Item>(db: Store, kind: ListKind, words: string[], limit = -1): Item[] {
  const holdsAll = words.map(() => 'AND instr(words, ?)').join(' ');
  const rows = all<Stored>(
    db,
    `SELECT record FROM lists WHERE kind = ? ${holdsAll} ORDER BY position LIMIT ?`,
    kind,
    ...words,
    limit,
  );
  return read(rows);
}

export function findInList<Item>(
  db: Store,
  kind: ListKind,
  by: 'id' | 'code' | 'phone',
  value: number | string,
): Item | null {
  const row = one<Stored>(db, `SELECT record FROM lists WHERE kind = ? AND ${by} = ?`, kind, value);
  return readRecord<Item>(row?.record);
}

export function countList(db: Store, kind: ListKind): number {
  return one<{ count: number }>(db, 'SELECT count(*) AS count FROM lists WHERE kind = ?', kind)!.count;
}

/** Adds to a number of one record, for instance to a customer's debt. */
export function addInList(db: Store, kind: ListKind, id: number, field: string, amount: number): void {
  run(
    db,
    `UPDATE lists SET record = json_set(record, ?2, round(coalesce(json_extract(record, ?2), 0) + ?3, 2))
     WHERE kind = ?1 AND id = ?4 AND json_valid(record)`,
    kind,
    `$.${field}`,
    amount,
    id,
  );
}

export function setInList(db: Store, kind: ListKind, id: number, field: string, value: number): void {
  change(db, () =>
    run(
      db,
      'UPDATE lists SET record = json_set(record, ?, ?) WHERE kind = ? AND id = ? AND json_valid(record)',
      `$.${field}`,
      value,
      kind,
      id,
    ),
  );
}
