/*
 * Checks one readable label against codes that each break one rule.
 */
import { expect, test } from 'vitest';
import { parseWeightBarcode } from './weight-sticker.ts';

test('product and weight are read from a label of the scales, but from no other code', () => {
  expect(parseWeightBarcode('2760357002507')).toEqual({ baseBarcode: '2760357', weight: 0.25 });
  // In order: zero grams, 12 digits, 14 digits, a letter O, another prefix.
  for (const other of ['2760357000007', '276035700250', '27603570025071', '27603570O2507', '4870004110251']) {
    expect(parseWeightBarcode(other)).toBeNull();
  }
});
