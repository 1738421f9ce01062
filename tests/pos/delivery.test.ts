/** Delivery orders: each is created, paid and cancelled only once, even if answers get lost. */
import { describe, expect, test } from 'vitest';
import type { Client } from '../../practice-shop/client.ts';
import { shiftSums } from '../../practice-shop/shift-sums.ts';
import type { ShiftTill, ShiftTillOptions } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

const DELIVERY_API = '/api/pos/delivery';
const MILK_ID = 1;
/**
 * 960 is the whole price of an order from createOrder: 2 packs × 480. Tests send this payment from
 * the cashier's client, so the order gets paid without the page knowing it.
 */
const cashPayment = { payment_method: 'cash', cash_amount: 960 };

/**
 * Creates the order through the API, past the form on the page. The total is 2 × 480 = 960, and
 * later tests count on this sum.
 */
const createOrder = (cashier: Client, recipient_name = 'Гульнара') =>
  cashier.post(`${DELIVERY_API}/create`, {
    recipient_name,
    items: [{ product_id: MILK_ID, quantity: 2, price: 480 }],
  });

/** Opens the list with this number of orders. Each order has two packs of milk. */
async function openOrderList(orders: number, options: ShiftTillOptions = {}): Promise<ShiftTill> {
  // The order of the steps matters. The orders are made one after another before the window opens,
  // so the first list already shows them and their ids follow the loop: 1, 2, 3. The spies are in
  // place before a test can print. With 0 orders the loop does nothing and the list starts empty.
  const till = await tills.open(options);
  await till.until('currentShift?.id');
  for (let made = 0; made < orders; made++) await createOrder(till.cashier);
  await till.spy('printReceipt', 'printDeliveryReceipt');
  await till.run('showDeliveryModal()');
  return till;
}

/**
 * Presses a button in the last shown window, so a button with the same name in a window below it
 * is not touched. A string matches any part of the name and ignores case, while a RegExp respects
 * case. That is why tests use /^СОЗДАТЬ/ where 'Создать и оплатить' must not match. If several
 * buttons match, the first one is pressed.
 */
async function pressButton(till: ShiftTill, name: string | RegExp): Promise<void> {
  // Two touches with a key between them are no double touch.
  await till.press('Shift');
  await till.page.locator('.modal-overlay.show').last().getByRole('button', { name }).first().click();
}

/**
 * Leaves a form with one pack of milk (480) and a name, and with the recipient part open. It
 * starts with "Новый заказ", so it works from the list of orders too.
 */
async function fillOrderForm(till: ShiftTill, name = 'Гульнара'): Promise<void> {
  for (const key of ['Новый заказ', 'Молочные продукты', 'Молоко 2,5%', 'Кому и куда'])
    await pressButton(till, key);
  await till.page.getByLabel('ФИО клиента').fill(name);
}

/**
 * Passes as soon as one notice so far contains the text, so a part of the notice is enough. A
 * notice from an earlier step counts too: when the same text is expected twice, count the notices
 * instead. JSON.stringify turns the text into a quoted literal for the expression that runs in the
 * page.
 */
const waitForNotice = (till: ShiftTill, text: string, step?: number) =>
  till.until(`said.some((toast) => toast.includes(${JSON.stringify(text)}))`, step);
/**
 * Sorting by id makes the index of a row follow the order of creation, which the checks with fixed
 * positions need.
 */
const tableRows = ({ shop }: ShiftTill, table: string) =>
  shop.db.prepare(`SELECT * FROM ${table} ORDER BY id`).all();
const milkStock = (till: ShiftTill) => Number(tableRows(till, 'products')[0]?.stock_quantity);
/**
 * Gives one string for each card, with the paid mark and the buttons in the order of the page. A
 * card with neither of them gives an empty string.
 */
const orderButtonTexts = (till: ShiftTill) =>
  till.run<string[]>(`[...document.querySelectorAll('.dlv-card')].map((card) =>
    [...card.querySelectorAll('.dlv-paid, button')].map((part) => part.textContent).join(' | '))`);

test('an order offers the buttons that its status and payment allow, and texts from the server are plain text', async () => {
  const till = await openOrderList(0);
  // Each row holds the status, the payment status and the expected texts. The last status is also
  // the name of a property that plain objects inherit, so a careless lookup by status would find
  // something for it. Such an order must get no buttons.
  const cases = [
    ['new', '', 'Начать готовить | Принять оплату | Чек | Отменить'],
    ['preparing', 'paid', 'Оплачен | Выдать курьеру | Чек | Отменить'],
    ['shipped', '', 'Принять оплату | Чек | Отменить'],
    ['shipped', 'paid', 'Оплачен | Завершить | Чек | Отменить'],
    ['delivered', 'paid', 'Чек'],
    ['cancelled', 'paid', 'Оплачен'],
    ['constructor', '', ''],
  ];
  const orders = cases.map(([status, payment_status], id) => ({
    id,
    status,
    payment_status,
    recipient_name: '<i>',
  }));
  // The shop answers the list request with these made-up orders, so combinations can be shown that
  // would take many steps to reach, or that cannot be reached at all.
  till.shop.misbehave({
    path: `${DELIVERY_API}/list`,
    fault: 'refuse',
    status: 200,
    body: { success: true, orders },
  });
  await till.run('loadDeliveryOrders()');
  expect(await orderButtonTexts(till)).toEqual(cases.map(([, , keys]) => keys));
  // The name must be readable as "<i>" at the end of the list. If it were inserted as markup, it
  // would become an element and vanish from the text.
  expect(await till.text('deliveryOrdersList')).toMatch(/constructor.*<i>$/);
});

