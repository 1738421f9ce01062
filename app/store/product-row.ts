import type { SQLInputValue } from 'node:sqlite';
import type { Flag, Product, ProductRow, Promo } from '../records/product.ts';
import { type Fields, readRecord } from './json-records.ts';
import { toSearchText } from './search-words.ts';
import { asTextOrNull } from './unusable-rows.ts';

/** The columns in the order in which `toColumnValues` returns their values. */
const COLUMNS = [
  'id',
  'name_lower',
  'barcode',
  'name',
  'quick_name',
  'ntin',
  'price',
  'cost_price',
  'unit',
  'stock_quantity',
  'is_universal',
  'quick_added',
  'service_fee',
  'is_bundle',
  'is_weight_product',
  'promo',
  'stock_updated_at',
  'updated_at',
  'more',
];

/**
 * Fields that have a column of their own or, like the parts of bundles, another table. All other fields are
 * stored together in the column `more`.
 */
const KNOWN_FIELDS = new Set([...COLUMNS, 'components', 'bonus_components', 'bundle_choices']);

const placeholders = `(${COLUMNS.map(() => '?')})`;

/**
 * Inserts this number of rows with one statement. One statement for ten rows takes a quarter less time than
 * ten statements.
 */
export const insertProductsSql = (table: string, rows: number) =>
  `INSERT OR REPLACE INTO ${table} (${COLUMNS}) VALUES ${placeholders}${`, ${placeholders}`.repeat(rows - 1)}`;

export function toColumnValues(product: Product): SQLInputValue[] {
  return [
    product.id,
    toSearchText(product.name ?? ''),
    asTextOrNull(product.barcode),
    product.name ?? '',
    asTextOrNull(product.quick_name),
    asTextOrNull(product.ntin),
    product.price ?? null,
    (product.cost_price as number) ?? null,
    asTextOrNull(product.unit),
    product.stock_quantity ?? null,
    toFlag(product.is_universal),
    toFlag(product.quick_added),
    toFlag(product.service_fee),
    toFlag(product.is_bundle),
    toFlag(product.is_weight_product),
    // The JSON text "null" means that the product has no promotion. An SQL NULL means that the server did not
    // send this field, so the shop's list of promotions decides.
    product.promo === undefined ? null : JSON.stringify(product.promo),
    asTextOrNull(product.stock_updated_at),
    asTextOrNull(product.updated_at),
    unknownFieldsAsJson(product),
  ];
}

function toFlag(value: unknown): 0 | 1 {
  return value ? 1 : 0;
}

/** Fields that this program does not know are stored as JSON, and returned with the product. */
function unknownFieldsAsJson(product: Product): string | null {
  let unknown: Record<string, unknown> | null = null;
  for (const key in product) {
    if (KNOWN_FIELDS.has(key)) continue;
    unknown ??= {};
    unknown[key] = product[key];
  }
  return unknown && JSON.stringify(unknown);
}

export interface StoredProduct {
  id: number;
  is_bundle: Flag;
  promo: string | null;
  more: string | null;
  [column: string]: unknown;
}

export function toProduct({ more, promo, ...columns }: StoredProduct, promotion?: Promo): ProductRow {
  // After an online scan, the product is stored with the weight of the scanned bag. The next bag has another.
  const { weight_from_barcode, ...others } = readRecord<Fields>(more) ?? {};
  return {
    ...others,
    ...columns,
    promo: promo === null ? (promotion ?? null) : readRecord<Promo>(promo),
  } as ProductRow;
}
