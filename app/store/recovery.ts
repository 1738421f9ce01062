import { existsSync, renameSync, rmSync, statSync } from 'node:fs';
import { basename } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { errorText } from '../records/result.ts';
import { hasHiddenMoneyRecords } from './hidden-records.ts';
import { isDamageError, isDiskFullError, leaveRowIdGap, salvageRawRows, salvageTable } from './salvage.ts';
import { CATALOGUE_MARKS, migrate } from './schema.ts';

/** Tables with sales, other money records and parked receipts. The server may not have them yet. */
const MONEY_TABLES = ['sales', 'outbox', 'held_receipts'];
/** Most of the data in these tables come from the server, so the till can download them again. */
const OTHER_TABLES = ['settings', 'lists', 'bundle_parts', 'products_a', 'products_b'];

/**
 * Opens or creates the database file. A damaged file is renamed, and everything readable in it is copied into
 * a new file.
 */
export function openOrRecover(file: string): DatabaseSync {
  finishRecovery(file);
  let sql: DatabaseSync | undefined;
  let damage = 'write-ahead log';
  try {
    if (!hasHiddenMoneyRecords(file)) {
      sql = openAndMigrate(file);
      damage = String(sql.prepare('PRAGMA integrity_check(1)').get()?.integrity_check);
      if (damage === 'ok') return sql;
    }
  } catch (error) {
    if (!isDamageError(error)) {
      sql?.close();
      throw error;
    }
    damage = errorText(error);
  }
  // Close the file first, because Windows does not rename an open file.
  sql?.close();
  recoverFile(file, damage);
  finishRecovery(file);
  return openAndMigrate(file);
}

function openAndMigrate(file: string): DatabaseSync {
  const sql = new DatabaseSync(file, { timeout: 5000 });
  try {
    sql.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA cache_size = -65536');
    migrate(sql);
    return sql;
  } catch (error) {
    sql.close();
    throw error;
  }
}

function recoverFile(file: string, damage: string): void {
  const unfinishedFile = `${recoveredFile(file)}.new`;
  for (const part of ['', '-wal', '-shm']) rmSync(unfinishedFile + part, { force: true });
  const target = openAndMigrate(unfinishedFile);
  try {
    const note = {
      file: basename(file),
      damage,
      at: new Date().toISOString(),
      ...copyReadableRows(file, target),
    };
    for (const table of MONEY_TABLES) leaveRowIdGap(target, table);
    // A part of the catalogue may be lost. Without these marks, the till downloads all of it again.
    for (const mark of CATALOGUE_MARKS) target.prepare('DELETE FROM settings WHERE key = ?').run(mark);
    // The name of the catalogue table in use may be lost. If `products_b` has rows, the till uses this table.
    target.exec(
      `INSERT OR IGNORE INTO settings (key, value) SELECT 'catalogue', '"products_b"' FROM products_b LIMIT 1`,
    );
    // The same for the two lists of members: if `member_b` has records, the till uses this list.
    target.exec(
      `INSERT OR IGNORE INTO settings (key, value) SELECT 'members', '"member_b"' FROM lists WHERE kind = 'member_b' LIMIT 1`,
    );
    target
      .prepare(`INSERT OR REPLACE INTO settings (key, value) VALUES ('recovery', ?)`)
      .run(JSON.stringify(note));
  } finally {
    target.close();
  }
  renameSync(unfinishedFile, recoveredFile(file));
}

/**
 * Returns how many rows each table has now, and which steps have failed. A failed step does not stop the
 * others. In the worst case the till starts with an empty file, and the damaged one stays in the same folder.
 */
function copyReadableRows(file: string, target: DatabaseSync): Record<string, unknown> {
  const failed: Record<string, string> = {};
  let left_out = 0;

  function runStep(name: string, work: () => void): void {
    target.exec('BEGIN');
    try {
      work();
      target.exec('COMMIT');
    } catch (error) {
      if (target.isTransaction) target.exec('ROLLBACK');
      // If the disk is full before all money records are copied, stop the recovery. The next start tries it
      // again. Until then, the till could not save sales anyway.
      if (isDiskFullError(error) && !OTHER_TABLES.includes(name)) throw error;
      failed[name] = errorText(error);
    }
  }

  const copyTable = (table: string) =>
    runStep(table, () => {
      // Do not open an empty file: SQLite would delete its log, which may still have all records.
      if (statSync(file).size === 0) return;
      const source = new DatabaseSync(file, { readOnly: true, defensive: false });
      try {
        // With this setting SQLite also reads a file that is shorter than its header says.
        source.exec('PRAGMA writable_schema = ON');
        left_out += salvageTable(source, target, table);
      } finally {
        source.close();
      }
    });

  MONEY_TABLES.forEach(copyTable);
  runStep('loose_rows', () => salvageRawRows(file, target));
  OTHER_TABLES.forEach(copyTable);
  const counts = [...MONEY_TABLES, ...OTHER_TABLES].map((table) => [
    table,
    target.prepare(`SELECT count(*) AS count FROM ${table}`).get()!.count,
  ]);
  return { ...Object.fromEntries(counts), left_out, ...(Object.keys(failed).length > 0 && { failed }) };
}

/** A file with this name is a complete recovery. It only has to replace the damaged file. */
const recoveredFile = (file: string) => file.replace(/\.db$/, '.recovered.db');

/**
 * Replaces the damaged file by the recovered one. If the program stops in between, the next start continues.
 */
function finishRecovery(file: string): void {
  if (!existsSync(recoveredFile(file))) return;
  const damagedFile = file.replace(/\.db$/, `.damaged-${new Date().toISOString().replace(/\W/g, '-')}.db`);
  for (const part of ['-wal', '']) {
    if (existsSync(file + part)) renameSync(file + part, damagedFile + part);
  }
  rmSync(`${file}-shm`, { force: true });
  renameSync(recoveredFile(file), file);
}
