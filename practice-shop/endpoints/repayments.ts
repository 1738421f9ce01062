/*
 * Takes repayments of customer debts and corrects them later. Each booking has two sides that must
 * stay in step: the entries in debt_payments and the customer's current debt, which changeDebt
 * moves. takeRepayment lowers the debt and adds an entry, while correctRepayment adds entries that
 * offset or replace an earlier one. The routes wrap both in idempotent, and the answers end with
 * the customer's debt as it stands afterwards.
 */
import { randomUUID } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { idempotent } from '../idempotent.ts';
import { repayAndListReceipts } from '../open-debts.ts';
import { changeDebt } from '../sales.ts';
import { requireShift } from './shifts.ts';

/**
 * The amount is signed: positive for money taken, negative for a cancellation. `cancels` and
 * `replaces` hold the id of the entry being corrected, and `covered` is a list already turned into
 * JSON text.
 */
interface RepaymentEntry {
  customer_id: number;
  shift_id: number | null;
  amount: number;
  payment_method: string;
  account_id?: number | null;
  covered?: string;
  cancels?: number;
  replaces?: number;
  reason?: string;
}

/**
 * The cashier and the time are those of the current request, so a correction names who made it and
 * when, even though it keeps the old shift. Missing optional fields become null, because SQLite
 * can't bind undefined.
 */
function insertRepayment({ db, session }: CashierCall, entry: RepaymentEntry): void {
  db.prepare(
    `INSERT INTO debt_payments (local_id, cashier_id, created_at, customer_id, shift_id, amount, payment_method,
       account_id, covered, cancels, replaces, reason) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    `ONLINE-${randomUUID()}`,
    session.cashier_id,
    new Date().toISOString(),
    entry.customer_id,
    entry.shift_id,
    entry.amount,
    entry.payment_method,
    entry.account_id ?? null,
    entry.covered ?? '[]',
    entry.cancels ?? null,
    entry.replaces ?? null,
    entry.reason ?? null,
  );
}

/**
 * An unknown customer gives undefined, and spreading that adds nothing to the answer.
 */
function customerDebt(db: DatabaseSync, customerId: number): object | undefined {
  return db.prepare('SELECT name AS customer_name, current_debt FROM customers WHERE id = ?').get(customerId);
}

function checkPaymentMethod(method: unknown): string {
  return method === 'cash' || method === 'card' ? method : refuse(400, 'Неверный способ оплаты');
}

/** A repayment can be larger than the debt. The rest becomes a credit. */
function takeRepayment(call: CashierCall): object {
  const { db, body, params } = call;
  const customer_id = Number(params.id) || 0;
  const amount = Number(body.amount);
  // Written as a negation so that NaN, which a missing or non-numeric amount turns into, is
  // refused along with zero and negatives.
  if (!(amount > 0)) refuse(400, 'Неверная сумма погашения');
  // The amount goes in negative: a repayment of 3000 changes the debt by -3000. The list that
  // comes back is both sent to the till and saved with the entry as `covered`.
  const payments_detail = repayAndListReceipts(db, customer_id, () => changeDebt(db, customer_id, -amount));
  insertRepayment(call, {
    customer_id,
    shift_id: requireShift(call).id,
    amount,
    payment_method: checkPaymentMethod(body.payment_method),
    account_id: body.account_id,
    covered: JSON.stringify(payments_detail),
  });
  return { success: true, payments_detail, ...customerDebt(db, customer_id) };
}

/**
 * Nothing is deleted. A negative entry cancels the repayment, and with `new_method` another entry replaces
 * it. Both belong to the shift of the repayment.
 */
function correctRepayment(call: CashierCall, new_method?: string): object {
  const { db, body, params, settings } = call;
  const id = Number(params.id) || 0;
  // A cancelling entry can't be corrected itself, but a replacing one can, since its `cancels` is
  // null.
  const repayment = db
    .prepare(
      `SELECT customer_id, shift_id, amount, payment_method, account_id, covered FROM debt_payments
       WHERE id = ? AND cancels IS NULL`,
    )
    .get(id) as RepaymentEntry | undefined;
  if (!repayment) refuse(404, 'Погашение не найдено');
  if (settings.pos_require_admin_for_actions && !hasAdminAuthorization(call))
    refuse(403, 'Нужен PIN администратора');
  const { customer_id, amount, payment_method } = repayment;
  // The copy keeps the shift, method, account and covered receipts, so the sums per shift and
  // method balance out. Moving 5000 from cash to card adds -5000 cash and +5000 card, and the debt
  // stays as it is. A plain cancellation adds just the -5000 and then raises the debt by 5000
  // again.
  insertRepayment(call, { ...repayment, amount: -amount, cancels: id, reason: String(body.reason ?? '') });
  if (new_method)
    insertRepayment(call, {
      ...repayment,
      payment_method: new_method,
      account_id: body.account_id,
      replaces: id,
    });
  else changeDebt(db, customer_id, amount);
  return { success: true, amount, payment_method, new_method, ...customerDebt(db, customer_id) };
}

function hasAdminAuthorization({ db, body }: CashierCall): boolean {
  const authorizationSql = `SELECT 1 FROM reports
    WHERE kind = 'admin_authorization' AND body ->> 'authorization_id' = ? AND body ->> 'success'`;
  return Boolean(db.prepare(authorizationSql).get(String(body.admin_authorization_id)));
}

/**
 * The new method is checked before correctRepayment starts. It therefore can't arrive empty, which
 * would turn a change of method into a cancellation.
 */
export const repaymentRoutes: Routes = routesForCashiers({
  'POST /api/customers/:id/debt-payment': idempotent(takeRepayment),
  'POST /api/customers/debt-payments/:id/cancel': idempotent((call: CashierCall) => correctRepayment(call)),
  'POST /api/customers/debt-payments/:id/change-method': idempotent((call: CashierCall) =>
    correctRepayment(call, checkPaymentMethod(call.body.new_method)),
  ),
});
