import { randomUUID } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import { type CashierCall, forCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { asOnce } from '../once.ts';
import { coveredBy } from '../open-debts.ts';
import { addDebt } from '../sales.ts';
import { ownShift } from './shifts.ts';

interface Entry {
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

function write({ db, session }: CashierCall, entry: Entry): void {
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

function owing(db: DatabaseSync, customerId: number): object | undefined {
  return db.prepare('SELECT name AS customer_name, current_debt FROM customers WHERE id = ?').get(customerId);
}

function knownMethod(method: unknown): string {
  return method === 'cash' || method === 'card' ? method : refuse(400, 'Неверный способ оплаты');
}

/** More than the debt is booked too, and becomes a credit. */
function repay(call: CashierCall): object {
  const { db, body, params } = call;
  const customer_id = Number(params.id) || 0;
  const amount = Number(body.amount);
  if (!(amount > 0)) refuse(400, 'Неверная сумма погашения');
  const payments_detail = coveredBy(db, customer_id, () => addDebt(db, customer_id, -amount));
  write(call, {
    customer_id,
    shift_id: ownShift(call).id,
    amount,
    payment_method: knownMethod(body.payment_method),
    account_id: body.account_id,
    covered: JSON.stringify(payments_detail),
  });
  return { success: true, payments_detail, ...owing(db, customer_id) };
}

/** Nothing is erased: a negative entry takes the repayment back, in its own shift, and a new one may replace it. */
function correct(call: CashierCall, new_method?: string): object {
  const { db, body, params, settings } = call;
  const id = Number(params.id) || 0;
  const paid = db
    .prepare(
      `SELECT customer_id, shift_id, amount, payment_method, account_id, covered FROM debt_payments
       WHERE id = ? AND cancels IS NULL`,
    )
    .get(id) as Entry | undefined;
  if (!paid) refuse(404, 'Погашение не найдено');
  if (settings.pos_require_admin_for_actions && !isAllowed(call)) refuse(403, 'Нужен PIN администратора');
  const { customer_id, amount, payment_method } = paid;
  write(call, { ...paid, amount: -amount, cancels: id, reason: String(body.reason ?? '') });
  if (new_method)
    write(call, { ...paid, payment_method: new_method, account_id: body.account_id, replaces: id });
  else addDebt(db, customer_id, amount);
  return { success: true, amount, payment_method, new_method, ...owing(db, customer_id) };
}

function isAllowed({ db, body }: CashierCall): boolean {
  const granted = `SELECT 1 FROM reports
    WHERE kind = 'admin_authorization' AND body ->> 'authorization_id' = ? AND body ->> 'success'`;
  return Boolean(db.prepare(granted).get(String(body.admin_authorization_id)));
}

export const repayments: Routes = forCashiers({
  'POST /api/customers/:id/debt-payment': asOnce(repay),
  'POST /api/customers/debt-payments/:id/cancel': asOnce((call: CashierCall) => correct(call)),
  'POST /api/customers/debt-payments/:id/change-method': asOnce((call: CashierCall) =>
    correct(call, knownMethod(call.body.new_method)),
  ),
});
