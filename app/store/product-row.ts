import type { SQLInputValue } from 'node:sqlite';
import type { Flag, Product, ProductRow, Promo } from '../records/product.ts';
import { asText } from './odd-rows.ts';
import { readRecord } from './record.ts';
import { fold } from './words.ts';

/** The columns in the order in which `toValues` gives them. */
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
const PLACED = new Set([...COLUMNS, 'components', 'bonus_components', 'bundle_choices']);

const row = `(${COLUMNS.map(() => '?')})`;

/** For so many rows at once: one statement for ten takes a quarter less time than ten for one. */
export const insertProducts = (table: string, rows: number) =>
  `INSERT OR REPLACE INTO ${table} (${COLUMNS}) VALUES ${row}${`, ${row}`.repeat(rows - 1)}`;

export function toValues(product: Product): SQLInputValue[] {
  return [
    product.id,
    fold(product.name ?? ''),
    asText(product.barcode),
    product.name ?? '',
    asText(product.quick_name),
    asText(product.ntin),
    product.price ?? null,
    (product.cost_price as number) ?? null,
    asText(product.unit),
    product.stock_quantity ?? null,
    flag(product.is_universal),
    flag(product.quick_added),
    flag(product.service_fee),
    flag(product.is_bundle),
    flag(product.is_weight_product),
    // "null" says that there is no promotion, no value that the product record does not tell.
    product.promo === undefined ? null : JSON.stringify(product.promo),
    asText(product.stock_updated_at),
    asText(product.updated_at),
    moreOf(product),
  ];
}

function flag(value: unknown): 0 | 1 {
  return value ? 1 : 0;
}

/** What the server may add to its products one day travels along unread. */
function moreOf(product: Product): string | null {
  let more: Record<string, unknown> | null = null;
  for (const key in product) {
    if (PLACED.has(key)) continue;
    more ??= {};
    more[key] = product[key];
  }
  return more && JSON.stringify(more);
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