test('the lists of orders and products show the answer to the latest request, not a slow earlier one', async () => {
  const till = await openOrderList(1);
  // Starts a request whose answer is delayed by 400 ms, then a second one that is answered at
  // once. The poll waits until the shop has seen the first request. Without it, the quick one
  // could arrive first and take the delay, which applies once. Both must end before the check,
  // because the fault would show when the slow answer arrives last.
  const runSlowThenQuick = async (path: string, slow: string, quick: string) => {
    till.shop.misbehave({ path: `${DELIVERY_API}/${path}`, fault: 'slow', delay: 400, times: 1 });
    const asked = till.sent(`${DELIVERY_API}/${path}`);
    const first = till.run(slow);
    await expect.poll(() => till.sent(`${DELIVERY_API}/${path}`)).toBe(asked + 1);
    await Promise.all([first, till.run(quick)]);
  };
  await runSlowThenQuick(
    'list',
    'loadDeliveryOrders()',
    `setDeliveryFilter('cancelled'); loadDeliveryOrders()`,
  );
  // The one order is new, so the filter for cancelled orders finds nothing. If the slow answer
  // won, the order would be listed here.
  expect(await till.text('deliveryOrdersList')).toBe('Заказов нет');
  await till.run(`switchDeliveryView('new'); setDeliveryProductSource('all')`);
  await runSlowThenQuick('products', 'selectDeliveryCategory(1)', 'selectDeliveryCategory(2)');
  // The lookahead rejects the text if "Айран", from the first category, stands anywhere in it.
  // "Хлеб", from the second, must be there.
  expect(await till.text('deliveryProductsGrid')).toMatch(/^(?!.*Айран).*Хлеб/);
});

test('a prepaid order is booked on the chosen bank account, and finishing it makes no second sale', async () => {
  const till = await openOrderList(0, { settings: { split_bank_accounts: true } });
  const stockBefore = milkStock(till);
  await fillOrderForm(till);
  await till.page.locator('#deliveryRecipientPhone').fill('701 123 45 67');
  await till.page.getByLabel('Сохранить клиента').check();
  // Adds 300 for the delivery to one pack of milk: 480 + 300 = 780, the sum expected on the
  // receipt and in the bank's total. The pattern matches the whole name, so a longer number
  // containing 300 is not pressed.
  await pressButton(till, /^300$/);
  await pressButton(till, 'Создать и оплатить');
  await till.until(`deliveryPaymentModal.matches('.show')`);
  for (const key of ['Безналичная', 'Банк «Дала»', 'ОПЛАТА']) await pressButton(till, key);
  await waitForNotice(till, 'Заказ оплачен. Чек #10001');
  // The payment is not in cash, so the receipt is printed without opening the cash drawer.
  expect(await till.spied('printReceipt')).toMatchObject([
    [expect.anything(), { total: 780 }, { cashDrawer: false }],
  ]);

  // The first touch of each pair is on the card of the order, the second confirms it in the window
  // that has opened on top. For the courier the confirming button has a name of its own.
  for (const key of [
    'Начать готовить',
    'Начать готовить',
    'Выдать курьеру',
    'Выдать и распечатать',
    'Завершить',
    'Завершить',
  ]) {
    await pressButton(till, key);
  }
  await waitForNotice(till, 'Заказ завершён');
  expect(await till.spied('printDeliveryReceipt')).toMatchObject([
    [expect.anything(), { payment_status: 'paid' }],
  ]);
  expect(tableRows(till, 'delivery_orders')).toMatchObject([{ status: 'delivered' }]);
  // The phone was typed without a country code and is stored in the full format.
  expect(tableRows(till, 'delivery_customers').at(-1)).toMatchObject({ phone: '+7 (701) 123-45-67' });
  // One pack leaves the stock in the whole course from creation to completion. A second sale on
  // finishing would make it two.
  expect(milkStock(till)).toBe(stockBefore - 1);
  // The shift has one sale of 780 on the chosen bank account. The shift opened with 0 and no cash
  // came in, so the expected cash stays 0.
  expect(shiftSums(till.shop.db, { id: 1, opening_cash: 0 })).toMatchObject({
    sales: { count: 1, by_bank: [{ name: 'Банк «Дала»', total: 780 }] },
    expected_cash: 0,
  });
});

test('without a name, without goods or with too little stock no order is created, and the form stays', async () => {
  const till = await openOrderList(0);
  // A name of blanks counts as missing.
  await fillOrderForm(till, ' ');
  await pressButton(till, 'Товары');
  await pressButton(till, /^СОЗДАТЬ/);
  // The refusal moves the focus to the name field, even though the goods were on view. The next
  // line relies on this, as insertText types into whatever has the focus.
  expect(await till.run('document.activeElement.id')).toBe('deliveryRecipientName');
  await till.page.keyboard.insertText('Ерлан');
  // Takes away the only pack, so the form now has a name but no goods.
  await pressButton(till, 'Уменьшить');
  await pressButton(till, /^СОЗДАТЬ/);
  // The stock is emptied behind the page's back, after it has loaded the products. The milk can
  // therefore still be added to the order, and the shortage comes up on creation.
  till.shop.db.exec(`UPDATE products SET stock_quantity = 0 WHERE id = ${MILK_ID}`);
  await pressButton(till, 'Молоко 2,5%');
  await pressButton(till, 'Новый заказ');
  await pressButton(till, /^СОЗДАТЬ/);
  await waitForNotice(till, 'Недостаточно');
  // The last three notices match the three attempts in order: no name, no goods, too little stock.
  expect((await till.said()).slice(-3)).toEqual([
    'Заполните ФИО клиента',
    'Добавьте товары в заказ',
    'Недостаточно остатков:\n• Молоко 2,5%, 1 л: доступно 0 шт., нужно 1',
  ]);
  expect(await till.text('dlvCartMeta')).toBe('1 поз. · 480 ₸');
  expect(tableRows(till, 'delivery_orders')).toEqual([]);
});

