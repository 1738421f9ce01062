/*
 * Checks the arithmetic of a refund: what returned lines are worth, how much service fee goes with
 * them, how the sum is divided between cash and card, and which quantities can be typed. Rows are
 * built through `refundRow`, so its rules for missing and zero totals are tested along with the
 * sums. The tests share only constant data and can run in any order.
 */
import { expect, test } from 'vitest';
import type { HistoryLine, HistorySale } from '../pos-history/records.ts';
import {
  getRefundSplit,
  paidOutInCash,
  possibleQuantity,
  refundRow,
  refundSums,
  refundWays,
} from './sums.ts';

/** A row of which `returnedQuantity` is returned. With null, the customer keeps everything. */
function createRow(line: Partial<HistoryLine>, returnedQuantity: number | null = line.quantity ?? 1) {
  const sold = refundRow({ product_id: 1, quantity: 1, price: 100, ...line });
  // `refundRow` leaves a row unselected. Null keeps it so, but the row still belongs in the list,
  // because the fee depends on whether all rows are returned.
  return { ...sold, selected: returnedQuantity !== null, refundQuantity: returnedQuantity ?? sold.quantity };
}

// A part is taken from the line's total, not its price: 1 of 3 pieces gives 1340 / 3 = 447, not
// 480. A total of 0 counts as free only with a discount or a cost below 10: 0.02 × 480 = 9.6 is
// free, 0.846 × 690 gives 584.
test.each<[string, Partial<HistoryLine>, number, number]>([
  ['all of a rounded line', { quantity: 0.125, price: 2250, total: 281 }, 0.125, 281],
  ['a share of it', { quantity: 0.125, price: 2250, total: 281 }, 0.1, 225],
  ['a discounted piece', { quantity: 3, price: 480, total: 1340, discount: 100 }, 1, 447],
  ['half a tenge, upwards', { quantity: 0.4, price: 55, total: 22 }, 0.3, 17],
  ['a little less than half a tenge', { quantity: 1.611, price: 690, total: 1112 }, 0.021, 14],
  ['a line without a total', { quantity: 2, price: 480 }, 2, 960],
  ['a line whose total of 0 is none', { quantity: 0.846, price: 690, total: 0 }, 0.846, 584],
  ['a line that its discount made free', { quantity: 2, price: 480, total: 0, discount: 960 }, 2, 0],
  ['the same, its sums sent as texts', { total: '0.00', discount: '480.00' } as never, 1, 0],
  ['a discounted line without a total', { quantity: 2, price: 480, discount: 100 }, 2, 960],
  ['a line that the rounding made free', { quantity: 0.02, price: 480, total: 0 }, 0.02, 0],
])('a refund gives back what the customer has paid: %s', (_, line, back, total) => {
  expect(refundSums([createRow(line, back)], {}).total).toBe(total);
});

const lineWithFee = { price: 1234, service_fee: true };

// Ten percent of 1234 gives 123, capped by the fee taken. The unselected second row keeps the
// refund partial; otherwise the whole fee would go back without looking at the percent.
test.each<[string, HistorySale, ReturnType<typeof createRow>[], number]>([
  [
    'its share',
    { service_fee_amount: 150, service_fee_percent: 10 },
    [createRow(lineWithFee), createRow({}, null)],
    123,
  ],
  [
    'no more than was taken',
    { service_fee_amount: 100, service_fee_percent: 10 },
    [createRow(lineWithFee), createRow({}, null)],
    100,
  ],
  [
    'none for other lines',
    { service_fee_amount: 123, service_fee_percent: 10 },
    [createRow(lineWithFee, null), createRow({})],
    0,
  ],
  [
    'all of it for everything, the percent unknown',
    { service_fee_amount: 133 },
    [createRow({ price: 1234 }), createRow({})],
    133,
  ],
  [
    'none for a part, the percent unknown',
    { service_fee_amount: 133 },
    [createRow(lineWithFee), createRow({}, null)],
    0,
  ],
])('a refund gives back the service fee: %s', (_, sale, rows, fee) => {
  expect(refundSums(rows, sale).fee).toBe(fee);
});

// In the second case the card's share rounds to 160, but cash is capped at 319.8, so the card gets
// the remaining 160.2.
test.each<[HistorySale, number, number, number]>([
  [{ payment_method: 'mixed', cash_amount: 2000, card_amount: 3000 }, 1001, 400, 601],
  [{ payment_method: 'mixed', cash_amount: 319.8, card_amount: 160.2 }, 480, 319.8, 160.2],
  [{ payment_method: 'mixed' }, 1001, 1001, 0],
  [{ payment_method: 'card' }, 1001, 0, 1001],
  [{ payment_method: 'debt' }, 1001, 1001, 0],
])('for the sale %o, a refund of %d is split into %d, and %d for the card', (sale, total, left, right) => {
  expect(getRefundSplit(total, sale)).toEqual({ left, right });
});

test('a sale that was paid through two banks is refunded through both, without cash from the drawer', () => {
  const sale = { payment_method: 'mixed', bank_name: 'Береке', bank_name_left: 'Дала' };
  expect(refundWays(sale, { total: 1001, fee: 0, left: 601, right: 400 })).toEqual([
    ['Карта · Дала', 601],
    ['Карта · Береке', 400],
  ]);
  // The 601 went through the second bank, so `bank_name_left` must win over `refund_cash_amount`.
  expect(
    paidOutInCash({ ...sale, refund_method: 'mixed', refund_amount: 1001, refund_cash_amount: 601 }),
  ).toBe(0);
});

test('a typed quantity can be neither too small nor more than was sold, and an empty field changes nothing', () => {
  const [weighed, pieces] = [createRow({ quantity: 0.35, unit: 'кг' }, 0.2), createRow({ quantity: 3 }, 2)];
  // Weighed goods go down to 0.001 and are rounded to thousandths; pieces start at 1. Unreadable
  // text such as "x" counts as empty.
  expect(['', '0.12345', '2'].map((typed) => possibleQuantity(weighed, typed))).toEqual([0.2, 0.123, 0.35]);
  expect(['x', '0.5', '5'].map((typed) => possibleQuantity(pieces, typed))).toEqual([2, 1, 3]);
});
