import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { weightSticker } from '../../practice-shop/goods/codes.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { launchBrowser } from '../browser.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';
import { cashierAt } from './cashier.ts';

let shop: Shop;
let machine: Machine;
let till: Till;
let browser: Browser;

beforeAll(async () => {
  shop = await createShop();
  shop.change({ conn: { fail_step_ms: 1000, upload_on_first_ok: true, doubt_probe: true } });
  machine = await newMachine(shop);
  [till, browser] = await Promise.all([startTill(machine), launchBrowser()]);
});

afterAll(async () => {
  await browser?.close();
  await till?.kill();
  await shop?.close();
  machine?.remove();
});

const patiently = <Value>(read: () => Value) => expect.poll(read, { timeout: 45_000 });

test('a product made in the back office is sold at once, and without the server after a sync', {
  timeout: 180_000,
}, async () => {
  const cashier = cashierAt(till.page);
  await cashier.pair(shop);
  await cashier.signIn('Айгерим Сулейменова', '1111');

  const office = await browser.newPage();
  await office.goto(`${shop.url}/products`);
  await office.getByText('НОВЫЙ ТОВАР').click();
  await office.getByLabel('Название', { exact: true }).fill('Инжир вяленый');
  await office.getByLabel('Единица').selectOption('кг');
  await office.getByText('Весовой ШК: 2760001').waitFor();
  await office.getByLabel('Остаток').fill('10');
  await office.getByLabel('Закупочная цена').fill('3200');
  await office.getByText('Сохранить').click();
  await office.getByText('Товар создан').waitFor();

  async function sell(grams: number): Promise<void> {
    await cashier.scan(weightSticker('2760001', grams));
    await cashier.receiptHas(1);
    await cashier.pay('Наличная');
  }
  await sell(500);

  await till.page.getByText('ДОП. ФУНКЦИИ').click();
  await till.page.getByText('Синхр. товары').click();
  await till.page.getByRole('button', { name: 'Перекачать все товары' }).click();
  await patiently(() =>
    till.page.evaluate("DesktopBridge.getProductByBarcodeOffline('2760001')"),
  ).toMatchObject({
    product: { name: 'Инжир вяленый' },
  });
  await till.page.keyboard.press('Escape');
  await till.page.locator('.modal-overlay.show').waitFor({ state: 'hidden' });

  await shop.unplug();
  await sell(250);
  await shop.plugIn();
  // The till's own turn to upload would come in half a minute.
  await till.page.evaluate('DesktopBridge.checkConnection().then(() => DesktopBridge.syncOfflineSales())');
  await patiently(() => shop.db.prepare('SELECT came_by, total FROM sales ORDER BY id').all()).toEqual([
    { came_by: 'online', total: 2000 },
    { came_by: 'upload', total: 1000 },
  ]);
  await office.reload();
  await office.getByText('9.25 кг').waitFor();
});