test('a bundle is put together in its window and added to the order, not to the receipt', async () => {
  const till = await openOrderList(0);
  await pressButton(till, 'Новый заказ');
  await till.page.locator('#deliveryProductSearch').fill('Түскі');
  await till.until('deliveryProductResults.children.length', 100);
  await pressButton(till, 'Обед');
  await till.until(`bundleChoiceModal.matches('.show')`);
  await pressButton(till, 'Айран');
  // The number of steps in the bundle window is not fixed here, so the loop goes on until the
  // window closes. Time passes before each touch, so that it is not taken for a double touch.
  while (await till.isShown('bundleChoiceModal')) {
    await till.pass(1000);
    await till.run('bcNextBtn.click()');
  }
  expect(await till.text('deliveryCart')).toMatch(/Обед.*Айран.*\(подарок\)/);
  // cart belongs to the receipt and must stay empty, as the bundle went to the delivery order. The
  // search text is cleared as well.
  expect(await till.run('[cart.length, deliveryProductSearch.value]')).toEqual([0, '']);
});

test('a second touch on a found product adds it again, not the product that appears at the same place', async () => {
  const till = await openOrderList(0);
  for (const key of ['Новый заказ', 'Молочные продукты']) await pressButton(till, key);
  const searchProduct = async (text: string) => {
    await till.page.locator('#deliveryProductSearch').fill(text);
    await till.until(`deliveryProductResults.textContent.includes('${text}')`, 100);
  };
  await searchProduct('Хлеб');
  // The place is measured once, and the touches below go to this point and not to a named button.
  // That way they hit whatever the page shows there at that moment.
  const { x, y } = (await till.page.locator('#deliveryProductResults button').first().boundingBox())!;
  // The touches come at 0, 700 and 1400 ms. The third is more than a second after the first but
  // 700 ms after the second, so each touch has to start the second anew. Otherwise the results
  // would be gone, and the third touch would hit another product.
  for (const pause of [0, 700, 700]) {
    await till.pass(pause);
    await till.page.mouse.click(x + 20, y + 20);
    expect(await till.value('deliveryProductSearch')).toBe('');
  }
  expect(await till.text('deliveryCart')).toMatch(/^Хлеб[^=]* × 3 шт\. = [\d ]+ ₸3$/);
  // A second after the touch, the till ends the search. This must not hide the results of a new search.
  await searchProduct('Кефир');
  await till.pass(1000);
  expect(await till.isShown('deliveryProductResults')).toBe(true);
  await pressButton(till, /^Кефир/);
  await till.pass(1000);
  expect(await till.isShown('deliveryProductsGrid')).toBe(true);
});

test('a touch on "Быстрые" or "Все" ends the search and shows the categories again', async () => {
  const till = await openOrderList(0);
  await pressButton(till, 'Новый заказ');
  for (const source of ['Быстрые', 'Все']) {
    await till.page.locator('#deliveryProductSearch').fill('Айран');
    await till.until('deliveryProductResults.children.length', 100);
    // The pattern asks for the whole name. As a plain string, "Все" would match any button whose
    // name contains these letters.
    await pressButton(till, new RegExp(`^${source}$`));
    expect([await till.isShown('deliveryCats'), await till.value('deliveryProductSearch')]).toEqual([
      true,
      '',
    ]);
  }
});

test.each(['keys', 'cable'])(
  'a scan while the address is open searches goods for the order (by %s)',
  async (way) => {
    const till = await openOrderList(0);
    await fillOrderForm(till);
    await till.page.getByText('Стоимость доставки').click();
    // Without focus in a field, the typed letters reach the page itself, which has to tell typing
    // from a scan.
    await till.run('document.activeElement.blur()');
    // Two letters by hand are no scan, so after a second the address part must still be open.
    await till.type('ул');
    await till.pass(1000);
    expect(await till.isShown('dlvRecipientPart')).toBe(true);
    // The same code arrives in two ways, as fast key presses or through the function for a scanner
    // on a cable. Both must lead to one found product.
    if (way === 'keys') await till.scan('4870004110267');
    else await till.run(`posDeliverScannedCode('4870004110267', 'serial')`);
    await till.until('deliveryProductResults.children.length === 1', 100);
    expect(await till.isShown('deliveryProductResults')).toBe(true);
    await pressButton(till, 'Кому и куда');
    // The code must not have reached the receipt, the search field of the main screen or the name
    // that was already filled in.
    expect([
      await till.run('cart'),
      await till.value('searchInput'),
      await till.value('deliveryRecipientName'),
    ]).toEqual([[], '', 'Гульнара']);
  },
);

test('the on-screen keyboard types into the touched field, and its text never gets into the product search', async () => {
  const till = await openOrderList(0);
  await fillOrderForm(till);
  await pressButton(till, 'Виртуальная клавиатура');
  await till.page.locator('#deliveryRecipientPhone').click();
  // The digits are pressed one by one. The leading 8 is turned into +7, so 87011234567 becomes +7
  // (701) 123-45-67.
  await till.run(`for (const key of '87011234567') keyboardPress(key)`);
  await till.page.locator('#deliveryAddress').click();
  await till.run(`keyboardPress('ё')`);
  await till.press('Escape');
  const seen =
    '[deliveryRecipientPhone.value, deliveryAddress.value, searchInput.value, document.body.className]';
  // The main search field stays empty, and after Escape no class with "dlv" is left on the body.
  expect(await till.run(seen)).toEqual(['+7 (701) 123-45-67', 'ё', '', expect.not.stringContaining('dlv')]);
});

