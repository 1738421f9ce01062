/*
 * Reads the booked records of one shift with separate aggregate queries and works out how much
 * cash its drawer should hold. Because payments are summed apart from sales, a sale with two
 * payments is not counted twice. SQLite's total() gives 0 and not NULL when nothing matches, so
 * the sums can be added without checks.
 */
import type { DatabaseSync } from 'node:sqlite';
import { roundToHundredths } from '../app/renderer/pos/lib/money.ts';
import type { Shift } from './shifts.ts';

/** Adds up the money of a shift from its booked records. */
export function shiftSums(db: DatabaseSync, { id, opening_cash }: Pick<Shift, 'id' | 'opening_cash'>) {
  // An aggregate without GROUP BY returns one row even for an empty shift, so the result is not
  // undefined.
  const readSums = <Sum extends string>(sql: string) => db.prepare(sql).get(id) as Record<Sum, number>;
  const sales = readSums<
    'count' | 'total' | 'discounts'
  >(`SELECT count(*) AS count, total(total) AS total, total(discount_amount) AS discounts
    FROM sales WHERE shift_id = ?`);
  const paid = readSums<'cash' | 'card' | 'debt'>(`SELECT total(amount) FILTER (WHERE kind = 'cash') AS cash,
      total(amount) FILTER (WHERE kind = 'card') AS card, total(amount) FILTER (WHERE kind = 'debt') AS debt
    FROM sale_payments JOIN sales ON sales.id = sale_id WHERE shift_id = ?`);
  // The inner join drops payments without a bank account, and `count` is the number of payments,
  // not of sales.
  const by_bank = db
    .prepare(
      `SELECT bank_accounts.name, count(*) AS count, total(amount) AS total FROM sale_payments
       JOIN sales ON sales.id = sale_id JOIN bank_accounts ON bank_accounts.id = bank_account_id
       WHERE shift_id = ? GROUP BY bank_account_id`,
    )
    .all(id) as { name: string; count: number; total: number }[];
  const refunds = readSums<
    'count' | 'total' | 'cash' | 'card'
  >(`SELECT count(*) AS count, total(total) AS total, total(cash_amount) AS cash,
      total(card_amount) AS card FROM refunds WHERE shift_id = ?`);
  const cashOperations = readSums<
    'count' | 'cash_in' | 'cash_out'
  >(`SELECT count(*) AS count, total(amount) FILTER (WHERE type = 'cash_in') AS cash_in,
      total(amount) FILTER (WHERE type = 'cash_out') AS cash_out FROM cash_operations WHERE shift_id = ?`);
  // The count covers all payment methods, so a shift with just a card repayment is not empty
  // although its cash is 0.
  const repayments = readSums<
    'count' | 'cash'
  >(`SELECT count(*) AS count, total(amount) FILTER (WHERE payment_method = 'cash') AS cash
    FROM debt_payments WHERE shift_id = ?`);

  // Example in cash: 1000 at the opening + 5000 paid + 200 put in + 300 repaid - 500 taken out -
  // 480 refunded = 5520 expected.
  return {
    sales: { ...sales, ...paid, by_bank },
    refunds,
    cash_in: cashOperations.cash_in,
    cash_out: cashOperations.cash_out,
    debt_payments_cash: repayments.cash,
    expected_cash: roundToHundredths(
      opening_cash +
        paid.cash +
        cashOperations.cash_in +
        repayments.cash -
        cashOperations.cash_out -
        refunds.cash,
    ),
    is_empty: !(sales.count + refunds.count + cashOperations.count + repayments.count),
  };
}
