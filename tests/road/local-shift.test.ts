/** The server can't tell the till which shift is open. So the till sells on its local shift. */
import { expect, test } from 'vitest';
import { createClient } from '../../practice-shop/client.ts';
import { connectTerminals } from '../../practice-shop/counter/terminals/connect.ts';
import { sell } from '../pos/history-till.ts';
import { useWorkplace } from '../use-workplace.ts';
import { QUICK_LINK } from '../workplace.ts';

/** Costs 480 ₸. */
const MILK_BARCODE = '4870004110250';
const DEBTOR = 'Бакытжан Сеитов';

const workplace = useWorkplace({
  settings: { conn: QUICK_LINK },
  counter: true,
  prepare: ({ shop, counter }) => connectTerminals(shop, counter),
  till: 'paired',
});

const readRows = (sql: string) =>
  workplace.shop.db
    .prepare(sql)
    .all()
    .map((row) => Object.values(row));

/** Opens the receipt from the list, because online the search finds only the server's receipt numbers. */
async function refundReceipt(receipt: string, onTerminal?: string): Promise<number> {
  await workplace.page.getByRole('button', { name: 'История', exact: true }).click();
  await workplace.page.locator('.history-row', { hasText: receipt }).click();
  return workplace.cashier.refund('all', onTerminal);
}

test('sales, refunds and repayments of a local shift are booked once, and in the server’s shift', {
  timeout: 180_000,
}, async () => {
  const { shop, counter } = workplace;
  // A sale from earlier in the same shift. The server knows it.
  const serverClient = createClient(shop);
  await serverClient.signIn();
  await serverClient.post('/api/shift/open', { opening_cash: 0 });
  await sell(shop, serverClient, { lines: [[1, 1]] });
  shop.requests.length = 0;
  const [[owed]] = readRows(`SELECT current_debt FROM customers WHERE name = '${DEBTOR}'`) as [[number]];
  shop.misbehave({ path: '/api/shift/current', fault: 'html-502' });
  shop.misbehave({ path: '/api/cashier-app/sync-sales', fault: 'html-502' });
  counter.kaspi.customer('card');
  await workplace.cashier.signIn();
  const { page, cashier } = workplace;

  for (const method of ['Безналичная', 'Наличная'] as const) {
    await cashier.scan(MILK_BARCODE);
    await cashier.receiptHas(1);
    await cashier.pay(method);
  }
  expect(counter.kaspi.ledger).toMatchObject([{ kind: 'payment', amount: 480 }]);
  const [byCard] = await page.evaluate<string[]>(
    'DesktopBridge.getUnsyncedSales().then(({ sales }) => sales.map((sale) => sale.receipt_number))',
  );
  expect(await refundReceipt(byCard!, '480 ₸'), 'the cashier does it on the terminal').toBe(0);
  expect(await refundReceipt('10001')).toBe(480);
  expect(await cashier.takeRepayment(DEBTOR, '1500')).toBe(owed);
  // The page must not send these records to the server itself. Until the till knows the server's shift, the
  // server could book them without a shift.
  const posted = shop.requests.filter(({ method }) => method === 'POST').map(({ path }) => path);
  expect(posted.filter((path) => /\/pos\/(sale|refund)$|\/customers\/.*payment$/.test(path))).toEqual([]);

  await page.getByRole('button', { name: 'Смена', exact: true }).click();
  await page.getByText('закрыть смену можно, когда связь вернётся').waitFor();

  shop.behave();
  const countUnsent = () => page.evaluate('DesktopBridge.getAllUnsyncedCounts()');
  await expect.poll(countUnsent, { timeout: 130_000, interval: 300 }).toMatchObject({ total: 0 });
  expect(readRows(`SELECT total, sent ->> 'terminal_transaction_id' FROM sales ORDER BY id`)).toEqual([
    [480, null],
    [480, counter.kaspi.ledger[0]!.number],
    [480, null],
  ]);
  expect(readRows('SELECT sale_id, card_amount, cash_amount FROM refunds ORDER BY sale_id')).toEqual([
    [1, 0, 480],
    [2, 480, 0],
  ]);
  expect(readRows(`SELECT current_debt FROM customers WHERE name = '${DEBTOR}'`)).toEqual([[owed - 1500]]);

  // Ask the server for the shift now. By itself the till does so only now and then.
  await page.evaluate('checkCurrentShift()');
  await cashier.closeShift(1980);
  await cashier.readReport();
  expect(readRows('SELECT closing_cash FROM shifts WHERE closed_at IS NOT NULL')).toEqual([[1980]]);
});