test('an order without an answer is created once, even after a reload, and the till tells if later changes are missing', async () => {
  const till = await openOrderList(0);
  await fillOrderForm(till);
  // The shop books the order, but the page gets no answer and cannot know that it exists.
  till.shop.misbehave({ path: `${DELIVERY_API}/create`, fault: 'lost-answer' });
  await pressButton(till, /^СОЗДАТЬ/);
  await waitForNotice(till, 'Ошибка соединения');
  till.shop.behave();
  await till.page.reload();
  await till.run('showDeliveryModal()');
  await pressButton(till, 'Новый заказ');
  // Raises the milk from 1 to 2 packs, so the form is worth 960 while the booked order is worth
  // 480. The till must recognise the order and name the sum that was really booked.
  await pressButton(till, 'Увеличить');
  for (const key of ['Заказы', 'Новый заказ', /^СОЗДАТЬ/]) await pressButton(till, key);
  await waitForNotice(till, 'Заказ Д-0001 уже создан на 480 ₸ без последних изменений');
  expect(tableRows(till, 'delivery_orders')).toHaveLength(1);

  for (const key of ['Заказы', 'Отменить', 'Отменить заказ']) await pressButton(till, key);
  await waitForNotice(till, 'Заказ отменён');
  // The form has kept the change that did not get into the first order. With that order cancelled,
  // it is created as a new one: 2 × 480 = 960.
  for (const key of ['Новый заказ', /^СОЗДАТЬ/]) await pressButton(till, key);
  await waitForNotice(till, 'Заказ Д-0002 создан на 960 ₸');
  await pressButton(till, 'Новый заказ');
  expect(await till.text('dlvCartMeta')).toBe('—');
});

describe('an order that the server has answered three times without confirming it', () => {
  const CREATE_PATH = `${DELIVERY_API}/create`;

  /** An order of milk and kefir for Гульнара. A web filter blocks each request that contains the milk. */
  async function openStuckOrder(): Promise<ShiftTill> {
    const till = await openOrderList(0);
    // The comma ends the number, so the filter stops product 1 but not a product such as 10 or 12.
    await till.filter(CREATE_PATH, `"product_id":${MILK_ID},`);
    await fillOrderForm(till);
    // The order is now worth 480 + 470 = 950. Without the blocked milk, 470 remain.
    for (const key of ['Товары', /^Кефир/]) await pressButton(till, key);
    // A click waits until the button is enabled, so the three attempts follow one another. The
    // wait below covers the answer to the last one.
    for (let tries = 0; tries < 3; tries++) await pressButton(till, /^СОЗДАТЬ/);
    await till.until('!deliveryCreateBtn.disabled');
    return till;
  }
  const createdOrders = (till: ShiftTill) =>
    tableRows(till, 'delivery_orders').map((one) => [one.recipient_name, one.total_amount]);

  test.each([false, true])(
    'can be created without the goods that were blocked (after a reload: %s)',
    async (reloaded) => {
      const till = await openStuckOrder();
      if (reloaded) {
        await till.page.reload();
        await till.run('showDeliveryModal()');
        await pressButton(till, 'Новый заказ');
      } else await waitForNotice(till, 'Сервер не принимает заказ на 950 ₸');
      // "Удалить" hits the first line, which is the milk. The new order gets number 0001, since
      // none of the blocked requests booked anything.
      for (const key of ['Удалить', /^СОЗДАТЬ/]) await pressButton(till, key);
      await waitForNotice(till, 'Заказ Д-0001 создан на 470 ₸');
      expect(createdOrders(till)).toEqual([['Гульнара', 470]]);
    },
  );

  test('leaves an empty form for the next customer', async () => {
    const till = await openStuckOrder();
    // Going back to the list gives up the stuck order. If its form were kept, the next customer
    // would get the goods and the name of the previous one.
    for (const key of ['Заказы', 'Новый заказ']) await pressButton(till, key);
    expect(await till.text('dlvCartMeta')).toBe('—');
    for (const key of ['Молочные продукты', /^Кефир/, 'Кому и куда']) await pressButton(till, key);
    await till.page.getByLabel('ФИО клиента').fill('Ерлан');
    await pressButton(till, /^СОЗДАТЬ/);
    await waitForNotice(till, 'Заказ Д-0001 создан на 470 ₸');
    expect(createdOrders(till)).toEqual([['Ерлан', 470]]);
  });

  test('is not created again if the server books it late', async () => {
    const till = await openOrderList(0);
    // All three requests are booked 3 seconds late, when the till has already stopped waiting for
    // them.
    till.shop.misbehave({ path: CREATE_PATH, fault: 'late', delay: 3000, times: 3 });
    await fillOrderForm(till);
    for (let tries = 0; tries < 3; tries++) await pressButton(till, /^СОЗДАТЬ/);
    await till.until('!deliveryCreateBtn.disabled');
    for (const key of ['Заказы', 'Новый заказ']) await pressButton(till, key);
    // The form may be empty or still filled at this point. Both are allowed: what counts is that a
    // single order exists in the end.
    if ((await till.text('dlvCartMeta')) === '—') await fillOrderForm(till);
    await pressButton(till, /^СОЗДАТЬ/);
    await waitForNotice(till, 'Заказ Д-0001 создан на 480 ₸');
    // 3500 ms is longer than the delay of 3000 ms, so every late booking has had its turn before
    // the orders are counted. An earlier check could miss a duplicate.
    await new Promise((resolve) => setTimeout(resolve, 3500));
    expect(createdOrders(till)).toEqual([['Гульнара', 480]]);
  });

  test("is neither created twice nor taken for another customer's order, if the server had booked it after all", async () => {
    const till = await openOrderList(0);
    // The shop books the order, but its answer cannot be read. So the first order exists although
    // the till never got a confirmation.
    till.shop.misbehave({ path: CREATE_PATH, fault: 'not-json' });
    await fillOrderForm(till);
    const sendUntilStuck = async () => {
      for (let tries = 0; tries < 3; tries++) await pressButton(till, /^СОЗДАТЬ/);
      await till.until('!deliveryCreateBtn.disabled');
    };
    await sendUntilStuck();
    till.shop.behave();
    // The form now has 2 packs, but the order booked for it has one. The till must report 480 and
    // not create a second order for the difference.
    for (const key of ['Товары', 'Увеличить', /^СОЗДАТЬ/]) await pressButton(till, key);
    await waitForNotice(till, 'Заказ Д-0001 уже создан на 480 ₸ без последних изменений');
    expect(createdOrders(till)).toEqual([['Гульнара', 480]]);

    till.shop.misbehave({ path: CREATE_PATH, fault: 'not-json' });
    // The form still holds the 2 packs, and this round books them as the second order, again
    // without a readable answer.
    await sendUntilStuck();
    till.shop.behave();
    await pressButton(till, 'Кому и куда');
    // With neither a phone nor an address in the form, another name means another customer. So a
    // third order is created, and the second is not reported as Ерлан's. With the same phone or
    // address, as in the tests further down, a new name is a change to the same order.
    await till.page.getByLabel('ФИО клиента').fill('Ерлан');
    await pressButton(till, /^СОЗДАТЬ/);
    await waitForNotice(till, 'Заказ Д-0003 создан на 960 ₸');
    expect(createdOrders(till)).toEqual([
      ['Гульнара', 480],
      ['Гульнара', 960],
      ['Ерлан', 960],
    ]);
  });
});

