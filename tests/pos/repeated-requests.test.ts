/**
 * When a reused connection breaks before the answer, the browser repeats the request by itself, and the page
 * gets only the second answer. This file tests all requests by which a page changes something at the shop:
 * one press must have one effect, and the notices must be true.
 */
import { expect, test } from 'vitest';
import { createClient } from '../../practice-shop/client.ts';
import type { ShiftTill, ShiftTillOptions } from './shift-till.ts';
import { addMilk, useStoreTills } from './store-till.ts';
import { openTerminalTill } from './terminal-till.ts';
import { useShiftTills } from './use-tills.ts';

const openTill = useStoreTills();
const terminalTills = useShiftTills();

const DELIVERY_API = '/api/pos/delivery';
const SUPPLY_API = '/api/pos/cashier-supply-request';
const milkItem = { product_id: 1, quantity: 2, price: 480 };

/**
 * One way in which a page changes something at the shop. `before` brings the till up to the press,
 * the runner below the cases loses the first answer to `request`, and then the shop's database,
 * the notices and the page are compared with the last three fields. A new request of this kind
 * needs an entry in `cases`.
 */
interface RequestCase {
  options?: ShiftTillOptions;
  /** Prepares everything up to the press. */
  before?: (till: ShiftTill) => unknown;
  press: string;
  /** The path. A method other than POST stands before it. */
  request: string;
  /**
   * Also test a server that does not recognise repeats and refuses the second request. The page must notice
   * that the first one succeeded.
   */
  mayRefuse?: true;
  /**
   * Also test a server that fails at the second request. The request's token then shows what became of the
   * first one.
   */
  mayFail?: true;
  /** An SQL query for the shop's database, and its expected result. */
  atShop: [string, unknown];
  /** Parts of all expected notices, in their order. */
  says: string[];
  /** An expression in the page, and its expected value. */
  onPage?: [string, unknown];
}

const countSql = (table: string, where = '1'): string => `SELECT count(*) FROM ${table} WHERE ${where}`;

/**
 * Returns a `before` function that makes order 1 and takes it through the given steps. They go
 * straight to the shop as the cashier, and the delivery window opens last, so it loads the order
 * in its final state. `deliver` carries the payment of 2 × 480 = 960, and other steps send an
 * empty object. The print functions are spied on before the press, so a case can count the
 * printouts.
 */
const prepareOrder =
  (...steps: string[]) =>
  async (till: ShiftTill) => {
    await till.cashier.post(`${DELIVERY_API}/create`, { recipient_name: 'Гульнара', items: [milkItem] });
    const cash = { payment_method: 'cash', cash_amount: 960 };
    for (const step of steps)
      await till.cashier.post(`${DELIVERY_API}/1/${step}`, step === 'deliver' ? cash : {});
    await till.spy('printReceipt', 'printDeliveryReceipt');
    await till.run('showDeliveryModal()');
  };
const ORDER_STATUS_SQL = 'SELECT status FROM delivery_orders';
/**
 * A sale receipt has its sum in `total` and a delivery receipt in `total_amount`. One expression
 * serves both, and the list of pairs also shows how often something was printed.
 */
const READ_PRINTED_SUMS = 'spied.map(([name, paper]) => [name, paper.total ?? paper.total_amount])';

async function fillOrderForm(till: ShiftTill): Promise<void> {
  await till.run(`showDeliveryModal().then(() => switchDeliveryView('new'))`);
  for (const name of ['Молочные продукты', 'Молоко 2,5%'])
    await till.page.locator('#deliveryModal').getByRole('button', { name }).click();
  await till.run(`deliveryRecipientName.value = 'Ерлан'`);
}

/**
 * The list is loaded after parking has finished, so it contains the receipt when
 * `restorePendingReceipt(1)` or the deletion looks for it.
 */
async function parkMilk(till: ShiftTill): Promise<void> {
  await addMilk(till);
  await till.run('holdCurrentReceipt().then(() => loadPendingReceipts())');
}

async function createSupplyDraft(till: ShiftTill): Promise<void> {
  await till.cashier.post(SUPPLY_API, {
    supplier_id: 1,
    requested_date: '2030-01-01',
    items: [{ product_id: 1, quantity: 2 }],
  });
  await till.run('openSupplyRequestModal()');
}

