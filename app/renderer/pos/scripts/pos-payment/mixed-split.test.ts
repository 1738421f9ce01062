/*
 * Checks how a total of 1500 and two typed amounts are sorted into short, ok, change or over, and
 * which sums result.
 */
import { expect, test } from 'vitest';
import { splitPayment } from './mixed-split.ts';

// The rows sit near the limits: 999.99 + 500 is 0.01 below the total and still passes, while a
// card amount of 1500 leaves a cash share of 0, so the extra 100 is over, not change.
test.each([
  ['nothing typed', 0, 0, { state: 'short', remaining: 1500 }],
  ['a tiyn too little is enough', 999.99, 500, { state: 'ok', cashAmount: 999.99 }],
  ['two are not', 999.98, 500, { state: 'short', remaining: 0.02 }],
  ['a large note', 2000, 200, { state: 'change', cashAmount: 1300, received: 2000, change: 700 }],
  ['fractions', 1000.3, 500.1, { state: 'change', cashAmount: 999.9, cardAmount: 500.1, change: 0.4 }],
  ['the card above the receipt', 0, 1600, { state: 'over', overReason: 'card', over: 100 }],
  ['cash on top of a card that pays all', 100, 1500, { state: 'over', overReason: 'cardfull', over: 100 }],
  ['a million in cash', 1_234_567, 0, { state: 'change', change: 1_233_067 }],
  ['a barcode', 123_456_789, 0, { state: 'over', overReason: 'absurd', over: 123_455_289 }],
])('a mixed payment for 1 500 ₸ is checked and split: %s', (_, cash, card, outcome) => {
  // Only the fields that a row names are compared.
  expect(splitPayment(1500, cash, card, false)).toMatchObject(outcome);
});

// With cash on the left, the same amounts give 700 change and lower `cashAmount` to 1300; here it
// stays 2000.
test('a bank account on the left gives no change, so the sum is too large', () => {
  const outcome = { state: 'over', overReason: 'bank', over: 700, cashAmount: 2000 };
  expect(splitPayment(1500, 2000, 200, true)).toMatchObject(outcome);
});