describe('an order that the server created, although the till got another answer,', () => {
  // The status says success, but the body is no JSON and so confirms nothing. Three such answers
  // are needed here, while one clear refusal is enough for the tests with REFUSAL_ANSWER.
  const PAGE_ANSWER = { status: 200, body: 'OK' };
  const REFUSAL_ANSWER = { status: 500, json: { success: false, error: 'Ошибка сервера' } };

  async function fillRecipientField(till: ShiftTill, field: string, text: string): Promise<void> {
    await pressButton(till, 'Кому и куда');
    await till.page.locator(`#${field}`).fill(text);
  }
  async function submitOrder(till: ShiftTill, times = 1): Promise<void> {
    for (let tries = 0; tries < times; tries++) await pressButton(till, /^СОЗДАТЬ/);
    await till.until('!deliveryCreateBtn.disabled');
  }
  // Sends the requests on to the shop, which books the order, and gives the page the prepared
  // answer instead of the real one. Afterwards the routes are removed, so the next attempt gets
  // true answers. The form has either a phone or an address besides the name, by which the till
  // can recognise the customer.
  async function createWithLostAnswer(answer: object, tries: number, hasPhone = true): Promise<ShiftTill> {
    const till = await openOrderList(0);
    await fillOrderForm(till);
    if (hasPhone) await fillRecipientField(till, 'deliveryRecipientPhone', '+7 (701) 123-45-67');
    else await fillRecipientField(till, 'deliveryAddress', 'Абая 10, кв. 5');
    await till.page.route(`**${DELIVERY_API}/create`, (route) =>
      route.fetch().then(() => route.fulfill(answer)),
    );
    await submitOrder(till, tries);
    await till.page.unrouteAll();
    return till;
  }

  // The columns are two parts of the title, the answer, the number of attempts and the field to
  // change. The last row also turns off the phone. In the others this value is missing, so the
  // default true applies.
  test.each([
    ['three meaningless answers', 'address', PAGE_ANSWER, 3, 'deliveryAddress'],
    ['three meaningless answers', 'name', PAGE_ANSWER, 3, 'deliveryRecipientName'],
    ['a refusal', 'address', REFUSAL_ANSWER, 1, 'deliveryAddress'],
    ['a refusal', 'name', REFUSAL_ANSWER, 1, 'deliveryRecipientName'],
    ['a refusal', 'name, but no phone', REFUSAL_ANSWER, 1, 'deliveryRecipientName', false],
  ])(
    'is not created again after %s with another %s, and the till says that this change is missing',
    async (_, __, answer, tries, field, hasPhone = true) => {
      const till = await createWithLostAnswer(answer, tries, hasPhone);
      await fillRecipientField(till, field, 'Абай');
      await submitOrder(till);
      await waitForNotice(till, 'Заказ Д-0001 уже создан на 480 ₸ без последних изменений');
      expect(tableRows(till, 'delivery_orders')).toHaveLength(1);
    },
  );

  test("is not taken for the next customer's order after a refusal", async () => {
    const till = await createWithLostAnswer(REFUSAL_ANSWER, 1);
    await pressButton(till, 'Заказы');
    await fillOrderForm(till, 'Ерлан');
    await submitOrder(till);
    // 480 is one pack, so the form was empty before Ерлан's order was typed. With the old milk
    // left in it, the sum would be 960.
    await waitForNotice(till, 'Заказ Д-0002 создан на 480 ₸');
  });
});

