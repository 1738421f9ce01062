/*
 * Tests the office pages (products, the first page and sales) against a real practice shop. The
 * tests act in the browser and check both what the page shows and what the database holds. Where
 * sales are needed, signInAndOpenShift works as a till beside the browser, so the page has to
 * learn of them from the shop. Some tests also write to the database directly, to set prices,
 * names or sale times that the pages can't set.
 */
import { expect, test } from 'vitest';
import { createClient } from '../../practice-shop/client.ts';
import { expectSoon, useSite } from './site.ts';

const site = useSite();

/**
 * Each row's checkbox carries the product's name as its label, so this lists the visible products
 * in order.
 */
const listedNames = () =>
  site.run<string[]>("[...document.querySelectorAll('.row-check')].map((box) => box.ariaLabel)");
const countProducts = () =>
  Number(site.shop.db.prepare('SELECT count(*) AS count FROM products').get()!.count);

async function signInAndOpenShift() {
  const till = createClient(site.shop);
  await till.signIn();
  await till.post('/api/shift/open', { opening_cash: 0 });
  const sellMilk = (quantity: number) =>
    till.post('/api/pos/sale', {
      operation_id: `milk-${quantity}`,
      items: [{ product_id: 1, quantity, price: 480, total: 480 * quantity, discount: 0 }],
      payment_method: 'cash',
      received: 480 * quantity,
      cash_amount: 480 * quantity,
    });
  return { ...till, sellMilk };
}

test('search, filters and pages work together, and stay after a reload', async () => {
  const { page } = site;
  await site.open('/products');
  await page.getByLabel('Вперёд').click();
  // Pages have 25 rows at first, so the second one starts at 26. Choosing 50 rows then leads back
  // to row 1.
  await page.getByText(`26–50 из ${countProducts()}`).waitFor();
  await page.getByLabel('Строк на странице').selectOption('50');
  await page.getByText('1–50 из').waitFor();

  // The words are in another order than in the product's name, and "к" must also find "Қ".
  await page.getByLabel('Поиск').fill('0,5 кымыз');
  await page.getByLabel('Категория').selectOption('Табак');
  // The lookaheads accept the two parameters in either order.
  await page.waitForURL(/(?=.*search=0)(?=.*category=10)/);
  await page.reload();
  // The search finds no tobacco, so an empty list after the reload shows that both conditions were
  // kept. Removing the category chip leaves the search alone, which finds one product.
  await page.getByText('Таких товаров нет').waitFor();
  await page.locator('.filter-chip', { hasText: 'Табак' }).getByRole('button').click();
  await expectSoon(listedNames).toEqual(['Қымыз натуральный, 0,5 л']);

  await site.shop.unplug();
  await page.getByLabel('Очистить').click();
  await page.getByText('Магазин не отвечает').waitFor();
  await site.shop.plugIn();
  await page.getByText('Повторить').click();
  await page.getByText('1–50 из').waitFor();
});

test('the header leads to goods without a price, and deleting them must be confirmed', async () => {
  const { page, shop } = site;
  // If a name were inserted as markup, the image would fail to load and call `boom`, which doesn't
  // exist. That exception would fail the test. The id at the end tells the two names apart.
  shop.db.exec("UPDATE products SET price = 0, name = '<img src=x onerror=boom()>' || id WHERE id IN (5, 6)");
  const before = countProducts();
  await site.open('/');
  await page.getByText('Проверить').click();
  await page.getByRole('link', { name: 'Без цены 2' }).click();
  await page.waitForURL(/no_price/);
  await page.check('.row-check');
  await page.click('#delete-products');
  await page.getByText('Удалить «<img src=x onerror=boom()>6»?').waitFor();
  await page.getByText('Отмена').press('Enter');
  // Wait until the first dialog has left the page, so that the next steps can't meet it.
  await page.locator('.custom-dialog').waitFor({ state: 'detached' });

  await page.getByLabel('Выбрать все').check();
  await page.click('#delete-products');
  await page.getByText('Удалить выбранные товары (2)?').waitFor();
  // The question alone must not delete anything. The count may change only after the click below.
  expect(countProducts()).toBe(before);
  await page.click('.dialog-confirm-btn');
  await page.getByText('Таких товаров нет').waitFor();
  expect(countProducts()).toBe(before - 2);
  await expectSoon(() => site.texts('[data-count=no_price]')).toEqual(['0']);
});

