import type { BundleChoice, BundleItem, Product } from '../records/product.ts';
import { insertProductsSql, toColumnValues } from './product-row.ts';
import { type CatalogueTable, flushToDisk, prepareOnce, putSetting, runSql, type Store } from './store.ts';
import { isId } from './unusable-rows.ts';

const ROWS_PER_STATEMENT = 10;

/**
 * Runs the changes of the catalogue and of the member list one after the other. Each has many steps, so two
 * at a time would mix. The steps need not wait for the disk, because everything is flushed to the disk before
 * the result is returned or, during a save batch, at the end of the batch.
 */
export function queueCatalogueWork<Result>(db: Store, work: () => Promise<Result>): Promise<Result> {
  const done = db.catalogueWork.then(async () => {
    const result = await work();
    if (db.openBatches === 0) flushToDisk(db);
    return result;
  });
  db.catalogueWork = done.catch(() => {});
  return done;
}

export function insertOrReplaceProducts(db: Store, table: CatalogueTable, products: Product[]): void {
  for (let at = 0; at < products.length; at += ROWS_PER_STATEMENT) {
    const chunk = products.slice(at, at + ROWS_PER_STATEMENT);
    prepareOnce(db, insertProductsSql(table, chunk.length)).run(...chunk.flatMap(toColumnValues));
  }
}

export function addBundleParts(
  db: Store,
  kind: 'item' | 'choice',
  parts: (BundleItem | BundleChoice)[],
): void {
  for (const part of parts) {
    if (!isId(part?.bundle_id)) continue;
    runSql(
      db,
      'INSERT INTO bundle_parts (bundle_id, kind, record) VALUES (?, ?, ?)',
      part.bundle_id!,
      kind,
      JSON.stringify(part),
    );
  }
}

export function saveCatalogueChangeTime(db: Store): void {
  putSetting(db, 'catalogue_changed_at', new Date().toISOString());
}
