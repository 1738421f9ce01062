/** The shop's server may write its own online page, and its answers may have another form. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Answer, type Call } from '../../practice-shop/http.ts';
import { findRoute } from '../../practice-shop/routes.ts';
import type { Shop } from '../../practice-shop/server.ts';
import { openCard } from './history-till.ts';
import { useShiftTills, useTills } from './use-tills.ts';

/**
 * These pages take their server answers from the test, through data, server and markup. The tills
 * of shiftTills also bring a shop with a database, which the tests query to see what was booked.
 */
const tills = useTills();
const shiftTills = useShiftTills();

/**
 * The path starts from the directory of this test, so it does not depend on where the test run is
 * started.
 */
const smallestPage = join(import.meta.dirname, '../../practice-shop/smallest-page.html');

/** The shop's page keeps its constants and scripts, but has neither the till's elements nor its styles. */
function serveSmallestPage(shop: Shop): void {
  // Each request still runs the usual handler of the route, so the page gets its usual constants
  // and scripts, and only the text of the answer is changed afterwards.
  const showPage = (call: Call) => {
    const { status, body, headers } = findRoute('GET', '/pos')!.handler(call) as Answer;
    // The first replacement drops the stylesheet links. The second starts just after the opening
    // body tag and stops before the first script, so the head and the scripts stay. It needs the s
    // flag because the markup spans several lines.
    const html = String(body)
      .replace(/<link[^>]*stylesheet[^>]*>/g, '')
      .replace(/(?<=<body[^>]*>).*?(?=<script)/s, readFileSync(smallestPage, 'utf8'));
    return new Answer(status, html, headers);
  };
  shop.add({ 'GET /pos': showPage }, async () => {});
}

test('without extras, the smallest page sells, refunds, takes a repayment and closes the shift', async () => {
  const till = await shiftTills.open({
    before: serveSmallestPage,
    settings: { extras: false, pos_skip_salary_step: true, pos_allow_discount: true },
  });
  // The text matches any part of a button's label, so several visible buttons can fit. The last
  // one in document order is pressed.
  const pressButton = (text: string) => till.page.locator('button:visible', { hasText: text }).last().click();
  // A table name can't be bound as an SQL parameter, so it is put into the query text. Callers
  // pass fixed names.
  const countRows = (table: string) => till.shop.db.prepare(`SELECT count(*) AS n FROM ${table}`).get()!.n;
  await till.until('currentShift?.id');

  await till.scan('4870004110250');
  await till.until('cart.length === 1');
  // For a grid the browser computes one size per column, separated by spaces, so six parts mean
  // six columns. Without the grid style the value would be the single word "none", although the
  // goods would still be in the cart.
  const columns = `getComputedStyle(cartItems.querySelector('.cart-row')).gridTemplateColumns`;
  expect((await till.run<string>(columns)).split(' ')).toHaveLength(6);
  await till.run(`searchInput.focus()`);
  await till.type('айран');
  await till.until(`searchResults.textContent.includes('Айран')`);
  await till.press('Escape');
  expect(await till.isShown('searchResults')).toBe(false);
  // Each window is closed again before the next button is pressed, because the buttons of the main
  // screen must be reachable.
  for (const [button, window] of [
    ['Скидка', 'cartDiscountModal'],
    ['Отложка', 'pendingModal'],
    ['Возвраты', 'refundsHistoryModal'],
  ] as const) {
    await pressButton(button);
    await till.until(`${window}.classList.contains('show')`);
    await till.press('Escape');
  }
  await pressButton('Оплата');
  // The scanned goods cost 480, so 1000 in cash leaves 520 as change.
  await till.type('1000');
  await till.press('Enter');
  await till.until(`changeAmount.textContent.includes('520')`);
  expect(countRows('sales')).toBe(1);

  await pressButton('История');
  await openCard(till, '10001');
  await till.page.click('#btnOpenRefund');
  await pressButton('Вернуть всё');
  await till.page.click('#refundSubmitBtn');
  // The button is disabled once nothing is left to return. Waiting for this makes sure that the
  // refund is booked before its row is counted.
  await till.until('btnOpenRefund.disabled');
  expect(countRows('refunds')).toBe(1);
  await till.press('Escape');

  await pressButton('Доп. функции');
  await pressButton('Погасить долг');
  await pressButton('Бакытжан');
  await till.type('500');
  await pressButton('ПОГАСИТЬ');
  await till.until(`said.some((text) => text.startsWith('Долг погашен'))`);
  expect(countRows('debt_payments')).toBe(1);

  await pressButton('Смена');
  await till.until(`closeShiftModal.classList.contains('show')`);
  await till.type('500');
  await till.page.click('#closeShiftBtn');
  await till.until(`shiftReceiptModal.classList.contains('show')`);
  expect(till.shifts()).toMatchObject([{ closing_cash: 500 }]);
  expect(await till.isShown('scStatusOk')).toBe(true);
});