async function prepareSupplyRequest(till: ShiftTill): Promise<void> {
  await till.run(`openSupplyRequestModal().then(() => { csrSelectDate('today'); csrPickSupplier(1); })`);
  await till.until(`csrProductsGrid.querySelector('button')`);
  await till.run(`csrProductsGrid.querySelector('button').click(); csrOpenPreview()`);
}

const fillCustomerForm = (till: ShiftTill) =>
  till.run(`openCreateCustomerModal(); for (const letter of 'Абай') ccPress(letter)`);

async function fillRepaymentForm(till: ShiftTill): Promise<void> {
  await till.run('openDebtPaymentModal()');
  await till.page.locator('.customer-tile:visible', { hasText: 'Бакытжан' }).click();
  await till.type('500');
  await till.pass(1000);
}

async function sellMilkAndShowSale(till: ShiftTill): Promise<void> {
  await addMilk(till);
  await till.run('openPaymentModal(); completeSale()');
  await till.run('showHistoryModal().then(() => showSaleDetails(1))');
}

/**
 * Runs as the till's own `before` option, not as the `before` of a case. It puts 5000 into the
 * drawer, the same sum that `enterClosingCash` counts at closing.
 */
const openShiftWithCash: ShiftTillOptions['before'] = async (_, cashier) => {
  await cashier.post('/api/shift/open');
  await cashier.post('/api/shift/cash-in', { amount: 5000, comment: 'Размен' });
};
async function enterClosingCash(till: ShiftTill): Promise<void> {
  await till.page.click('#shiftTab');
  await till.until(`closeShiftModal.classList.contains('show')`);
  await till.type('5000');
}

async function fillTerminalForm(till: ShiftTill): Promise<void> {
  await till.run('openTerminalSettings()');
  await till.page.getByRole('button', { name: '+ Добавить терминал' }).click();
  await till.run(`terminalName.value = 'У входа'; terminalIp.value = '10.0.0.9';
    terminalAccounts.querySelector('button:last-child').click()`);
}

/**
 * The key becomes the name of the test. Ids such as 1 and numbers such as Д-0001 or 10001 hold
 * because the record of a case is the first of its kind in its shop. `says` must list the notices
 * completely: a missing or an extra one fails the case.
 */
