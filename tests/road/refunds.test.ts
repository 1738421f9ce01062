/** The bad day of a refund in the real window: the till's own page, a lost sale, and another till that was quicker. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createClient } from '../../practice-shop/client.ts';
import { type Counter, openCounter } from '../../practice-shop/counter/counter.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';
import { cashierAt } from './cashier.ts';

const MILK = '4870004110250';

let shop: Shop;
let counter: Counter;
let machine: Machine;
let till: Till;

beforeAll(async () => {
  shop = await createShop();
  shop.change({ conn: { fail_step_ms: 1000, upload_on_first_ok: true }, service_fee_enabled: true });
  shop.db.exec(`UPDATE products SET service_fee = 1 WHERE barcode = '${MILK}'`);
  counter = await openCounter(shop);
  machine = await newMachine(shop, counter);
  till = await startTill(machine);
});

afterAll(async () => {
  await till?.kill();
  await shop?.close();
  machine?.remove();
});

test('refunds made on the till’s own page arrive once, and a refused one is told', {
  timeout: 180_000,
}, async () => {
  let cashier = cashierAt(till.page);
  await cashier.pair(shop);
  await cashier.signIn('Айгерим Сулейменова', '1111');
  for (const isLost of [false, true]) {
    if (isLost) {
      shop.misbehave({ path: '/api/pos/sale', fault: 'lost-answer' });
      shop.misbehave({ path: '/api/cashier-app/sync-sales', fault: 'html-502' });
    }
    await cashier.scan(MILK);
    await cashier.receiptHas(1);
    await cashier.pay('Наличная');
    await counter.printer.paper(isLost ? 2 : 1);
  }
  const other = createClient(shop, 2);
  await other.signIn(2);
  await other.post('/api/shift/open', { opening_cash: 1000 });
  await other.post('/api/pos/refund', { sale_id: 1, items: [{ product_id: 1, quantity: 1 }] });

  await shop.unplug();
  await till.kill();
  till = await startTill(machine);
  const { page } = till;
  cashier = cashierAt(page);
  await cashier.signIn('Айгерим Сулейменова', '1111');
  expect(page.url()).toContain('pos_offline');
  for (const receipt of ['10001', 'OFF-']) {
    expect(await cashier.findReceipt(receipt)).toBe(true);
    expect(await cashier.refund('all'), 'with its fee').toBe(528);
  }
  await counter.printer.paper(4);

  shop.behave();
  await shop.plugIn();
  const waiting = () => page.evaluate('DesktopBridge.getAllUnsyncedCounts()').catch(() => null);
  await expect.poll(waiting, { timeout: 90_000, interval: 300 }).toMatchObject({ total: 0 });
  expect(shop.db.prepare('SELECT sale_id, cashier_id, total FROM refunds ORDER BY sale_id').all()).toEqual([
    { sale_id: 1, cashier_id: 2, total: 528 },
    { sale_id: 2, cashier_id: 1, total: 528 },
  ]);
  // The offer to go online may stand over the tab by now.
  await page.evaluate('showRefundsModal()');
  await page.getByText('Сервер не принял: По этому чеку уже оформлен возврат').waitFor();
});
