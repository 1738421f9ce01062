/*
 * Pins the exact text of the ids and the cart hash at a fixed moment, so only the random tail
 * needs a pattern.
 */
import { expect, test } from 'vitest';
import type { CartLine } from '../../globals.ts';
import { generateOperationId, getCartHash, localReceiptNumber } from './names.ts';

test('the operation id and the receipt number contain the UTC date', () => {
  // In Kazakhstan it is already the 27th.
  const now = new Date('2026-12-26T19:30:05.042Z');
  // Taken from the same `Date`, so the test passes in any time zone.
  const local = now.toTimeString().slice(0, 8).replaceAll(':', '');
  // The random tail can be shorter than six characters: 0.5 gives just "i".
  expect(generateOperationId(now)).toMatch(new RegExp(`^OP-261226-${local}-[0-9a-z]{1,6}$`));
  // This moment ends in 405042 milliseconds, giving OFF-261226-405042.
  expect(localReceiptNumber(now)).toBe(`OFF-261226-${String(now.getTime()).slice(-6)}`);
});

test('the hash of the cart depends on goods, quantities and prices, but not on their order', () => {
  const line = (product_id: number, quantity: number, price: number) =>
    ({ product_id, quantity, price }) as CartLine;
  const hash = getCartHash([line(2, 0.845, 890), line(10, 1, 100)]);
  expect(getCartHash([line(10, 1, 100), line(2, 0.845, 890)])).toBe(hash);
  // Lines are sorted as text, so "10:" precedes "2:".
  expect(hash).toBe('10:1:100|2:0.845:890');
});
