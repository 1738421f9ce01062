import { isRecord } from '../records/result.ts';
import type { Fields } from './json-records.ts';
import { toSearchText } from './search-words.ts';

export const productSearchWord = (id: unknown) => `<${id}>`;

/** All that a sale can be searched by, as one text: its number, and the names, codes and ids of its goods. */
export function saleSearchText({ receipt_number, items }: Fields): string {
  const goods = (Array.isArray(items) ? items.filter(isRecord) : []).flatMap((item) => [
    item.name,
    item.barcode,
    productSearchWord(item.product_id),
  ]);
  return toSearchText([receipt_number, ...goods].join(' '));
}
