import { isRecord } from '../records/result.ts';
import type { Fields } from './json-records.ts';
import { toSearchText } from './search-words.ts';

export const productSearchWord = (id: unknown) => `<${id}>`;

/**
 * The text in which the history searches for a sale: the receipt number, and the names, barcodes and ids of
 * the products.
 */
export function saleSearchText({ receipt_number, items }: Fields): string {
  const goods = (Array.isArray(items) ? items.filter(isRecord) : []).flatMap((item) => [
    item.name,
    item.barcode,
    productSearchWord(item.product_id),
  ]);
  return toSearchText([receipt_number, ...goods].join(' '));
}
