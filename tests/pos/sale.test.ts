/** A paid receipt becomes exactly one recorded sale, even if something fails on the way. */
import { expect, test } from 'vitest';
import { said } from '../../app/receipts/test-paper.ts';
import { line, product } from './goods.ts';
import type { Edition, ServerAnswer, Till, TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

const SALE_PATH = '/api/pos/sale';
/**
 * The answer's change is fixed at 500, whatever sum was paid. A test that sees 500 on the page, on
 * paper or in the till's copy therefore proves that the figure came from the shop and was not
 * worked out by the page.
 */
const acceptedSale = {
  success: true,
  sale_id: 901,
  receipt_number: '10482',
  change: 500,
  next_receipt_number: '10483',
};
const shift = { id: 5, register_id: 3, opened_at: '2026-12-21T08:00:00' };
/**
 * This success carries no receipt number, so the number that the page made itself stays in use. A
 * test in which the host hands out its own number has to add receipt_number here.
 */
const savingHost = { saveOfflineSale: { success: true, local_id: 12 } };

/**
 * These options decide how the shop answers a sale, which lines lie on the receipt and which store
 * settings apply. The other options go to the till unchanged or are merged with the defaults
 * below.
 */
interface SaleTillOptions extends TillOptions {
  /**
   * A function gets the posted body and can answer by its content. It also lets a test change the
   * answer between two payments on the same till.
   */
  answer?: ServerAnswer | ((body: unknown) => ServerAnswer);
  lines?: object[];
  rules?: object;
}

/** Opens a till with 1 500 ₸ to pay. Printed receipts are noted in `spied`. */
async function openTill(
  edition: Edition,
  { answer, lines, rules, ...options }: SaleTillOptions = {},
): Promise<Till> {
  // The order of the spreads matters. The plain options come first, then host, server and data are
  // rebuilt with the test's own entries last, so a test can replace one default answer without
  // losing the others. Without the merge, a test that sets just getOnlineStatus would lose
  // saveOfflineSale.
  const till = await tills.open(edition, {
    ...options,
    host: { ...savingHost, ...options.host },
    server: {
      [SALE_PATH]: answer ?? { body: acceptedSale },
      '/api/shift/current': { body: { shift } },
      ...options.server,
    },
    data: { storeSettings: rules ?? {}, ...options.data },
  });
  // The cart is assigned directly, so renderCart() must follow before the page shows the new lines
  // and total. The default line is 2 × 750 = 1 500. Printing is replaced first, so that a receipt
  // handed to the printer ends up in `spied` and can be compared.
  await till.run(`
    window.autoPrintReceipt = async (sale) => void spied.push(['print', sale]);
    cart = ${JSON.stringify(lines ?? [line(1, { price: 750, quantity: 2 })])}; renderCart()`);
  return till;
}

/** Pays, and waits until this attempt has ended. */
const payReceipt = (till: Till) => till.run('openPaymentModal(); completeSale()');
/**
 * The `void` drops the promise of completeSale(), so this call returns while the sale is still
 * being sent. Tests need that gap to press keys or scan before the shop has answered.
 */
const startPayment = (till: Till) => till.run('openPaymentModal(); void completeSale()');
/**
 * The list holds requests in the order in which they reached the test server, including refused
 * ones. An index into it is therefore the number of the attempt, not of a successful sale.
 */
const sentSales = (till: Till) =>
  till.asked.filter(({ path }) => path === SALE_PATH).map(({ body }) => body as Record<string, unknown>);
/**
 * These are the sales that the page tried to store, taken from the first argument of each host
 * call. A save that the host refused is listed too, so a length of one doesn't prove success by
 * itself.
 */
const locallySavedSales = async (till: Till) =>
  (await till.hostCalls('saveOfflineSale')).map(([sale]) => sale as Record<string, unknown>);
/**
 * The three parts are checked together because a sale has ended properly just when the cart, the
 * open windows and the button agree. While a sale is being sent, the button reads 'Оплата...'
 * instead.
 */
const paymentState = async (till: Till) => [
  await till.run('[cart.length, isProcessingSale]'),
  await till.openWindows(),
  await till.text('paymentPayBtn'),
];
/**
 * The cart is empty, no sale is running, no window is open, and the pay button has its resting
 * label again.
 */
const NEXT_CUSTOMER = [[0, false], [], 'ОПЛАТА Enter'];
/**
 * The one line is still in the cart and the payment window is still open, but isProcessingSale is
 * false again, so the cashier can pay at once a second time.
 */
const RECEIPT_STAYS = [[1, false], ['paymentModal'], 'ОПЛАТА Enter'];

// The expected sums follow from three lines. 1999 × 0.845 is 1689 after rounding, and 15 % off is
// 253, which leaves 1436. The second line is 1050 and bears the 10 % fee, 105. The third costs 300
// with 100 % off, so 0. The discount is 253 + 300 = 553, the total 1436 + 1050 + 105 = 2591, and
// the change 5000 − 2591 = 2409.
test('without the server a sale can be made by keyboard alone, and is stored on the till', async () => {
  const lines = [
    line(1, { price: 1999, quantity: 0.845, unit: 'кг', promo: { percent: 15, name: 'Неделя' } }),
    line(2, { price: 1050, mark_code: 'CODE', service_fee: true, barcode: '4870', ntin: '0203' }),
    line(3, {
      price: 0,
      is_bundle: true,
      chosen_components: [{ product_id: 8, name: 'Чай', quantity: 1 }],
      promo: { percent: 100 },
    }),
  ];
  const till = await openTill('offline', {
    lines: [lines[0]!, lines[1]!, { ...lines[2]!, price: 300 }],
    host: {
      getOnlineStatus: { online: false },
      getStoreSettings: { service_fee_enabled: true, service_fee_percent: 10, service_fee_name: 'Сервис' },
    },
  });
  await till.press('F12');
  await till.type('5000');
  await till.pass(500);
  await till.press('Enter');
  await till.page.getByText('сохранён').waitFor();

  // Taking the rest into `more` proves that the sale was stored once. A second entry would be a
  // second sale of the same goods when the till later hands its sales over.
  const [sale, ...more] = await locallySavedSales(till);
  expect(more).toEqual([]);
  // The number contains digits that the test can't predict, so it is read from the stored sale.
  // The paper, the notice and the heading of the print are then compared with it, which proves
  // that all of them name the same receipt.
  const number = sale!.receipt_number;
  expect(number).toMatch(/^OFF-261221-\d{6}$/);
  expect(sale).toEqual({
    operation_id: expect.stringMatching(/^OP-261221-\d{6}-\w+$/),
    receipt_number: number,
    items: [
      {
        product_id: 1,
        name: 'Товар 1',
        quantity: 0.845,
        price: 1999,
        unit: 'кг',
        total: 1436,
        discount: 253,
        discount_percent: 15,
        mark_code: null,
        chosen_components: null,
        is_bundle: false,
        service_fee: false,
      },
      expect.objectContaining({ total: 1050, mark_code: 'CODE', service_fee: true }),
      expect.objectContaining({
        total: 0,
        is_bundle: true,
        chosen_components: [{ product_id: 8, name: 'Чай', quantity: 1 }],
      }),
    ],
    discount_amount: 553,
    service_fee_amount: 105,
    service_fee_percent: 10,
    service_fee_name: 'Сервис',
    total: 2591,
    payment_method: 'cash',
    cash_received: 5000,
    change_amount: 2409,
    cashier_id: 7,
    cashier_name: 'Айгерим Сулейменова',
    register_id: 3,
    customer_id: null,
    debt_amount: 0,
    source_pending_receipt: null,
    source_chain_id: null,
  });
  const [[, paper]] = (await till.spied('print')) as [[string, Record<string, unknown>]];
  // The paper carries the ntin of the goods, with null where there is none. The first stored item
  // above is compared in full and has no such field, so the printed items are not simply the
  // stored ones.
  expect(paper).toMatchObject({
    _local: true,
    receipt_number: number,
    items: [{ ntin: null }, { ntin: '0203' }, {}],
  });
  // Without an answer from the shop there is no sale_id, and the paper must not pretend to have
  // one.
  expect(paper.sale_id).toBeUndefined();
  const printedTexts = said(await till.run(`escposSaleDoc(spied.find(([name]) => name === 'print')[1])`));
  // The slice starts two entries after the one with the receipt number and leaves out the last
  // two, so what remains are the goods, the payment and the sums. The discount of 553 is already
  // contained in the line totals: 1436 + 1050 + 0 + 105 gives the printed 2591 without subtracting
  // it again.
  expect(printedTexts.slice(printedTexts.indexOf(`САТУ/ПРОДАЖА №${number}`) + 2, -2)).toEqual([
    '1. Товар 1',
    '  0.845 кг/кг x 1 999,00 1 436,00',
    '2. Товар 2',
    '   GTIN: 4870',
    '  1 дана/шт x 1 050,00 1 050,00',
    '3. Товар 3',
    '  * Чай',
    '  1 дана/шт x 300,00 0,00',
    '-',
    'Нақт./Наличные: 5 000,00',
    'Қайтарым/Сдача: 2 409,00',
    'СКИДКА/ЖЕҢІЛДІК: -553,00',
    'Сервис 10%: 105,00',
    'БАРЛЫҒЫ/ИТОГО: 2 591,00',
  ]);
  expect(await till.toasts()).toEqual([`Оффлайн чек №${number} сохранён`]);
  expect(await paymentState(till)).toEqual(NEXT_CUSTOMER);
  // Both figures must outlive the sale, because the cashier counts out the change after the window
  // has closed.
  expect([await till.text('receivedAmount'), await till.text('changeAmount')]).toEqual(['5 000', '2 409']);
  // The keyboard focus is back in the search field, so the next customer's goods can be entered
  // without a mouse.
  expect(await till.run('document.activeElement.id')).toBe('searchInput');
  // An offline till must not even try the shop, so the list of requests is empty as a whole, not
  // just for the sale path.
  expect(till.asked).toEqual([]);
});

test('a sale is sent to the shop with its payment, printed, and copied to the till', async () => {
  const till = await openTill('online', {
    rules: { split_bank_accounts: true },
    calls: `initBankAccounts([{ id: 1, name: 'Алатау' }, { id: 2, name: 'Дала' }], true)`,
    // The answer depends on the sale. One with a customer gets the debtor's name, and one by card
    // gets a fiscal error beside success. The card sale still counts as recorded, and just its
    // notice changes.
    answer: (body) => ({
      body: {
        ...acceptedSale,
        ...((body as { customer_id?: number }).customer_id && { debt: { customer_name: 'Роза Касенова' } }),
        ...((body as { payment_method: string }).payment_method === 'card' && { fiscal_error: 'нет ответа' }),
      },
    }),
  });
  // The number of the parked receipt must leave the page as source_pending_receipt, so that the
  // shop can tell which parked receipt this sale has used up.
  await till.run(`currentSellerId = 5; currentSellerName = 'Алия'; _restoredPendingNumber = 'H-1';
    openPaymentModal(); selectPaymentMethod('mixed')`);
  // The typed digits go to the half of the payment that is selected. That is cash at first, so the
  // click on the card half has to stand between the two sums.
  await till.type('2000');
  await till.page.locator('#mixedCardHalf').click();
  await till.type('200');
  await till.page.locator('#paymentPayBtn').click();
  await till.page.getByText('Чек №10482 оформлен').waitFor();
  // `received` is what the customer handed over, while cash_amount is what the shop keeps in cash:
  // 1500 − 200 by card = 1300. The comparison is exact, so a new field in the request breaks it.
  // The seller goes out as an id without the name, and the first bank account is used because no
  // other was chosen.
  expect(sentSales(till)).toEqual([
    {
      operation_id: expect.stringMatching(/^OP-/),
      items: [
        {
          product_id: 1,
          quantity: 2,
          price: 750,
          unit: 'шт.',
          total: 1500,
          discount: 0,
          discount_percent: 0,
          mark_code: null,
          chosen_components: null,
        },
      ],
      discount_amount: 0,
      service_fee_amount: 0,
      service_fee_percent: 0,
      service_fee_name: 'Обслуживание',
      payment_method: 'mixed',
      received: 2000,
      cash_amount: 1300,
      card_amount: 200,
      source_pending_receipt: 'H-1',
      seller_id: 5,
      bank_account_id: 1,
    },
  ]);
  // The till's copy takes the sale id, the receipt number and the change from the answer. By the
  // page's own sums the change would be 2000 − 1300 = 700, but the copy and the paper both say
  // 500, as the shop does.
  const [[mirror]] = (await till.hostCalls('saveOnlineSale')) as [[Record<string, unknown>]];
  expect(mirror).toMatchObject({
    server_sale_id: 901,
    receipt_number: '10482',
    items: [{ product_id: 1, product_name: 'Товар 1', barcode: '', total: 1500, is_bundle: false }],
    total: 1500,
    payment_method: 'mixed',
    cash_received: 2000,
    change_amount: 500,
    service_fee_amount: 0,
    bank_account_id: 1,
    cashier_id: 7,
    register_id: 3,
    debt_amount: 0,
  });
  expect(await till.spied('print')).toMatchObject([
    [
      'print',
      { sale_id: 901, received_amount: 2000, cash_amount: 1300, card_amount: 200, change_amount: 500 },
    ],
  ]);
  expect(await till.text('receiptNumber')).toBe('10483');
  // A recorded sale is copied through saveOnlineSale. If it also went through saveOfflineSale, it
  // would look like a sale that the shop doesn't know yet.
  expect(await locallySavedSales(till)).toEqual([]);

  // The cart is filled anew on the same till, and the earlier payment is not reset by hand.
  // Anything that the last sale left behind would show up in the next request.
  const runWithNewCart = (script: string) =>
    till.run(`cart = [${JSON.stringify(line(1, { price: 1500 }))}]; renderCart(); ${script}`);
  await runWithNewCart(`openPaymentModal(); selectPaymentMethod('card'); completeSale()`);
  await runWithNewCart(
    `selectedCustomerForDebt = { id: 4, name: 'Роза' }; paymentMethod = 'debt'; completeSale()`,
  );
  expect(sentSales(till).slice(1)).toMatchObject([
    { payment_method: 'card', received: 0, cash_amount: 0, card_amount: 1500, bank_account_id: 1 },
    { payment_method: 'debt', received: 0, cash_amount: 0, card_amount: 0, customer_id: 4 },
  ]);
  // A debt brings no money to a bank, so the field must be missing entirely, although the sale
  // just before used account 1.
  expect(sentSales(till)[2]).not.toHaveProperty('bank_account_id');
  // The same goods are sold three times, but to different customers, so each sale has its own operation id.
  expect(new Set(sentSales(till).map((sale) => sale.operation_id)).size).toBe(3);
  expect((await till.toasts()).slice(1)).toEqual([
    'Чек №10482 оформлен, но ОФД не ответил — чек попал в «Нефискализированные»',
    'Чек №10482 - в долг: Роза Касенова',
  ]);
  // The third copy belongs to the sale on debt, and the whole 1500 is owed because nothing was
  // paid.
  expect((await till.hostCalls('saveOnlineSale'))[2]).toMatchObject([{ customer_id: 4, debt_amount: 1500 }]);
});

// The third value of a row is how many times the page posts the sale before it gives up, one
// unless stated. Just the gateway's error is tried a second time. In these rows the shop may or
// may not have recorded the sale, so the page can't treat the answer as a refusal.
test.each<[string, ServerAnswer | 'silence', times?: number]>([
  ['no answer for five seconds', 'silence'],
  ['a lost connection', 'away'],
  ['an expired session', { status: 401, body: { success: false, error: 'Войдите' } }],
  ['a meaningless answer', { body: 'OK' }],
  ['a gateway’s error in JSON', { status: 504, body: { message: 'Gateway Timeout' } }, 2],
])(
  'after %s the program stores the sale on the till, with the operation id that the shop may know',
  async (...row) => {
    const [, answer, times = 1] = row;
    const till = await openTill('online', { answer: answer === 'silence' ? undefined : answer });
    const posted: { operation_id: string }[] = [];
    // Playwright asks the route that was added last first, so this one sees the request before the
    // till's own server does. It notes the body here because a silent request is never passed on
    // and would be missing from sentSales. Without fallback() the request simply stays open.
    await till.page.route(`**${SALE_PATH}`, (route) => {
      posted.push(route.request().postDataJSON());
      if (answer !== 'silence') return route.fallback();
    });
    await startPayment(till);
    if (answer === 'silence') {
      // The two steps, 4900 + 100, pin the limit to five seconds: nothing is stored just before
      // it, and the sale is stored once it is reached.
      await till.pass(4900);
      expect(await locallySavedSales(till)).toEqual([]);
      await till.pass(100);
    }
    await till.page.getByText('Сеть недоступна!').waitFor();
    if (answer === 'silence') {
      const counted = await till.run('JSON.parse(localStorage.posWaitStats)');
      expect(counted).toMatchObject({ sale_local: 1, sale_w5p: 1, sale_to: 1, sale_online: 1, sale_cold: 1 });
      expect(await till.hostCalls('connDoubt')).toEqual([['sale']]);
    }
    const sales = await locallySavedSales(till);
    expect(sales).toHaveLength(1);
    // The shop may have recorded the request although its answer got lost. The stored copy keeps
    // the same operation id, so both can be recognised as one sale.
    expect(sales[0]).toMatchObject({ operation_id: posted[0]!.operation_id, terminal_transaction_id: null });
    // With `times` at 2 the expected list is the first id twice. A repeated request with a fresh
    // id could be booked as another sale.
    expect(posted.map((sale) => sale.operation_id)).toEqual(Array(times).fill(posted[0]!.operation_id));
    expect(await till.toasts()).toEqual([
      `Сеть недоступна! Чек №${sales[0]!.receipt_number} сохранён оффлайн`,
    ]);
    expect(await paymentState(till)).toEqual(NEXT_CUSTOMER);
  },
);

// Unlike the till program, this edition leaves an unanswered receipt on the screen for the cashier
// to send again. The operation id therefore has to last across attempts and change at the right
// moment, which the steps below go through in turn.
test('a browser keeps an unanswered receipt, and sends the same operation id again while the goods are the same', async () => {
  const server = { '/api/pos/history': { body: { sales: [] } } };
  const till = await openTill('browser', { answer: 'away', server });
  await payReceipt(till);
  await till.page.getByText('Ошибка сервера').waitFor();
  expect(await paymentState(till)).toEqual(RECEIPT_STAYS);
  await till.run('completeSale()');
  // A discount changes the price but not which goods are sold or how many, so the third request
  // still has the first id.
  await till.run(`closePaymentModal(); cart[0].promo = { percent: 10, name: '' }`);
  await payReceipt(till);
  // Three pieces instead of two are another sale. The page warns that the earlier one may still be
  // recorded, and a payment made a minute later goes out with a new id.
  await till.run('closePaymentModal(); cart[0].quantity = 3');
  await payReceipt(till);
  expect((await till.toasts()).at(-1)).toContain('осталась без ответа и ещё может записаться');
  await till.pass(60_000);
  await payReceipt(till);
  const ids = sentSales(till).map((sale) => sale.operation_id);
  expect(ids[0]).toBe(ids[1]);
  expect(ids[0]).toBe(ids[2]);
  expect(ids[0]).not.toBe(ids[3]);

  // The shop may have recorded the unanswered sale. The next customer buys the same goods, so this sale must
  // get another operation id.
  await till.run(`closePaymentModal(); selectedIndex = 0; deleteSelected();
    addToCart(${JSON.stringify(product(1, { price: 750, _fixed_qty: 3 }))})`);
  // The new cart again has three pieces of product 1 at 750, exactly like the one before. Equal
  // goods are thus not enough to reuse an id: emptying the receipt must also end its tie to the
  // old one.
  await payReceipt(till);
  expect(sentSales(till)[4]!.operation_id).not.toBe(ids[3]);
});

test('after a reload a browser shows an unanswered receipt with its operation id, but does not send it by itself', async () => {
  const till = await openTill('browser', { answer: 'away' });
  await payReceipt(till);
  await till.page.reload();
  await till.page.getByText('Чек на 1 500 ₸ остался без ответа сервера').waitFor();
  // The count is still one after the reload, so showing the receipt has not sent it. Sending is
  // left to the cashier's next payment.
  expect([sentSales(till).length, await till.text('totalAmount')]).toEqual([1, '1 500 ₸']);
  await payReceipt(till);
  expect(sentSales(till)[1]!.operation_id).toBe(sentSales(till)[0]!.operation_id);
  // Removing the goods must also remove what the browser has remembered. Otherwise the second
  // reload would bring back a receipt that the cashier has given up.
  await till.run('closePaymentModal(); selectedIndex = 0; deleteSelected()');
  await till.page.reload();
  expect([await till.run('cart'), await till.toasts()]).toEqual([[], []]);
});

test('if the shop or the disk refuses a sale, its goods stay on the receipt, and the reason is shown', async () => {
  // The cheese has no unit, and this is why the expected text below has a blank before its comma:
  // '0.2 , нужно 0.5'.
  const items = [
    { name: 'Чай', available: 1, unit: 'шт.', requested: 2 },
    { name: 'Сыр', available: 0.2, requested: 0.5 },
  ];
  // These answers are clear refusals, so the sale is not stored on the till. Even status 500
  // counts as one when it brings an `error` text, while the 504 in the table above, with just a
  // `message`, leads to local storage. The last row has no reason at all and gets the general text
  // 'Ошибка'.
  const refusals: [ServerAnswer, string][] = [
    [
      { status: 409, body: { success: false, code: 'INSUFFICIENT_STOCK', items } },
      'Недостаточно остатков:\n• Чай: доступно 1 шт., нужно 2\n• Сыр: доступно 0.2 , нужно 0.5',
    ],
    [
      {
        status: 403,
        body: { code: 'TIME_RESTRICTED', items: [{ name: 'Пиво', reason: 'ночь' }, { name: 'Вино' }] },
      },
      'Сейчас запрещена продажа по времени:\n• Пиво (ночь)\n• Вино',
    ],
    [{ status: 500, body: { error: 'Смена закрыта' } }, 'Смена закрыта'],
    [{ body: { success: false } }, 'Ошибка'],
  ];
  // The till gets a function that reads this variable at each request, so assigning it changes the
  // next answer without opening another till.
  let answer: ServerAnswer = { body: {} };
  const till = await openTill('online', { answer: () => answer });
  const lastNotice = async () => (await till.toasts()).at(-1);
  for (const [refusal, text] of refusals) {
    answer = refusal;
    await payReceipt(till);
    expect(await lastNotice()).toBe(text);
    expect(await paymentState(till)).toEqual(RECEIPT_STAYS);
  }
  expect(await locallySavedSales(till)).toEqual([]);

  // From here on no answer arrives, so the page turns to the host, and now it is the host that
  // refuses. The reason is shown if the host gives one, otherwise a fixed text.
  answer = 'away';
  await till.run(`window._warnTerminalChargedNoSale = () => spied.push(['charged'])`);
  for (const [outcome, text] of [
    [{ success: false, error: 'Диск полон' }, 'Диск полон'],
    [{ success: false }, 'Ошибка сохранения оффлайн'],
    ['fails', 'Ошибка сохранения оффлайн'],
  ]) {
    await till.run(`hostAnswers.saveOfflineSale = ${JSON.stringify(outcome)}`);
    await payReceipt(till);
    expect(await lastNotice()).toBe(text);
  }
  // Each of the three failed saves calls the warning once. The offline attempt follows later and
  // is not part of this count.
  expect(await till.spied('charged')).toHaveLength(3);
  // With isOnline set to false the page stores the sale without asking the shop first, and its
  // fallback text is a shorter one.
  await till.run(`isOnline = false; hostAnswers.saveOfflineSale = { success: false }`);
  await payReceipt(till);
  expect(await lastNotice()).toBe('Ошибка сохранения');
  expect(await paymentState(till)).toEqual(RECEIPT_STAYS);
  // The goods never changed, so the attempts to store them share one operation id. If one of them
  // had reached the disk after all, a repeat could still be matched to it.
  expect(new Set((await locallySavedSales(till)).map((sale) => sale.operation_id)).size).toBe(1);
  expect(await till.spied('print')).toEqual([]);
});

test.each(['online', 'offline'] as const)(
  'a sale that was recorded %s ends and is never recorded again, even if a script fails afterwards',
  async (edition) => {
    const till = await openTill(edition, { host: { getOnlineStatus: { online: edition === 'online' } } });
    // These functions are replaced after the page has loaded, so they throw when the sale calls
    // them. An error in one of them must not reach the cashier as a failed sale, because paying
    // again would record the goods twice.
    await till.run(`
      for (const name of ['cdClear', 'autoPrintReceipt', 'loyaltyOnSaleResponse', 'loyaltyReset', 'renderCart']) {
        window[name] = () => { throw new Error(name + ' is broken'); };
      }`);
    await payReceipt(till);
    await till.page.getByText(edition === 'online' ? 'оформлен' : 'сохранён').waitFor();
    expect(await paymentState(till)).toEqual(NEXT_CUSTOMER);
    // Online the sale is sent once and not stored, offline it is stored once and not sent.
    expect([sentSales(till).length, (await locallySavedSales(till)).length]).toEqual(
      edition === 'online' ? [1, 0] : [0, 1],
    );
    // The thrown errors must be caught inside the page, so none may appear among the till's
    // errors.
    expect(till.errors).toEqual([]);
  },
);

test("the till names goods and sums that can't be sold, and sends nothing", async () => {
  // Products 1 and 3 both cost nothing, but the notice below names just the first, because
  // is_universal exempts the other. A restriction that starts and ends at 00:00 is in force during
  // this test and hits product 2.
  const till = await openTill('online', {
    lines: [line(1, { price: 0 }), line(2, { price: 1500 }), line(3, { price: 0, is_universal: true })],
    data: {
      POS_RESTRICTIONS: [{ name: 'Ночь', time_start: '00:00', time_end: '00:00', product_ids: [2] }],
    },
  });
  const noticeAfterPaying = async (script: string) => {
    await till.run(`${script}; completeSale()`);
    return (await till.toasts()).at(-1);
  };
  const mixedPaymentScript = (cash: string, card: string) =>
    `selectPaymentMethod('mixed'); mixedCashInput.value = '${cash}'; mixedCardInput.value = '${card}'`;
  expect(await noticeAfterPaying('openPaymentModal()')).toBe(
    'Нельзя продать товары с нулевой ценой: «Товар 1». Удалите из корзины или поставьте цену в карточке.',
  );
  expect(await noticeAfterPaying('cart.shift()')).toBe(
    'Сейчас запрещена продажа: «Товар 2». Удалите из корзины.',
  );
  // Product 2 is still on the receipt and still forbidden, yet this notice is about money. The
  // sums are thus checked before the restriction.
  expect(await noticeAfterPaying(`receivedInput.value = '1499'`)).toBe('Недостаточно средств');
  // The cash and card sums are 1000 + 100 = 1100, which is 400 short of 1500.
  expect(await noticeAfterPaying(mixedPaymentScript('1000', '100'))).toBe('Не хватает 400 ₸ до суммы чека');
  expect(await noticeAfterPaying(mixedPaymentScript('', '1700'))).toBe(
    'Карта больше суммы чека на 200 ₸ — уменьшите сумму по карте',
  );
  expect(await noticeAfterPaying(mixedPaymentScript('100', '1500'))).toBe(
    'Карта закрывает весь чек — уменьшите сумму по карте или уберите наличные',
  );
  // The cash field still holds 100, so 1450 + 100 is 50 too much. With selectedBankAccountIdLeft
  // set, the left half goes to a bank account as well, so the excess can't be handed back as
  // change and the sale is refused.
  expect(await noticeAfterPaying(`selectedBankAccountIdLeft = 1; mixedCardInput.value = '1450'`)).toBe(
    'Сумма больше чека на 50 ₸ — поправьте суммы',
  );
  expect(await noticeAfterPaying(`selectPaymentMethod('debt')`)).toBe('Не выбран клиент');
  expect(sentSales(till)).toEqual([]);
});

/** Holds back the sale's request until the returned function is called. */
async function holdSaleRequest(till: Till): Promise<() => Promise<void>> {
  // The empty function gives the variable a value that TypeScript accepts. The promise below runs
  // its callback at once, so the real one is in place before anyone can call it.
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // This route is added last and so gets the request first. Once released, the promise stays
  // resolved, and later sales on the same till pass through without a wait.
  await till.page.route(`**${SALE_PATH}`, async (route) => {
    await released;
    return route.fallback();
  });
  // The returned function also waits for the notice with 'оформлен', so its caller goes on when
  // the page has handled the answer. It would wait in vain for a sale whose notice lacks that
  // word, such as one answered with a debtor's name.
  return async () => {
    release();
    await till.page.getByText('оформлен').waitFor();
  };
}

const BREAD_BARCODE = '4870000000005';
const MILK_BARCODE = '4870000000012';
/**
 * The last entry has the first seven digits of the label 2760357002507. The page looks up goods
 * sold by weight by this start and takes the quantity from the digits 00250 behind it, which gives
 * 0.25.
 */
const catalogue = {
  [`/api/pos/product/${BREAD_BARCODE}`]: { body: product(2) },
  [`/api/pos/product/${MILK_BARCODE}`]: { body: product(3) },
  '/api/pos/product/2760357': { body: product(4, { unit: 'кг' }) },
};
const cartLines = (till: Till) =>
  till.run<number[][]>('cart.map((line) => [line.product_id, line.quantity])');

test.each([
  ['online', 5],
  ['online', 60],
  ['browser', 5],
] as const)(
  'scans during a sale begin the next receipt, even if the window closes in the middle of one (%s, %i ms a key)',
  async (edition, pace) => {
    const till = await openTill(edition, { server: catalogue });
    const answer = await holdSaleRequest(till);
    await till.press('F12');
    await till.press('Enter');
    expect(await till.text('paymentPayBtn')).toBe('Оплата...');
    // A second Enter during the payment must not start a second sale. The single request counted
    // at the end of this test proves it.
    await till.press('Enter');
    await till.scan(BREAD_BARCODE, pace);
    // If one scan arrives both as keys and through the serial port, it counts once. Two scans count twice.
    await till.run(`posDeliverScannedCode('${BREAD_BARCODE}', 'serial')`);
    expect(await till.toasts()).toEqual([]);
    // The pause tells the next scan apart from a repeat of the same one. It counts as a second
    // loaf, which the expected quantity 2 for product 2 confirms.
    await till.pass(300);
    await till.scan(BREAD_BARCODE, pace);
    expect(await till.toasts()).toEqual(['Тот же товар ещё раз — он добавится в следующий чек']);
    // Three bags have the same label. The till can't distinguish the second bag from a repeated scan of the
    // first one, so it skips the label and says so.
    for (let bag = 0; bag < 3; bag += 1) {
      // The first label is accepted. The second comes 700 ms later and is skipped with a notice.
      // The third comes 1400 ms after the first and is accepted again, by which time the notice
      // has gone. Two of three bags are therefore expected, as two lines of 0.25 and not as one of
      // 0.5.
      await till.run(`posDeliverScannedCode('2760357002507', 'serial')`);
      const told = (await till.toasts()).includes(
        'Повтор этикетки пропущен — если пакета нет в чеке, отсканируйте его ещё раз',
      );
      expect(told).toBe(bag === 1);
      await till.pass(700);
    }
    // The first six digits arrive while the payment window is open and the rest after it has
    // closed. Both parts must be joined, otherwise the page would look up half a barcode or leave
    // digits in the search field.
    await till.type(MILK_BARCODE.slice(0, 6), pace);
    await answer();
    await till.type(MILK_BARCODE.slice(6), pace);
    await till.press('Enter');
    await till.page.getByText('Товар 3').waitFor();
    // The codes are looked up at the same time, so their lines may stand in another order.
    await expect
      .poll(async () => (await cartLines(till)).sort())
      .toEqual([
        [2, 2],
        [3, 1],
        [4, 0.25],
        [4, 0.25],
      ]);
    expect(sentSales(till)).toHaveLength(1);
    expect(await till.value('searchInput')).toBe('');
  },
);

test('the code of a slow scanner stays complete if the payment window closes in the middle of it', async () => {
  const till = await openTill('online', { server: catalogue });
  const answer = await holdSaleRequest(till);
  await startPayment(till);
  // At 90 ms a key this is slower than the scans of the test before, so it shows that the digits
  // are not dropped for looking like typing by hand.
  await till.type(MILK_BARCODE.slice(0, 6), 90);
  await answer();
  await till.type(MILK_BARCODE.slice(6), 90);
  await till.press('Enter');
  await expect.poll(() => cartLines(till)).toEqual([[3, 1]]);
});

test("keys for the quantity of the next customer's goods have no effect during a sale, and notices say so", async () => {
  const till = await openTill('online', { server: catalogue });
  const answer = await holdSaleRequest(till);
  await startPayment(till);
  await till.scan(BREAD_BARCODE);
  // Four keys give three notices, because the digit and the Enter after it are reported together
  // as 'набранное'. The quantity of the loaf must stay 1.
  for (const key of ['+', 'F4', '3', 'Enter']) {
    await till.pass(200);
    await till.press(key);
  }
  // The notice for the typed digits doesn't repeat them. It just says that something typed was not
  // recorded.
  const told = ['+', 'F4', 'набранное'].map((key) => `Не записано: ${key} — шла оплата`);
  expect(await till.toasts()).toEqual(told);
  await answer();
  await expect.poll(() => cartLines(till)).toEqual([[2, 1]]);
});

test('the notice about a skipped label ends with the sale, because its customer has gone', async () => {
  const host = {
    getOnlineStatus: { online: false },
    getProductByBarcodeOffline: { success: true, product: product(4, { unit: 'кг' }) },
  };
  const till = await openTill('offline', { host });
  for (let bag = 0; bag < 2; bag += 1) {
    await till.run(`posDeliverScannedCode('2760357002507', 'serial')`);
    await till.pass(700);
  }
  const countRepeatNotices = async () =>
    (await till.toasts()).filter((text) => text.startsWith('Повтор этикетки')).length;
  // The bag may still be missing on the receipt, so the notice stays.
  await till.press('F12');
  // Opening the payment window is not yet the end of the sale. The cashier can still go back and
  // scan the bag again.
  expect(await countRepeatNotices()).toBe(1);
  await till.press('Enter');
  expect(await countRepeatNotices()).toBe(0);
});

test('goods that are added while a sale is being sent are not sold with it, and stay on the receipt', async () => {
  const lines = [line(1, { price: 750, quantity: 0.1, unit: 'кг' })];
  const till = await openTill('online', { server: catalogue, lines });
  const answer = await holdSaleRequest(till);
  await startPayment(till);
  // Product 1 is added with 0.2 while 0.1 of it is being sold. Afterwards exactly 0.2 must remain,
  // although 0.1 + 0.2 − 0.1 is not exactly 0.2 in floating-point numbers. The extra
  // completeSale() runs into the sale under way and must send nothing.
  await till.run(`addToCart(${JSON.stringify(product(1, { unit: 'кг', _fixed_qty: 0.2 }))});
    addToCart(${JSON.stringify(product(2))}); selectedIndex = 1; completeSale()`);
  await answer();
  expect(await cartLines(till)).toEqual([
    [1, 0.2],
    [2, 1],
  ]);
  // The cashier had selected product 2, and the selection must still point to it after the sold
  // quantity has been taken off the receipt.
  expect(await till.run('[cart[selectedIndex].product_id, isProcessingSale]')).toEqual([2, false]);
  // The request has the quantity from the start of the payment: 0.1 × 750 = 75. An array passed to
  // toMatchObject must also have the same length, so this proves that there was one request.
  expect(sentSales(till)).toMatchObject([{ items: [{ quantity: 0.1, total: 75 }], cash_amount: 75 }]);
});

test("during a sale the payment window can't be changed, and closing the shift or leaving waits for its end", async () => {
  const till = await openTill('online');
  await till.page.locator('#shiftInfo').getByText('Смена открыта').waitFor();
  const answer = await holdSaleRequest(till);
  await startPayment(till);
  await till.press('Escape');
  await till.page.locator('#paymentModal').getByText('ОТМЕНА').click();
  // The forced click skips Playwright's check that the button can be used. The click is thus
  // really tried, and the payment method must stay 'cash' all the same.
  await till.page.locator('#paymentModal').getByText('Безналичная').click({ force: true });
  await till.run('void showCloseShiftModal()');
  await till.pass(1000);
  expect([await till.openWindows(), await till.run('paymentMethod')]).toEqual([['paymentModal'], 'cash']);
  expect(await till.toasts()).toEqual(['Идёт оплата — дождитесь её завершения']);
  // Closing the shift synchronises the stored sales. If that ran before the answer, the current
  // sale could be missing from the shift that is being closed.
  expect(await till.hostCalls('forceSyncAll')).toEqual([]);
  await answer();
  await expect.poll(() => till.hostCalls('forceSyncAll')).toHaveLength(1);

  // A sale on debt begins without the payment window. The till opens this window until the sale has ended.
  const browser = await openTill('browser');
  const answerDebt = await holdSaleRequest(browser);
  await browser.spy('restoreAdminSessionAndRedirect');
  // Leaving is requested straight after the sale has begun. The empty list of spied calls shows
  // that the redirect is put off, and the poll below shows that it is not forgotten.
  await browser.run(`selectedCustomerForDebt = { id: 4, name: 'Роза' }; paymentMethod = 'debt';
    void completeSale(); void exitPos()`);
  expect([await browser.openWindows(), await browser.spied()]).toEqual([['paymentModal'], []]);
  await answerDebt();
  await expect.poll(() => browser.spied('restoreAdminSessionAndRedirect')).toHaveLength(1);
});

test('the change is shown in large digits until the next customer is served, even above goods scanned ahead', async () => {
  const till = await openTill('online', { server: catalogue });
  const largeFigures = async () => [
    (await till.isShown('changeDueAmount')) && (await till.text('changeDueAmount')),
    (await till.isShown('totalAmount')) && (await till.text('totalAmount')),
  ];
  await payReceipt(till);
  // The 500 comes from the shop's answer. While it stands alone, the total is hidden, so the two
  // large figures can't be mixed up.
  expect(await largeFigures()).toEqual(['500 ₸', false]);
  // This product was scanned before the cashier could read the change, so the change stays.
  await till.run(`addToCart(${JSON.stringify(product(1))})`);
  expect(await largeFigures()).toEqual(['500 ₸', '100 ₸']);
  // Goods added right after the sale leave the change visible, but after two seconds a new product
  // counts as the next customer being served and removes it. Both pieces cost 100, which gives the
  // total of 200.
  await till.pass(2000);
  await till.run(`addToCart(${JSON.stringify(product(1))})`);
  expect(await largeFigures()).toEqual([false, '200 ₸']);

  const answer = await holdSaleRequest(till);
  await till.pass(5000);
  await startPayment(till);
  await till.scan(BREAD_BARCODE);
  // The loaf was scanned before the change could be shown at all, so it must not hide it. Just the
  // milk, scanned two seconds after the end of this sale, does.
  await answer();
  await till.page.getByText('Товар 2').waitFor();
  expect(await largeFigures()).toEqual(['500 ₸', '100 ₸']);
  await till.pass(2000);
  await till.scan(MILK_BARCODE);
  await till.page.getByText('Товар 3').waitFor();
  expect(await largeFigures()).toEqual([false, '200 ₸']);
});

/**
 * Makes a sale of 1 350 ₸. Returns what the host keeps while the server has not answered, and the sent sale.
 */
async function sellAndReadKeptSale(): Promise<{ kept: object; first: Record<string, unknown> }> {
  const till = await openTill('online');
  const answer = await holdSaleRequest(till);
  // The discount of 10 % turns 1500 into 1350, and 2000 is handed over. The later tests expect
  // both sums again, together with the change of 650.
  await till.run(
    'cartDiscountPercent = 10; openPaymentModal(); setPaymentQuickAmount(2000); void completeSale()',
  );
  // The first call must come before the shop has answered, since a restart can happen in that gap.
  // It holds what a new page needs in order to finish the sale.
  const [[kept]] = (await till.hostCalls('keepSaleUnderWay')) as [[object]];
  await answer();
  // A last call with null clears the note. If it stayed, the next start would take up a sale that
  // has already ended.
  await expect.poll(async () => (await till.hostCalls('keepSaleUnderWay')).at(-1)).toEqual([null]);
  return { kept, first: sentSales(till)[0]! };
}

test('after a restart the page finishes an unanswered sale with the same data, and says so', async () => {
  const { kept, first } = await sellAndReadKeptSale();
  // This opens a new till whose host hands back the kept sale. It returns once the note has been
  // cleared, so the checks that follow see a settled page whichever way the sale has ended.
  const reopenPage = async (edition: Edition, answer: ServerAnswer, data = {}) => {
    const till = await tills.open(edition, {
      host: { ...savingHost, getSaleUnderWay: { success: true, kept } },
      server: { [SALE_PATH]: answer, '/api/shift/current': { body: { shift } } },
      data,
    });
    await expect.poll(async () => (await till.hostCalls('keepSaleUnderWay')).at(-1)).toEqual([null]);
    expect(await till.toasts()).toContain('Оплата была прервана — завершаю чек на 1 350 ₸');
    return till;
  };

  // The request must equal the first one in full, including its operation id, so that the shop can
  // recognise a sale that it has already recorded.
  let till = await reopenPage('online', { body: acceptedSale });
  expect([sentSales(till), await locallySavedSales(till), await paymentState(till)]).toEqual([
    [first],
    [],
    NEXT_CUSTOMER,
  ]);

  // The till does not send the sale if it is offline, or if another cashier is signed in: the server would
  // book the sale to that cashier. It stores the sale instead.
  const anotherCashier = { currentUser: { id: 8, username: 'daulet' } };
  for (const [edition, data] of [
    ['offline', {}],
    ['online', anotherCashier],
  ] as const) {
    till = await reopenPage(edition, { body: acceptedSale }, data);
    expect([sentSales(till), await paymentState(till)]).toEqual([[], NEXT_CUSTOMER]);
    // The stored sale keeps cashier 7, who made it, even when cashier 8 is signed in. The money
    // data are the original ones too: 2000 − 1350 = 650.
    expect(await locallySavedSales(till)).toMatchObject([
      {
        operation_id: first.operation_id,
        cashier_id: 7,
        total: 1350,
        cash_received: 2000,
        change_amount: 650,
      },
    ]);
  }

  // A refusal is an answer, so the note is cleared and the goods come back to the receipt with the
  // window closed. A new payment of the same goods reuses the operation id.
  till = await reopenPage('online', { status: 409, body: { error: 'Смена закрыта' } });
  expect([await till.openWindows(), await till.text('totalAmount')]).toEqual([[], '1 350 ₸']);
  await payReceipt(till);
  expect(sentSales(till)[1]!.operation_id).toBe(first.operation_id);
});

test("if a sale got no answer and the disk has refused it, the host keeps it, and its receipt can't be parked", async () => {
  const till = await openTill('online', {
    answer: { status: 502, body: '<html>' },
    host: { saveOfflineSale: { success: false, error: 'Нет места на диске' } },
  });
  await payReceipt(till);
  // Nobody knows whether the shop has this sale. If the receipt were parked, it could be sold
  // later under another id and be recorded twice.
  await till.run('closePaymentModal(); holdCurrentReceipt()');
  expect((await till.toasts()).at(-1)).toContain('отложить его нельзя');
  // The last call brings the sale itself and not null, so the note outlives this page. isGivenUp
  // marks it as no longer being sent.
  expect((await till.hostCalls('keepSaleUnderWay')).at(-1)).toMatchObject([
    { isGivenUp: true, sale: { operation_id: sentSales(till)[0]!.operation_id } },
  ]);
});

test('an interrupted sale keeps its debtor and its parked receipt, and the next sale gets neither', async () => {
  const earlierTill = await openTill('online');
  await earlierTill.run(`Object.assign(window, { _restoredPendingNumber: 'P-7', _restoredChainId: 'C-7',
    selectedCustomerForDebt: { id: 4, name: 'Роза' }, paymentMethod: 'debt' }); completeSale()`);
  // The first call is the note made before the answer. The till has finished this sale, but the
  // note is what an interrupted page would have left behind.
  const [kept] = (await earlierTill.hostCalls('keepSaleUnderWay'))[0]!;
  const reopenPage = async (edition: Edition, answer: ServerAnswer) => {
    const till = await tills.open(edition, {
      host: { ...savingHost, getSaleUnderWay: { success: true, kept } },
      server: { [SALE_PATH]: answer, '/api/shift/current': { body: { shift } } },
    });
    await expect.poll(async () => (await till.hostCalls('keepSaleUnderWay')).at(-1)).toEqual([null]);
    return till;
  };
  const parkedReceipt = { source_pending_receipt: 'P-7', source_chain_id: 'C-7' };

  let till = await reopenPage('offline', { body: acceptedSale });
  expect(await locallySavedSales(till)).toMatchObject([
    { ...parkedReceipt, customer_id: 4, debt_amount: 1500 },
  ]);
  // After the sale is stored, the debtor and the link to the parked receipt are cleared, so they
  // can't attach themselves to the next customer.
  expect(await till.run('[selectedCustomerForDebt, _restoredChainId]')).toEqual([null, null]);

  // The refused sale is paid in cash now. It still belongs to the parked receipt, but is no debt any more.
  till = await reopenPage('online', { status: 400, body: { error: 'Лимит исчерпан' } });
  // Opening the payment window sets the method back to cash. The link to the parked receipt stays
  // because these are still its goods, while the debtor is left out.
  await payReceipt(till);
  expect(sentSales(till)).toMatchObject([
    { ...parkedReceipt, payment_method: 'debt', customer_id: 4 },
    { ...parkedReceipt, payment_method: 'cash' },
  ]);
  expect(sentSales(till)[1]).not.toHaveProperty('customer_id');
});

test('nothing of one customer stays for the next one, and only a sale on debt has a debtor', async () => {
  const till = await openTill('online', { lines: [line(1), line(2)] });
  const debtorScript = `selectedCustomerForDebt = { id: 4, name: 'Роза' }`;
  // This puts new goods on the receipt and touches no other state, so discounts or a debtor left
  // over from the last sale would show up in the next request.
  const sellToNextCustomer = (script: string) =>
    till.run(`cart = ${JSON.stringify([line(1), line(2)])}; renderCart(); ${script}; completeSale()`);
  await till.spy('loyaltyReset', 'resetRestoredPendingLink');
  await till.run(`itemDiscounts = { 1: 10 }; ${debtorScript}; paymentMethod = 'debt'; completeSale()`);
  expect(await till.spied('loyaltyReset')).toHaveLength(1);
  // The debtor of the first sale must be gone by now, so choosing debt again is refused and
  // nothing is sent. This is why three sales are expected below and not four.
  await sellToNextCustomer(`paymentMethod = 'debt'`);
  expect((await till.toasts()).at(-1)).toBe('Не выбран клиент');
  await sellToNextCustomer(`cartDiscountPercent = 5; ${debtorScript}; openPaymentModal()`);
  await sellToNextCustomer('openPaymentModal()');
  // The first discount of 10 is 10 % of one line of 100. The second is 5 % of the whole 200. In
  // the second sale a debtor was set, but it was paid in cash, so customer_id is missing.
  expect(
    sentSales(till).map((sale) => [sale.payment_method, sale.customer_id, sale.discount_amount]),
  ).toEqual([
    ['debt', 4, 10],
    ['cash', undefined, 10],
    ['cash', undefined, 0],
  ]);
});

const twoBanksHost = {
  getOnlineStatus: { online: false },
  getStoreSettings: { split_bank_accounts: true },
  getBankAccounts: [
    { id: 1, name: 'Алатау' },
    { id: 2, name: 'Дала' },
  ],
};

test('the offline page knows from stored notes which bank account has a card terminal', async () => {
  const till = await openTill('offline', {
    host: { ...twoBanksHost, getTerminalNotes: { notes: [{ id: 2 }] } },
  });
  await expect.poll(() => till.run('bankAccounts.length')).toBe(2);
  // The trailing 0 is the value of the script, so the call doesn't wait for completeSale(). For an
  // account with a terminal that would block the test, because the sale goes on just after the
  // cashier has confirmed. The children count from zero, so 1 means the account with id 2.
  const payToAccount = (account: number) =>
    till.run(`cart = [${JSON.stringify(line(1, { price: 1500 }))}]; openPaymentModal();
      selectPaymentMethod('card'); bankSelectButtons.children[${account}].click(); completeSale(); 0`);
  await payToAccount(0);
  await expect.poll(() => locallySavedSales(till)).toHaveLength(1);
  await payToAccount(1);
  await expect.poll(() => till.openWindows()).toContain('terminalConfirmModal');
  expect(await till.text('terminalConfirmText')).toContain(
    '«Дала» сумма сама не уйдёт — наберите на нём 1 500 ₸',
  );
  // While the question is open the sale must not be stored, since the customer may not have paid
  // on the terminal yet.
  expect(await locallySavedSales(till)).toHaveLength(1);
  await till.pass(1000);
  await till.page.getByRole('button', { name: 'Да, оплатил' }).click();
  await expect.poll(() => locallySavedSales(till)).toHaveLength(2);
});

test('without the server each payment is stored with its change, bank accounts, debtor and seller', async () => {
  const till = await openTill('offline', { host: twoBanksHost });
  await expect.poll(() => till.run('bankAccounts.length')).toBe(2);
  const mixedPaymentScript = (left: number, card: number) =>
    `selectPaymentMethod('mixed'); mixedCashInput.value = ${left}; mixedCardInput.value = ${card}`;
  const emptyFields = { cash_received: 0, change_amount: 0, customer_id: null, debt_amount: 0 };
  // The ways run one after another on one till, and each states just what differs from the empty
  // fields. In the first, 1500 − 200 leaves 1300 in cash, so 2000 gives 700 back. In the second,
  // the left half goes to account 2. In the fourth, going back from card to cash must drop the
  // bank account.
  const ways: [string, object][] = [
    [mixedPaymentScript(2000, 200), { cash_received: 2000, change_amount: 700, bank_account_id: 1 }],
    [
      `${mixedPaymentScript(1300, 200)}; selectedBankAccountIdLeft = 2`,
      { cash_received: 1300, bank_account_id: 1, bank_account_id_left: 2 },
    ],
    [`selectPaymentMethod('card'); bankSelectButtons.children[1].click()`, { bank_account_id: 2 }],
    [`selectPaymentMethod('card'); selectPaymentMethod('cash')`, { cash_received: 1500 }],
    [
      `selectPaymentMethod('debt'); selectedCustomerForDebt = { id: 4, name: 'Роза' }`,
      { customer_id: 4, debt_amount: 1500 },
    ],
    [
      `selectPaymentMethod('cash'); currentSellerId = 5; currentSellerName = 'Алия'`,
      { cash_received: 1500, seller_id: 5, seller_name: 'Алия' },
    ],
  ];
  for (const [way, expected] of ways) {
    await till.run(
      `cart = [${JSON.stringify(line(1, { price: 1500 }))}]; openPaymentModal(); ${way}; completeSale()`,
    );
    // The pattern wants an underscore straight after the word, so cash_received is kept and
    // cashier_id is not.
    const told = Object.entries((await locallySavedSales(till)).at(-1)!).filter(([field]) =>
      /^(cash|change|customer|debt|bank|seller)_/.test(field),
    );
    // The comparison is exact, so a bank account, debtor or seller left over from an earlier way
    // fails here. `way` is the message that tells which payment it was.
    expect(Object.fromEntries(told), way).toEqual({ ...emptyFields, ...expected });
  }
});

test.each([
  ['the shop', { pos_rounding_mode: '10up' }, 20],
  ['the fiscal operator', { pos_rounding_mode: '10up', ofd_provider: 'rekassa', rekassa_enabled: true }, 15],
  ['nobody, if the mode is unknown', { pos_rounding_mode: 'round' }, 14],
])('a sold line is rounded by the rule of %s, on both pages', async (_, rules, total) => {
  // The raw sum is 100 × 0.145 = 14.5, which tells the rules apart: 20, 15 or 14. The first two
  // rows share the mode '10up', so the second shows that the fiscal operator's rule wins over the
  // shop's.
  const lines = [line(1, { quantity: 0.145, unit: 'кг' })];
  const online = await openTill('online', { lines, rules });
  await payReceipt(online);
  expect(sentSales(online)).toMatchObject([{ items: [{ total }], cash_amount: total }]);
  // The offline page gets the same rules through the host's getStoreSettings, not through the page
  // data. Both ways must lead to the same total, or a receipt would cost more or less depending on
  // the connection.
  const offline = await openTill('offline', { lines, host: { getStoreSettings: rules } });
  await payReceipt(offline);
  expect(await locallySavedSales(offline)).toMatchObject([{ items: [{ total }], total }]);
});

test('digits that are typed during a sale are ignored', async () => {
  const till = await openTill('online');
  const answer = await holdSaleRequest(till);
  await startPayment(till);
  // The cashier can't see the digits and types them again. Both together would look like a short barcode.
  await till.type('5000');
  await till.pass(400);
  await till.type('5000');
  await till.press('Enter');
  // This digit is typed without Enter just before the sale ends. It must not turn up in the search
  // field when the window closes, nor be looked up as a product.
  await till.type('5');
  await answer();
  await till.pass(400);
  expect([await till.value('searchInput'), await cartLines(till)]).toEqual(['', []]);
  expect(till.asked.filter(({ path }) => path.includes('/product/'))).toEqual([]);
});

test('right after the start of the page a sale waits a short time for its register', async () => {
  const till = await openTill('offline', { host: { getOnlineStatus: { online: false }, getConfig: {} } });
  // Shift and user are stripped of their register, so the configuration is the last source. Its
  // answer is held back until the test calls answerConfig, which puts the payment into the waiting
  // state.
  await till.run(`currentShift = null; currentUser.register_id = 0;
    DesktopBridge.getConfig = () => new Promise((resolve) => { window.answerConfig = resolve; })`);
  await startPayment(till);
  await till.run('answerConfig({ cash_register_id: 8 })');
  await till.page.getByText('сохранён').waitFor();
  await till.run(`cart = [${JSON.stringify(line(1))}]; renderCart()`);
  // The test answers no further request for the configuration. The second sale can have register 8
  // just because the page has remembered it.
  await payReceipt(till);
  const registers = (await locallySavedSales(till)).map((sale) => sale.register_id);
  expect(registers).toEqual([8, 8]);
});

test('the printed receipt has the number that the host has given to the sale', async () => {
  const number = 'OFF-261221-000001';
  // Here the host returns a number of its own. It must replace the one that the page made, because
  // the customer's paper and the stored sale would otherwise name different receipts.
  const till = await openTill('offline', {
    host: {
      getOnlineStatus: { online: false },
      saveOfflineSale: { ...savingHost.saveOfflineSale, receipt_number: number },
    },
  });
  await payReceipt(till);
  expect(await till.toasts()).toEqual([`Оффлайн чек №${number} сохранён`]);
  expect(await till.spied('print')).toMatchObject([['print', { receipt_number: number }]]);
});
