/** Supply requests: the cashier orders goods from a supplier. */
import { expect, test } from 'vitest';
import type { ShiftTill, ShiftTillOptions } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

/**
 * Drives the windows in which a cashier orders goods, from the day through the supplier and the
 * goods to the preview, and compares the result with the rows in the practice shop's database.
 * `openTill` waits for an open shift, `pressButtons` walks through the windows by the names of
 * their buttons, and `createDraft` puts drafts on the server without using the page. Many tests
 * also check that `cart`, the receipt of the current sale, stays empty, because scans and keys
 * must reach the request and not the sale behind it.
 */
const tills = useShiftTills();

const SUPPLY_API = '/api/pos/cashier-supply-request';
const DAIRY_SUPPLIER_ID = 1;
const MILK_BARCODE = '4870004110250';

async function openTill(options?: ShiftTillOptions): Promise<ShiftTill> {
  const till = await tills.open(options);
  await till.until('currentShift?.id');
  return till;
}

async function pressButtons(till: ShiftTill, ...names: (string | RegExp)[]): Promise<void> {
  for (const name of names) {
    // Two touches with a key between them are no double touch.
    await till.press('Shift');
    // Windows can lie on top of each other, so the button is looked for in the last open one. A
    // string matches any part of a name, and therefore digits of the keypad are given as patterns:
    // '8' would also match a label that merely contains an 8.
    await till.page.locator('.modal-overlay.show').last().getByRole('button', { name }).first().click();
  }
}

/**
 * The date lies in the past and each product gets the quantity 2. Tests recognise a draft's own
 * values by these numbers after the page has loaded it.
 */
const createDraft = ({ cashier }: ShiftTill, products: number[]) =>
  cashier.post(SUPPLY_API, {
    supplier_id: DAIRY_SUPPLIER_ID,
    requested_date: '2020-03-08',
    items: products.map((product_id) => ({ product_id, quantity: 2 })),
  });
/**
 * Reads what the server has really stored, one string for each item, such as '1 | Молоко 2,5%, 1 л
 * | 2': request, product, quantity.
 */
const orderedItems = ({ shop }: ShiftTill) =>
  shop.db
    .prepare('SELECT request_id, name, quantity FROM supply_request_items JOIN products ON id = product_id')
    .all()
    .map((row) => Object.values(row).join(' | '));
const waitForNotice = (till: ShiftTill, text: string) => till.until(`said.includes(${JSON.stringify(text)})`);

test('a supply request is made by touch and sent once, and goods for exchange appear only in its preview', async () => {
  const till = await openTill();
  await till.page.getByText('ДОП. ФУНКЦИИ').click();
  await pressButtons(till, 'Заявка на товар', 'Сегодня');
  await pressButtons(till, 'Жайлау', 'Сыр «Степной»', /^8$/, 'Применить');
  // The cheese already has the quantity 8. Opened again, the keypad must start afresh and ignore
  // the second point: 0, point, 5, point gives 0.5 and not 80.5.
  await pressButtons(till, 'Сыр «Степной»', /^0$/, /^\.$/, /^5$/, /^\.$/);
  await pressButtons(till, 'Применить', 'Айран 2,5%');
  // Goods marked for exchange stay in the preview, but they count neither in the total nor among
  // the stored items. The checks below expect two items although three were chosen.
  await till.page.locator('.csr-row', { hasText: 'Айран' }).getByTitle('на обмен').click();
  await till.page.locator('#csrProductSearch').click();
  await till.scan('4870004110267');
  // The second scan has to replace the first code in the search field. If the codes were joined,
  // no product would match.
  await till.scan(MILK_BARCODE);
  // Three touches on the tile raise the quantity to 3, which the button '×3' proves by its name.
  // Pressing that button takes one away, so 2 are ordered.
  await pressButtons(till, 'Молоко', 'Молоко', 'Молоко', '×3');
  await till.press('Escape');
  expect(await till.run('[csrProductsGrid.children.length, cart.length]')).toEqual([1, 0]);
  // A code from the serial port does not pass through the window's keys.
  await till.run(`posDeliverScannedCode('4870004110267', 'serial')`);
  expect(await till.text('csrProductsGrid')).toMatch(/^Молоко 3,2%/);
  expect(await till.run('cart.length')).toBe(0);

  // The button that sends the request appears under the finger. The second half of a double touch must not
  // press it.
  await till.page.locator('#csrPreviewBtn').dblclick();
  // The total covers the two ordered goods: 748,8 + 1 911 = 2 659,8. The exchanged one has a dash
  // instead of a sum and is not in the count of 2.
  expect(await till.text('csrPreviewBody')).toMatch(
    /Достық.*Айгерим.*Жайлау.*1\. Молоко 2,5%, 1 л 2 шт\. 748,8 ₸2\. Сыр.* 0\.5 кг 1 911 ₸ На обмен.*Айран.* — 1 шт\.Итого к заказу: 2 659,8 ₸ · позиций: 2$/,
  );
  expect(till.sent(SUPPLY_API, 'POST')).toBe(0);
  // The server refuses once. The preview and its contents must survive this, because the same
  // request is sent again below.
  till.shop.misbehave({ path: SUPPLY_API, fault: 'refuse', times: 1 });
  await pressButtons(till, 'Создать заявку');
  await waitForNotice(till, 'Ошибка сервера');

  // The request is for "today". This means the day on which it is sent, even if midnight has passed.
  await till.page.clock.setSystemTime(new Date('2031-01-01T00:01:00+05:00'));
  // Two submissions start at the same time, and the database must still hold only request 1. The
  // page has to block the second one itself while the first is under way.
  await till.run('Promise.all([csrSubmitFromPreview(), csrSubmitFromPreview()])');
  await waitForNotice(till, 'Заявка №1 создана');
  expect(orderedItems(till)).toEqual(['1 | Молоко 2,5%, 1 л | 2', '1 | Сыр «Степной» 45% | 0.5']);
  expect(till.shop.db.prepare('SELECT date FROM supply_requests').all()).toEqual([{ date: '2031-01-01' }]);
  expect(await till.openWindows()).toEqual([]);
});

