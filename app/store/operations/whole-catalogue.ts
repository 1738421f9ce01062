import { statfsSync } from 'node:fs';
import { dirname } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { type LongList, readInBatches } from '../../records/long-list.ts';
import type { BundleChoice, BundleItem, Product } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import {
  addBundleParts,
  insertOrReplaceProducts,
  queueCatalogueWork,
  saveCatalogueChangeTime,
} from '../catalogue-writes.ts';
import { applyStockMoves } from '../stock.ts';
import {
  describeAndNoteFailure,
  inTransaction,
  putSetting,
  runSql,
  type Store,
  selectOne,
} from '../store.ts';
import { isProduct, requireUsableRows, type UnusableField, unusableField } from '../unusable-rows.ts';

/** A new catalogue must leave this much disk space free. On a full disk the till could not save sales. */
const MIN_FREE_DISK_BYTES = 32 * 1024 * 1024;

/**
 * Replaces the whole catalogue. If anything fails, the old catalogue stays. Never throws. `serverTime` is the
 * server's time in the catalogue's answer. The next download asks for the changes since then.
 */
export async function syncProducts(
  db: Store,
  products: LongList<Product>,
  bundleItems: BundleItem[],
  bundleChoices: BundleChoice[],
  serverTime?: string | null,
): Promise<IpcResult & UnusableField & { count: number; bundles: number; choices: number }> {
  try {
    const { count, unusable } = await queueCatalogueWork(db, () =>
      replaceCatalogue(db, products, () => {
        runSql(db, 'DELETE FROM bundle_parts');
        addBundleParts(db, 'item', bundleItems);
        addBundleParts(db, 'choice', bundleChoices);
        // A newer delta may have been stored while this catalogue was being downloaded. With the hash and
        // mark of that delta, the old prices of this catalogue would never be corrected.
        putSetting(db, 'products_hash', null);
        putSetting(db, 'products_mark', serverTime || null);
      }),
    );
    return {
      success: true,
      count,
      bundles: bundleItems.length,
      choices: bundleChoices.length,
      ...unusableField(unusable),
    };
  } catch (error) {
    return { success: false, error: describeAndNoteFailure(db, error), count: 0, bundles: 0, choices: 0 };
  }
}

/**
 * Writes the new catalogue into the unused table, while the till still sells from the old one. One
 * transaction then switches to the new table and runs `storeOtherChanges`. Returns the number of stored
 * products and of unusable rows.
 */
async function replaceCatalogue(
  db: Store,
  products: LongList<Product>,
  storeOtherChanges: () => void,
): Promise<{ count: number; unusable: number }> {
  const oldTable = db.catalogueTable;
  const newTable = oldTable === 'products_a' ? 'products_b' : 'products_a';
  // The new table is not used before the last transaction. So only this transaction has to reach the disk.
  const runWithoutFlush = (sql: string) => inTransaction(db, () => runSql(db, sql), false);
  let count = 0;
  let unusable = 0;
  db.movesToRepeat = [];
  try {
    // It is much faster to build the index at the end than to extend it with each row.
    runWithoutFlush(`DELETE FROM ${newTable}`);
    runWithoutFlush(`DROP INDEX IF EXISTS ${newTable}_barcode`);
    for await (const rows of readInBatches(products)) {
      requireDiskSpace(db);
      const usable = rows.filter(isProduct);
      inTransaction(db, () => insertOrReplaceProducts(db, newTable, usable), false);
      count += usable.length;
      unusable += rows.length - usable.length;
    }
    requireUsableRows(count, unusable);
    runWithoutFlush(`CREATE INDEX ${newTable}_barcode ON ${newTable} (barcode)`);
    await nextTurn();
    inTransaction(db, () => {
      applyStockMoves(db, db.movesToRepeat!, newTable);
      storeOtherChanges();
      putSetting(db, 'catalogue', newTable);
      saveCatalogueChangeTime(db);
      runSql(db, `DELETE FROM ${oldTable}`);
    });
    db.catalogueTable = newTable;
    return { count, unusable };
  } catch (error) {
    // Delete the unfinished catalogue, so that sales can use its space.
    if (db.sql.isOpen) runWithoutFlush(`DELETE FROM ${newTable}`);
    throw error;
  } finally {
    db.movesToRepeat = null;
  }
}

/** Free space inside the database file is used first, so the disk is checked only if there is none. */
function requireDiskSpace(db: Store): void {
  if (selectOne<{ freelist_count: number }>(db, 'PRAGMA freelist_count')!.freelist_count > 0) return;
  const { bavail, bsize } = statfsSync(dirname(db.sql.location()!));
  if (bavail * bsize < MIN_FREE_DISK_BYTES) throw new Error('На диске мало места для каталога товаров');
}
