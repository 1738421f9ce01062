/*
 * Applies partial changes to the stored catalogue: changed products, single fields, bundle parts
 * and stock. Each exported function hands its work to `queueCatalogueWork` and writes inside
 * `inTransaction`. Long lists are read in batches with one transaction per batch, so a failure
 * halfway can leave earlier batches stored. Deltas and scan results both go through
 * `upsertProducts`, and bundle parts go through `replaceBundleParts`.
 */
import { type LongList, readInBatches } from '../../records/long-list.ts';
import type { BundleChoice, BundleItem, PartialProduct, Product, StockRow } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import {
  addBundleParts,
  insertOrReplaceProducts,
  queueCatalogueWork,
  saveCatalogueChangeTime,
} from '../catalogue-writes.ts';
import { productAsSent } from '../products.ts';
import {
  describeAndNoteFailure,
  inTransaction,
  putSetting,
  runSql,
  type Store,
  selectOne,
} from '../store.ts';
import { isAmountOrAbsent, isId, isProduct, type UnusableField, unusableField } from '../unusable-rows.ts';

/**
 * Stores a delta: the products that have changed since the last download. Products are deleted only if
 * `allProductIds` is given. Never throws.
 */
export async function syncProductsIncremental(
  db: Store,
  changed: LongList<Product>,
  allProductIds: number[] | null | undefined,
  syncMark: string | null | undefined,
): Promise<IpcResult & UnusableField & { inserted: number; updated: number; deleted: number }> {
  try {
    return await queueCatalogueWork(db, async () => {
      // The hash belongs to the old catalogue, so it is deleted before the first row changes.
      inTransaction(db, () => putSetting(db, 'products_hash', null), false);
      const { inserted, updated, unusable } = await upsertProducts(db, changed);
      // The mark is stored last. If this function is interrupted, the server sends the same delta again.
      const deleted = inTransaction(db, () => {
        // Without an array nothing is deleted. An empty array exempts no id, so it empties the
        // whole table.
        const gone = Array.isArray(allProductIds) ? deleteProductsExcept(db, allProductIds) : 0;
        if (syncMark) putSetting(db, 'products_mark', syncMark);
        if (inserted || updated || gone) saveCatalogueChangeTime(db);
        return gone;
      });
      return { success: true, inserted, updated, deleted, ...unusableField(unusable) };
    });
  } catch (error) {
    // The counts are zero here even if some batches were stored before the error.
    return { success: false, error: describeAndNoteFailure(db, error), inserted: 0, updated: 0, deleted: 0 };
  }
}

async function upsertProducts(
  db: Store,
  products: LongList<Product>,
): Promise<{ inserted: number; updated: number; unusable: number }> {
  let unusable = 0;
  let inserted = 0;
  let updated = 0;
  for await (const chunk of readInBatches(products)) {
    const rows = chunk.filter(isProduct);
    unusable += chunk.length - rows.length;
    inTransaction(
      db,
      () => {
        // Counted before the write, because afterwards each id would be found. A new id that
        // occurs twice in one batch counts as two inserts, but in two batches as one insert and
        // one update.
        for (const { id } of rows) {
          if (selectOne(db, `SELECT 1 FROM ${db.catalogueTable} WHERE id = ?`, id)) updated++;
          else inserted++;
        }
        insertOrReplaceProducts(db, db.catalogueTable, rows);
      },
      false,
    );
  }
  return { inserted, updated, unusable };
}

function deleteProductsExcept(db: Store, ids: number[]): number {
  // The ids travel as one JSON text, so the statement needs one parameter however long the list
  // is. Entries that fail `isId` protect no row.
  const list = JSON.stringify(ids.filter(isId).map(Number));
  return runSql(
    db,
    `DELETE FROM ${db.catalogueTable} WHERE id NOT IN (SELECT value FROM json_each(?))`,
    list,
  );
}

/**
 * Stores products that a scan found on the server but not on the till, or single fields of products, such as
 * a new price. Fields that are not sent stay unchanged. Single fields of an unknown product are ignored.
 */
