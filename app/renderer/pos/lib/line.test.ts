/*
 * Checks the sums, discounts, fees and stock limits of receipt lines without a page, since the
 * rules are passed in as plain objects. One table runs the same four lines under different
 * rounding rules. The later tests use numbers at the edges.
 */
import { expect, test } from 'vitest';
import type { StoreSettings } from '../globals.ts';
import { discountAmount, discountPercent, lineSum, sellableQuantity, serviceFee } from './line.ts';

const fiscalRules = { ofd_provider: 'webkassa', webkassa_enabled: true };
const roundingRules = (pos_rounding_mode: string) => ({ pos_rounding_mode });

test.each<[StoreSettings, number[]]>([
  [{ ...fiscalRules, ...roundingRules('10up') }, [15, 429, 101, 100]],
  [{ ofd_provider: 'rekassa', rekassa_enabled: true, ...roundingRules('10up') }, [15, 429, 101, 100]],
  // Only the chosen operator counts.
  [{ ...fiscalRules, ofd_provider: 'rekassa', ...roundingRules('10up') }, [20, 430, 110, 100]],
  [{ ofd_provider: 'webkassa', rekassa_enabled: true, ...roundingRules('10up') }, [20, 430, 110, 100]],
  [
    { ...fiscalRules, ofd_provider: 'none', rekassa_enabled: true, ...roundingRules('10up') },
    [20, 430, 110, 100],
  ],
  [roundingRules('5up'), [15, 430, 105, 100]],
  [roundingRules('5down'), [10, 425, 100, 95]],
  [roundingRules('1down'), [14, 429, 101, 99]],
  [roundingRules('none'), [14, 429, 101, 100]],
  [{}, [14, 429, 101, 100]],
  // A rounding mode that the till doesn't know must not make the goods free.
  [roundingRules('round'), [14, 429, 101, 100]],
  [roundingRules('0up'), [14, 429, 101, 100]],
  [roundingRules('5nearest'), [14, 429, 101, 100]],
])('a line sum is rounded as the fiscal operator does it, or else by the shop’s rule: %j', (rules, sums) => {
  // The exact sums are 14.5, 429, 101 and 99.5. In binary, 100 × 0.145 lands just under 14.5, so
  // `Math.round` alone gives 14, where the fiscal rows expect 15.
  const lines = [
    { price: 100, quantity: 0.145 },
    { price: 2200, quantity: 0.195 },
    { price: 101, quantity: 1 },
    { price: 99.5, quantity: 1 },
  ];
  expect(lines.map((line) => lineSum(line, rules))).toEqual(sums);
});

test('a weight counts to the gram for the fiscal operator, and inexact fractions don’t move a sum by a step', () => {
  // 0.1954 counts as 0.195, which gives 429. Unrounded, 429.88 would become 430.
  expect(lineSum({ price: 2200, quantity: 0.1954 }, fiscalRules)).toBe(429);
  expect(lineSum({ price: 100, quantity: 1.1 }, roundingRules('10up'))).toBe(110);
  // In binary, 100 × 2.3 is slightly below 230. Rounded down without the correction, it would lose
  // a whole step and become 220.
  expect(lineSum({ price: 100, quantity: 2.3 }, roundingRules('10down'))).toBe(230);
  expect(lineSum({ price: 9, quantity: 1 }, roundingRules('10down'))).toBe(0);
});

// In the second case 25 is cut to 20 before the member's 5 is added. In the last, 104 is cut to
// 100.
test.each([
  ['a promotion stands alone, above the limit too', { promo: 30, manual: 10, member: 5 }, 20, 30],
  ['the limit counts for manual discounts only', { promo: 0, manual: 25, member: 5 }, 20, 25],
  ['a limit of 0 is none', { promo: 0, manual: 60, member: 0 }, 0, 60],
  ['nothing is more than free', { promo: 0, manual: 99, member: 5 }, 0, 100],
])('%s', (_, percents, pos_max_discount_percent, percent) => {
  expect(discountPercent(percents, { pos_max_discount_percent })).toBe(percent);
});

test('discounts and the service fee are rounded down, the fee only once for all its lines', () => {
  // 199.9 becomes 199, and then the bonus of 50 is added.
  expect(discountAmount(1999, 10, 50)).toBe(249);
  expect(discountAmount(100, 10, 500)).toBe(100);
  // The two lines with a fee make 2004, and 10 percent of that is 200. Rounded per line, 100 + 99
  // would be 199.
  const lines = [{ total: 1005, service_fee: true }, { total: 999, service_fee: true }, { total: 500 }];
  expect(serviceFee(lines, 10)).toBe(200);
});

test('the stock limits a sale only if the shop’s rules say so and the stock is known', () => {
  const watched = { pos_block_sale_without_stock: true };
  // A known stock of 0 must stay 0 and not count as unknown, as null does below.
  expect(sellableQuantity({ stock_quantity: 0 }, watched)).toBe(0);
  for (const [goods, rules] of [
    [{ stock_quantity: 0 }, {}],
    [{ stock_quantity: null }, watched],
    [{ stock_quantity: 0, is_universal: true }, watched],
  ] as const) {
    expect(sellableQuantity(goods, rules)).toBe(Number.POSITIVE_INFINITY);
  }
});