test('an order that is typed while the server restarts stays in its form, and is created afterwards', async () => {
  const till = await openOrderList(0);
  await fillOrderForm(till);
  // Every API path fails here, not just the creation. These answers count as a broken connection
  // and not as the server refusing the order, so three of them do not make the form give it up.
  till.shop.misbehave({ path: '/api/*', fault: 'html-502' });
  for (let tries = 0; tries < 3; tries++) {
    await pressButton(till, /^СОЗДАТЬ/);
    await till.until('!deliveryCreateBtn.disabled');
  }
  expect((await till.said()).at(-1)).toBe('Ошибка соединения');
  // More than a minute goes by, and then the cashier leaves the form. Unlike an order that the
  // server keeps answering without confirming, this one must still be there on return.
  await till.pass(70_000);
  await pressButton(till, 'Заказы');
  till.shop.behave();
  for (const key of ['Новый заказ', /^СОЗДАТЬ/]) await pressButton(till, key);
  await waitForNotice(till, 'Заказ Д-0001 создан на 480 ₸');
});

test.each([
  ['paid', `${DELIVERY_API}/1/deliver`, 'Заказ уже оплачен. Чек #10001.'],
  ['cancelled', `${DELIVERY_API}/1/cancel`, 'Заказ отменён — оплата не принята'],
])('an order that was %s after the list was loaded takes no payment', async (_, path, told) => {
  const till = await openOrderList(1);
  // The change comes from another client, so the list on the page still offers the payment.
  await till.cashier.post(path, path.endsWith('/deliver') ? cashPayment : {});
  // Clears the log, so the payment just made by the other client is not counted in the check for 0
  // below.
  till.shop.requests.length = 0;
  for (const key of ['Принять оплату', 'ОПЛАТА']) await pressButton(till, key);
  await waitForNotice(till, told);
  expect(till.sent(`${DELIVERY_API}/1/deliver`, 'POST')).toBe(0);
  expect(await till.openWindows()).toEqual(['deliveryModal']);
});

test('if an order has become more expensive, the till shows the new sum before it takes the payment', async () => {
  const till = await openOrderList(1);
  // The list was loaded with 960. The first touch on "ОПЛАТА" finds 1460, shows it and books
  // nothing, and the second one takes the payment.
  till.shop.db.exec('UPDATE delivery_orders SET total_amount = 1460');
  for (const key of ['Принять оплату', 'ОПЛАТА']) await pressButton(till, key);
  await waitForNotice(till, 'Сумма заказа изменилась: 1 460 ₸');
  expect([await till.text('deliveryPaymentAmount'), tableRows(till, 'sales')]).toEqual(['1 460 ₸', []]);
  await pressButton(till, 'ОПЛАТА');
  await waitForNotice(till, 'Чек #10001');
});

test('an unanswered payment locks its order for a minute, even after a reload, and is found if it is booked late', async () => {
  const till = await openOrderList(1);
  // The payment fails before it is booked, but the till cannot tell this from a lost answer. It
  // therefore has to lock the order.
  till.shop.misbehave({ path: `${DELIVERY_API}/1/deliver`, fault: 'html-502', times: 1 });
  for (const key of ['Принять оплату', 'ОПЛАТА']) await pressButton(till, key);
  await waitForNotice(till, 'Ошибка соединения');
  expect(await till.page.locator('#deliveryPaymentSubmitBtn').isDisabled()).toBe(true);

  await till.page.reload();
  await till.run('showDeliveryModal()');
  await pressButton(till, 'Отменить');
  expect(await till.openWindows()).toEqual(['deliveryModal']);
  for (const key of ['Принять оплату', 'ОПЛАТА']) await pressButton(till, key);
  // One notice comes from the touch on "Отменить", the other from the repeated payment. Waiting
  // for two of them proves that both were refused.
  await till.until(`said.filter((toast) => toast.includes('уже отправлена')).length === 2`);
  expect(till.sent(`${DELIVERY_API}/1/deliver`, 'POST')).toBe(1);

  // Stands in for the late booking of the first payment. The page must find it by itself, without
  // sending another one.
  await till.cashier.post(`${DELIVERY_API}/1/deliver`, cashPayment);
  await waitForNotice(till, 'Заказ оплачен. Чек #10001', 500);
  expect(tableRows(till, 'sales')).toHaveLength(1);
});