export function upsertProductsFromServer(
  db: Store,
  sent: PartialProduct[],
): Promise<IpcResult & { count: number }> {
  return queueCatalogueWork(db, async () => {
    // Sent fields are spread last and win: a stored price of 100 and a sent price of 120 give 120,
    // and the stored name stays. An unknown product sent with only a price still has no name after
    // the merge, so the last filter drops it.
    const products = sent
      .filter(isProduct)
      .map((product) => ({ ...productAsSent(db, product.id), ...product }))
      .filter((product): product is Product => product.name !== undefined);
    await upsertProducts(db, products);
    for (const { id, components, bundle_choices } of products) {
      // A missing field leaves the stored parts alone, but an empty array is truthy and removes
      // them.
      if (components) replaceBundleParts(db, 'item', [id], withBundleId(id, components));
      if (bundle_choices) replaceBundleParts(db, 'choice', [id], withBundleId(id, bundle_choices));
    }
    if (products.length) saveCatalogueChangeTime(db);
    return { success: true, count: products.length };
  });
}

/**
 * Overwrites any `bundle_id` that a part carries. `replaceBundleParts` would drop a part that has
 * none.
 */
function withBundleId<Part extends object>(
  bundle_id: number,
  parts: Part[],
): (Part & { bundle_id: number })[] {
  return parts.map((part) => ({ ...part, bundle_id }));
}

/**
 * Replaces the components of all bundles in `bundleIds`. A bundle without entries in `items` has no
 * components afterwards.
 */
export function replaceBundleItemsForBundles(
  db: Store,
  bundleIds: number[],
  items: BundleItem[],
): Promise<IpcResult> {
  return queueCatalogueWork(db, async () => replaceBundleParts(db, 'item', bundleIds, items));
}

export function replaceBundleChoicesForBundles(
  db: Store,
  bundleIds: number[],
  choices: BundleChoice[],
): Promise<IpcResult> {
  return queueCatalogueWork(db, async () => replaceBundleParts(db, 'choice', bundleIds, choices));
}

function replaceBundleParts(
  db: Store,
  kind: 'item' | 'choice',
  bundleIds: number[],
  parts: (BundleItem | BundleChoice)[],
): IpcResult {
  // Deleting and adding share one transaction, so that an error between them does not leave a
  // bundle without parts.
  inTransaction(db, () => {
    for (const id of bundleIds)
      runSql(db, 'DELETE FROM bundle_parts WHERE bundle_id = ? AND kind = ?', id, kind);
    // Parts of other bundles are skipped, because their old rows were not deleted and would stay
    // beside the new ones. With `bundleIds` [5], a part of bundle 6 is not added.
    const named = new Set(bundleIds);
    addBundleParts(
      db,
      kind,
      parts.filter((part) => named.has(part?.bundle_id as number)),
    );
  });
  return { success: true };
}

export function updateStockBatch(
  db: Store,
  rows: LongList<StockRow>,
): Promise<IpcResult & UnusableField & { count: number }> {
  let unusable = 0;
  // One time for all rows of the call, taken before the work is queued.
  const now = new Date().toISOString();
  let count = 0;
  return queueCatalogueWork(db, async () => {
    for await (const sent of readInBatches(rows)) {
      const usable = sent.filter((row) => isId(row?.id) && isAmountOrAbsent(row.stock_quantity));
      unusable += sent.length - usable.length;
      inTransaction(
        db,
        () => {
          // A missing quantity is stored as null, while 0 stays 0.
          for (const { id, stock_quantity } of usable) setStock(db, id, stock_quantity ?? null, now);
        },
        false,
      );
      // Counts usable rows, not changed ones: an id that the catalogue lacks is included, though
      // the UPDATE matches no row.
      count += usable.length;
    }
    return { success: true, count, ...unusableField(unusable) };
  });
}

function setStock(db: Store, id: number, stock: number | null, now: string): void {
  runSql(
    db,
    `UPDATE ${db.catalogueTable} SET stock_quantity = ?, stock_updated_at = ? WHERE id = ?`,
    stock,
    now,
    id,
  );
}
