import type { PartOfProduct } from '../records/product.ts';
import { isRecord } from '../records/result.ts';
import type { Fields } from './record.ts';

/** In the answer to a list that had any: the rows that were left out, so that they don't stop all the others. */
export interface Unusable {
  unusable?: number;
}

export const unusable = (count: number): Unusable => (count > 0 ? { unusable: count } : {});

const isAbsent = (value: unknown) => value === null || value === undefined;
const isTextOrNumber = (value: unknown) => typeof value === 'string' || typeof value === 'number';

export const isId = (value: unknown) => isTextOrNumber(value) && /^-?\d{1,15}$/.test(String(value));

/** Fits a column of text. */
export const isCode = (value: unknown) => isAbsent(value) || isTextOrNumber(value);

export const isAmount = (value: unknown) =>
  isAbsent(value) || (isTextOrNumber(value) && Number.isFinite(Number(value)));

/** Left to SQLite, a barcode that came as a number would be kept as "4870204391510.0". */
export const asText = (code: unknown) => (isAbsent(code) ? null : String(code));

/** What every row of the shop's lists needs: an id, and no name but a text. */
export function isListed(row: unknown): row is Fields {
  return isRecord(row) && isId(row.id) && (isAbsent(row.name) || typeof row.name === 'string');
}

export function isProduct(row: PartOfProduct): boolean {
  return (
    isListed(row) &&
    [row.price, row.cost_price, row.stock_quantity].every(isAmount) &&
    [row.barcode, row.ntin, row.unit, row.quick_name, row.updated_at, row.stock_updated_at].every(isCode)
  );
}

/** A list without a single usable row is in another form altogether: it must not take the place of the old one. */
export function refuseAllOdd(usable: number, odd: number): void {
  if (usable === 0 && odd > 0) throw new Error('Сервер прислал список в неизвестном виде');
}

/** The usable rows of a list that replaces another. */
export function sift<Row>(
  rows: Row[],
  isUsable: (row: Row) => boolean = isListed,
): { rows: Row[]; odd: number } {
  const usable = rows.filter(isUsable);
  const odd = rows.length - usable.length;
  refuseAllOdd(usable.length, odd);
  return { rows: usable, odd };
}
