/*
 * Checks the bonus arithmetic and the recognition of exact search keys against tables of inputs
 * and expected results. The rows pin the edges where rounding, caps, missing rules or a blocked
 * member decide the outcome. One loop tests the split as a general rule instead.
 */
import { expect, test } from 'vitest';
import type { LoyaltyMember } from '../../../../records/people.ts';
import { earnedBonuses, loyFmt, maxSpendableBonuses, spread, sumOf } from './bonuses.ts';
import { _loyExactKey } from './codes.ts';

const member = (fields: object) =>
  ({ status: 'active', balance: 1000, bonus_percent: 3, ...fields }) as LoyaltyMember;

// In the first row each line gets floor(10 * 7 / 21) = 3, and the bonus left over goes to the
// first of the equal lines. In the fourth, 20 is cut to 17, the sum of the rooms.
test.each([
  [10, [7, 7, 7], [4, 3, 3]],
  [101, [500, 300, 200], [51, 30, 20]],
  [50, [100, 1], [50, 0]],
  [20, [3, 5, 9], [3, 5, 9]],
  [5, [0, 0], [0, 0]],
])('%i bonuses on lines that can take %j are split into %j', (bonuses, rooms, shares) => {
  expect(spread(bonuses, rooms)).toEqual(shares);
});

test('the shares add up to the bonuses, and no share is larger than its line can take', () => {
  for (const rooms of [
    [1, 1, 1, 1, 0],
    [1, 2, 97],
    [3, 3, 0, 50, 1],
  ]) {
    for (let bonuses = 0; bonuses <= sumOf(rooms); bonuses++) {
      const shares = spread(bonuses, rooms);
      expect([sumOf(shares), shares.filter((share, at) => share > rooms[at]!)]).toEqual([bonuses, []]);
    }
  }
});

// 30 percent of 1050 is 315. At 100 percent the cap is 850, because the line with the fee takes no
// bonuses.
test.each([
  [{}, 30, 315],
  [{}, 100, 850],
  [{}, undefined, 0],
  [{ balance: 200.9 }, 30, 200],
  [{ balance: -20 }, 30, 0],
  [{ status: 'blocked' }, 30, 0],
])('a member with %j and a limit of %s percent may spend %i', (fields, max_bonus_payment_percent, most) => {
  const lines = [
    { net: 850, bearsFee: false },
    { net: 200, bearsFee: true },
  ];
  expect(maxSpendableBonuses(member(fields), { enabled: true, max_bonus_payment_percent }, lines)).toBe(most);
});

test.each([
  [{}, 4.5],
  [{ accrue_on_bonus_paid: true }, 6],
  [{ accrue_with_discount: false }, 0],
])('under the rules %j a receipt earns %d', (rules, earned) => {
  expect(earnedBonuses(member({}), { enabled: true, ...rules }, { paid: 150, discount: 10, spent: 50 })).toBe(
    earned,
  );
});

test('bonuses are shown without unnecessary zeros', () => {
  expect([1000, 4.5, 12.05, 4200.5, -20, 'x'].map(loyFmt)).toEqual([
    '1\u00a0000',
    '4,5',
    '12,05',
    '4\u00a0200,5',
    '-20',
    '0',
  ]);
});

// The last two codes differ only in the check digit: their weighted sums are 40 and 41, and 13
// digits are no phone number either.
test.each([
  ['+7 701 123 45 67', '7011234567'],
  ['8 (701) 123-45-67', '7011234567'],
  ['7011234567', '7011234567'],
  ['701123456', null],
  ['Дана 7011234567', null],
  [' 9900000000011', '9900000000011'],
  ['9900000000012', null],
])('the exact key in the search text "%s" is %s', (text, key) => {
  expect(_loyExactKey(text)).toBe(key);
});
