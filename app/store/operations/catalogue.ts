import { inTurns, type LongList } from '../../records/long-list.ts';
import type { BundleChoice, BundleItem, PartOfProduct, Product, StockRow } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import { addBundleParts, afterOthers, noteCatalogueChange, putProducts } from '../catalogue-writes.ts';
import { isAmount, isId, isProduct, type Unusable, unusable } from '../odd-rows.ts';
import { storedRecord } from '../products.ts';
import { change, failureText, one, putSetting, run, type Store } from '../store.ts';

/** Applies a delta. Without the list of all ids nothing is deleted. Never throws. */
export async function syncProductsIncremental(
  db: Store,
  changed: LongList<Product>,
  allProductIds: number[] | null | undefined,
  syncMark: string | null | undefined,
): Promise<IpcResult & Unusable & { inserted: number; updated: number; deleted: number }> {
  try {
    return await afterOthers(db, async () => {
      // From its first row on, this is no longer the catalogue that the hash names.
      change(db, () => putSetting(db, 'products_hash', null), false);
      const { inserted, updated, odd } = await upsert(db, changed);
      // The mark moves on last: a delta that was cut short comes again.
      const deleted = change(db, () => {
        const gone = Array.isArray(allProductIds) ? deleteOthers(db, allProductIds) : 0;
        if (syncMark) putSetting(db, 'products_mark', syncMark);
        if (inserted || updated || gone) noteCatalogueChange(db);
        return gone;
      });
      return { success: true, inserted, updated, deleted, ...unusable(odd) };
    });
  } catch (error) {
    return { success: false, error: failureText(db, error), inserted: 0, updated: 0, deleted: 0 };
  }
}

async function upsert(
  db: Store,
  products: LongList<Product>,
): Promise<{ inserted: number; updated: number; odd: number }> {
  let odd = 0;
  let inserted = 0;
  let updated = 0;
  for await (const some of inTurns(products)) {
    const rows = some.filter(isProduct);
    odd += some.length - rows.length;
    change(
      db,
      () => {
        for (const { id } of rows) {
          if (one(db, `SELECT 1 FROM ${db.catalogue} WHERE id = ?`, id)) updated++;
          else inserted++;
        }
        putProducts(db, db.catalogue, rows);
      },
      false,
    );
  }
  return { inserted, updated, odd };
}

function deleteOthers(db: Store, ids: number[]): number {
  const list = JSON.stringify(ids.filter(isId).map(Number));
  return run(db, `DELETE FROM ${db.catalogue} WHERE id NOT IN (SELECT value FROM json_each(?))`, list);
}

/**
 * Products that the server knows and a scan missed here, or parts of their records, such as a new price. What a
 * record does not tell stays as it is; a part alone makes no product.
 */
export function upsertProductsFromServer(
  db: Store,
  sent: PartOfProduct[],
): Promise<IpcResult & { count: number }> {
  return afterOthers(db, async () => {
    const products = sent
      .filter(isProduct)
      .map((product) => ({ ...storedRecord(db, product.id), ...product }))
      .filter((product): product is Product => product.name !== undefined);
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
      parts.filter((part) => named.has(part?.bundle_id as number)),
    );
  });
  return { success: true };
}

export function updateStockBatch(
  db: Store,
  rows: LongList<StockRow>,
): Promise<IpcResult & Unusable & { count: number }> {
  let odd = 0;
  const now = new Date().toISOString();
  let count = 0;
  return afterOthers(db, async () => {
    for await (const sent of inTurns(rows)) {
      const some = sent.filter((row) => isId(row?.id) && isAmount(row.stock_quantity));
      odd += sent.length - some.length;
      change(
        db,
        () => {
          for (const { id, stock_quantity } of some) setStock(db, id, stock_quantity ?? null, now);
        },
        false,
      );
      count += some.length;
    }
    return { success: true, count, ...unusable(odd) };
  });
}

function setStock(db: Store, id: number, stock: number | null, now: string): void {
  run(db, `UPDATE ${db.catalogue} SET stock_quantity = ?, stock_updated_at = ? WHERE id = ?`, stock, now, id);
}
