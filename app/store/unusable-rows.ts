import type { PartialProduct } from '../records/product.ts';
import { isRecord } from '../records/result.ts';
import type { Fields } from './json-records.ts';

/**
 * The number of unusable rows in a list from the server, if there were any. They are left out, so that the
 * other rows can be stored.
 */
export interface UnusableField {
  unusable?: number;
}

export const unusableField = (count: number): UnusableField => (count > 0 ? { unusable: count } : {});

const isAbsent = (value: unknown) => value === null || value === undefined;
const isTextOrNumber = (value: unknown) => typeof value === 'string' || typeof value === 'number';

export const isId = (value: unknown) => isTextOrNumber(value) && /^-?\d{1,15}$/.test(String(value));

/** Whether the value can be stored in a text column. */
export const isTextColumnValue = (value: unknown) => isAbsent(value) || isTextOrNumber(value);

export const isAmountOrAbsent = (value: unknown) =>
  isAbsent(value) || (isTextOrNumber(value) && Number.isFinite(Number(value)));

/** The value as a text. SQLite itself would turn a barcode that came as a number into "4870204391510.0". */
export const asTextOrNull = (code: unknown) => (isAbsent(code) ? null : String(code));

/** Every row of the server's lists must have an id. If it has a name, the name must be a text. */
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

/**
 * Throws if none of the rows is usable. Such a list has an unknown format, and must not replace the old one.
 */
export function requireUsableRows(usable: number, unusable: number): void {
  if (usable === 0 && unusable > 0) throw new Error('Сервер прислал список в неизвестном виде');
}

/** Returns the usable rows of a list that will replace the stored one. */
export function selectUsableRows<Row>(
  rows: Row[],
  isUsable: (row: Row) => boolean = isListRow,
): { rows: Row[]; unusable: number } {
  const usable = rows.filter(isUsable);
  const unusable = rows.length - usable.length;
  requireUsableRows(usable.length, unusable);
  return { rows: usable, unusable };
}
