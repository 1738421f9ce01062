/*
 * Sells a product on the till right after it was made in the back office, first with the shop
 * reachable and then without it. A separate browser fills in the shop's product form while the
 * workplace drives the till, and both leave their traces in the shop's database. The steps build
 * on one another: the offline sale needs the sync before it, and the final totals and stock need
 * the upload.
 */
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { weightSticker } from '../../practice-shop/goods/codes.ts';
import { launchBrowser } from '../browser.ts';
import { useWorkplace } from '../use-workplace.ts';
import { QUICK_LINK } from '../workplace.ts';

const workplace = useWorkplace({ settings: { conn: QUICK_LINK } });
let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
// If the launch failed, there is no browser to close.
afterAll(() => browser?.close());

const expectSoon = <Value>(read: () => Value) => expect.poll(read, { timeout: 45_000 });

test('a product made in the back office can be sold immediately, and offline after a sync', {
  timeout: 180_000,
}, async () => {
  await workplace.cashier.pair(workplace.shop);
  await workplace.cashier.signIn();

  const office = await browser.newPage();
  await office.goto(`${workplace.shop.url}/products`);
  await office.getByText('НОВЫЙ ТОВАР').click();
  await office.getByLabel('Название', { exact: true }).fill('Инжир вяленый');
  await office.getByLabel('Единица').selectOption('кг');
  // The form shows this code without being given one. The stickers below are built from the same
  // number, so a different one has to stop the test here.
  await office.getByText('Весовой ШК: 2760001').waitFor();
  await office.getByLabel('Остаток').fill('10');
  await office.getByLabel('Закупочная цена').fill('3200');
  await office.getByText('Сохранить').click();
  await office.getByText('Товар создан').waitFor();

  async function sellByWeight(grams: number): Promise<void> {
    await workplace.cashier.scan(weightSticker('2760001', grams));
    await workplace.cashier.receiptHas(1);
    await workplace.cashier.pay('Наличная');
  }
  // 500 g are booked below as 2000, so a kilogram costs 4000, and 250 g then cost 1000.
  await sellByWeight(500);

  await workplace.page.getByText('ДОП. ФУНКЦИИ').click();
  await workplace.page.getByText('Синхр. товары').click();
  await workplace.page.getByRole('button', { name: 'Перекачать все товары' }).click();
  // The download goes on after the click. The shop may be unplugged only when the till finds the
  // product in its own data.
  await expectSoon(() =>
    workplace.page.evaluate("DesktopBridge.getProductByBarcodeOffline('2760001')"),
  ).toMatchObject({
    product: { name: 'Инжир вяленый' },
  });
  await workplace.page.keyboard.press('Escape');
  await workplace.page.locator('.modal-overlay.show').waitFor({ state: 'hidden' });

  await workplace.shop.unplug();
  await sellByWeight(250);
  await workplace.shop.plugIn();
  // Start the upload now. By itself the till would upload only in half a minute.
  await workplace.page.evaluate(
    'DesktopBridge.checkConnection().then(() => DesktopBridge.syncOfflineSales())',
  );
  await expectSoon(() =>
    workplace.shop.db.prepare('SELECT came_by, total FROM sales ORDER BY id').all(),
  ).toEqual([
    { came_by: 'online', total: 2000 },
    { came_by: 'upload', total: 1000 },
  ]);
  // 10 − 0.5 − 0.25 = 9.25 kg, so the offline sale has reduced the stock too.
  await office.reload();
  await office.getByText('9.25 кг').waitFor();
});