test('a page without windows gets all of them, and its own incomplete ones are replaced', async () => {
  const whole = await tills.open('online');
  // The ids are listed in document order, so the comparison below also covers the order of the
  // windows.
  const windows = `[...document.querySelectorAll('.modal-overlay')].map(({ id }) => id)`;
  const expected = await whole.run<string[]>(windows);

  const till = await tills.open('online', {
    // This cuts out everything from the virtual keyboard up to the next script tag without
    // attributes, and puts three windows in its place.
    markup: (html) =>
      html.replace(
        /<div class="virtual-keyboard".*?(?=<script>)/s,
        `<div class="modal-overlay" id="adminAuthModal"><input id="adminAuthPin"></div>
         <div class="modal-overlay" id="extraFunctionsModal"><button id="ownFunction">Own</button></div>
         <div class="modal-overlay" id="ownCustomers"><input id="ccName"></div>`,
      ),
  });
  // In the markup ownCustomers comes last of the three, but here it is first. So the other two no
  // longer stand at their old places, but among the till's windows, in the usual order.
  expect(await till.run<string[]>(windows)).toEqual(['ownCustomers', ...expected]);
  expect(await till.page.locator('#adminAuthModal').count()).toBe(1);
  expect(await till.run(`document.querySelector('#ownFunction') !== null`)).toBe(true);
  // The page already uses the id ccName in its own window. The till's window must still get its
  // field with this id.
  expect(await till.run(`document.querySelector('#createCustomerModal #ccName') !== null`)).toBe(true);
  await till.run('openQuickProductsModal()');
  expect(await till.openWindows()).toEqual(['quickProductsModal']);
  expect(till.errors).toEqual([]);
});

test('elements that the page hides by their style are shown when the shop uses them', async () => {
  const ids = ['discountBtn', 'sellerSelectorWrap', 'localSearchToggle', 'loyaltyBtn', 'cartServiceFeeRow'];
  // The pattern needs hidden as the last attribute, after one space. The group keeps the id and
  // the other attributes for the replacement.
  const hiddenElement = new RegExp(`(id="(?:${ids.join('|')})"[^>]*) hidden>`, 'g');
  const till = await tills.open('online', {
    data: {
      storeSettings: {
        pos_allow_discount: true,
        multi_cashier_enabled: true,
        loyalty: { enabled: true },
        service_fee_enabled: true,
        service_fee_percent: 10,
      },
    },
    server: {
      '/api/pos/cashiers': { body: { multi_cashier_enabled: true, cashiers: [{ id: 7, name: 'Айгерим' }] } },
    },
    // White space is reduced to single spaces first, otherwise an attribute on a new line would
    // not match. Afterwards the elements have an inline style instead of hidden, so removing the
    // hidden attribute alone would not show them.
    markup: (html) => html.replace(/\s+/g, ' ').replace(hiddenElement, '$1 style="display: none">'),
  });
  // The goods are marked with service_fee, so that the cart has a fee to show in its row.
  await till.run(
    `addToCart({ id: 1, name: 'Чай', price: 100, unit: 'шт', service_fee: true }); renderCart()`,
  );
  // The list is polled because the answer about the cashiers comes later. A false value at some
  // position belongs to the id at the same position.
  await expect.poll(async () => Promise.all(ids.map((id) => till.isShown(id)))).toEqual(ids.map(() => true));
});

test('the list of orders keeps the filters of the page, because only its server knows them', async () => {
  const till = await tills.open('online', {
    markup: (html) =>
      html.replace(
        /<div class="virtual-keyboard".*?(?=<script>)/s,
        `<div class="modal-overlay" id="deliveryModal">
           <button class="delivery-chip" data-filter="active" onclick="setDeliveryFilter('active')">Сейчас</button>
           <button class="delivery-chip" data-filter="archive" onclick="setDeliveryFilter('archive')">Архив</button>
         </div>`,
      ),
  });
  await till.run('showDeliveryModal()');
  expect(await till.page.locator('.delivery-chip').allInnerTexts()).toEqual(['Сейчас', 'Архив']);
  // The wait begins before the click, otherwise the request could be sent before anyone listens
  // for it.
  const request = till.page.waitForRequest(/delivery\/list\?status=archive$/);
  await till.page.locator('.delivery-chip', { hasText: 'Архив' }).click();
  await request;
});

test('goods are sold for their `sale_price` if the server sends no `price`', async () => {
  const till = await shiftTills.open();
  // The real answer keeps its status and headers, and only the key in its text changes. The
  // opening quote in the search text protects a key that is already called sale_price.
  await till.page.route(/\/api\/pos\/(quick-products|product|search)/, async (route) => {
    const answer = await route.fetch();
    await route.fulfill({
      response: answer,
      body: (await answer.text()).replaceAll('"price":', '"sale_price":'),
    });
  });
  await till.until('currentShift?.id');
  await till.run('openQuickProductsModal()');
  await till.page.locator('.quick-group', { hasText: 'Хлеб' }).click();
  await till.pass(400);
  await till.page.locator('.quick-product', { hasText: 'Бородинский' }).click();
  await till.page.click('#quickApplyBtn');
  await till.scan('4870004110250');
  await till.until('cart.length === 2');
  await till.press('F12');
  await till.press('Enter');
  await till.until('cart.length === 0');
  // One item comes from the window of quick goods and one from the scanner, so both ways must find
  // the price: 230 + 480 = 710.
  expect(till.shop.db.prepare('SELECT total FROM sales').all()).toEqual([{ total: 230 + 480 }]);
});

test('the browser does not restore an old text in the search, which would become a part of the next code', async () => {
  const till = await tills.open('browser', {
    markup: (html) => html.replace(/(?<=<body[^>]*>).*?(?=<script)/s, readFileSync(smallestPage, 'utf8')),
  });
  await till.run('searchInput.focus()');
  await till.type('чай');
  // The test goes to another address of the same server and then back through the history, because
  // this is when a browser may fill in old texts. A plain reload would be another case.
  await till.page.goto(new URL('/static/img/icon.svg', till.page.url()).href);
  await till.page.goBack();
  // The browser restores texts only after the page is loaded.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(await till.value('searchInput')).toBe('');
});
