import type { DatabaseSync } from 'node:sqlite';
import { roundToHundredths } from '../app/renderer/pos/lib/money.ts';

/** For customers without a limit of their own. */
export const DEFAULT_DEBT_LIMIT = 10_000;

export interface SaleDebt {
  sale_id: number;
  receipt_number: string;
  /** The price of the sale, without the part that a refund has taken off the debt. */
  amount: number;
  open: number;
}

/**
 * A customer's sales on debt, oldest first. A repayment covers the oldest sales first, so the debt that is
 * left belongs to the newest.
 */
export function saleDebts(db: DatabaseSync, customerId: number | null): SaleDebt[] {
  let remainingDebt = Number(
    db.prepare('SELECT current_debt FROM customers WHERE id = ?').get(customerId)?.current_debt,
  );
  const newestFirst = db
    .prepare(
      `SELECT id AS sale_id, receipt_number,
         total - (SELECT total(from_debt) FROM refunds WHERE sale_id = sales.id) AS amount
       FROM sales WHERE customer_id = ? AND payment_method = 'debt' ORDER BY id DESC`,
    )
    .all(customerId) as unknown as Omit<SaleDebt, 'open'>[];
  const debts = newestFirst.map((debt) => {
    const open = Math.max(0, Math.min(debt.amount, remainingDebt));
    remainingDebt = roundToHundredths(remainingDebt - open);
    return { ...debt, open };
  });
  return debts.reverse();
}

/** Runs `repay`. Returns the receipts that it covered, with the amount for each. */
export function repayAndListReceipts(db: DatabaseSync, customerId: number, repay: () => void): object[] {
  const before = saleDebts(db, customerId);
  repay();
  return saleDebts(db, customerId)
    .map(({ receipt_number, open }, at) => ({
      receipt_number,
      amount: roundToHundredths(before[at]!.open - open),
    }))
    .filter(({ amount }) => amount > 0);
}
