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
import { failureText, inTransaction, putSetting, runSql, type Store, selectOne } from '../store.ts';
import { isProduct, requireUsableRows, type UnusableField, unusableField } from '../unusable-rows.ts';

/** What a catalogue leaves of the disk: on a full one the till could save no sale any more. */
const MIN_FREE_DISK_BYTES = 32 * 1024 * 1024;

/**
 * Replaces the whole catalogue or, on any failure, leaves the previous one as it was. Never throws.
 * `serverTime`, the time of the answer that brought the catalogue, is where the next delta starts.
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
        // A newer delta may have overtaken this answer: its hash and mark would hide the old prices for good.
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
    return { success: false, error: failureText(db, error), count: 0, bundles: 0, choices: 0 };
  }
}

/**
 * The new catalogue grows in the spare table, unseen, while the till sells from the old one. It takes over
 * in one small transaction, together with `storeOtherChanges`. Answers the number of products, and of rows left out.
 */
async function replaceCatalogue(
  db: Store,
  products: LongList<Product>,
  storeOtherChanges: () => void,
): Promise<{ count: number; unusable: number }> {
  const oldTable = db.catalogueTable;
  const newTable = oldTable === 'products_a' ? 'products_b' : 'products_a';
  // Nothing of this counts before the take-over, so only that has to reach the disk.
  const runWithoutFlush = (sql: string) => inTransaction(db, () => runSql(db, sql), false);
  let count = 0;
  let unusable = 0;
  db.movesToRepeat = [];
  try {
    // Building the index at the end costs far less than letting it grow row by row.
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
    // The unfinished one gives its room to the sales.
    if (db.sql.isOpen) runWithoutFlush(`DELETE FROM ${newTable}`);
    throw error;
  } finally {
    db.movesToRepeat = null;
  }
}

/** Room that the file has to spare is used first. */
function requireDiskSpace(db: Store): void {
  if (selectOne<{ freelist_count: number }>(db, 'PRAGMA freelist_count')!.freelist_count > 0) return;
  const { bavail, bsize } = statfsSync(dirname(db.sql.location()!));
  if (bavail * bsize < MIN_FREE_DISK_BYTES) throw new Error('На диске мало места для каталога товаров');
}
