/*
 * Checks that a mixed local sale, once converted, is refunded through the ways in which it was
 * paid. Each case runs a row through `localSale`, splits a full refund of 1500 and compares the
 * resulting names and sums.
 */
import { expect, test, vi } from 'vitest';
import { getRefundSplit, refundWays } from '../../pos-refunds/sums.ts';
import type { LocalSaleRow } from '../records.ts';
import { localSale } from './local-sale.ts';

vi.stubGlobal('window', { bankAccounts: [{ id: 1, name: 'Алатау' }] });

/**
 * The first case overrides the zero change: 2000 − 700 leaves 1300 in cash and 1500 − 1300 leaves
 * 200 by card. In the second, account 2 isn't in the stubbed list, so it gets a substitute name.
 */
const mixedPayment = { total: 1500, payment_method: 'mixed', change_amount: 0, bank_account_id: 1 };

test.each<[string, object, [string, number][]]>([
  [
    'in cash with change, and by card',
    { ...mixedPayment, cash_received: 2000, change_amount: 700 },
    [
      ['Наличными', 1300],
      ['Карта · Алатау', 200],
    ],
  ],
  [
    'through two banks, one of which has gone since',
    { ...mixedPayment, cash_received: 1300, bank_account_id_left: 2 },
    [
      ['Карта · счёт 2', 1300],
      ['Карта · Алатау', 200],
    ],
  ],
])('if a local sale was paid %s, its refund uses the same ways of payment', (_, row, ways) => {
  const sale = localSale(row as LocalSaleRow);
  expect(refundWays(sale, { total: 1500, fee: 0, ...getRefundSplit(1500, sale) })).toEqual(ways);
});
