import { existsSync, renameSync, rmSync, statSync } from 'node:fs';
import { basename } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { errorText } from '../records/result.ts';
import { hasHiddenMoneyRecords } from './hidden-records.ts';
import { isDamageError, isDiskFullError, salvageRawRows, salvageTable, skipRowNumbers } from './salvage.ts';
import { CATALOGUE_MARKS, migrate } from './schema.ts';

/** What only this till knows. Of everything else the server has the original. */
const MONEY_TABLES = ['sales', 'outbox', 'held_receipts'];
const OTHER_TABLES = ['settings', 'lists', 'bundle_parts', 'products_a', 'products_b'];

/** Opens or creates the file. A damaged one is set aside, and what can be read of it goes into a new one. */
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
  // Windows does not rename a file that is open.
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
    for (const table of MONEY_TABLES) skipRowNumbers(target, table);
    // Part of the catalogue may be lost.
    for (const mark of CATALOGUE_MARKS) target.prepare('DELETE FROM settings WHERE key = ?').run(mark);
    // Which of the two tables is in force may have been lost.
    target.exec(
      `INSERT OR IGNORE INTO settings (key, value) SELECT 'catalogue', '"products_b"' FROM products_b LIMIT 1`,
    );
    // The same for the two lists of members.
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
 * Answers how many rows each table has got, and what was given up. A step that fails is given up by itself: at
 * worst the till begins with an empty file, and the old one stays beside it.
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
      // No sale could be saved on a full disk anyway: better to try again, once there is room.
      if (isDiskFullError(error) && !OTHER_TABLES.includes(name)) throw error;
      failed[name] = errorText(error);
    }
  }

  const copyTable = (table: string) =>
    runStep(table, () => {
      // Of an empty file SQLite deletes the log, where all may still lie.
      if (statSync(file).size === 0) return;
      const source = new DatabaseSync(file, { readOnly: true, defensive: false });
      try {
        // Only like this does SQLite read a file that is shorter than its header says.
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

/** A file of this name is complete and waits to take the damaged one's place. */
const recoveredFile = (file: string) => file.replace(/\.db$/, '.recovered.db');

/** Swaps the files. A crash in between changes nothing: the next start goes on from there. */
function finishRecovery(file: string): void {
  if (!existsSync(recoveredFile(file))) return;
  const damagedFile = file.replace(/\.db$/, `.damaged-${new Date().toISOString().replace(/\W/g, '-')}.db`);
  for (const part of ['-wal', '']) {
    if (existsSync(file + part)) renameSync(file + part, damagedFile + part);
  }
  rmSync(`${file}-shm`, { force: true });
  renameSync(recoveredFile(file), file);
}