const cases: Record<string, RequestCase> = {
  'an order is made': {
    before: fillOrderForm,
    press: 'submitDeliveryOrder()',
    request: `${DELIVERY_API}/create`,
    mayFail: true,
    atShop: [countSql('delivery_orders'), 1],
    says: ['Заказ Д-0001 создан'],
  },
  'an order is paid': {
    before: prepareOrder(),
    press: 'openDeliveryPayment(1, 960); submitDeliveryPayment()',
    request: `${DELIVERY_API}/1/deliver`,
    mayRefuse: true,
    atShop: [countSql('sales'), 1],
    says: ['Заказ оплачен. Чек #10001'],
    onPage: [READ_PRINTED_SUMS, [['printReceipt', 960]]],
  },
  'an order is begun': {
    before: prepareOrder(),
    press: 'startCookingOrder(1); acceptDeliveryConfirm()',
    request: `${DELIVERY_API}/1/start-cooking`,
    mayRefuse: true,
    atShop: [ORDER_STATUS_SQL, 'preparing'],
    says: ['Заказ передан на готовку'],
  },
  'an order is handed out': {
    before: prepareOrder('start-cooking'),
    press: 'shipOrder(1); acceptDeliveryConfirm()',
    request: `${DELIVERY_API}/1/ship`,
    mayRefuse: true,
    atShop: [ORDER_STATUS_SQL, 'shipped'],
    says: ['Заказ выдан курьеру. Чек распечатан'],
    onPage: [READ_PRINTED_SUMS, [['printDeliveryReceipt', 960]]],
  },
  'a paid order is finished': {
    before: prepareOrder('deliver', 'start-cooking', 'ship'),
    press: 'completeDeliveryOrder(1); acceptDeliveryConfirm()',
    request: `${DELIVERY_API}/1/deliver`,
    mayRefuse: true,
    atShop: [ORDER_STATUS_SQL, 'delivered'],
    says: ['Заказ завершён'],
  },
  'an order is cancelled': {
    before: prepareOrder(),
    press: 'cancelDeliveryOrder(1).then(submitDeliveryCancel)',
    request: `${DELIVERY_API}/1/cancel`,
    mayRefuse: true,
    atShop: [ORDER_STATUS_SQL, 'cancelled'],
    says: ['Заказ отменён. Остатки возвращены на склад'],
  },
  'a receipt is parked': {
    before: (till) => addMilk(till),
    press: 'holdCurrentReceipt()',
    request: '/api/pos/hold-receipt',
    atShop: [countSql('held_receipts'), 1],
    says: ['Чек отложен: ОТЛ-1'],
  },
  'a parked receipt comes back': {
    before: parkMilk,
    press: 'restorePendingReceipt(1)',
    request: '/api/pos/restore-receipt/1',
    mayRefuse: true,
    atShop: ['SELECT left_by FROM held_receipts', 'restore'],
    says: ['Восстановлен чек ОТЛ-1'],
    onPage: ['[cart.length, pendingReceipts.length, _restoredPendingNumber]', [1, 0, 'ОТЛ-1']],
  },
  'a parked receipt comes back, with a copy in the program': {
    options: { desktop: true },
    before: parkMilk,
    press: 'restorePendingReceipt(1)',
    request: '/api/pos/restore-receipt/1',
    atShop: ['SELECT left_by FROM held_receipts', 'restore'],
    says: ['Восстановлен чек ОТЛ-1'],
    onPage: ['cart.length', 1],
  },
  'a parked receipt is deleted': {
    before: parkMilk,
    press: '_doDeletePendingReceipt(1)',
    request: 'DELETE /api/pos/pending-receipt/1',
    mayRefuse: true,
    atShop: ['SELECT left_by FROM held_receipts', 'delete'],
    says: ['Отложка удалена'],
  },
  'a parked receipt that keeps the shift open is deleted': {
    options: { before: openShiftWithCash, settings: { pos_skip_salary_step: true } },
    // The closing window is opened before the receipt exists, and the receipt is parked by the
    // cashier's own client, so nothing on the page has heard of it. The button that `press` clicks
    // comes from the refused closing.
    before: async (till) => {
      await enterClosingCash(till);
      await till.cashier.post('/api/pos/hold-receipt', { items: [milkItem] });
      // The till can't load the list of parked receipts, so only the refusal to close the shift names this
      // receipt.
      till.shop.misbehave({ path: '/api/pos/pending-receipts', fault: 'refuse' });
      await till.run('closeShift()');
      till.shop.behave();
    },
    press: `document.querySelector('.pend-block-row button').click()`,
    request: 'DELETE /api/pos/pending-receipt/1',
    mayRefuse: true,
    atShop: ['SELECT left_by FROM held_receipts', 'delete'],
    says: ['Отложка удалена', 'Отложек нет — можно закрывать смену'],
  },
  'goods are asked of a supplier': {
    before: prepareSupplyRequest,
    press: 'csrSubmitFromPreview()',
    request: SUPPLY_API,
    atShop: [countSql('supply_requests'), 1],
    says: ['Заявка №1 создана'],
  },
  'a supply draft is deleted': {
    before: createSupplyDraft,
    press: 'csrDeleteDraft(1); csrConfirmDelete()',
    request: `DELETE ${SUPPLY_API}/1`,
    mayRefuse: true,
    atShop: [countSql('supply_requests'), 0],
    says: ['Черновик удалён'],
  },
  'a customer is made': {
    before: fillCustomerForm,
    press: 'submitCreateCustomer()',
    request: '/api/customers/create',
    mayRefuse: true,
    atShop: [countSql('customers', `name = 'Абай'`), 1],
    says: ['Клиент «Абай» создан'],
  },
  'a namesake is made': {
    before: fillCustomerForm,
    press: 'forceCreateCustomer()',
    request: '/api/customers/create',
    atShop: [countSql('customers', `name = 'Абай'`), 1],
    says: ['Клиент «Абай» создан'],
  },
  'a member is made': {
    before: (till) =>
      till.run(`loyShowCreate(true); loyNewName.value = 'Абай'; loyNewPhone.value = '7011234567'`),
    press: 'loySubmitCreate()',
    request: '/api/pos/loyalty/members',
    atShop: [countSql('loyalty_members', `name = 'Абай'`), 1],
    says: ['Клиент Абай заведён', 'Клиент: Абай'],
  },
  'an unknown code becomes a product': {
    options: { settings: { quick_add_product_enabled: true } },
    press: `searchInput.value = '4870001234567';
      searchInput.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))`,
    request: '/api/pos/quick-add/4870001234567',
    mayRefuse: true,
    atShop: [countSql('products', 'quick_added'), 1],
    says: [': Новый товар 4870001234567'],
    onPage: ['cart.length', 1],
  },
  'a price is changed': {
    options: { settings: { pos_allow_price_edit: true } },
    before: (till) => addMilk(till),
    press: `openChangePriceModal(0); for (const key of '500') changePriceNumpadPress(key); applyChangePrice()`,
    request: '/api/pos/update-price/1',
    atShop: ['SELECT price FROM products WHERE id = 1', 500],
    says: ['Цена обновлена'],
  },
  'a sale': {
    before: (till) => addMilk(till),
    press: 'openPaymentModal(); completeSale()',
    request: '/api/pos/sale',
    mayFail: true,
    atShop: [countSql('sales'), 1],
    says: ['Чек №10001 оформлен'],
  },
  'a sale goes to the fiscal operator late': {
    options: { settings: { ofd_provider: 'webkassa', webkassa_enabled: true, ofd_reachable: false } },
    // The sale is made while the fiscal operator can't be reached, so it is booked without a
    // fiscal number. The operator comes back just before the press, which leaves `sendToOfd()` as
    // the way to the number.
    before: async (till) => {
      await sellMilkAndShowSale(till);
      till.shop.change({ ofd_reachable: true });
    },
    press: 'sendToOfd()',
    request: '/api/pos/sale/1/fiscalize',
    mayRefuse: true,
    atShop: [countSql('sales', 'fiscal_number IS NOT NULL'), 1],
    says: ['Чек успешно отправлен в ОФД'],
  },
  'a refund': {
    // The sale must be shown first, because `openRefundModal()` gets no id and starts from the
    // sale on display. Everything is selected in a separate step after the window has opened; one
    // piece of milk gives the 480 in the notice.
    before: async (till) => {
      await sellMilkAndShowSale(till);
      await till.run('openRefundModal()');
      await till.run('refundSelectAll()');
    },
    press: 'submitRefund()',
    request: '/api/pos/refund',
    mayRefuse: true,
    atShop: [countSql('refunds'), 1],
    says: ['Возврат #1 оформлен на 480 ₸'],
  },
  'a debt is repaid': {
    before: fillRepaymentForm,
    press: `[...debtPaymentModal.querySelectorAll('button')].find((key) => /ПОГАСИТЬ/.test(key.textContent)).click()`,
    request: '/api/customers/1/debt-payment',
    mayFail: true,
    atShop: ['SELECT current_debt FROM customers WHERE id = 1', 3850],
    says: ['Долг погашен: 500 ₸'],
  },
  'a repayment is cancelled': {
    // The repayment is made through the cashier's client and takes the debt from 4350 to 3850. The
    // expected 4350 therefore shows that the cancellation gave the 500 back once: a second effect
    // would make it 4850.
    before: async (till) => {
      await till.cashier.post('/api/customers/1/debt-payment', { amount: 500, payment_method: 'cash' });
      await till.run('showHistoryModal().then(() => showDebtPaymentDetails(1)).then(openDebtCancelModal)');
      await till.page.getByText('Ошиблись суммой').click();
    },
    press: 'submitDebtCancel()',
    request: '/api/customers/debt-payments/1/cancel',
    mayFail: true,
    atShop: ['SELECT current_debt FROM customers WHERE id = 1', 4350],
    says: ['Погашение отменено'],
  },
  'cash is put in': {
    before: (till) => till.run(`openCashOpsModal().then(() => cashOpsNumpad('5'))`),
    press: 'submitCashOps()',
    request: '/api/shift/cash-in',
    atShop: [countSql('cash_operations'), 1],
    says: ['Внесено 5 ₸'],
  },
  'a salary is taken': {
    options: { before: openShiftWithCash },
    before: enterClosingCash,
    press: 'submitSalaryAndNext()',
    request: '/api/shift/cash-out',
    atShop: [countSql('cash_operations', `type = 'cash_out'`), 1],
    says: ['Зарплата уже была проведена'],
    onPage: [`document.getElementById('shiftStep-count').classList.contains('active')`, true],
  },
  'the shift is closed': {
    options: { before: openShiftWithCash, settings: { pos_skip_salary_step: true } },
    before: enterClosingCash,
    press: 'closeShift()',
    request: '/api/shift/close',
    atShop: ['SELECT closing_cash FROM shifts', 5000],
    says: [],
    onPage: [`shiftReceiptModal.classList.contains('show')`, true],
  },
  'a terminal is added': {
    before: fillTerminalForm,
    press: 'saveTerminalForm()',
    request: '/api/terminals',
    atShop: [countSql('terminals'), 1],
    says: ['Терминал добавлен'],
  },
  'a terminal is deleted': {
    // The terminal is made through the page, so the notices already contain one about adding it.
    // The runner counts from after this step and therefore expects just the notice of the
    // deletion. The last click opens the question that `press` answers.
    before: async (till) => {
      await fillTerminalForm(till);
      await till.run('saveTerminalForm()');
      await till.page.getByRole('button', { name: 'Удалить', exact: true }).click();
    },
    press: `[...terminalConfirmModal.querySelectorAll('button')].find((key) => key.textContent === 'Удалить').click()`,
    request: 'DELETE /api/terminals/1',
    mayRefuse: true,
    atShop: [countSql('terminals'), 0],
    says: ['Удалён'],
  },
  'automatic receipts are switched off by an old program': {
    options: { desktop: true },
    press: 'toggleAutoPrint()',
    request: '/api/pos/toggle-auto-print',
    atShop: [`SELECT value ->> 'auto_print' FROM settings WHERE name = 'paper'`, 0],
    says: ['Автопечать выключена'],
  },
};

