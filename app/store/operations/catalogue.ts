import { setImmediate as nextTurn } from 'node:timers/promises';
import type {
  BundleChoice,
  BundleItem,
  Product,
  Promotion,
  StockRow,
  TimeRestriction,
} from '../../records/product.ts';
import { errorText, type IpcResult } from '../../records/result.ts';
import { insertProduct, toValues, upsertProduct } from '../product-row.ts';
import { moveStock } from '../stock.ts';
import { change, getSetting, one, putSetting, run, type Store } from '../store.ts';

/** Some milliseconds of work; after each, whoever waits for the database gets his turn. */
const ROWS_A_TURN = 1000;

/** Changes of the catalogue take several turns: the next one waits until the last is done. */
function afterOthers<Result>(db: Store, work: () => Promise<Result>): Promise<Result> {
  const done = db.catalogueWork.then(work);
  db.catalogueWork = done.catch(() => {});
  return done;
}

async function inTurns<Row>(rows: Row[], work: (rows: Row[]) => void): Promise<void> {
  for (let at = 0; at < rows.length; at += ROWS_A_TURN) {
    work(rows.slice(at, at + ROWS_A_TURN));
    await nextTurn();
  }
}

/**
 * Replaces the whole catalogue or, on any failure, leaves the previous one as it was. Never throws.
 * `serverTime`, the time of the answer that brought the catalogue, is where the next delta starts.
 */
export async function syncProducts(
  db: Store,
  products: Product[],
  bundleItems: BundleItem[],
  bundleChoices: BundleChoice[],
  serverTime?: string | null,
): Promise<IpcResult & { count: number; bundles: number; choices: number }> {
  try {
    await afterOthers(db, () => replaceCatalogue(db, products, bundleItems, bundleChoices, serverTime));
    return {
      success: true,
      count: products.length,
      bundles: bundleItems.length,
      choices: bundleChoices.length,
    };
  } catch (error) {
    return { success: false, error: errorText(error), count: 0, bundles: 0, choices: 0 };
  }
}

/** The new catalogue grows in the spare table, unseen, and takes over in one small transaction. */
async function replaceCatalogue(
  db: Store,
  products: Product[],
  bundleItems: BundleItem[],
  bundleChoices: BundleChoice[],
  serverTime?: string | null,
): Promise<void> {
  const old = db.catalogue;
  const next = old === 'products_a' ? 'products_b' : 'products_a';
  db.movesToRepeat = [];
  try {
    // An index that is built at the end costs far less than one that grows row by row.
    change(db, () => {
      run(db, `DELETE FROM ${next}`);
      run(db, `DROP INDEX IF EXISTS ${next}_barcode`);
    });
    await inTurns(products, (rows) =>
      change(
        db,
        () => {
          for (const product of rows) run(db, insertProduct(next), ...toValues(product));
        },
        false,
      ),
    );
    change(db, () => {
      run(db, `CREATE INDEX ${next}_barcode ON ${next} (barcode)`);
      moveStock(db, db.movesToRepeat!, next);
      run(db, 'DELETE FROM bundle_parts');
      addBundleParts(db, 'item', bundleItems);
      addBundleParts(db, 'choice', bundleChoices);
      if (serverTime) putSetting(db, 'products_mark', serverTime);
      putSetting(db, 'catalogue', next);
      noteCatalogueChange(db);
      run(db, `DELETE FROM ${old}`);
    });
    db.catalogue = next;
  } finally {
    db.movesToRepeat = null;
  }
}

/** Applies a delta. Without the list of all ids nothing is deleted. Never throws. */
export async function syncProductsIncremental(
  db: Store,
  changed: Product[],
  allProductIds: number[] | null | undefined,
  syncMark: string | null | undefined,
): Promise<IpcResult & { inserted: number; updated: number; deleted: number }> {
  try {
    return await afterOthers(db, async () => {
      const inserted = await upsert(db, changed);
      // The mark moves on last: a delta that was cut short comes again.
      const deleted = change(db, () => {
        const gone = Array.isArray(allProductIds) ? deleteOthers(db, allProductIds) : 0;
        if (syncMark) putSetting(db, 'products_mark', syncMark);
        if (changed.length || gone) noteCatalogueChange(db);
        return gone;
      });
      return { success: true, inserted, updated: changed.length - inserted, deleted };
    });
  } catch (error) {
    return { success: false, error: errorText(error), inserted: 0, updated: 0, deleted: 0 };
  }
}

