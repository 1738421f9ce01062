import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { readJson, readRecord } from './json-records.ts';
import { type RawRow, readRawRows } from './raw-rows.ts';

const SQLITE_CORRUPT = 11;
const SQLITE_FULL = 13;
const SQLITE_CONSTRAINT = 19;
const SQLITE_MISMATCH = 20;
const SQLITE_NOTADB = 26;
/**
 * On Windows this error means that the disk can't read a block. On other systems SQLite reports a corrupt
 * file.
 */
const SQLITE_IOERR_READ = 266;

const extendedErrorCode = (error: unknown) => (error as { errcode?: number } | null)?.errcode ?? 0;
const errorCode = (error: unknown) => extendedErrorCode(error) & 0xff;

export function isDamageError(error: unknown): boolean {
  return (
    extendedErrorCode(error) === SQLITE_IOERR_READ ||
    [SQLITE_CORRUPT, SQLITE_NOTADB].includes(errorCode(error))
  );
}

export function isDiskFullError(error: unknown): boolean {
  return errorCode(error) === SQLITE_FULL;
}

/**
 * After a recovery, the ids of new rows start this far after the recovered ones. So a new sale can't get the
 * id of a lost one.
 */
const ROW_ID_GAP = 100_000;

type TableRow = Record<string, SQLInputValue>;

/**
 * Copies the readable rows of a damaged table. Reading stops at a damaged page, so the rest is read backwards
 * from the end of the table. Returns how many of the rows before the damaged page could not be stored.
 */
export function salvageTable(source: DatabaseSync, target: DatabaseSync, table: string): number {
  const insertRow = createRowInserter(target, table);
  let leftOut = 0;
  let lastRowId = 0;
  const forwards = rowsUntilDamage(source, `SELECT rowid AS at, * FROM ${table} ORDER BY rowid`);
  for (const row of forwards) {
    if (insertRow(row)) lastRowId = Number(row.at);
    else leftOut++;
  }
  for (const row of rowsUntilDamage(
    source,
    `SELECT * FROM ${table} WHERE rowid > ${lastRowId} ORDER BY rowid DESC`,
  )) {
    insertRow(row);
  }
  return leftOut;
}

/** Reading a damaged file can fail with any error. This only ends the reading. */
function* rowsUntilDamage(source: DatabaseSync, select: string): Generator<TableRow> {
  try {
    yield* source.prepare(select).iterate();
  } catch {
    // The caller already has the rows before the error.
  }
}

/**
 * The table of a raw row, by the value in its second column. This column is the origin of a sale, or the kind
 * of another record.
 */
const TABLE_BY_SECOND_COLUMN = new Map<unknown, 'sales' | 'outbox'>([
  ['till', 'sales'],
  ['refund', 'outbox'],
  ['debt_payment', 'outbox'],
]);

export const moneyTableOf = ({ values }: RawRow) => TABLE_BY_SECOND_COLUMN.get(values[1]);

/**
 * Adds sales, refunds and repayments that SQLite can no longer find. This can bring back a record that was
 * deleted after its upload. It does no harm, because the server books each record only once.
 */
export function salvageRawRows(file: string, target: DatabaseSync): void {
  const prepareTable = (table: string) => ({
    columns: columnsOf(target, table),
    insertRow: createRowInserter(target, table),
  });
  const tables = { sales: prepareTable('sales'), outbox: prepareTable('outbox') };
  for (const raw of readRawRows(file)) {
    const table = moneyTableOf(raw);
    if (!table) continue;
    const { columns, insertRow } = tables[table];
    const row = Object.fromEntries(columns.map((name, at) => [name, raw.values[at] ?? null]));
    insertRow({ ...row, id: raw.rowid });
  }
}

/**
 * The returned function stores a row in the new table. It returns false if the row is damaged, if the table
 * does not accept it, or if the table already has it.
 */
function createRowInserter(target: DatabaseSync, table: string): (row: TableRow) => boolean {
  const columns = columnsOf(target, table);
  const insert = target.prepare(`INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`);
  return (row) => {
    if (!isRowIntact(row)) return false;
    try {
      insert.run(...columns.map((name) => row[name] ?? null));
      return true;
    } catch (error) {
      if ([SQLITE_CONSTRAINT, SQLITE_MISMATCH].includes(errorCode(error))) return false;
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

function isRowIntact(row: TableRow): boolean {
  if (typeof row.id === 'number' && !Number.isSafeInteger(row.id)) return false;
  if ('record' in row) return readRecord(row.record) !== null;
  if ('value' in row) return readJson(row.value) !== undefined;
  // This row is a product. If a text in it has zero bytes, a part of the row was erased, perhaps also the
  // price.
  return !Object.values(row).some((value) => typeof value === 'string' && value.includes('\0'));
}

export function leaveRowIdGap(sql: DatabaseSync, table: string): void {
  sql.prepare('DELETE FROM sqlite_sequence WHERE name = ?').run(table);
  sql
    .prepare(`INSERT INTO sqlite_sequence SELECT ?, coalesce(max(rowid), 0) + ${ROW_ID_GAP} FROM ${table}`)
    .run(table);
}
