import { existsSync, renameSync, rmSync } from 'node:fs';
import { basename } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { isDamage, salvage } from './salvage.ts';
import { migrate } from './schema.ts';

/** What only this till knows. Of everything else the server has the original. */
const MONEY_TABLES = ['sales', 'outbox', 'held_receipts'];
const OTHER_TABLES = ['settings', 'lists', 'bundle_parts', 'products_a', 'products_b'];
/** With these the server would send only what changed since, though part of the catalogue may be lost. */
const CATALOGUE_MARKS = ['products_hash', 'products_mark', 'stock_mark'];

/** Opens or creates the file. A damaged one is set aside, and what can be read of it goes into a new one. */
export function openSound(file: string): DatabaseSync {
  finishRecovery(file);
  let damage: string;
  try {
    const sql = connect(file);
    const { quick_check } = sql.prepare('PRAGMA quick_check(1)').get() as { quick_check: string };
    if (quick_check === 'ok') return sql;
    damage = quick_check;
    sql.close();
  } catch (error) {
    if (!isDamage(error)) throw error;
    damage = (error as Error).message;
  }
  recover(file, damage);
  finishRecovery(file);
  return connect(file);
}

function connect(file: string): DatabaseSync {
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

function recover(file: string, damage: string): void {
  const unfinished = `${recovered(file)}.new`;
  for (const part of ['', '-wal', '-shm']) rmSync(unfinished + part, { force: true });
  const note: Record<string, unknown> = { file: basename(file), damage, at: new Date().toISOString() };
  const to = connect(unfinished);
  const from = new DatabaseSync(file);
  to.exec('BEGIN');
  for (const table of [...MONEY_TABLES, ...OTHER_TABLES]) {
    try {
      note[table] = salvage(from, to, table, MONEY_TABLES.includes(table));
    } catch (error) {
      if (!isDamage(error)) throw error;
    }
  }
  from.close();
  for (const mark of CATALOGUE_MARKS) to.prepare('DELETE FROM settings WHERE key = ?').run(mark);
  to.prepare('INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)').run(
    'recovery',
    JSON.stringify(note),
  );
  to.exec('COMMIT');
  to.close();
  renameSync(unfinished, recovered(file));
}

/** A file of this name is complete and waits to take the damaged one's place. */
const recovered = (file: string) => file.replace(/\.db$/, '.recovered.db');

/** Swaps the files. A crash in between changes nothing: the next start goes on from there. */
function finishRecovery(file: string): void {
  if (!existsSync(recovered(file))) return;
  const aside = file.replace(/\.db$/, `.damaged-${new Date().toISOString().replace(/\W/g, '-')}.db`);
  for (const part of ['-wal', '']) {
    if (existsSync(file + part)) renameSync(file + part, aside + part);
  }
  rmSync(`${file}-shm`, { force: true });
  renameSync(recovered(file), file);
}
