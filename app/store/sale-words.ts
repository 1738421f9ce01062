import { isRecord } from '../records/result.ts';
import type { Fields } from './record.ts';
import { fold } from './words.ts';

export const productWord = (id: unknown) => `<${id}>`;

/** All that a sale can be searched by, as one text: its number, and the names, codes and ids of its goods. */
export function saleWords({ receipt_number, items }: Fields): string {
  const goods = (Array.isArray(items) ? items.filter(isRecord) : []).flatMap((item) => [
    item.name,
    item.barcode,
    productWord(item.product_id),
  ]);
  return fold([receipt_number, ...goods].join(' '));
}
