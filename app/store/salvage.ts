import type { DatabaseSync, SQLOutputValue, StatementSync } from 'node:sqlite';

const SQLITE_CORRUPT = 11;
const SQLITE_FULL = 13;
const SQLITE_NOTADB = 26;

export function isDamage(error: unknown): boolean {
  return [SQLITE_CORRUPT, SQLITE_NOTADB].includes(codeOf(error));
}

export function isFull(error: unknown): boolean {
  return codeOf(error) === SQLITE_FULL;
}

function codeOf(error: unknown): number {
  return ((error as { errcode?: number } | null)?.errcode ?? 0) & 0xff;
}

/** New numbers start this far behind the saved ones: a lost sale's number must not come back as another's. */
const NUMBER_GAP = 100_000;

/**
 * Copies the rows of a damaged table that can still be read, and answers how many. Reading stops at a
 * damaged page, so it goes on from the table's other end; with `each`, what lies between is tried row by row.
 */
export function salvage(from: DatabaseSync, to: DatabaseSync, table: string, each: boolean): number {
  const known = columnsOf(from, table);
  const columns = columnsOf(to, table).filter((name) => known.includes(name));
  if (!columns.length) return 0;
  const insert = to.prepare(
    `INSERT OR REPLACE INTO ${table} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`,
  );
  const select = `SELECT rowid AS at, ${columns.join()} FROM ${table}`;
  let saved = 0;

  function save(row: Record<string, SQLOutputValue>): void {
    if (!isWhole(row.record)) return;
    insert.run(...columns.map((name) => row[name]!));
    saved++;
  }

  /** Answers the last row that it could read, and whether it came to the end. */
  function saveInOrder(statement: StatementSync): { last: number | null; complete: boolean } {
    let last: number | null = null;
    try {
      for (const row of statement.iterate()) {
        save(row);
        last = Number(row.at);
      }
      return { last, complete: true };
    } catch (error) {
      if (!isDamage(error)) throw error;
      return { last, complete: false };
    }
  }

  const forwards = saveInOrder(from.prepare(`${select} ORDER BY rowid`));
  if (!forwards.complete) {
    const rest = `${select} WHERE rowid > ${forwards.last ?? 0} ORDER BY rowid DESC`;
    const backwards = saveInOrder(from.prepare(rest));
    if (each) {
      const row = from.prepare(`${select} WHERE rowid = ?`);
      const end = backwards.last ?? lastNumber(from, table);
      for (let at = (forwards.last ?? 0) + 1; at < end; at++) {
        try {
          const found = row.get(at);
          if (found) save(found);
        } catch (error) {
          if (!isDamage(error)) throw error;
        }
      }
    }
  }
  if (each) skipNumbers(to, table);
  return saved;
}

function columnsOf(sql: DatabaseSync, table: string): string[] {
  return sql
    .prepare(`PRAGMA table_info(${table})`)
    .all()
    .map((column) => String(column.name));
}

function isWhole(record: unknown): boolean {
  try {
    if (typeof record === 'string') JSON.parse(record);
    return true;
  } catch {
    return false;
  }
}

function lastNumber(sql: DatabaseSync, table: string): number {
  try {
    const row = sql.prepare('SELECT seq FROM sqlite_sequence WHERE name = ?').get(table);
    return Number(row?.seq ?? 0) + 1;
  } catch (error) {
    if (!isDamage(error)) throw error;
    return 0;
  }
}

function skipNumbers(sql: DatabaseSync, table: string): void {
  const { last } = sql.prepare(`SELECT max(rowid) AS last FROM ${table}`).get()!;
  sql.prepare('DELETE FROM sqlite_sequence WHERE name = ?').run(table);
  sql.prepare('INSERT INTO sqlite_sequence VALUES (?, ?)').run(table, Number(last ?? 0) + NUMBER_GAP);
}