/** Answers how many of the products are new here. */
async function upsert(db: Store, products: Product[]): Promise<number> {
  let inserted = 0;
  await inTurns(products, (rows) =>
    change(db, () => {
      for (const product of rows) {
        if (!one(db, `SELECT 1 FROM ${db.catalogue} WHERE id = ?`, product.id)) inserted++;
        run(db, upsertProduct(db.catalogue), ...toValues(product));
      }
    }),
  );
  return inserted;
}

function deleteOthers(db: Store, ids: number[]): number {
  const list = JSON.stringify(ids.map(Number));
  return run(db, `DELETE FROM ${db.catalogue} WHERE id NOT IN (SELECT value FROM json_each(?))`, list);
}

function noteCatalogueChange(db: Store): void {
  putSetting(db, 'catalogue_changed_at', new Date().toISOString());
}

/** Products that the server knows and a scan missed here. */
export function upsertProductsFromServer(
  db: Store,
  products: Product[],
): Promise<IpcResult & { count: number }> {
  return afterOthers(db, async () => {
    await upsert(db, products);
    for (const { id, components, bundle_choices } of products) {
      if (components) replaceBundleParts(db, 'item', [id], withBundle(id, components));
      if (bundle_choices) replaceBundleParts(db, 'choice', [id], withBundle(id, bundle_choices));
    }
    if (products.length) noteCatalogueChange(db);
    return { success: true, count: products.length };
  });
}

function withBundle<Part extends object>(bundle_id: number, parts: Part[]): (Part & { bundle_id: number })[] {
  return parts.map((part) => ({ ...part, bundle_id }));
}

/** Each bundle named ends with exactly the components listed for it, possibly none. */
export function replaceBundleItemsForBundles(
  db: Store,
  bundleIds: number[],
  items: BundleItem[],
): Promise<IpcResult> {
  return afterOthers(db, async () => replaceBundleParts(db, 'item', bundleIds, items));
}

export function replaceBundleChoicesForBundles(
  db: Store,
  bundleIds: number[],
  choices: BundleChoice[],
): Promise<IpcResult> {
  return afterOthers(db, async () => replaceBundleParts(db, 'choice', bundleIds, choices));
}

function replaceBundleParts(
  db: Store,
  kind: 'item' | 'choice',
  bundleIds: number[],
  parts: (BundleItem | BundleChoice)[],
): IpcResult {
  change(db, () => {
    for (const id of bundleIds)
      run(db, 'DELETE FROM bundle_parts WHERE bundle_id = ? AND kind = ?', id, kind);
    const named = new Set(bundleIds);
    addBundleParts(
      db,
      kind,
      parts.filter((part) => named.has(part.bundle_id!)),
    );
  });
  return { success: true };
}

function addBundleParts(db: Store, kind: 'item' | 'choice', parts: (BundleItem | BundleChoice)[]): void {
  for (const part of parts) {
    run(
      db,
      'INSERT INTO bundle_parts (bundle_id, kind, record) VALUES (?, ?, ?)',
      part.bundle_id!,
      kind,
      JSON.stringify(part),
    );
  }
}

export function updateStockBatch(db: Store, rows: StockRow[]): Promise<IpcResult & { count: number }> {
  return afterOthers(db, async () => {
    const now = new Date().toISOString();
    await inTurns(rows, (some) =>
      change(db, () => {
        for (const { id, stock_quantity } of some) {
          run(
            db,
            `UPDATE ${db.catalogue} SET stock_quantity = ?, stock_updated_at = ? WHERE id = ?`,
            stock_quantity,
            now,
            id,
          );
        }
      }),
    );
    return { success: true, count: rows.length };
  });
}

export function syncPromotions(db: Store, promotions: Promotion[]): IpcResult & { count: number } {
  putSetting(db, 'promotions', promotions);
  db.promotions = null;
  return { success: true, count: promotions.length };
}

export function syncCategoryRestrictions(
  db: Store,
  restrictions: TimeRestriction[],
): IpcResult & { count: number } {
  putSetting(db, 'restrictions', restrictions);
  return { success: true, count: restrictions.length };
}

export function getCategoryRestrictions(db: Store): TimeRestriction[] {
  return getSetting(db, 'restrictions') ?? [];
}
