/** Money records in the write-ahead log that SQLite passes over: a bad spot ends its reading, and all behind is lost. */
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { errorText } from '../records/result.ts';
import { type LooseRow, looseRows } from './loose-rows.ts';
import { isMoney, salvageLoose, skipNumbers } from './salvage.ts';

/** To be read before SQLite opens the file, and writes over them. */
export function unseenMoney(file: string): LooseRow[] {
  const found: LooseRow[] = [];
  if (!existsSync(file) || !existsSync(`${file}-wal`)) return found;
  for (const row of looseRows(file, true)) if (isMoney(row)) found.push(row);
  return found;
}

/** The rest of the file is sound or repaired by now, so they only join it. */
export function keepUnseen(sql: DatabaseSync, rows: LooseRow[], file: string): void {
  sql.exec('BEGIN IMMEDIATE');
  try {
    const added = salvageLoose(rows, sql);
    if (added > 0) {
      for (const table of ['sales', 'outbox']) skipNumbers(sql, table);
      const note = { file: basename(file), damage: 'write-ahead log', at: new Date().toISOString(), added };
      sql
        .prepare(`INSERT OR IGNORE INTO settings (key, value) VALUES ('recovery', ?)`)
        .run(JSON.stringify(note));
    }
    sql.exec('COMMIT');
  } catch (error) {
    // The till sells with what it has.
    console.error('Записи из журнала базы не сохранены:', errorText(error));
    if (sql.isTransaction) sql.exec('ROLLBACK');
  }
}
