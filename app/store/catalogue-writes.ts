import { setImmediate as nextTurn } from 'node:timers/promises';
import type { BundleChoice, BundleItem, Product } from '../records/product.ts';
import { insertProducts, toValues } from './product-row.ts';
import { type CatalogueTable, prepared, putSetting, run, type Store } from './store.ts';

const ROWS_A_STATEMENT = 10;
/** Writing so many takes some milliseconds; then whoever waits for the database gets his turn. */
const ROWS_A_TURN = 1000;

/** Changes of the catalogue take several turns: the next one waits until the last is done. */
export function afterOthers<Result>(db: Store, work: () => Promise<Result>): Promise<Result> {
  const done = db.catalogueWork.then(work);
  db.catalogueWork = done.catch(() => {});
  return done;
}

/** A list in pieces, or the pieces in which it arrives. */
export async function* inTurns<Row>(rows: Row[] | AsyncIterable<Row[]>): AsyncGenerator<Row[]> {
  if (!Array.isArray(rows)) {
    yield* rows;
    return;
  }
  for (let at = 0; at < rows.length; at += ROWS_A_TURN) {
    yield rows.slice(at, at + ROWS_A_TURN);
    await nextTurn();
  }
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