test('for a paid order without a receipt number, no receipt of another customer is printed', async () => {
  const till = await openOrderList(1);
  // Puts a payment of another customer into the history, which the till could mistake for the
  // payment of this order.
  const repayment = { amount: 500, payment_method: 'cash', client_token: 'repayment' };
  expect((await till.cashier.post('/api/customers/1/debt-payment', repayment)).body).toMatchObject({
    success: true,
  });
  // The number is removed from the order and from the history. The "$" keeps the payment request
  // itself, /1/deliver, out of this route. Its answer is made unreadable below, so the till has no
  // source left for the number.
  await till.page.route(/\/api\/pos\/(delivery\/1$|history)/, async (route) => {
    const answer = await route.fetch();
    const withoutNumbers = (await answer.text()).replaceAll(/"receipt_number":("[^"]*"|null),?/g, '');
    await route.fulfill({ response: answer, body: withoutNumbers });
  });
  till.shop.misbehave({ path: `${DELIVERY_API}/1/deliver`, fault: 'not-json', times: 1 });
  for (const key of ['Принять оплату', 'ОПЛАТА']) await pressButton(till, key);
  await waitForNotice(till, 'Чек не напечатан');
  expect(await till.spied('printReceipt')).toEqual([]);
});

test.each([
  ['without an open receipt is removed', 'cart = []', false],
  ['of an open receipt stays', 'cart = [{ product_id: 1, price: 480, quantity: 1 }]', true],
  ['who was chosen meanwhile stays for the next customer', `cart = []; next = { ...loyaltyMember }`, true],
])('when an order is paid, a member %s', async (_, receipt, stays) => {
  const till = await openOrderList(1);
  // The payment is held back so that the member can change while it is under way.
  const release = await holdRequests(till, '1/deliver');
  await till.run(`var next; loyaltyMember = { id: 4, name: 'Асель' }; ${receipt}`);
  for (const key of ['Принять оплату', 'ОПЛАТА']) await pressButton(till, key);
  // next has a value in the last case alone. In the other two the member stays the same object.
  await till.run('loyaltyMember = next ?? loyaltyMember');
  release();
  await waitForNotice(till, 'Заказ оплачен');
  expect(await till.run('loyaltyMember !== null')).toBe(stays);
});

test('a payment that never reached the server can be repeated after a minute', async () => {
  const till = await openOrderList(1);
  till.shop.misbehave({ path: `${DELIVERY_API}/1/deliver`, fault: 'html-502', times: 1 });
  for (const key of ['Принять оплату', 'ОПЛАТА']) await pressButton(till, key);
  await waitForNotice(till, 'Ошибка соединения');
  // The lock ends after a minute, when no booking has been found, and the cashier is asked to
  // repeat the payment.
  await waitForNotice(till, 'повторите её', 1000);
  await pressButton(till, 'ОПЛАТА');
  await waitForNotice(till, 'Заказ оплачен');
  expect(await till.spied('printReceipt')).toMatchObject([
    [expect.anything(), { total: 960 }, { cashDrawer: true }],
  ]);
});

test('even a slow double touch on a button of an order does not press the payment button that appears there', async () => {
  const till = await openOrderList(5);
  // The point must lie both on the button of the card and on the payment button that appears above
  // it.
  const { x, y } = (await till.page.locator('.dlv-money').last().boundingBox())!;
  const touchAfterPause = async (ms: number) => {
    await till.pass(ms);
    await till.page.mouse.click(x + 20, y + 30);
  };
  // The touches come at 0, 0, 400 and 790 ms. The first opens the payment window, and the other
  // three must not pay.
  for (const pause of [0, 0, 400, 390]) await touchAfterPause(pause);
  const buttonUnderFinger = await till.run(
    `{ const key = document.elementFromPoint(${x + 20}, ${y + 30}); [key.id, key.disabled] }`,
  );
  // The payment button is under the finger and enabled, so the touches were ignored because of
  // their timing and not because the button was locked or elsewhere.
  expect(buttonUnderFinger).toEqual(['deliveryPaymentSubmitBtn', false]);
  expect(till.sent(`${DELIVERY_API}/1`)).toBe(0);
  // By now the cashier has seen the sum, so this touch counts.
  await touchAfterPause(400);
  await waitForNotice(till, 'Заказ оплачен');
});

test('a double touch on "Удалить" removes one line from the order, not two', async () => {
  const till = await openOrderList(0);
  for (const key of ['Новый заказ', 'Молочные продукты', 'Молоко 2,5%', /^Кефир/])
    await pressButton(till, key);
  const rows = till.page.locator('#deliveryCart .slip-row');
  // The key separates the double touch from the button pressed just before, so that its first
  // click counts.
  await till.press('Shift');
  await rows.first().getByTitle('Удалить').dblclick();
  expect(await rows.locator('.slip-name').allTextContents()).toEqual([expect.stringMatching(/^Кефир/)]);
});

test('one touch too many on "−" does not change the next line, which moves to this place', async () => {
  const till = await openOrderList(0);
  for (const key of ['Новый заказ', 'Молочные продукты', 'Молоко 2,5%', 'Молоко 2,5%', /^Кефир/, /^Айран/])
    await pressButton(till, key);
  const names = till.page.locator('#deliveryCart .slip-name');
  const { x, y } = (await till.page.getByTitle('Уменьшить').first().boundingBox())!;
  const namesAfterTouches = async (...pauses: number[]) => {
    for (const pause of pauses) {
      await till.pass(pause);
      await till.page.mouse.click(x + 20, y + 20);
    }
    return (await names.allTextContents()).map((name) => name.split(' ')[0]);
  };
  // There are two packs of milk. The first touch leaves one, the second removes the line, and the
  // kefir moves up to this place. The third touch must be ignored, because it would remove the
  // only kefir.
  expect(await namesAfterTouches(1000, 400, 400)).toEqual(['Кефир', 'Айран']);
  // Only one touch was ignored. The next one counts again, so the cashier does not have to wait.
  expect(await namesAfterTouches(400)).toEqual(['Айран']);
});

/** Holds back the page's requests for this path until the returned function is called. */
async function holdRequests(till: ShiftTill, path: string): Promise<() => void> {
  // All matching requests wait for the same promise. Once it is resolved, they go on to the shop,
  // and later ones pass without waiting.
  const { promise, resolve } = Promise.withResolvers<void>();
  await till.page.route(`**${DELIVERY_API}/${path}`, (route) => promise.then(() => route.continue()));
  return resolve;
}

test('a slow payment neither prevents the payment of another order nor closes its window', async () => {
  const till = await openOrderList(3);
  const release = await holdRequests(till, '1/deliver');
  // The payment is submitted twice but may be booked once. void keeps run from waiting for the
  // held requests, which would block the test before release.
  await till.run('openDeliveryPayment(1, 960); void submitDeliveryPayment(); void submitDeliveryPayment()');
  await till.run('openDeliveryPayment(2, 960); submitDeliveryPayment()');
  await till.run('openDeliveryPayment(3, 960)');
  release();
  await waitForNotice(till, 'Чек #10002');
  // Order 2 was paid first and has sale 1. Order 1 followed after the release with sale 2, and
  // order 3 is unpaid.
  expect(tableRows(till, 'delivery_orders').map(({ sale_id }) => sale_id)).toEqual([2, 1, null]);
  expect(tableRows(till, 'sales')).toHaveLength(2);
  expect(await till.openWindows()).toContain('deliveryPaymentModal');
});

test('the payment window of a new order does not replace one that was opened meanwhile', async () => {
  const till = await openOrderList(1);
  await fillOrderForm(till);
  const release = await holdRequests(till, 'list*');
  // Not awaited here, because the list is held and the call could not finish before release.
  const created = till.run('submitDeliveryOrderAndPay()');
  await waitForNotice(till, 'открываю оплату');
  await till.run('openDeliveryPayment(1, 960)');
  release();
  await created;
  expect(await till.text('deliveryPaymentInfo')).toBe('Заказ #1');
});

test('the paper for the courier is printed even if the answer was lost', async () => {
  const till = await openOrderList(1);
  // The order has to be in preparation before it can be handed to the courier.
  await till.cashier.post(`${DELIVERY_API}/1/start-cooking`);
  till.shop.misbehave({ path: `${DELIVERY_API}/1/ship`, fault: 'not-json' });
  // The confirmation is given twice, but one request may be sent. Its answer is unreadable, so the
  // till has to find out in another way that the order was handed over.
  await till.run('shipOrder(1); acceptDeliveryConfirm(); acceptDeliveryConfirm()');
  await waitForNotice(till, 'Заказ выдан курьеру. Чек распечатан');
  expect(till.sent(`${DELIVERY_API}/1/ship`, 'POST')).toBe(1);
  expect(await till.spied('printDeliveryReceipt')).toMatchObject([
    [expect.anything(), { total_amount: 960 }],
  ]);
});

/**
 * Refunds packs of milk from sale 1, so the order must have been paid before. By default it is the
 * whole order of 2 packs. One pack is 480 of the 960.
 */
const refundFirstSale = async ({ cashier }: ShiftTill, quantity = 2) =>
  (await cashier.post('/api/pos/refund', { sale_id: 1, items: [{ product_id: MILK_ID, quantity }] })).body;

test('a cancellation warns of a payment that the list does not show, and its goods return to the stock only once', async () => {
  const till = await openOrderList(1);
  const stockAfterOrder = milkStock(till);
  await till.cashier.post(`${DELIVERY_API}/1/deliver`, cashPayment);
  // Holds the request for the order itself but not the paths below it. Until the answer is there,
  // the till does not know about the payment, so the cancellation must not be possible yet.
  const release = await holdRequests(till, '1');
  await pressButton(till, 'Отменить');
  expect(await till.page.locator('#deliveryCancelSubmitBtn').isDisabled()).toBe(true);
  release();
  await till.page.getByText('Заказ уже оплачен.').waitFor();
  for (const key of ['Не дозвонились', 'Отменить заказ']) await pressButton(till, key);
  await waitForNotice(till, 'Остатки возвращены');
  expect(tableRows(till, 'delivery_orders')).toMatchObject([
    { status: 'cancelled', cancel_reason: 'Не дозвонились' },
  ]);

  expect(await refundFirstSale(till)).toMatchObject({ success: true });
  // The cancellation has already put the 2 packs back. The refund that follows succeeds but must
  // not add them again, which would make 4.
  expect(milkStock(till)).toBe(stockAfterOrder + 2);
});

/**
 * The order cost 960 and one pack was refunded: 960 − 480 = 480 are left to return.
 */
const PARTLY_REFUNDED_NOTICE =
  'По чеку уже возвращено 480 ₸. Остальные 480 ₸ верните отдельно, если ещё не вернули: наличные — через «Внос / Вынос».';

test.each([
  ['all', 2, false, 'Возврат по чеку уже оформлен.'],
  ['all, in an earlier shift', 2, true, 'Возврат по чеку уже оформлен.'],
  ['a part', 1, false, PARTLY_REFUNDED_NOTICE],
])(
  'a cancellation does not ask to return money that was already refunded: %s',
  async (_, quantity, isEarlier, told) => {
    const till = await openOrderList(1);
    await till.cashier.post(`${DELIVERY_API}/1/deliver`, cashPayment);
    await refundFirstSale(till, quantity);
    // Puts the refund into a closed shift, so looking at the current shift alone would not find
    // it.
    if (isEarlier) {
      await till.cashier.post('/api/shift/close', { closing_cash: 0 });
      await till.cashier.post('/api/shift/open', { opening_cash: 0 });
    }
    await pressButton(till, 'Отменить');
    await till.page.getByText(`Заказ уже оплачен. ${told}`).waitFor();
  },
);

test("a refund of an earlier day is known from the till's own data", async () => {
  // The refund of 480 belongs to receipt 10001, the first sale, and the shop knows nothing of it.
  // The expected notice can therefore come from the data of the host alone.
  const refunds = [{ original_receipt: '10001', total: 480 }];
  const host = { getOfflineRefunds: () => ({ success: true, refunds }) };
  const till = await openOrderList(1, { desktop: true, host });
  await till.cashier.post(`${DELIVERY_API}/1/deliver`, cashPayment);
  await pressButton(till, 'Отменить');
  await till.page.getByText(`Заказ уже оплачен. ${PARTLY_REFUNDED_NOTICE}`).waitFor();
});

test('a new order is visible, even if only cancelled orders were shown before', async () => {
  const till = await openOrderList(0);
  await pressButton(till, 'Отменённые');
  await fillOrderForm(till);
  // Case counts in a RegExp, so this is not the button that /^СОЗДАТЬ/ finds.
  await pressButton(till, /^Создать/);
  await waitForNotice(till, 'создан');
  // The new order is not cancelled, so its card appears only if the filter chosen above no longer
  // applies.
  await till.page.locator('.dlv-card').waitFor();
});
