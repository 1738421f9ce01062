/*
 * Tests the login page in a headless browser against a practice shop that runs as a real server.
 * `openLogin` opens the page and records what it sends to the login address and which dialogs it
 * shows; the tests compare these lists with what the cashier did. The browser is shared by the
 * whole file, but each test gets its own shop and page, so that it may change the shop's database
 * or order a fault from the server.
 */
import type { Browser } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { launchBrowser } from '../browser.ts';

let shop: Shop;
let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
// If the launch failed, `browser` is still undefined, and `?.` keeps a second error from hiding
// the first.
afterAll(() => browser?.close());
beforeEach(async () => {
  shop = await createShop();
});
afterEach(() => shop.close());

async function openLogin() {
  const page = await browser.newPage({ viewport: { width: 1024, height: 768 } });
  const sentLogins: unknown[] = [];
  // This sees the requests of the page itself. A repetition by the browser's network layer adds no
  // entry, so the PIN whose answer gets lost below is expected just once.
  page.on('request', (request) => {
    if (request.url().endsWith('/pos/cashier-login')) sentLogins.push(request.postDataJSON());
  });
  const messages: string[] = [];
  page.on('dialog', (dialog) => {
    messages.push(dialog.message());
    // An open dialog stops the page, so it has to be answered here or the next click would hang.
    dialog.accept();
  });
  await page.goto(`${shop.url}/login`);
  return { page, sent: sentLogins, messages };
}

test('the browser remembers its register, and the right PIN opens the POS page', async () => {
  const { page, sent } = await openLogin();
  await page.getByText('Касса: не выбрана').waitFor();
  await page.getByRole('button', { name: 'Айгерим Сулейменова' }).click();
  await page.getByRole('button', { name: 'Касса 2' }).click();
  await page.getByText('Касса: Касса 2').waitFor();

  // A click inside the window must not close it.
  await page.getByText('Введите PIN-код').click();
  await page.keyboard.type('9999');
  await page.getByText('Неверный PIN').waitFor();
  // The first answer to the right PIN gets lost. The browser then sends the request again by itself.
  shop.misbehave({ path: '/pos/cashier-login', fault: 'lost-answer', times: 1 });
  // Keyboard and buttons fill the same PIN: "12" becomes "1" with Backspace, the button makes it
  // "11", and the last two digits make it "1111".
  await page.keyboard.type('12');
  await page.keyboard.press('Backspace');
  await page.getByRole('button', { name: '1', exact: true }).click();
  await page.keyboard.type('11');
  await page.waitForURL('**/pos');
  expect(sent).toEqual([
    { cashier_id: 1, pin: '9999', cash_register_id: 2 },
    { cashier_id: 1, pin: '1111', cash_register_id: 2 },
  ]);

  await page.goto(`${shop.url}/login`);
  // No register is chosen this time. The PIN window opens straight away because the browser still
  // knows register 2.
  await page.getByRole('button', { name: 'Алия Нурпеисова' }).click();
  await page.getByText('Введите PIN-код').waitFor();
  await page.keyboard.press('Escape');
  expect(await page.getByText('Введите PIN-код').isVisible()).toBe(false);
});

test('a double click on a cashier opens only one PIN window, and an extra digit does not spoil the next PIN', async () => {
  // With a single register left, the page takes it without asking, so a click on a cashier leads
  // directly to the PIN.
  shop.db.exec('DELETE FROM registers WHERE id > 1');
  const { page, sent } = await openLogin();
  // The page recognises a new PIN by the pause before it. On a busy computer the pauses would be longer, so
  // the test sets the clock.
  await page.clock.install({ time: 0 });
  await page.clock.pauseAt(1000);
  // Wait until the page has appeared. Before that, nothing can be clicked.
  await page.evaluate('Promise.all(document.getAnimations().map(({ finished }) => finished))');
  await page.getByRole('button', { name: 'Ерлан Касымов' }).dblclick({ delay: 10 });
  await page.clock.runFor(400);
  // The fourth digit sends the PIN without Enter.
  for (const key of '1123') await page.keyboard.press(`Numpad${key}`);
  await page.clock.runFor(150);
  await page.getByText('Неверный PIN').waitFor();
  // This digit comes right after the refusal and belongs to no PIN. After the pause of 600 ms it
  // must be forgotten, or "4123" would be sent instead of "1234".
  await page.keyboard.type('4');
  await page.clock.runFor(600);
  await page.keyboard.type('1234');
  // Enter after a complete PIN must not send it again. The comparison below also checks the length
  // of the list, so a third login would fail the test.
  await page.keyboard.press('Enter');
  await page.clock.runFor(150);
  await page.waitForURL('**/pos');
  expect(sent).toMatchObject([{ pin: '1123' }, { pin: '1234' }]);
});

test('a locked cashier can’t sign in, a cashier without a PIN can, and errors are shown', async () => {
  shop.db.exec('UPDATE people SET locked = 1 WHERE id = 2; DELETE FROM registers WHERE id > 1');
  const { page, sent, messages } = await openLogin();
  await page.getByText('Касса: Касса 1').waitFor();
  expect(await page.getByRole('button', { name: 'Алия Нурпеисова' }).isDisabled()).toBe(true);
  await page.getByRole('button', { name: 'Сменить кассу' }).click();

  // Only the first login gets the broken answer, so the same click works the second time.
  shop.misbehave({ path: '/pos/cashier-login', fault: 'html-502', times: 1 });
  await page.getByRole('button', { name: 'Сауле Бекмуратова' }).click();
  await expect
    .poll(() => messages, { timeout: 15_000 })
    .toEqual(['В магазине только одна касса', 'Ошибка соединения с сервером']);
  await page.getByRole('button', { name: 'Сауле Бекмуратова' }).click();
  await page.waitForURL('**/pos');
  expect(sent).toEqual([
    { cashier_id: 8, pin: null, cash_register_id: 1 },
    { cashier_id: 8, pin: null, cash_register_id: 1 },
  ]);
});

test('a cashier who got a PIN after the page was loaded is asked for it', async () => {
  const { page } = await openLogin();
  // The answer is given here and the request never reaches the shop. To the page, a 401 for a
  // login without a PIN means that the cashier has one by now.
  await page.route('**/pos/cashier-login', (route) =>
    route.fulfill({ status: 401, json: { success: false } }),
  );
  await page.getByRole('button', { name: 'Сауле Бекмуратова' }).click();
  await page.getByText('Выберите кассу для этого устройства').waitFor();
  await page.getByRole('button', { name: 'Касса 2' }).click();
  await page.getByText('Неверный PIN-код').waitFor();
});
