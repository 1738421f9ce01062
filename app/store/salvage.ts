import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { type LooseRow, looseRows } from './loose-rows.ts';
import { readJson, readRecord } from './record.ts';

const SQLITE_CORRUPT = 11;
const SQLITE_FULL = 13;
const SQLITE_CONSTRAINT = 19;
const SQLITE_MISMATCH = 20;
const SQLITE_NOTADB = 26;
/** How Windows tells of a block that the disk can't read; other systems call the file corrupt. */
const SQLITE_IOERR_READ = 266;

const extendedCodeOf = (error: unknown) => (error as { errcode?: number } | null)?.errcode ?? 0;
const codeOf = (error: unknown) => extendedCodeOf(error) & 0xff;

export function isDamage(error: unknown): boolean {
  return (
    extendedCodeOf(error) === SQLITE_IOERR_READ || [SQLITE_CORRUPT, SQLITE_NOTADB].includes(codeOf(error))
  );
}

export function isFull(error: unknown): boolean {
  return codeOf(error) === SQLITE_FULL;
}

/** New numbers start this far behind the saved ones: a lost sale's number must not come back as another's. */
const NUMBER_GAP = 100_000;

type Row = Record<string, SQLInputValue>;

/**
 * Copies the rows of a damaged table that can still be read. Reading stops at a damaged page, so it goes on
 * from the table's other end. Answers how many it read but had to leave out.
 */
export function salvage(from: DatabaseSync, to: DatabaseSync, table: string): number {
  const keep = keeper(to, table);
  let leftOut = 0;
  let last = 0;
  const forwards = rowsUntilDamage(from, `SELECT rowid AS at, * FROM ${table} ORDER BY rowid`);
  for (const row of forwards) {
    if (keep(row)) last = Number(row.at);
    else leftOut++;
  }
  for (const row of rowsUntilDamage(
    from,
    `SELECT * FROM ${table} WHERE rowid > ${last} ORDER BY rowid DESC`,
  )) {
    keep(row);
  }
  return leftOut;
}

/** Whatever a damaged file answers with, it only ends the reading. */
function* rowsUntilDamage(from: DatabaseSync, select: string): Generator<Row> {
  try {
    yield* from.prepare(select).iterate();
  } catch {
    // The caller has all that came before.
  }
}

/** Where a loose row belongs. Its second column tells: the origin of a sale, or the kind of another record. */
const TABLE_OF = new Map<unknown, 'sales' | 'outbox'>([
  ['till', 'sales'],
  ['refund', 'outbox'],
  ['debt_payment', 'outbox'],
]);

export const tableOf = ({ values }: LooseRow) => TABLE_OF.get(values[1]);

/**
 * Adds the sales, refunds and repayments that SQLite no longer finds its way to. One that was in truth sent and
 * cleaned up does no harm: the server knows it, and books it once.
 */
export function salvageLoose(file: string, to: DatabaseSync): void {
  const open = (table: string) => ({ columns: columnsOf(to, table), keep: keeper(to, table) });
  const tables = { sales: open('sales'), outbox: open('outbox') };
  for (const loose of looseRows(file)) {
    const table = tableOf(loose);
    if (!table) continue;
    const { columns, keep } = tables[table];
    const row = Object.fromEntries(columns.map((name, at) => [name, loose.values[at] ?? null]));
    keep({ ...row, id: loose.rowid });
  }
}

/** Puts a row into the new table; false for one that is spoilt, or that the table refuses or has already. */
function keeper(to: DatabaseSync, table: string): (row: Row) => boolean {
  const columns = columnsOf(to, table);
  const insert = to.prepare(`INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`);
  return (row) => {
    if (!isWhole(row)) return false;
    try {
      insert.run(...columns.map((name) => row[name] ?? null));
      return true;
    } catch (error) {
      if ([SQLITE_CONSTRAINT, SQLITE_MISMATCH].includes(codeOf(error))) return false;
      throw error;
    }
  };
}

function columnsOf(sql: DatabaseSync, table: string): string[] {
  return sql
    .prepare(`PRAGMA table_info(${table})`)
    .all()
    .map((column) => String(column.name));
}

function isWhole(row: Row): boolean {
  if (typeof row.id === 'number' && !Number.isSafeInteger(row.id)) return false;
  if ('record' in row) return readRecord(row.record) !== null;
  if ('value' in row) return readJson(row.value) !== undefined;
  // A product with a zeroed name has lost its price, too.
  return !Object.values(row).some((value) => typeof value === 'string' && value.includes('\0'));
}

export function skipNumbers(sql: DatabaseSync, table: string): void {
  sql.prepare('DELETE FROM sqlite_sequence WHERE name = ?').run(table);
  sql
    .prepare(`INSERT INTO sqlite_sequence SELECT ?, coalesce(max(rowid), 0) + ${NUMBER_GAP} FROM ${table}`)
    .run(table);
}
