import { existsSync, statSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { readRawRows } from './raw-rows.ts';
import { moneyTableOf } from './salvage.ts';

/**
 * Whether the write-ahead log holds money records that SQLite would not read. SQLite stops reading the log at
 * a damaged place, and its next write overwrites everything after it. So call this function before SQLite
 * opens the file for writing.
 */
export function hasHiddenMoneyRecords(file: string): boolean {
  if (!existsSync(file) || !existsSync(`${file}-wal`)) return false;
  const rows = [...readRawRows(file, true)].filter(moneyTableOf);
  if (rows.length === 0 || statSync(file).size === 0) return rows.length > 0;
  const sql = new DatabaseSync(file, { readOnly: true });
  try {
    return rows.some((row) => !sql.prepare(`SELECT 1 FROM ${moneyTableOf(row)} WHERE id = ?`).get(row.rowid));
  } catch {
    return true;
  } finally {
    sql.close();
  }
}
