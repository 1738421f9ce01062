import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import type { BundleChoice, BundleItem, Product } from '../app/records/product.ts';

interface GoodsRow {
  id: number;
  name: string;
  barcode: string;
  ntin: string | null;
  price: number;
  unit: string;
  stock: number | null;
  promo_percent: number | null;
  promo_name: string | null;
  is_universal: number;
  is_bundle: number;
  quick_added: number;
  service_fee: number;
}

/** Products in the form that the tills get. `where` is the rest of an SQL query on the view `goods`. */
export function findProducts(db: DatabaseSync, where = '', ...values: SQLInputValue[]): Product[] {
  const rows = db.prepare(`SELECT * FROM goods ${where}`).all(...values) as unknown as GoodsRow[];
  return rows.map((row) => toProduct(db, row));
}

/** The product with this barcode or with this additional code. */
export function findProductByCode(db: DatabaseSync, code: string): Product | undefined {
  const where = 'WHERE barcode = ? OR id = (SELECT product_id FROM product_codes WHERE code = ?)';
  return findProducts(db, where, code, code)[0];
}

function toProduct(db: DatabaseSync, row: GoodsRow): Product {
  const product: Product = {
    id: row.id,
    name: row.name,
    barcode: row.barcode,
    ntin: row.ntin,
    price: row.price,
    unit: row.unit,
    stock_quantity: row.stock,
    is_universal: Boolean(row.is_universal),
    is_bundle: Boolean(row.is_bundle),
    quick_added: Boolean(row.quick_added),
    service_fee: Boolean(row.service_fee),
    is_weight_product: row.unit === 'кг',
    promo: row.promo_percent ? { percent: row.promo_percent, name: row.promo_name ?? '' } : null,
  };
  if (!row.is_bundle) return product;
  const components = bundleItems(db, [row.id]);
  return {
    ...product,
    components,
    bonus_components: components.filter((item) => item.is_bonus),
    bundle_choices: bundleChoices(db, [row.id]),
  };
}

/** The components and gifts of these bundles, or of all bundles. */
export function bundleItems(db: DatabaseSync, bundleIds?: number[]): BundleItem[] {
  const rows = db
    .prepare(
      `SELECT bundle_id, product_id, products.name, quantity, is_bonus FROM bundle_items
       JOIN products ON products.id = product_id ${whereInSql('bundle_id', bundleIds)} ORDER BY bundle_items.rowid`,
    )
    .all() as unknown as BundleItem[];
  return rows.map((row) => ({ ...row, is_bonus: Boolean(row.is_bonus) }));
}

export function bundleChoices(db: DatabaseSync, bundleIds?: number[]): BundleChoice[] {
  const rows = db
    .prepare(`SELECT * FROM bundle_choices ${whereInSql('bundle_id', bundleIds)} ORDER BY id`)
    .all();
  return rows.map((row) => ({
    ...row,
    exact_count: Boolean(row.exact_count),
    allow_duplicates: Boolean(row.allow_duplicates),
    allowed_product_ids: JSON.parse(String(row.allowed_product_ids)),
  }));
}

function whereInSql(column: string, ids?: number[]): string {
  return ids ? `WHERE ${column} IN (${ids.map(Number).join(', ')})` : '';
}

export interface StockLine {
  product_id: number;
  quantity: number;
  chosen_components?: { product_id: number; quantity?: number }[] | null;
}

/**
 * The goods that leave the stock when a line is sold. For a bundle these are its fixed components and what
 * the cashier chose. Gifts count only if the cashier gave them.
 */
export function stockPartsOfLine(
  db: DatabaseSync,
  line: StockLine,
): { product_id: number; quantity: number }[] {
  const fixedItems = bundleItems(db, [line.product_id]).filter((item) => !item.is_bonus);
  const parts = [...fixedItems, ...(line.chosen_components ?? [])];
  if (!parts.length) return [line];
  return parts.map((part) => ({
    product_id: part.product_id,
    quantity: (part.quantity || 1) * line.quantity,
  }));
}

/** Takes the goods of a line out of the stock (`sign` −1) or puts them back (`sign` 1). */
export function moveStock(db: DatabaseSync, line: StockLine, sign: 1 | -1): void {
  const updateStock = db.prepare(
    'UPDATE products SET stock_quantity = round(stock_quantity + ?, 3) WHERE id = ?',
  );
  for (const part of stockPartsOfLine(db, line)) updateStock.run(part.quantity * sign, part.product_id);
}
