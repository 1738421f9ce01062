import { statfsSync } from 'node:fs';
import { dirname } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { inTurns, type LongList } from '../../records/long-list.ts';
import type { BundleChoice, BundleItem, Product } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import { addBundleParts, afterOthers, noteCatalogueChange, putProducts } from '../catalogue-writes.ts';
import { isProduct, refuseAllOdd, type Unusable, unusable } from '../odd-rows.ts';
import { moveStock } from '../stock.ts';
import { change, failureText, one, putSetting, run, type Store } from '../store.ts';

/** What a catalogue leaves of the disk: on a full one the till could save no sale any more. */
const DISK_RESERVE = 32 * 1024 * 1024;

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
): Promise<IpcResult & Unusable & { count: number; bundles: number; choices: number }> {
  try {
    const { count, odd } = await afterOthers(db, () =>
      replaceCatalogue(db, products, () => {
        run(db, 'DELETE FROM bundle_parts');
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
      ...unusable(odd),
    };
  } catch (error) {
    return { success: false, error: failureText(db, error), count: 0, bundles: 0, choices: 0 };
  }
}

/**
 * The new catalogue grows in the spare table, unseen, while the till sells from the old one. It takes over
 * in one small transaction, together with `whatElse`. Answers the number of products, and of rows left out.
 */
async function replaceCatalogue(
  db: Store,
  products: LongList<Product>,
  whatElse: () => void,
): Promise<{ count: number; odd: number }> {
  const old = db.catalogue;
  const next = old === 'products_a' ? 'products_b' : 'products_a';
  // Nothing of this counts before the take-over, so only that has to reach the disk.
  const prepare = (sql: string) => change(db, () => run(db, sql), false);
  let count = 0;
  let odd = 0;
  db.movesToRepeat = [];
  try {
    // Building the index at the end costs far less than letting it grow row by row.
    prepare(`DELETE FROM ${next}`);
    prepare(`DROP INDEX IF EXISTS ${next}_barcode`);
    for await (const rows of inTurns(products)) {
      checkSpace(db);
      const usable = rows.filter(isProduct);
      change(db, () => putProducts(db, next, usable), false);
      count += usable.length;
      odd += rows.length - usable.length;
    }
    refuseAllOdd(count, odd);
    prepare(`CREATE INDEX ${next}_barcode ON ${next} (barcode)`);
    await nextTurn();
    change(db, () => {
      moveStock(db, db.movesToRepeat!, next);
      whatElse();
      putSetting(db, 'catalogue', next);
      noteCatalogueChange(db);
      run(db, `DELETE FROM ${old}`);
    });
    db.catalogue = next;
    return { count, odd };
  } catch (error) {
    // The unfinished one gives its room to the sales.
    if (db.sql.isOpen) prepare(`DELETE FROM ${next}`);
    throw error;
  } finally {
    db.movesToRepeat = null;
  }
}

/** Room that the file has to spare is used first. */
function checkSpace(db: Store): void {
  if (one<{ freelist_count: number }>(db, 'PRAGMA freelist_count')!.freelist_count > 0) return;
  const { bavail, bsize } = statfsSync(dirname(db.sql.location()!));
  if (bavail * bsize < DISK_RESERVE) throw new Error('На диске мало места для каталога товаров');
}
