import type { SQLInputValue } from 'node:sqlite';
import type { Flag, Product, ProductRow, Promo } from '../records/product.ts';
import { readRecord } from './json-records.ts';
import { toSearchText } from './search-words.ts';
import { asTextOrNull } from './unusable-rows.ts';

/** The columns in the order in which `toColumnValues` gives them. */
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

/** Fields that have a place of their own; bundles keep their parts in another table. */
const KNOWN_FIELDS = new Set([...COLUMNS, 'components', 'bonus_components', 'bundle_choices']);

const placeholders = `(${COLUMNS.map(() => '?')})`;

/** For so many rows at once: one statement for ten takes a quarter less time than ten for one. */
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
    // "null" says that there is no promotion, no value that the product record does not tell.
    product.promo === undefined ? null : JSON.stringify(product.promo),
    asTextOrNull(product.stock_updated_at),
    asTextOrNull(product.updated_at),
    unknownFieldsAsJson(product),
  ];
}

function toFlag(value: unknown): 0 | 1 {
  return value ? 1 : 0;
}

/** What the server may add to its products one day travels along unread. */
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
  return {
    ...readRecord(more),
    ...columns,
    promo: promo === null ? (promotion ?? null) : readRecord<Promo>(promo),
  } as ProductRow;
}
