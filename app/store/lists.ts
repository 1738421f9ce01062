import { setImmediate as nextTurn } from 'node:timers/promises';
import { readRecord, rowsWithReadableRecords } from './json-records.ts';
import { getSetting, inTransaction, runSql, type Store, selectAll, selectOne } from './store.ts';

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

/** One record of a list, with the values by which it can be found. */
export interface ListEntry {
  record: object;
  id?: number;
  code?: string | null;
  phone?: string | null;
  words?: string | null;
}

interface RecordRow {
  record: string;
}

const readRecords = <Item>(rows: RecordRow[]): Item[] =>
  rowsWithReadableRecords<Item>(rows).map(({ record }) => record);

/**
 * There are too many members to replace them in one step. So there are two lists of members: one is in use
 * while the next one is written. This function returns the one in use.
 */
export function currentMemberList(db: Store): 'member' | 'member_b' {
  return getSetting(db, 'members') ?? 'member';
}

export function replaceList(db: Store, kind: ListKind, entries: ListEntry[]): void {
  inTransaction(db, () => {
    runSql(db, 'DELETE FROM lists WHERE kind = ?', kind);
    appendToList(db, kind, entries);
  });
}

export function appendToList(db: Store, kind: ListKind, entries: ListEntry[]): void {
  const sql = 'INSERT INTO lists (kind, id, code, phone, words, record) VALUES (?, ?, ?, ?, ?, ?)';
  for (const { record, id = null, code = null, phone = null, words = null } of entries) {
    runSql(db, sql, kind, id, code, phone, words, JSON.stringify(record));
  }
}

/**
 * Deletes a long list that is not in use. It is deleted in steps, so that a sale can be saved between them.
 */
export async function clearListInSteps(db: Store, kind: ListKind): Promise<void> {
  const sql = 'DELETE FROM lists WHERE position IN (SELECT position FROM lists WHERE kind = ? LIMIT 1000)';
  while (inTransaction(db, () => runSql(db, sql, kind), false) > 0) await nextTurn();
}

/** The records in their stored order. With `code`, only the records with this code. */
export function readList<Item>(db: Store, kind: ListKind, code?: string): Item[] {
  const rows =
    code === undefined
      ? selectAll<RecordRow>(db, 'SELECT record FROM lists WHERE kind = ? ORDER BY position', kind)
      : selectAll<RecordRow>(
          db,
          'SELECT record FROM lists WHERE kind = ? AND code = ? ORDER BY position',
          kind,
          code,
        );
  return readRecords(rows);
}

/** The records whose search text contains all these words. */
export function searchList<Item>(db: Store, kind: ListKind, words: string[], limit = -1): Item[] {
  const wordConditions = words.map(() => 'AND instr(words, ?)').join(' ');
  const rows = selectAll<RecordRow>(
    db,
    `SELECT record FROM lists WHERE kind = ? ${wordConditions} ORDER BY position LIMIT ?`,
    kind,
    ...words,
    limit,
  );
  return readRecords(rows);
}

export function findInList<Item>(
  db: Store,
  kind: ListKind,
  column: 'id' | 'code' | 'phone',
  value: number | string,
): Item | null {
  const row = selectOne<RecordRow>(
    db,
    `SELECT record FROM lists WHERE kind = ? AND ${column} = ?`,
    kind,
    value,
  );
  return readRecord<Item>(row?.record);
}

export function countListEntries(db: Store, kind: ListKind): number {
  return selectOne<{ count: number }>(db, 'SELECT count(*) AS count FROM lists WHERE kind = ?', kind)!.count;
}

/** Adds `amount` to a number in one record, for example to a customer's debt. */
export function addToListField(db: Store, kind: ListKind, id: number, field: string, amount: number): void {
  runSql(
    db,
    `UPDATE lists SET record = json_set(record, ?2, round(coalesce(json_extract(record, ?2), 0) + ?3, 2))
     WHERE kind = ?1 AND id = ?4 AND json_valid(record)`,
    kind,
    `$.${field}`,
    amount,
    id,
  );
}

export function setListField(
  db: Store,
  kind: ListKind,
  id: number,
  field: string,
  value: number | string,
): void {
  inTransaction(db, () =>
    runSql(
      db,
      'UPDATE lists SET record = json_set(record, ?, ?) WHERE kind = ? AND id = ? AND json_valid(record)',
      `$.${field}`,
      value,
      kind,
      id,
    ),
  );
}
