/**
 * Debts in the storm: a page sends repayments over the bad connection, and in the end every debt
 * must be correct.
 */
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import type { Customer } from '../../app/records/people.ts';
import type { CashierLedger } from './cashier.ts';
import type { Child } from './child.ts';
import { sendRequest } from './parking.ts';

/** The customers who buy on debt and repay on the till. */
export const DEBTORS = [1, 2, 3];

function readShopRows<Row>(shopData: string, sql: string): Row[] {
  const db = new DatabaseSync(shopData, { readOnly: true });
  try {
    return db.prepare(sql).all() as Row[];
  } finally {
    db.close();
  }
}

const readCustomers = (shopData: string) => readShopRows<Customer>(shopData, 'SELECT * FROM customers');

export function startRepaying(sides: { till: Child; shopData: string; shopUrl: string; session: string }) {
  const { till, shopData } = sides;
  const expectedDebts = new Map(readCustomers(shopData).map(({ id, current_debt }) => [id, current_debt]));
  const changeExpectedDebt = (id: number, amount: number) =>
    expectedDebts.set(id, expectedDebts.get(id)! + amount);
  let tokens = 0;
  let booked = 0;
  let isStopped = false;

  /**
   * As the page does: repeats exactly the same request until the shop accepts or refuses it. Then the till
   * downloads its list of customers again.
   */
  async function sendUntilAnswered(path: string, fields: object): Promise<boolean> {
    const body = { ...fields, client_token: `debt-${++tokens}` };
    for (;;) {
      const { answer, failure, status } = await sendRequest(sides.shopUrl + path, sides.session, { body });
      if (failure || status >= 500) {
        await wait(20);
        continue;
      }
      if (answer.success) booked++;
      till.ask('sync-customers').catch(() => {});
      return answer.success === true;
    }
  }

  async function repayAndMaybeCorrect(): Promise<void> {
    const id = DEBTORS[Math.floor(Math.random() * DEBTORS.length)]!;
    // Repayments on the till are never so large, so this amount identifies the row in the history.
    const amount = 100_000 + tokens;
    if (!(await sendUntilAnswered(`/api/customers/${id}/debt-payment`, { amount, payment_method: 'cash' })))
      return;
    changeExpectedDebt(id, -amount);
    if (Math.random() < 0.5) return;
    const { answer } = await sendRequest<{ sales: { type?: string; id: number; total: number }[] }>(
      `${sides.shopUrl}/api/pos/history?page_size=500`,
      sides.session,
    );
    const row = answer.sales?.find(({ type, total }) => type === 'debt_payment' && total === amount);
    if (!row) return;
    const path = `/api/customers/debt-payments/${row.id}`;
    if (Math.random() < 0.5) await sendUntilAnswered(`${path}/change-method`, { new_method: 'card' });
    else if (await sendUntilAnswered(`${path}/cancel`, { reason: 'Другое' })) changeExpectedDebt(id, amount);
  }

  const repaying = (async () => {
    while (!isStopped) await repayAndMaybeCorrect().then(() => wait(100));
  })();

  return {
    async end(): Promise<void> {
      isStopped = true;
      await repaying;
    },

    /** Finds customers whose debt, in the shop or on the till, does not match their sales and repayments. */
    async compare({
      sales,
      repayments,
    }: CashierLedger): Promise<{ onlineRepayments: number; wrongDebts: string[] }> {
      // If the till never answered whether it saved a record, only the shop's data tell whether the
      // record exists.
      for (const { id } of readShopRows<{ id: string }>(shopData, 'SELECT operation_id AS id FROM sales')) {
        const sale = sales.get(id)?.sent;
        if (sale?.customer_id) changeExpectedDebt(sale.customer_id, sale.total);
      }
      const uploaded = "SELECT amount FROM debt_payments WHERE local_id LIKE 'DEBT-%'";
      for (const { amount } of readShopRows<{ amount: number }>(shopData, uploaded)) {
        const payment = repayments.get(String(amount))?.sent;
        if (payment) changeExpectedDebt(payment.customer_id, -amount);
      }
      const { customers } = await till.ask<{ customers: Customer[] }>('get-customers-offline');
      const wrongDebts = readCustomers(shopData).flatMap(({ id, name, current_debt: shop }) => {
        const counted = {
          money: expectedDebts.get(id),
          shop,
          till: customers.find((one) => one.id === id)?.current_debt,
        };
        return new Set(Object.values(counted)).size > 1 ? [`${name}: ${JSON.stringify(counted)}`] : [];
      });
      return { onlineRepayments: booked, wrongDebts };
    },
  };
}