test('in a supply request goods are found by scan and by typing, even if the search field has lost the focus', async () => {
  const till = await openTill();
  await till.run('openSupplyRequestModal()');
  await pressButtons(till, 'Завтра');
  await till.scan(MILK_BARCODE);
  // At this step there is no list of goods yet, so the scan is answered with a notice and must not
  // fall through to the receipt.
  await waitForNotice(till, 'Товары для заявки сканируйте на шаге «Товары»');
  await pressButtons(till, 'Жайлау', 'Айран 2,5%');
  for (const [code, name] of [
    [MILK_BARCODE, 'Молоко 2,5%'],
    ['4870004110267', 'Молоко 3,2%'],
  ] as const) {
    await till.scan(code);
    // The names of these goods contain a percentage, so "no further % after the name" means that a
    // single product is left in the list. Pressing the tile then takes the focus from the field
    // before the next scan.
    expect(await till.text('csrProductsGrid')).toMatch(new RegExp(`^${name}[^%]*$`));
    await pressButtons(till, name);
  }
  await till.type('ай');
  // A pause in typing must not begin a new search: the letters after 400 ms are added to the
  // earlier ones.
  await till.pass(400);
  await till.type('ран');
  expect(await till.value('csrProductSearch')).toBe('айран');
  expect(await till.text('csrCartCount')).toBe('3');
  expect(await till.run('[cart.length, searchInput.value]')).toEqual([0, '']);
});

test("a draft opens with all its goods and is saved under its own number, but a locked draft can't be changed", async () => {
  const till = await openTill();
  await createDraft(till, [1]);
  await createDraft(till, [1, 40]);
  // The lock is set directly in the database. It must hold in two places: the page disables both
  // buttons of the draft, and the server refuses the deletion with 409 even if it is asked without
  // the page.
  till.shop.db.exec('UPDATE supply_requests SET has_payments = 1 WHERE id = 1');
  await till.run('openSupplyRequestModal()');
  expect(await till.page.locator('.csr-draft.locked button:disabled').count()).toBe(2);
  expect((await till.cashier.delete(`${SUPPLY_API}/1`)).status).toBe(409);

  await pressButtons(till, '№2');
  // Product 40 does not come from this supplier. It is shown because the draft contains it.
  await till.page.locator('#csrProductsGrid .goods-tile.active').nth(1).click();
  expect(await till.text('csrCrumbDate')).toBe('08.03.2020');
  await pressButtons(till, 'Закрыть');
  expect(await till.text('deliveryConfirmText')).toBe('В заявке 2 поз.');
  // The first button declines to close, so the changes are kept. Choosing another day leaves the
  // first step open here, while in a new request it leads on to the next step.
  await pressButtons(till, 'Отмена', 'Когда', 'Завтра');
  expect(await till.isShown('csrStep1')).toBe(true);
  await pressButtons(till, 'Товары', 'ПРОВЕРИТЬ', 'Сохранить');
  await waitForNotice(till, 'Заявка №2 сохранена');
  expect(orderedItems(till).map((line) => line.replace(/\|.*\|/, '×'))).toEqual(['1 × 2', '2 × 2', '2 × 3']);
});