const ALREADY_DONE_ANSWER = { status: 400, body: { success: false, error: 'Это уже сделано' } };
/**
 * Makes one to three test rows of a case. With `refusal: null` the repeat reaches the shop
 * undisturbed. `mayRefuse` adds a row in which the repeat gets a fixed answer with status 400.
 * `mayFail` adds one with an empty object: it is truthy, so a fault is still set, but with the
 * shop's default refusal. For example, 'a receipt is parked' gives one row, and 'a sale' gives
 * two.
 */
const caseRows = Object.entries(cases).flatMap(([name, one]) => [
  { ...one, name, refusal: null },
  ...(one.mayRefuse
    ? [{ ...one, name: `${name}, and the repeat refused`, refusal: ALREADY_DONE_ANSWER }]
    : []),
  ...(one.mayFail ? [{ ...one, name: `${name}, and the repeat fails`, refusal: {} }] : []),
]);

test.each(caseRows)(
  'a request that the browser repeats has one effect and a true notice: $name',
  async ({ options, before, press, request, refusal, atShop, says, onPage }) => {
    const till = await openTill({ desktop: false, ...options });
    await before?.(till);
    // Reversing puts the path first in both forms: 'DELETE /x' becomes ['/x', 'DELETE'], and '/x'
    // alone leaves the method at its default, POST.
    const [path = '', method = 'POST'] = request.split(' ').reverse();
    // The first request is carried out and its answer lost, once. A refusal is registered after
    // this fault, so it meets the repeat.
    till.shop.misbehave({ path, fault: 'lost-answer', times: 1 });
    if (refusal) till.shop.misbehave({ path, fault: 'refuse', times: 1, ...refusal });
    // The browser repeats a request only on a connection that was used a moment ago.
    await till.run(`fetch('/api/health').then((answer) => answer.text())`);
    // Both counts are taken after `before`, which may already have sent the same request or caused
    // notices. What follows is measured from here.
    const [asked, heard] = [till.sent(path, method), (await till.said()).length];
    // `void` keeps `run` from waiting for the result, so the test can watch the notices and
    // requests while the press is still at work.
    await till.run(`void (() => { ${press} })()`);
    // Where `says` is empty, as for closing the shift, this holds at once, and the next line does
    // the waiting.
    await till.until(`said.length >= ${heard + says.length}`);
    // At least two requests must have gone out. Without this check a case would also pass if the
    // browser had not repeated anything, and then it would prove nothing about repeats.
    await expect.poll(() => till.sent(path, method)).toBeGreaterThan(asked + 1);
    // Gives a late second notice or printout the time to appear, which the exact comparisons below
    // would then catch.
    await till.pass(1000);

    // The first column of each row is compared with a list of one. So a case that selects a status
    // also fails if a second record exists, although its query counts nothing.
    const [sql, found] = atShop;
    expect(
      till.shop.db
        .prepare(sql)
        .all()
        .map((row) => Object.values(row)[0]),
    ).toEqual([found]);
    const said = (await till.said()).slice(heard);
    expect(said).toEqual(says.map((text) => expect.stringContaining(text)));
    if (onPage) expect(await till.run(onPage[0])).toEqual(onPage[1]);
  },
);

