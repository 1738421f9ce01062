import type { BundleChoice, BundleItem, Product, ProductRow, Promotion } from '../records/product.ts';
import { type StoredProduct, toProduct } from './product-row.ts';
import { readable } from './record.ts';
import { all, getSetting, one, type Store } from './store.ts';

export function productById(db: Store, id: number): ProductRow | null {
  const row = one<StoredProduct>(db, `SELECT * FROM ${db.catalogue} WHERE id = ?`, id);
  return row ? complete(db, row) : null;
}

/** As the server sent it: a promotion from the shop's list is no part of it. */
export function storedRecord(db: Store, id: number): Partial<Product> {
  const row = one<StoredProduct>(db, `SELECT * FROM ${db.catalogue} WHERE id = ?`, id);
  if (!row) return {};
  const { promo, ...others } = toProduct(row);
  return row.promo === null ? others : { ...others, promo };
}

export function productByBarcode(db: Store, barcode: string): ProductRow | null {
  const row = one<StoredProduct>(db, `SELECT * FROM ${db.catalogue} WHERE barcode = ?`, barcode);
  return row ? complete(db, row) : null;
}

/** The product as the sale screen needs it, with its promotion and, for a bundle, its parts. */
export function complete(db: Store, row: StoredProduct): ProductRow {
  const product = toProduct(row, row.promo === null ? promotions(db).get(row.id) : undefined);
  if (product.promo && getSetting(db, 'promotions_off')) product.promo = null;
  if (!row.is_bundle) return product;
  const components = bundleParts<BundleItem>(db, row.id, 'item');
  return {
    ...product,
    components,
    bonus_components: components.filter((component) => component.is_bonus),
    bundle_choices: bundleParts<BundleChoice>(db, row.id, 'choice'),
  };
}

function promotions(db: Store): NonNullable<Store['promotions']> {
  db.promotions ??= new Map(
    (getSetting<Promotion[]>(db, 'promotions') ?? []).flatMap(({ product_ids, percent, name }) =>
      (product_ids ?? []).map((id) => [Number(id), { percent, name }]),
    ),
  );
  return db.promotions;
}

export function bundleParts<Part>(db: Store, bundleId: number, kind: 'item' | 'choice'): Part[] {
  const sql = 'SELECT record FROM bundle_parts WHERE bundle_id = ? AND kind = ? ORDER BY id';
  return readable<Part>(all(db, sql, bundleId, kind)).map(({ record }) => record);
}