test('deleting the last draft begins a new request', async () => {
  const till = await openTill();
  await createDraft(till, [1]);
  await till.run('openSupplyRequestModal()');
  // The second name is an exact pattern, because it belongs to the button that confirms, and the
  // plain word is also part of the first button's name.
  await pressButtons(till, 'Удалить черновик', /^Удалить$/);
  await waitForNotice(till, 'Черновик удалён');
  expect(orderedItems(till)).toEqual([]);
  await pressButtons(till, 'Другая дата');
  expect(await till.isShown('csrStep1')).toBe(true);
  await till.page.locator('#csrCustomDate').fill('2040-02-29');
  expect([await till.isShown('csrStep2'), await till.text('csrCrumbDate')]).toEqual([true, '29.02.2040']);
});

test('a late answer does not mix the goods of two suppliers', async () => {
  const till = await openTill();
  const { promise, resolve: release } = Promise.withResolvers<void>();
  // The goods of supplier 2 are held back until `release()`. Meanwhile the cashier goes back and
  // takes another supplier, so the held answer arrives when it is no longer wanted.
  await till.page.route('**/supplier-products/2', (route) => promise.then(() => route.continue()));
  await till.run('openSupplyRequestModal()');
  await pressButtons(till, 'Завтра', 'Омаров', 'Назад', 'Из списка');
  await pressButtons(till, 'Жайлау', 'Айран 2,5%');
  // The wait is set up before the release. Otherwise the answer could finish first and the event
  // would be missed.
  const lateAnswer = till.page.waitForEvent('requestfinished', (request) =>
    request.url().endsWith('products/2'),
  );
  release();
  await lateAnswer;
  // Returning to the same supplier keeps what was already chosen, so a second touch gives 2
  // pieces. Typing another supplier's name further below clears the choice and the goods.
  await pressButtons(till, 'Назад', 'Из списка', 'Жайлау', 'Айран 2,5%');
  expect(await till.text('csrCartList')).toContain('2 шт.');
  expect(await till.text('csrProductsGrid')).not.toContain('Хлеб');

  await pressButtons(till, 'Назад');
  await till.page.locator('#csrSupplierInput').fill('тоо');
  expect(
    await till.run('[csrSupplierRecent.children.length, csrCrumbItems.textContent, csrNextBtn.disabled]'),
  ).toEqual([3, '—', true]);
  await pressButtons(till, 'Очистить');
  expect(await till.text('csrSupplierRecent')).toMatch(/^Молочная.*Омаров[^«]*$/);
});

test('a draft that loads slowly does not replace a new request that was begun meanwhile', async () => {
  const till = await openTill();
  await createDraft(till, [1]);
  await till.run('openSupplyRequestModal()');
  // The draft starts to load and is not awaited before the new request begins. The block ends with
  // `late`, so `run` waits for the slow answer, and the check sees the state after it has arrived.
  await till.run('{ const late = csrEditDraft(1); csrStartNewDraft(); late }');
  expect([await till.isShown('csrStep1'), await till.text('csrCrumbItems')]).toEqual([true, '—']);
});

test('a longer request is shown in more columns, and thirty lines fit on the smallest screen', async () => {
  const till = await openTill();
  const sheets = [];
  for (const [at, count] of [14, 15, 30, 31].entries()) {
    await createDraft(
      till,
      Array.from({ length: count }, (_, index) => index + 1),
    );
    // Each till has a new shop, so the drafts are numbered from 1, and `at + 1` is the draft that
    // was just created.
    await till.run(`openSupplyRequestModal().then(() => csrEditDraft(${at + 1})).then(csrOpenPreview)`);
    sheets.push(
      await till.run<[string, boolean]>(`[document.querySelector('.csr-doc-lines').style.columnCount,
        csrPreviewBody.scrollHeight <= csrPreviewBody.clientHeight]`),
    );
  }
  // The limits lie between 14 and 15 lines and between 30 and 31. Up to 30 lines the sheet must
  // fit without scrolling. For 31 either result is accepted, since `expect.anything()` matches
  // true and false alike.
  expect(sheets).toEqual([
    ['1', true],
    ['2', true],
    ['2', true],
    ['3', expect.anything()],
  ]);
});

test('supply requests are not available offline, or if the shop does not allow them', async () => {
  const till = await openTill({ settings: { pos_allow_cashier_supply_requests: false } });
  await till.run('openExtraFunctionsModal()');
  expect(await till.isShown('supplyRequestBtn')).toBe(false);
  // Hiding the button is not enough: the server itself must refuse the request with 403.
  expect((await createDraft(till, [1])).status).toBe(403);
  await till.run('isOnline = false; openSupplyRequestModal()');
  await waitForNotice(till, 'Создание заявок доступно только в онлайн-режиме');
  expect(await till.openWindows()).toEqual(['extraFunctionsModal']);
});
