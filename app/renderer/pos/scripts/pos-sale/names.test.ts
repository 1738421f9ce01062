import { expect, test } from 'vitest';
import type { CartLine } from '../../globals.ts';
import { generateOperationId, getCartHash, localReceiptNumber } from './names.ts';

test('a sale’s names carry the day of the UTC clock', () => {
  // In Kazakhstan it is the 27th already.
  const now = new Date('2026-12-26T19:30:05.042Z');
  const local = now.toTimeString().slice(0, 8).replaceAll(':', '');
  expect(generateOperationId(now)).toMatch(new RegExp(`^OP-261226-${local}-[0-9a-z]{1,6}$`));
  expect(localReceiptNumber(now)).toBe(`OFF-261226-${String(now.getTime()).slice(-6)}`);
});

test('the cart’s hash knows goods, quantities and prices, in any order', () => {
  const line = (product_id: number, quantity: number, price: number) =>
    ({ product_id, quantity, price }) as CartLine;
  const hash = getCartHash([line(2, 0.845, 890), line(10, 1, 100)]);
  expect(getCartHash([line(10, 1, 100), line(2, 0.845, 890)])).toBe(hash);
  expect(hash).toBe('10:1:100|2:0.845:890');
});
