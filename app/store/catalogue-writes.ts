import type { BundleChoice, BundleItem, Product } from '../records/product.ts';
import { isId } from './odd-rows.ts';
import { insertProducts, toValues } from './product-row.ts';
import { type CatalogueTable, flush, prepared, putSetting, run, type Store } from './store.ts';

const ROWS_A_STATEMENT = 10;

/**
 * Changes of the catalogue, and of the members, take several turns: the next one waits until the last is done. Their steps need
 * not wait for the disk, as all of them are on it before the answer, or at the end of an open batch.
 */
export function afterOthers<Result>(db: Store, work: () => Promise<Result>): Promise<Result> {
  const done = db.catalogueWork.then(async () => {
    const result = await work();
    if (db.batches === 0) flush(db);
    return result;
  });
  db.catalogueWork = done.catch(() => {});
  return done;
}

/** Adds the products, or puts them in the place of those with their ids. */
export function putProducts(db: Store, table: CatalogueTable, products: Product[]): void {
  for (let at = 0; at < products.length; at += ROWS_A_STATEMENT) {
    const some = products.slice(at, at + ROWS_A_STATEMENT);
    prepared(db, insertProducts(table, some.length)).run(...some.flatMap(toValues));
  }
}

export function addBundleParts(
  db: Store,
  kind: 'item' | 'choice',
  parts: (BundleItem | BundleChoice)[],
): void {
  for (const part of parts) {
    if (!isId(part?.bundle_id)) continue;
    run(
      db,
      'INSERT INTO bundle_parts (bundle_id, kind, record) VALUES (?, ?, ?)',
      part.bundle_id!,
      kind,
      JSON.stringify(part),
    );
  }
}

export function noteCatalogueChange(db: Store): void {
  putSetting(db, 'catalogue_changed_at', new Date().toISOString());
}
