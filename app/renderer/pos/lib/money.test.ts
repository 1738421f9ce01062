/*
 * Pins the sums that `lineSum` must give for a price and a quantity, with the fiscal operator and
 * under the rounding modes of the shop.
 */
import { expect, test } from 'vitest';
import { lineSum } from './money.ts';

test('a line sum follows the fiscal operator, else the rule of the shop', () => {
  const sums = (fiscal: boolean, mode: string) =>
    [
      [100, 0.145],
      [2200, 0.195],
      [101, 1],
      [99.5, 1],
    ].map(([price, quantity]) => lineSum(price!, quantity!, fiscal, mode));

  // The mode has no effect here: 101 stays 101, but becomes 110 without the operator.
  expect(sums(true, '10up')).toEqual([15, 429, 101, 100]);
  expect(sums(false, 'none')).toEqual([14, 429, 101, 100]);
  expect(sums(false, '5up')).toEqual([15, 430, 105, 100]);
  expect(sums(false, '5down')).toEqual([10, 425, 100, 95]);
  expect(sums(false, '10up')).toEqual([20, 430, 110, 100]);
  expect(sums(false, '1down')).toEqual([14, 429, 101, 99]);
  // The operator weighs to the gram.
  expect(lineSum(2200, 0.1954, true, 'none')).toBe(429);
});

test('the noise of floating-point numbers never costs the customer a step', () => {
  // In binary, 100 * 1.1 is slightly above 110, so rounding it up directly would give 120.
  expect(lineSum(100, 1.1, false, '10up')).toBe(110);
  expect(lineSum(100, 2.3, false, '10down')).toBe(230);
  expect(lineSum(9, 1, false, '10down')).toBe(0);
});