test("a lost answer to a browser's payment on a Kaspi terminal does not charge the customer twice", async () => {
  const till = await openTerminalTill(terminalTills, { desktop: false });
  till.kaspi.customer('card');
  await till.ring();
  // The fault hits the request for the terminal's payment, not the sale. Two requests with one
  // entry in the ledger mean that the repeat did not start a second charge.
  till.shop.misbehave({ path: '/api/terminals/1/payment', fault: 'lost-answer', times: 1 });
  await till.pay('kaspi');
  await till.idle();
  expect(till.sent('/api/terminals/1/payment', 'POST')).toBe(2);
  expect([till.kaspi.ledger, till.sales()]).toMatchObject([[{ amount: 5000 }], [{ total: 5000 }]]);
});

test.each([
  ['restored', 'restorePendingReceipt(1)', 'restore-receipt/1'],
  ['deleted', '_doDeletePendingReceipt(1)', 'pending-receipt/1'],
])('a parked receipt that another till has taken can’t be %s here', async (_, press, path) => {
  const till = await openTill({ desktop: false });
  await parkMilk(till);
  // Another client takes the receipt after this page has listed it, so the page still offers it
  // and the press is possible.
  await till.cashier.post('/api/pos/restore-receipt/1');
  await till.run(press);
  expect([await till.run('cart'), till.shop.requests.some((one) => one.path.endsWith(path))]).toEqual([
    [],
    true,
  ]);
  expect((await till.said()).at(-1)).toContain('Отложка не найдена');
});

