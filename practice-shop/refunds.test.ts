/*
 * Checks how much a refund may return and where the money goes: back to the customer or off an
 * open debt. Each test starts with a new shop and an open shift, so the first sale has id 1.
 * Refunds go in through the POS page or as an upload from a till, and both must respect what the
 * other has booked.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Client, createClient } from './client.ts';
import { createShop, type Shop } from './server.ts';
import { shopDay } from './shop-time.ts';

let shop: Shop;
let posClient: Client;
beforeEach(async () => {
  shop = await createShop();
  posClient = createClient(shop);
  await posClient.signIn();
  await posClient.post('/api/shift/open', { opening_cash: 0 });
});
afterEach(() => shop.close());

/** Sells two packs of milk for 960 ₸. */
const sellMilk = (operation_id: string, changes: object = {}) =>
  posClient.post('/api/pos/sale', {
    operation_id,
    items: [{ product_id: 1, quantity: 2, price: 480, total: 960, discount: 0 }],
    payment_method: 'cash',
    received: 960,
    cash_amount: 960,
    ...changes,
  });

const requestRefund = async (sale_id: number, quantity: number, operation_id?: string) =>
  (await posClient.post('/api/pos/refund', { sale_id, operation_id, items: [{ product_id: 1, quantity }] }))
    .body;

/**
 * Gives the first column of the first row, and throws if the query finds no row.
 */
const readValue = (sql: string) => Object.values(shop.db.prepare(sql).get()!)[0];

test('a sale is refunded only once and for no more than was sold, online and by upload', async () => {
  const milkStock = () => Number(readValue('SELECT stock_quantity FROM products WHERE id = 1'));
  const before = milkStock();
  await sellMilk('A');
  expect((await requestRefund(1, 3)).error).toContain('продано 2, вернуть 3 нельзя');
  expect(await requestRefund(1, 1, 'R')).toMatchObject({ refund_id: 1, total: 480 });
  expect(await requestRefund(1, 1, 'R')).toMatchObject({ refund_id: 1 });
  // One pack could still be returned, but a second refund with another operation id is refused all
  // the same.
  expect((await requestRefund(1, 1, 'other')).error).toBe('По этому чеку уже оформлен возврат');
  const late = { local_id: 'REF-1', original_sale_id: 1, items: [{ product_id: 1, quantity: 1 }] };
  const { body } = await posClient.post('/api/cashier-app/sync-refunds', { refunds: [late] });
  // Two packs were sold and one came back, so the stock is one lower. The refused upload must not
  // move it.
  expect([body.errors[0].local_id, milkStock()]).toEqual(['REF-1', before - 1]);
});

// 0.3 × 55 = 16.5 becomes 17, and 0.021 × 690 = 14.49 becomes 14. The share of the paid 1112 is
// about 14.495: rounding that to hundredths first would give 14.5, and then 15.
test.each([
  ['half a tenge is rounded up', 0.4, 55, 0.3, 17],
  ['less than half a tenge is rounded down', 1.611, 690, 0.021, 14],
])('a refund is rounded as on the till: %s', async (_, quantity, price, back, total) => {
  const paid = Math.round(quantity * price);
  const items = [{ product_id: 1, quantity, price, total: paid, discount: 0 }];
  await sellMilk('A', { items, received: paid, cash_amount: paid });
  expect(await requestRefund(1, back)).toMatchObject({ total });
});

test('a refund first lowers the open debt of its sale, and pays back only what was already repaid', async () => {
  shop.db.exec('UPDATE customers SET current_debt = 0 WHERE id = 2');
  for (const id of ['A', 'B'])
    await sellMilk(id, { payment_method: 'debt', customer_id: 2, received: 0, cash_amount: 0 });
  // Of 1920 owed, 1260 is repaid: 960 covers the first sale and 300 the second, which leaves 660
  // open on the second.
  const payment = { local_id: 'D', customer_id: 2, amount: 1260, payment_method: 'cash', cashier_id: 1 };
  await posClient.post('/api/cashier-app/sync-debt-payment', {
    ...payment,
    created_at: new Date().toISOString(),
  });
  // The repayment is in the list, but it is not counted as a receipt.
  const { body } = await posClient.get(
    `/api/pos/history?date=${shopDay(new Date().toISOString(), shop.settings())}`,
  );
  expect([body.sales.length, body.total_count]).toEqual([3, 2]);
  expect((await requestRefund(1, 2)).refund_data).toMatchObject({ from_debt_amount: 0, cash_amount: 960 });
  expect((await requestRefund(2, 2)).refund_data).toMatchObject({ from_debt_amount: 660, cash_amount: 300 });
  expect(readValue('SELECT current_debt FROM customers WHERE id = 2')).toBe(0);
});

test('after a lost answer, a sale is found by the till’s own number on the printed receipt', async () => {
  await sellMilk('A');
  await posClient.post('/api/cashier-app/sync-sales', {
    sales: [{ local_id: 1, operation_id: 'A', receipt_number: 'OFF-7' }],
  });
  // The search ignores case, and the sale keeps the shop's own number beside the uploaded one.
  expect((await posClient.get('/api/pos/history?q=off-7')).body.sales).toMatchObject([
    { receipt_number: '10001' },
  ]);
});
