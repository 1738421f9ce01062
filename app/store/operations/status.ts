import type { UnsyncedCounts } from '../../records/sale.ts';
import { countUnsent } from '../outbox.ts';
import { getSetting, putSetting, type Store, selectOne } from '../store.ts';
import { countStuckRecords } from '../unbooked-records.ts';
import { SET_ASIDE, type SetAsideRows } from '../unreadable-records.ts';
import { getUnsyncedRefunds } from './refunds.ts';
import { getUnsyncedCount } from './sales-queue.ts';

function countProducts(db: Store): number {
  return selectOne<{ count: number }>(db, `SELECT count(*) AS count FROM ${db.catalogueTable}`)!.count;
}

/** `lastSync` is the time when the local catalogue last changed. */
export function getDbStats(db: Store): {
  productsCount: number;
  lastSync: string | null;
  [key: string]: unknown;
} {
  return { productsCount: countProducts(db), lastSync: getSetting(db, 'catalogue_changed_at') };
}

export function getSyncInfo(db: Store): { products_count: number; [key: string]: unknown } {
  return { products_count: countProducts(db) };
}

/**
 * `total` counts only sales, refunds and repayments, because an unsent log entry must not delay an update of
 * the program. Stuck records do not count either: waiting does not help them, and the shift must be able to
 * close. `unsent` includes the stuck records.
 */
export function getAllUnsyncedCounts(db: Store): UnsyncedCounts {
  const allSales = getUnsyncedCount(db);
  const allRefunds = getUnsyncedRefunds(db);
  const allRepayments = countUnsent(db, 'debt_payment');
  const unsent = allSales + allRefunds.length + allRepayments;
  const sales = allSales - countStuckRecords(db, 'sales');
  const refunds = allRefunds.filter((refund) => !refund.rejected_for_good).length;
  const debt_payments = allRepayments - countStuckRecords(db, 'debt_payment');
  return { sales, refunds, debt_payments, total: sales + refunds + debt_payments, unsent };
}

/** How a damaged database file was repaired. The note stays until it is reported. */
export function getRecovery(db: Store): Record<string, unknown> | null {
  return getSetting(db, 'recovery');
}

/** Returns the note about a repaired database file and deletes it. */
export function getAndClearRecovery(db: Store): Record<string, unknown> | null {
  const note = getRecovery(db);
  if (note) putSetting(db, 'recovery', null);
  return note;
}

/** Returns the ids of unsent records that could not be read. Each id is returned only once. */
export function getAndClearSetAside(db: Store): SetAsideRows | null {
  const note = getSetting<SetAsideRows>(db, 'set_aside');
  if (note) putSetting(db, 'set_aside', null);
  return note;
}

/** The number of unreadable records in the file, reported or not. */
export function countSetAside(db: Store): number {
  const countRowsSql = (table: keyof SetAsideRows) =>
    `(SELECT count(*) FROM ${table} WHERE synced = ${SET_ASIDE})`;
  return selectOne<{ count: number }>(
    db,
    `SELECT ${countRowsSql('sales')} + ${countRowsSql('outbox')} AS count`,
  )!.count;
}