test('products that a bundle needs can’t be deleted, and changes are accepted only as JSON', async () => {
  const { page, shop } = site;
  const before = countProducts();
  await site.open('/products');
  // One product that a bundle needs is enough to refuse the whole selection, so the count stays
  // the same.
  await page.getByLabel('Выбрать все').check();
  await page.click('#delete-products');
  await page.click('.dialog-confirm-btn');
  await page.getByText('удалить нельзя').waitFor();
  // A string body without a header is sent as text/plain. The shop answers 415 although the body
  // is valid JSON.
  const asPlainText = await fetch(`${shop.url}/api/products/delete`, { method: 'POST', body: '{"ids":[5]}' });
  expect([asPlainText.status, countProducts()]).toEqual([415, before]);
});

test('the first page updates today’s sales and the pairing codes by itself', async () => {
  const { page, shop } = site;
  const till = await signInAndOpenShift();
  await till.sellMilk(5);
  // Moves the first sale to yesterday, so the page starts with no sales today.
  shop.db.exec("UPDATE sales SET created_at = strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-1 day')");
  await site.open('/');
  await page.getByText('Сегодня продаж ещё не было.').waitFor();

  // From here on the page is not reloaded, so the new sum and codes must reach it by themselves.
  await till.post('/api/cashier-app/pair', { code: shop.pairingCode(2) });
  await till.sellMilk(3);
  await till.post('/api/pos/refund', { sale_id: 2, items: [{ product_id: 1, quantity: 1 }] });
  // 3 × 480 is 1440, less the 480 refunded. The refund names sale 2 because yesterday's sale took
  // number 1.
  await page.locator('.sum', { hasText: '960 ₸' }).waitFor();
  expect(await site.texts('.code')).toEqual([1, 2, 3].map((register) => shop.pairingCode(register)));
  await page.getByText('возврат 480 ₸').click();
  await page.getByText('3 шт. × 480 ₸').click();
  expect(await page.locator('#receipt').isVisible()).toBe(true);
  await page.mouse.click(5, 700);
  expect(await page.locator('#receipt').isVisible()).toBe(false);
});

test('sales are found by the shop’s time, and by a missing fiscal number', async () => {
  const { page, shop } = site;
  shop.change({ ofd_provider: 'webkassa', webkassa_enabled: true, timezone: 'Asia/Tashkent' });
  const till = await signInAndOpenShift();
  await till.sellMilk(1);
  await till.sellMilk(2);
  // Only the sale of 4 is made while this is off, so it alone lacks a fiscal number: 4 × 480 is
  // 1920.
  shop.change({ ofd_reachable: false });
  await till.sellMilk(4);
  const date = shop.db.prepare('UPDATE sales SET created_at = ? WHERE id = ?');
  // Tashkent is five hours ahead of UTC, so these are 23:59:59 on 7 March, then 00:00:00 and
  // 00:30:59 on 8 March. The first falls just outside the range. The last is inside, because the
  // end 00:30 includes its whole minute. That leaves (2 + 4) × 480 = 2880.
  for (const [at, time] of ['18:59:59', '19:00:00', '19:30:59'].entries())
    date.run(`2026-03-07T${time}Z`, at + 1);
  const shownTotal = () => site.texts('.sum');

  await site.open('/sales');
  await page.fill('[data-bound=from]', '2026-03-08T00:00');
  await page.fill('[data-bound=to]', '2026-03-08T00:30');
  await page.waitForURL(/to=/);
  await page.locator('.loader-overlay').waitFor({ state: 'detached' });
  expect(await shownTotal()).toEqual(['2 880 ₸']);
  await page
    .locator('.filter-chip', { hasText: 'С 08.03.2026, 00:00 по 08.03.2026, 00:30' })
    .getByRole('button')
    .click();
  await expectSoon(shownTotal).toEqual(['3 360 ₸']);

  await page.getByRole('link', { name: 'Нет в ОФД 1' }).click();
  await page.waitForURL(/unfiscalized/);
  expect(await shownTotal()).toEqual(['1 920 ₸']);
});
