import type { PartialProduct } from '../records/product.ts';
import { isRecord } from '../records/result.ts';
import type { Fields } from './json-records.ts';

/** In the answer to a list that had any: the rows that were left out, so that they don't stop all the others. */
export interface UnusableField {
  unusable?: number;
}

export const unusableField = (count: number): UnusableField => (count > 0 ? { unusable: count } : {});

const isAbsent = (value: unknown) => value === null || value === undefined;
const isTextOrNumber = (value: unknown) => typeof value === 'string' || typeof value === 'number';

export const isId = (value: unknown) => isTextOrNumber(value) && /^-?\d{1,15}$/.test(String(value));

/** Fits a column of text. */
export const isTextColumnValue = (value: unknown) => isAbsent(value) || isTextOrNumber(value);

export const isAmountOrAbsent = (value: unknown) =>
  isAbsent(value) || (isTextOrNumber(value) && Number.isFinite(Number(value)));

/** Left to SQLite, a barcode that came as a number would be kept as "4870204391510.0". */
export const asTextOrNull = (code: unknown) => (isAbsent(code) ? null : String(code));

/** What every row of the shop's lists needs: an id, and no name but a text. */
export function isListRow(row: unknown): row is Fields {
  return isRecord(row) && isId(row.id) && (isAbsent(row.name) || typeof row.name === 'string');
}

export function isProduct(row: PartialProduct): boolean {
  return (
    isListRow(row) &&
    [row.price, row.cost_price, row.stock_quantity].every(isAmountOrAbsent) &&
    [row.barcode, row.ntin, row.unit, row.quick_name, row.updated_at, row.stock_updated_at].every(
      isTextColumnValue,
    )
  );
}

/** A list without a single usable row is in another form altogether: it must not take the place of the old one. */
export function requireUsableRows(usable: number, unusable: number): void {
  if (usable === 0 && unusable > 0) throw new Error('Сервер прислал список в неизвестном виде');
}

/** The usable rows of a list that replaces another. */
export function selectUsableRows<Row>(
  rows: Row[],
  isUsable: (row: Row) => boolean = isListRow,
): { rows: Row[]; unusable: number } {
  const usable = rows.filter(isUsable);
  const unusable = rows.length - usable.length;
  requireUsableRows(usable.length, unusable);
  return { rows: usable, unusable };
}
