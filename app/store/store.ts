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

/** An open local database. Every operation gets it as its first argument. */
export interface Store {
  sql: DatabaseSync;
  prepared: Map<string, StatementSync>;
  /** The table of the catalogue in use. A new catalogue is written into the other table. */
  catalogueTable: CatalogueTable;
  /**
   * Stock changes that were made while a new catalogue is being written. They are repeated on it at the end.
   * Null at other times.
   */
  movesToRepeat: StockMove[] | null;
  /**
   * Settles when all changes of the catalogue that were started so far are done. They run one after the
   * other.
   */
  catalogueWork: Promise<unknown>;
  /** The promotions by product id. Null until they are first needed. */
  promotions: Map<number, Promo> | null;
  /**
   * Grows when the server may have changed a member's balance. A list of members from before the change is
   * outdated.
   */
  balanceChanges: number;
  /** The number of open save batches of all callers together. */
  openBatches: number;
  /** Some commit may not have reached the disk yet. */
  hasUnflushedCommits: boolean;
  flushesEachCommit: boolean;
  /** An operation has found a damaged page. The file is repaired when it is opened the next time. */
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

/** Returns the number of changed rows. */
export function runSql(db: Store, sql: string, ...values: SQLInputValue[]): number {
  return Number(prepareOnce(db, sql).run(...values).changes);
}

/**
 * Runs `work` as one transaction: if it throws, nothing is changed. With `isDurable`, the data are on the
 * disk before this function returns. Without it, the function is much faster, but a power cut can undo the
 * changes. A crash of the program can't. During a save batch, transactions are not durable by default.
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
    // SQLite flushes its whole log, so a durable commit also brings all earlier ones to the disk.
    db.hasUnflushedCommits = !isDurable;
    return result;
  } catch (error) {
    if (db.sql.isTransaction) runSql(db, 'ROLLBACK');
    throw isDiskFullError(error) ? new Error('На диске кончилось место', { cause: error }) : error;
  }
}

/**
 * Runs `work` as a part of a transaction that may fail: only this part is then undone. Returns the error
 * text, or null.
 */
export function tryInSavepoint(db: Store, work: () => void): string | null {
  runSql(db, 'SAVEPOINT attempt');
  try {
    work();
    runSql(db, 'RELEASE attempt');
    return null;
  } catch (error) {
    // Some errors, such as a full disk, have already undone the whole transaction, so it must fail as a
    // whole.
    if (!db.sql.isTransaction) throw error;
    runSql(db, 'ROLLBACK TO attempt');
    runSql(db, 'RELEASE attempt');
    return describeAndNoteFailure(db, error);
  }
}

/**
 * The error text for an operation that returns its failure instead of throwing it. Also remembers whether the
 * database is damaged.
 */
export function describeAndNoteFailure(db: Store, error: unknown): string {
  db.isDamaged ||= isDamageError(error);
  return errorText(error);
}

/** Flushes earlier commits that did not wait for the disk. */
export function flushToDisk(db: Store): void {
  if (db.hasUnflushedCommits) inTransaction(db, () => putSetting(db, 'flushed_at', Date.now()), true);
}

/** Returns the value that is stored under this key, or null. */
export function getSetting<Value>(db: Store, key: string): Value | null {
  const row = selectOne<{ value: string }>(db, 'SELECT value FROM settings WHERE key = ?', key);
  return (readJson(row?.value) as Value | undefined) ?? null;
}

/** Null and undefined delete the stored value. */
export function putSetting(db: Store, key: string, value: unknown): void {
  inTransaction(db, () => {
    if (value === null || value === undefined) runSql(db, 'DELETE FROM settings WHERE key = ?', key);
    else runSql(db, 'INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)', key, JSON.stringify(value));
  });
}