test('a delivery order that another till has already handed out is not printed again', async () => {
  const till = await openTill({ desktop: false });
  // Differs from the case 'an order is handed out' in who did the shipping. There a refused repeat
  // hides the till's own success, and the slip is printed. Here the refusal is about another's
  // action, and nothing may be printed.
  await prepareOrder('start-cooking', 'ship')(till);
  await till.run('shipOrder(1); acceptDeliveryConfirm()');
  await till.until('said.length');
  expect([await till.said(), await till.spied()]).toEqual([
    ['Статус заказа уже изменился — обновите список'],
    [],
  ]);
});

test('if another till takes the payment of an order at the same moment, no receipt is printed here, and the cashier is told why', async () => {
  const till = await openTill({ desktop: false });
  await prepareOrder()(till);
  const other = createClient(till.shop, 2);
  await other.signIn(2);
  await other.post('/api/shift/open', { opening_cash: 0 });
  const path = `${DELIVERY_API}/1/deliver`;
  // Holds back the page's request until the other till has paid, which fixes the order of the two.
  // The other client does not go through the page, so its own request is not caught here. The
  // refusal is set after that payment, or it would hit the other till, and without `times`, so
  // that it also covers a repeat.
  await till.page.route(`**${path}`, async (route) => {
    await other.post(path, { payment_method: 'cash', cash_amount: 960 });
    till.shop.misbehave({ path, fault: 'refuse', ...ALREADY_DONE_ANSWER });
    await route.continue();
  });
  await till.run('openDeliveryPayment(1, 960); submitDeliveryPayment()');
  await till.until('said.length > 1');
  expect([await till.said(), await till.spied()]).toEqual([
    [
      'Заказ оплачен. Чек #10001',
      expect.stringContaining('если заказ оплатили на другой кассе, верните деньги'),
    ],
    [],
  ]);
});

test('if an emptied receipt was booked after all, its card payment is not reported as unrecorded', async () => {
  const till = await openTerminalTill(terminalTills, { desktop: false });
  till.kaspi.customer('card');
  await till.ring();
  // Set without `times`, so the fault lasts until `behave()`. The shop books the sale, but the
  // till hears of a server error and can't know yet that the sale exists.
  till.shop.misbehave({ path: '/api/pos/sale', fault: 'lost-answer' });
  await till.pay('kaspi');
  await till.idle();
  till.shop.behave();
  expect(await till.said()).toContain('Ошибка сервера');
  // The receipt is emptied when the shop answers again, so the till can find out what became of
  // the sale. The wait for the notice comes before the next receipt, because by then the first
  // payment must be settled.
  await till.empty();
  await till.until(`said.at(-1).startsWith('Очищенный чек всё же записан на 5 000 ₸')`);
  await till.ring();
  await till.pay('kaspi');
  await till.idle();
  expect((await till.said()).join()).not.toContain('чек тогда не записался');
  expect([till.kaspi.ledger.length, till.sales().length]).toEqual([2, 2]);
});
