import type { DatabaseSync, SQLInputValue, StatementSync } from 'node:sqlite';
import type { Promo } from '../records/product.ts';
import { errorText } from '../records/result.ts';
import { readJson } from './json-records.ts';
import { openOrRecover } from './recovery.ts';
import { isDamageError, isDiskFullError } from './salvage.ts';

export type CatalogueTable = 'products_a' | 'products_b';

/** A change of one product's stock by a signed amount. */
export interface StockMove {
  productId: number;
  delta: number;
}

/** An open local database: what every operation gets as its first argument. */
export interface Store {
  sql: DatabaseSync;
  prepared: Map<string, StatementSync>;
  /** The catalogue in force; a new one is written into the other table. */
  catalogueTable: CatalogueTable;
  /** Stock changes made while a new catalogue is being written, to be repeated on it; else null. */
  movesToRepeat: StockMove[] | null;
  /** Settles when the last asked change of the catalogue is done: they run one after the other. */
  catalogueWork: Promise<unknown>;
  /** The promotions by product, once somebody asked. */
  promotions: Map<number, Promo> | null;
  /** Grows when the server may have changed a member's balance. A list from before the change is outdated. */
  balanceChanges: number;
  /** Open save batches of all callers together. */
  openBatches: number;
  /** Some commit may not have reached the disk yet. */
  hasUnflushedCommits: boolean;
  flushesEachCommit: boolean;
  /** An operation ran into a damaged page. Only a new start repairs the file. */
  isDamaged: boolean;
}

export function openStore(file: string): Store {
  const db: Store = {
    sql: openOrRecover(file),
    prepared: new Map(),
    catalogueTable: 'products_a',
    movesToRepeat: null,
    catalogueWork: Promise.resolve(),
    promotions: null,
    balanceChanges: 0,
    openBatches: 0,
    hasUnflushedCommits: false,
    flushesEachCommit: true,
    isDamaged: false,
  };
  db.catalogueTable = getSetting(db, 'catalogue') ?? 'products_a';
  return db;
}

export function closeStore(db: Store): void {
  flushToDisk(db);
  db.sql.close();
}

export function prepareOnce(db: Store, sql: string): StatementSync {
  let statement = db.prepared.get(sql);
  if (!statement) {
    statement = db.sql.prepare(sql);
    db.prepared.set(sql, statement);
  }
  return statement;
}

export function selectAll<Row>(db: Store, sql: string, ...values: SQLInputValue[]): Row[] {
  return prepareOnce(db, sql).all(...values) as Row[];
}

export function selectOne<Row>(db: Store, sql: string, ...values: SQLInputValue[]): Row | undefined {
  return prepareOnce(db, sql).get(...values) as Row | undefined;
}

/** Answers the number of rows changed. */
export function runSql(db: Store, sql: string, ...values: SQLInputValue[]): number {
  return Number(prepareOnce(db, sql).run(...values).changes);
}

/**
 * Runs `work` as one transaction: all of it happens or, when it throws, nothing. Outside a save batch, and
 * always with `isDurable`, the answer means that a power cut can't undo it. Inside a batch only a crash of the
 * program can't: the disk is not waited for, which is what makes batches quick.
 */
export function inTransaction<Result>(
  db: Store,
  work: () => Result,
  isDurable = db.openBatches === 0,
): Result {
  if (db.sql.isTransaction) return work();
  if (db.flushesEachCommit !== isDurable) {
    db.sql.exec(`PRAGMA synchronous = ${isDurable ? 'FULL' : 'NORMAL'}`);
    db.flushesEachCommit = isDurable;
  }
  runSql(db, 'BEGIN IMMEDIATE');
  try {
    const result = work();
    runSql(db, 'COMMIT');
    // The log is flushed as one file, so a durable commit takes all earlier ones with it.
    db.hasUnflushedCommits = !isDurable;
    return result;
  } catch (error) {
    if (db.sql.isTransaction) runSql(db, 'ROLLBACK');
    throw isDiskFullError(error) ? new Error('На диске кончилось место', { cause: error }) : error;
  }
}

/** Runs `work` inside a change that goes on without it should it fail; answers the failure's text, or null. */
export function tryInSavepoint(db: Store, work: () => void): string | null {
  runSql(db, 'SAVEPOINT attempt');
  try {
    work();
    runSql(db, 'RELEASE attempt');
    return null;
  } catch (error) {
    // A full disk, for instance, ends the whole transaction at once.
    if (!db.sql.isTransaction) throw error;
    runSql(db, 'ROLLBACK TO attempt');
    runSql(db, 'RELEASE attempt');
    return failureText(db, error);
  }
}

/** For answers that tell of a failure in place of throwing it. */
export function failureText(db: Store, error: unknown): string {
  db.isDamaged ||= isDamageError(error);
  return errorText(error);
}

/** Brings commits that did not wait for the disk onto it. */
export function flushToDisk(db: Store): void {
  if (db.hasUnflushedCommits) inTransaction(db, () => putSetting(db, 'flushed_at', Date.now()), true);
}

/** A single fact kept under its name, or null. */
export function getSetting<Value>(db: Store, key: string): Value | null {
  const row = selectOne<{ value: string }>(db, 'SELECT value FROM settings WHERE key = ?', key);
  return (readJson(row?.value) as Value | undefined) ?? null;
}

/** Null and undefined forget the fact. */
export function putSetting(db: Store, key: string, value: unknown): void {
  inTransaction(db, () => {
    if (value === null || value === undefined) runSql(db, 'DELETE FROM settings WHERE key = ?', key);
    else runSql(db, 'INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)', key, JSON.stringify(value));
  });
}
