import type { BundleChoice, BundleItem, Product, ProductRow, Promotion } from '../records/product.ts';
import { rowsWithReadableRecords } from './json-records.ts';
import { type StoredProduct, toProduct } from './product-row.ts';
import { getSetting, type Store, selectAll, selectOne } from './store.ts';

export function productById(db: Store, id: number): ProductRow | null {
  const row = selectOne<StoredProduct>(db, `SELECT * FROM ${db.catalogueTable} WHERE id = ?`, id);
  return row ? withPromotionAndParts(db, row) : null;
}

/** The product as the server sent it, without a promotion from the shop's list. */
export function productAsSent(db: Store, id: number): Partial<Product> {
  const row = selectOne<StoredProduct>(db, `SELECT * FROM ${db.catalogueTable} WHERE id = ?`, id);
  if (!row) return {};
  const { promo, ...others } = toProduct(row);
  return row.promo === null ? others : { ...others, promo };
}

export function productByBarcode(db: Store, barcode: string): ProductRow | null {
  const row = selectOne<StoredProduct>(db, `SELECT * FROM ${db.catalogueTable} WHERE barcode = ?`, barcode);
  return row ? withPromotionAndParts(db, row) : null;
}

/** The product as the POS page needs it, with its promotion and, for a bundle, its parts. */
export function withPromotionAndParts(db: Store, row: StoredProduct): ProductRow {
  const product = toProduct(row, row.promo === null ? promotionsByProduct(db).get(row.id) : undefined);
  if (product.promo && getSetting(db, 'promotions_off')) product.promo = null;
  if (!row.is_bundle) return product;
  // The server's list of parts may lack their names.
  const components = readBundleParts<BundleItem>(db, row.id, 'item').map((part) => ({
    name: selectOne<{ name: string }>(
      db,
      `SELECT name FROM ${db.catalogueTable} WHERE id = ?`,
      part.product_id,
    )?.name,
    ...part,
  }));
  return {
    ...product,
    components,
    bonus_components: components.filter((component) => component.is_bonus),
    bundle_choices: readBundleParts<BundleChoice>(db, row.id, 'choice'),
  };
}

function promotionsByProduct(db: Store): NonNullable<Store['promotions']> {
  db.promotions ??= new Map(
    (getSetting<Promotion[]>(db, 'promotions') ?? []).flatMap(({ product_ids, percent, name }) =>
      // Skip a promotion without a list of products. An error here would stop the sale of all products.
      Array.isArray(product_ids) ? product_ids.map((id) => [Number(id), { percent, name }]) : [],
    ),
  );
  return db.promotions;
}

export function readBundleParts<Part>(db: Store, bundleId: number, kind: 'item' | 'choice'): Part[] {
  const sql = 'SELECT record FROM bundle_parts WHERE bundle_id = ? AND kind = ? ORDER BY id';
  return rowsWithReadableRecords<Part>(selectAll(db, sql, bundleId, kind)).map(({ record }) => record);
}
