/** Debts at a practice shop: money that a customer pays once lowers the debt once. */
import { describe, expect, test } from 'vitest';
import { sell } from './history-till.ts';
import type { ShiftTill, ShiftTillOptions } from './shift-till.ts';
import { finishDoubleTouch, replaceNbsp } from './till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

/**
 * The common end of several notices. The part before it differs, so tests search for this piece.
 */
const UNANSWERED_NOTICE =
  'касса закончит его, когда появится связь. Деньги не возвращайте и второй раз не берите.';
const MILK_BARCODE = '4870004110250';
/** Бакытжан owes 4 350 ₸ of at most 20 000 ₸. Роза owes 690 ₸ of at most 10 000 ₸. */
const BAKYT = { id: 1, name: 'Бакытжан Сеитов', path: '/api/customers/1/debt-payment' };
const ROZA = { id: 5, name: 'Роза Касенова' };

/**
 * A missing limit counts as 10 000 ₸, so the second customer has 7 500 ₸ left. A limit of 0 is a
 * real limit and leaves nothing. The fourth customer has money available, but is blocked all the
 * same.
 */
const localCustomers = [
  { id: 1, name: BAKYT.name, phone: '+7 701', current_debt: 4350, debt_limit: 20_000, debt_blocked: 0 },
  { id: 2, name: 'Иванов', phone: null, current_debt: 2500, debt_limit: null, debt_blocked: 0 },
  { id: 3, name: 'Иванова <b>', phone: null, current_debt: 0, debt_limit: 0, debt_blocked: 0 },
  { id: 4, name: 'Иваненко', phone: null, current_debt: 0, debt_limit: null, debt_blocked: 1 },
];
/**
 * Builds a script that puts prepared methods on the host. Each method records its call and looks
 * up its answer when it is called, so a test can change hostAnswers later. Answers passed in
 * replace the defaults of the same name, and the outer braces keep own from becoming a global
 * variable.
 */
const debtHostScript = (answers: object = {}) => `{
  const own = ${JSON.stringify({
    getCustomersOffline: { success: true, customers: localCustomers },
    getCustomersWithDebtOffline: { success: true, customers: localCustomers.slice(0, 2) },
    saveOfflineDebtPayment: { success: true },
    syncCustomers: { success: true },
    ...answers,
  })};
  Object.assign(hostAnswers, own);
  for (const name of Object.keys(own)) DesktopBridge[name] = async (...args) => {
    calls.push([name, args]);
    return hostAnswers[name];
  };
}`;

/**
 * A script in the options replaces the default one completely, so such a test has to build its own
 * with debtHostScript. The spy belongs to the loaded page: after a reload it must be set again.
 */
async function openTill(options: ShiftTillOptions = {}): Promise<ShiftTill> {
  const till = await tills.open({ script: options.desktop ? debtHostScript() : undefined, ...options });
  await till.until('currentShift?.id');
  await till.spy('printDebtPaymentReceipt');
  return till;
}

const pressButton = (till: ShiftTill, text: string) =>
  till.page.locator('.modal-overlay.show button:visible', { hasText: text }).last().click();
/**
 * Tests pass a larger step when the notice comes from a repetition that the till starts by itself,
 * not directly from a touch.
 */
const waitForNotice = (till: ShiftTill, text: string, step?: number) =>
  till.until(`said.some((one) => one.includes(${JSON.stringify(text)}))`, step);
/**
 * Reads the debt from the shop's database, so a wrong number on the page can't hide a wrong
 * booking.
 */
const debtOf = ({ shop }: ShiftTill, id: number) =>
  shop.db.prepare('SELECT current_debt FROM customers WHERE id = ?').get(id)!.current_debt;
/**
 * Each row becomes a text such as '1 4350 cash', in the order of booking. A cancelled repayment
 * stays in the list and is followed by a row with a negative sum.
 */
const bookedRepayments = ({ shop }: ShiftTill) =>
  shop.db
    .prepare('SELECT customer_id, amount, payment_method FROM debt_payments ORDER BY id')
    .all()
    .map((row) => Object.values(row).join(' '));
/**
 * Sums contain no-break spaces and tiles contain line breaks. Both become ordinary spaces, so the
 * expected texts can be typed normally.
 */
const tileTexts = async (till: ShiftTill) =>
  (await till.page.locator('.customer-tile:visible').allInnerTexts()).map((text) =>
    text.replace(/\s+/g, ' '),
  );

/**
 * Needs an empty receipt. The quantity is set directly on the line, so five cartons take one scan.
 * The list loads after the window opens, hence the wait for the first tile.
 */
async function openCustomerPicker(till: ShiftTill, quantity = 1): Promise<void> {
  await till.scan(MILK_BARCODE);
  await till.until('cart.length === 1');
  await till.run(`cart[0].quantity = ${quantity}; renderCart(); openPaymentModal()`);
  await pressButton(till, 'В долг');
  await till.page.locator('#customerTiles .customer-tile').first().waitFor();
}

/**
 * An empty amount leaves the field untouched. The second that passes at the end keeps the next
 * press from counting as part of a quick double touch.
 */
async function fillRepaymentForm(till: ShiftTill, name: string, amount: string): Promise<void> {
  await till.run('openDebtPaymentModal()');
  await pressButton(till, name);
  await till.type(amount);
  await till.pass(1000);
}

describe('a sale on debt', () => {
  test("is booked for the chosen customer, within the customer's limit, and without bonuses", async () => {
    const till = await openTill();
    // Here 900 ₸ of bonuses count as spent while the payment window is open. A total that included
    // them would be 1 500 ₸, so the 2 400 ₸ expected below prove that a sale on debt ignores them.
    await till.run(`window.spent = 0; window.getItemBonusAmount = () => spent;
      window.loyaltyOnPaymentOpen = () => { spent = 900 }; window.loyaltyOnPaymentClose = () => { spent = 0 }; 0`);
    await openCustomerPicker(till, 5);
    expect(await till.text('customerSelectTotal')).toBe('2 400₸');
    // Five cartons cost 2 400 ₸. A customer who is 180 ₸ short has 2 220 ₸ left, so the tile is
    // locked although one carton would still fit.
    const customerTile = (name: string) => till.page.locator('.customer-tile', { hasText: name });
    expect(replaceNbsp(await customerTile('Лебедев').innerText())).toContain('Не хватает 180 ₸');
    expect(await customerTile('Мукашев').innerText()).toContain('Долг заблокирован');
    expect([await customerTile('Лебедев').isDisabled(), await customerTile('Мукашев').isDisabled()]).toEqual([
      true,
      true,
    ]);

    // The first choice is taken back, so the debt of ROZA must stay at 690 ₸. BAKYT ends at 4 350
    // + 2 400 = 6 750 ₸, which is within the limit.
    await pressButton(till, ROZA.name);
    await pressButton(till, 'Отмена');
    await pressButton(till, BAKYT.name);
    expect(await till.text('debtConfirmAfter')).toBe('6 750₸');
    await pressButton(till, 'Записать в долг');
    await waitForNotice(till, `в долг: ${BAKYT.name}`);
    expect([debtOf(till, BAKYT.id), debtOf(till, ROZA.id)]).toEqual([6750, 690]);
    expect(await till.openWindows()).toEqual([]);
  });

  test('that the shop has booked without an answer to the browser is not paid in cash as well', async () => {
    const till = await openTill();
    // The shop books the sale, but the page can't read the answer and so can't tell whether it was
    // booked.
    till.shop.misbehave({ path: '/api/pos/sale', fault: 'not-json', times: 1 });
    await openCustomerPicker(till);
    await pressButton(till, BAKYT.name);
    await pressButton(till, 'Записать в долг');
    await waitForNotice(till, 'Ошибка сервера');
    // The payment window now names the debtor and hides the other ways to pay, because the sale
    // may already be booked.
    expect([await till.text('debtorGroup'), await till.isShown('paymentBody')]).toEqual([
      expect.stringContaining(BAKYT.name),
      false,
    ]);
    // Calls the functions directly, past the hidden buttons. The till must find the earlier
    // booking and tell the cashier not to take cash. The debt grows by 480 ₸ once, to 4 830 ₸.
    await till.run(`selectPaymentMethod('cash'); completeSale()`);
    expect(await till.said()).toContain(
      `Этот чек уже записан на 480 ₸ в долг: ${BAKYT.name} — деньги за него не берите`,
    );
    expect([debtOf(till, BAKYT.id), await till.run('cart')]).toEqual([4830, []]);
  });

  test("can be confirmed by a button of the server's own page", async () => {
    const till = await openTill();
    await openCustomerPicker(till);
    await till.run('confirmDebtSale()');
    expect(await till.said()).toContain('Выберите клиента');
    // The limit of 20 000 ₸ minus the debt of 4 350 ₸ leaves the 15 650 ₸ given here. The page's
    // own button fills this variable before it calls the function.
    await till.run(`selectedCustomerForDebt = { id: ${BAKYT.id}, name: 'Бакытжан', total_debt: 4350, available: 15650 };
      confirmDebtSale()`);
    await pressButton(till, 'Записать в долг');
    await waitForNotice(till, `в долг: ${BAKYT.name}`);
    expect(debtOf(till, BAKYT.id)).toBe(4830);
  });

  test("uses the till's own list of customers if the server fails, and does not show an unreadable list as empty", async () => {
    const till = await openTill({ desktop: true });
    // Without a number of times the fault lasts, so the later search also has to use the local
    // list.
    till.shop.misbehave({ path: '/api/pos/customers/search', fault: 'html-502' });
    await openCustomerPicker(till);
    expect(await till.said()).toContain('Нет связи — клиенты из локальной базы');
    expect([await till.run('isOnline'), await till.isShown('customerCreateBtn')]).toEqual([false, false]);
    await till.page.fill('#customerSearchInput', 'ИВА');
    // The search starts a moment after the last letter, so time must pass before the list can
    // change. The capital letters show that case doesn't matter.
    await till.pass(350);
    await expect
      .poll(() => tileTexts(till))
      .toEqual([
        'Иванов Доступно: 7 500 ₸ Доступен Долг: 2 500 ₸',
        'Иванова <b> Доступно: 0 ₸ Не хватает 480 ₸ Долг: 0 ₸',
        'Иваненко Доступно: 10 000 ₸ Долг заблокирован Долг: 0 ₸',
      ]);
    // The answer holds an empty list but reports a failure. Showing no customers would look like a
    // fact, so the page has to show an error.
    await till.run(
      'hostAnswers.getCustomersOffline = { success: false, customers: [] }; loadCustomerTiles()',
    );
    expect(await till.text('customerTiles')).toBe('Ошибка загрузки клиентов');
  });

  test('shows the customers in pages, and only the answer to the latest request', async () => {
    const till = await openTill({
      before({ db }) {
        for (let n = 10; n < 45; n++) db.prepare('INSERT INTO customers (name) VALUES (?)').run(`Яна ${n}`);
      },
    });
    await openCustomerPicker(till);
    await till.page.locator('#customerTilesPagination').getByText('3').click();
    await expect.poll(() => tileTexts(till)).toHaveLength(5);
    // Just the next request is slow, so its answer comes back after that of the search which
    // follows it.
    till.shop.misbehave({ path: '/api/pos/customers/search', fault: 'slow', delay: 300, times: 1 });
    // The void lets the script return at once, while the promise stays in older so that the test
    // can wait for it later.
    await till.run('void (window.older = loadCustomerTiles(1))');
    // The third request is the slow one, after the opening and the third page. It must be on its
    // way before the search starts, or the order under test would not occur.
    await expect.poll(() => till.sent('/api/pos/customers/search')).toBe(3);
    await till.page.fill('#customerSearchInput', 'роза');
    await till.press('Enter');
    // Once the slow answer has arrived too, the list must still show the result of the search.
    await till.run('older');
    await expect.poll(() => tileTexts(till)).toEqual([expect.stringContaining(ROZA.name)]);
    // While the next search runs, a quick touch must not choose a customer of the last one.
    await till.page.route('**/api/pos/customers/search?*', () => {});
    await till.page.fill('#customerSearchInput', 'яна');
    await till.press('Enter');
    expect(await tileTexts(till)).toEqual([]);
  });

  test('warns before it creates a customer whose name exists, and marks the customer that was chosen instead', async () => {
    const till = await openTill();
    await openCustomerPicker(till);
    // Waits for the hint about a duplicate before pressing the button, because the check of the
    // name runs after typing. The function ends with the warning open, and the test decides what
    // to press there.
    const tryToCreateNamesake = async () => {
      await pressButton(till, '+ Новый клиент');
      for (const key of 'Роза') await till.page.locator('#ccKeys').getByText(key, { exact: true }).click();
      await till.until('!ccDupHint.hidden', 100);
      await pressButton(till, 'СОЗДАТЬ');
      await till.page.locator('#customerDupWarnModal.show').waitFor();
    };
    await tryToCreateNamesake();
    // At first there is just a longer name that contains the typed one, so the title says perhaps.
    // After the customer has been created, the same name is an exact match and the title is
    // definite.
    expect(await till.text('ccDupTitle')).toBe('Возможно, клиент уже есть');
    await pressButton(till, 'Всё равно создать');
    await waitForNotice(till, 'Клиент «Роза» создан');
    await tryToCreateNamesake();
    expect(await till.text('ccDupTitle')).toBe('Такой клиент уже есть');
    await pressButton(till, 'точное совпадение');
    // The list is filtered by the typed name and shows both customers, so the chosen one needs a
    // mark to be found.
    await expect.poll(() => tileTexts(till)).toHaveLength(2);
    expect(await till.page.locator('.picked .customer-name').allInnerTexts()).toEqual(['Роза']);
  });
});

test.each([true, false])(
  'after the session has ended no list claims to be empty (program: %s)',
  async (desktop) => {
    const till = await openTill({ desktop });
    till.shop.endSessions();
    // The receipt is filled directly, because with the session over the test should not depend on
    // requests that a scan may cause.
    await till.run(`cart = [{ product_id: 1, price: 5, quantity: 1 }]`);
    for (const [open, list] of [
      ['openPaymentModal(); openCustomerSelectModal()', 'customerTiles'],
      ['openDebtPaymentModal()', 'debtPaymentCustomers'],
      ['showHistoryModal()', 'historyList'],
      ['showRefundsModal()', 'refundsHistoryList'],
    ] as const) {
      // Turning the semicolon into a comma makes the two calls one expression, which void can
      // wrap. The script then does not wait for lists that are still loading.
      await till.run(`void (${open.replace(';', ',')})`);
      await till.until(`${list}.textContent.startsWith('Сессия кассира истекла')`);
    }
  },
);

test('both lists of customers include the sales and repayments that this till has not sent yet', async () => {
  const till = await openTill({
    desktop: true,
    script: debtHostScript({
      getUnsyncedSales: { success: true, sales: [{ customer_id: 5, debt_amount: 9000 }] },
      getUnsyncedDebtPayments: {
        success: true,
        payments: [
          { customer_id: 1, amount: 350 },
          { customer_id: 5, amount: 690 },
        ],
      },
    }),
  });
  // The list of debtors subtracts unsent repayments: 4 350 − 350 = 4 000 ₸. For ROZA 690 − 690
  // leaves nothing, so she is missing here, and the unsent sale does not bring her back.
  await till.run('openDebtPaymentModal()');
  const debtors = (await tileTexts(till)).join('\n');
  // Each tile is one line, and the dot does not cross a line break, so name and debt must stand on
  // the same tile.
  expect(debtors).toMatch(/Сеитов.*Долг: 4 000 ₸/);
  expect(debtors).not.toContain(ROZA.name);
  await till.press('Escape');
  await openCustomerPicker(till);
  // For a new sale the unsent sale counts against the limit, while the unsent repayment frees
  // nothing: 10 000 − 690 − 9 000 = 310 ₸. One carton costs 480 ₸, so 170 ₸ are lacking.
  expect((await tileTexts(till)).join('\n')).toMatch(/Касенова Доступно: 310 ₸ Не хватает 170 ₸/);
});

describe('a repayment', () => {
  test('takes at most the debt, gives change, and is not confirmed by a scan', async () => {
    const till = await openTill({ desktop: true });
    await fillRepaymentForm(till, BAKYT.name, '');
    // The field is still empty, so this press must do no more than ask for a sum.
    await pressButton(till, 'ПОГАСИТЬ');
    await pressButton(till, 'Под расчёт');
    // Keys from the scanner arrive while the form is complete. They may neither change the 4 350 ₸
    // nor confirm the repayment.
    await till.scan(MILK_BARCODE);
    await till.pass(1000);
    expect([await till.value('debtPaymentAmount'), bookedRepayments(till)]).toEqual(['4350', []]);
    // After the button for the exact sum, a banknote starts a new sum instead of being added. The
    // customer hands over 5 000 ₸, not 9 350 ₸, and gets 650 ₸ back.
    await pressButton(till, '+5 000');
    await till.press('Enter');
    await waitForNotice(till, 'Долг погашен: 4 350 ₸ · Сдача 650 ₸');
    expect(await till.said()).toContain('Введите сумму');
    // The shop books the debt of 4 350 ₸, not the 5 000 ₸ that were received. The difference
    // appears just on the paper and in the notice.
    expect(bookedRepayments(till)).toEqual(['1 4350 cash']);
    expect(await till.spied()).toMatchObject([
      [expect.anything(), { amount: 4350, received: 5000, change: 650 }, false, { cashDrawer: true }],
    ]);
    expect([await till.openWindows(), await till.hostCalls('syncCustomers')]).toEqual([[], [[]]]);
  });

  test("can be confirmed by Enter in a field of the server's own page", async () => {
    const till = await openTill();
    await fillRepaymentForm(till, ROZA.name, '500');
    // The digit must not be added a second time by this handler. The sum stays 500 ₸, and Enter
    // alone has an effect.
    await till.run(
      `for (const key of ['5', 'Enter']) handleDebtPaymentKeydown(new KeyboardEvent('keydown', { key }))`,
    );
    await waitForNotice(till, 'Долг погашен: 500 ₸');
    expect(bookedRepayments(till)).toEqual(['5 500 cash']);
  });

  test('keeps its sum while it is being sent, whatever is typed or touched', async () => {
    const till = await openTill();
    // Holds the request back until the test calls answer, so everything in between happens while
    // the repayment is being sent.
    const { promise: answered, resolve: answer } = Promise.withResolvers<void>();
    await till.page.route(`**${BAKYT.path}`, async (route) => {
      await answered;
      await route.continue();
    });
    await fillRepaymentForm(till, BAKYT.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    await till.type('7', 400);
    await till.scan(MILK_BARCODE);
    expect(await till.toasts()).toEqual([
      'Погашение записывается — дождитесь ответа',
      'Товары не приняты — отсканируйте их ещё раз, когда закроется это окно',
    ]);
    // Forced clicks skip the browser tool's wait for a usable button, so they also reach buttons
    // that the page has locked.
    for (const key of ['+1 000', 'Карта', 'Под расчёт'])
      await till.page.locator('#debtPaymentForm').getByText(key).click({ force: true });
    expect(await till.value('debtPaymentAmount')).toBe('500');
    // Released after the checks. The request continues with the sum it was sent with, so 500 ₸ are
    // booked.
    answer();
    await till.until(`said.includes('Долг погашен: 500 ₸')`);
    expect(bookedRepayments(till)).toEqual(['1 500 cash']);
  });

  test('by card is booked on the chosen bank account, and its paper names the receipt that was paid', async () => {
    const till = await openTill();
    // This sale adds 480 ₸ to the older debt of 690 ₸. The repayment of 1 000 ₸ covers the old
    // debt first, and the remaining 310 ₸ go to receipt 10001, as the paper shows.
    await sell(till.shop, till.cashier, { method: 'debt', more: { customer_id: ROZA.id } });
    await till.run(`initBankAccounts([{ id: 1, name: 'Первый' }, { id: 2, name: 'Второй' }], true)`);
    await fillRepaymentForm(till, ROZA.name, '1000');
    for (const key of ['Карта', 'Второй', 'ПОГАСИТЬ']) await pressButton(till, key);
    await waitForNotice(till, 'Долг погашен: 1 000 ₸');
    expect(till.shop.db.prepare('SELECT * FROM debt_payments').all()).toMatchObject([
      { payment_method: 'card', account_id: 2 },
    ]);
    // Money on a card does not go into the drawer, so the drawer stays shut.
    expect(await till.spied()).toMatchObject([
      [
        expect.anything(),
        { payment_method: 'card', payments_detail: [{ receipt_number: '10001', amount: 310 }] },
        false,
        { cashDrawer: false },
      ],
    ]);
  });

  test('without an answer is not stored on the till as well, and is finished by itself, even on the next page', async () => {
    const till = await openTill({ desktop: true });
    till.shop.misbehave({ path: BAKYT.path, fault: 'lost-answer' });
    await fillRepaymentForm(till, BAKYT.name, '2000');
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, UNANSWERED_NOTICE);
    // Offline, a new repayment would be stored on the till. This one may have reached the shop
    // already, so storing it as well could lower the debt twice.
    await till.run('setOnlineStatus(false)');
    await till.press('Escape');
    await fillRepaymentForm(till, BAKYT.name, '2000');
    await pressButton(till, 'ПОГАСИТЬ');
    await till.until('said.length === 2');
    const told = `Погашение 2 000 ₸ (${BAKYT.name}) уже отправлено — ${UNANSWERED_NOTICE}`;
    // The second attempt gets the same answer as the first and starts nothing new.
    expect(await till.said()).toEqual([told, told]);
    expect(await till.hostCalls('saveOfflineDebtPayment')).toEqual([]);

    // An answer that the session has ended says nothing about the first attempt.
    till.shop.behave();
    // The first repetition after the reload meets an ended session. The till must neither drop the
    // repayment nor report it as refused, but try again.
    till.shop.misbehave({ path: BAKYT.path, fault: 'refuse', status: 401, times: 1 });
    await till.page.reload();
    await till.spy('printDebtPaymentReceipt');
    await waitForNotice(till, `Долг погашен: 2 000 ₸ (${BAKYT.name})`, 500);
    expect(bookedRepayments(till)).toEqual(['1 2000 cash']);
    // The money was taken long before, so this late receipt is printed without opening the drawer,
    // although the payment was in cash.
    expect(await till.spied()).toMatchObject([
      [expect.anything(), { amount: 2000 }, false, { cashDrawer: false }],
    ]);
  });

  test('without an answer is kept with the data of its shop, so no other shop gets it and every page knows it', async () => {
    const shops: Record<string, Record<string, object[]>> = { own: {}, other: {} };
    // The host keeps one set of notes per shop, and paired selects the set of the shop the till
    // currently belongs to. Both host functions read it at the moment of the call.
    let paired = shops.own!;
    const host = {
      // A call replaces the whole list under its name, so a settled repayment disappears when the
      // page writes the shorter list.
      keepTerminalNotes(name: string, notes: object[]) {
        paired[name] = notes;
        return { success: true };
      },
      getTerminalNotes: (name: string) => ({ success: true, notes: paired[name] ?? [] }),
    };
    const till = await openTill({ desktop: true, host });
    const countWaitingRepayments = () =>
      till.run('countUnsettledRepayments().then(({ waiting }) => waiting)');
    async function reloadWithShop(shop: string): Promise<void> {
      // The shop changes before the reload, because the page reads the notes while it starts.
      paired = shops[shop]!;
      await till.page.reload();
      await till.until('currentShift?.id');
      await till.spy('printDebtPaymentReceipt');
    }
    till.shop.misbehave({ path: BAKYT.path, fault: 'not-json', times: 1 });
    await fillRepaymentForm(till, BAKYT.name, '300');
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, UNANSWERED_NOTICE);

    await reloadWithShop('other');
    expect(await countWaitingRepayments()).toBe(0);

    // The offline page can't read the browser storage of the online page, and a power cut may empty that
    // storage.
    await till.run('localStorage.clear()');
    await reloadWithShop('own');
    await expect.poll(countWaitingRepayments).toBe(1);
    await waitForNotice(till, `Долг погашен: 300 ₸ (${BAKYT.name})`, 500);
    expect(bookedRepayments(till)).toEqual(['1 300 cash']);
    // After the repayment is settled its note has to go too, or a later page would start on it
    // again.
    await expect.poll(() => Object.values(paired).flat()).toEqual([]);
  });

  test.each<[string, ShiftTillOptions]>([
    ['', {}],
    [
      ', even if the browser’s storage is full',
      { script: `Storage.prototype.setItem = () => { throw new Error('full') }` },
    ],
    [
      ', even if the host does not answer',
      { desktop: true, host: { getTerminalNotes: () => new Promise(() => {}), keepTerminalNotes: () => {} } },
    ],
  ])(
    'that is typed again after a lost answer reports the booked sum and the rest of the debt%s',
    async (_, options) => {
      const till = await openTill(options);
      till.shop.misbehave({ path: BAKYT.path, fault: 'not-json', times: 1 });
      await fillRepaymentForm(till, BAKYT.name, '300');
      await pressButton(till, 'ПОГАСИТЬ');
      await waitForNotice(till, UNANSWERED_NOTICE);
      // The extra digit makes the sum in the field differ from the one that was sent. The notice
      // still has to name 300 ₸, because that is what the shop booked.
      await till.type('0');
      await pressButton(till, 'ПОГАСИТЬ');
      await waitForNotice(till, 'Долг погашен: 300 ₸');
      // The form stays open with the rest, 4 350 − 300 = 4 050 ₸, and an empty field. The
      // backslash is doubled because the pattern sits inside a string.
      await till.until(`!debtPaymentForm.hidden && /^4\\s050₸$/.test(debtPaymentDebt.textContent)`);
      expect(await till.value('debtPaymentAmount')).toBe('');
      // The same sum again is now a new repayment by intention. It must be booked as a second row
      // and not be taken for a repetition of the first.
      await till.type('300');
      await pressButton(till, 'ПОГАСИТЬ');
      await expect.poll(() => bookedRepayments(till)).toEqual(['1 300 cash', '1 300 cash']);
    },
  );

  test('without an answer is not repeated if another tab of the browser has finished it', async () => {
    const till = await openTill();
    // The filter stops the request on its way, so the shop books nothing, and any later booking
    // would come from a repetition.
    await till.filter(BAKYT.path);
    await fillRepaymentForm(till, BAKYT.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, UNANSWERED_NOTICE);
    // The tabs share this storage, and a finished repayment is removed from it. Emptying it
    // therefore looks to this tab as if another one had done the work.
    await till.run('localStorage.clear()');
    await till.page.unrouteAll();
    // Half a minute passes in steps, which gives a repetition several chances to start. The list
    // of bookings must remain empty.
    for (let turn = 0; turn < 6; turn++) await till.pass(5000);
    expect(bookedRepayments(till)).toEqual([]);
  });

  test('that was refused can be typed again, and the new digits replace the old sum', async () => {
    const till = await openTill();
    till.shop.misbehave({ path: BAKYT.path, fault: 'refuse', status: 400, times: 1 });
    await fillRepaymentForm(till, BAKYT.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    await till.until('said.length === 1');
    // Added to the old sum, the digits would give 500300. After a refusal the first digit starts a
    // new sum.
    await till.type('300');
    expect(await till.value('debtPaymentAmount')).toBe('300');
  });

  test('by card that was refused names the sum that must be returned', async () => {
    const till = await openTill();
    till.shop.misbehave({ path: BAKYT.path, fault: 'refuse', status: 400, times: 1 });
    await fillRepaymentForm(till, BAKYT.name, '500');
    for (const key of ['Карта', 'ПОГАСИТЬ']) await pressButton(till, key);
    // With a card the money may already have left the customer's account, so the notice has to
    // name the sum and the customer.
    await waitForNotice(till, `Погашение 500 ₸ (${BAKYT.name}) не записано`);
  });

  test('that is refused after the window was closed must be returned, and no old notice says otherwise', async () => {
    const till = await openTill();
    const refusal = { success: false, error: 'Нельзя' };
    // The refusal is held back until the window is closed, so the page has to report it without
    // the form.
    const { promise: refused, resolve: refuse } = Promise.withResolvers<void>();
    await till.page.route(`**${BAKYT.path}`, async (route) => {
      await refused;
      await route.fulfill({ status: 400, json: refusal });
    });
    await fillRepaymentForm(till, BAKYT.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    await till.press('Escape');
    expect((await till.toasts()).join()).toContain('Деньги не возвращайте');
    refuse();
    await waitForNotice(till, 'Верните деньги');
    // The earlier notice told the cashier to keep the money. Left on the screen beside the
    // refusal, it would contradict it.
    expect((await till.toasts()).join()).not.toContain('Деньги не возвращайте');
  });

  test('without an answer blocks only its own customer, and does not change the form of the next customer', async () => {
    const till = await openTill();
    till.shop.misbehave({ path: BAKYT.path, fault: 'head-only', times: 1 });
    await fillRepaymentForm(till, BAKYT.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    await till.press('Enter');
    await waitForNotice(till, 'дождитесь ответа');
    // Going back or closing the window does not cancel the repayment, and a notice says so each time.
    await pressButton(till, 'Назад');
    expect((await till.said()).at(-1)).toContain(UNANSWERED_NOTICE);
    await pressButton(till, BAKYT.name);
    await till.run('said.length = 0');
    await till.press('Escape');
    expect(await till.said()).toEqual([expect.stringContaining(UNANSWERED_NOTICE)]);
    // The waiting repayment belongs to BAKYT, so ROZA can pay the same sum at once.
    await fillRepaymentForm(till, ROZA.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, 'Долг погашен: 500 ₸');
    await fillRepaymentForm(till, ROZA.name, '70');
    // The earlier repayment is finished while the form of ROZA is open. Its notice names the
    // customer and the way of payment, because the form on the screen shows somebody else.
    await waitForNotice(till, `Долг погашен: 500 ₸ (${BAKYT.name}) · Наличные`, 1000);
    // The row of BAKYT comes first, so it was booked by the first attempt. The repetition just
    // found it and added nothing.
    expect(bookedRepayments(till)).toEqual(['1 500 cash', '5 500 cash']);
    expect([await till.isShown('debtPaymentForm'), await till.value('debtPaymentAmount')]).toEqual([
      true,
      '70',
    ]);
  });

  test('is booked once if the shop books it after an error page, and is reported if the shop refuses it later', async () => {
    const till = await openTill();
    till.shop.misbehave({ path: BAKYT.path, fault: 'late', delay: 50, times: 1 });
    await fillRepaymentForm(till, BAKYT.name, '100');
    await pressButton(till, 'ПОГАСИТЬ');
    // Waits until the delayed booking exists, so the repetition meets a repayment that is already
    // booked.
    await expect.poll(() => bookedRepayments(till)).toHaveLength(1);
    await waitForNotice(till, 'Долг погашен: 100 ₸', 500);
    expect(await till.openWindows()).toEqual([]);

    // The two faults apply one after the other: the error page to the first attempt, the refusal
    // to the repetitions. The error page leaves the outcome open, and the refusal settles it.
    till.shop.misbehave({ path: BAKYT.path, fault: 'html-502', times: 1 });
    till.shop.misbehave({
      path: BAKYT.path,
      fault: 'refuse',
      status: 400,
      body: { success: false, error: 'Нельзя' },
    });
    await fillRepaymentForm(till, BAKYT.name, '200');
    await pressButton(till, 'ПОГАСИТЬ');
    // The sum was not booked, so the cashier has to give the money back. The list still holds just
    // the repayment of 100 ₸.
    await waitForNotice(till, `Погашение 200 ₸ (${BAKYT.name}) не записано: Нельзя\nВерните деньги`, 500);
    expect(bookedRepayments(till)).toEqual(['1 100 cash']);
  });

  test.each([
    ['500', 'reported as booked', 'Долг погашен: 500 ₸', ''],
    ['4350', 'reported as booked, even if nothing is owed any more', 'Долг погашен: 4 350 ₸', ''],
    ['500', 'repeated while the lists fail, too', UNANSWERED_NOTICE, '/api/*'],
  ])('of %s ₸ that the server refuses although it has booked it is %s', async (sum, _, told, failing) => {
    const till = await openTill();
    await fillRepaymentForm(till, BAKYT.name, sum);
    await till.page.route(`**${BAKYT.path}`, async (route) => {
      // The request reaches the shop and is booked there, but the page receives the error of the
      // next lines in place of the real answer.
      await route.fetch();
      // With the lists failing as well, the page can't look up the debt to see that the sum was
      // booked. It has to treat the repayment as unanswered.
      if (failing) till.shop.misbehave({ path: failing, fault: 'refuse', times: 6 });
      await route.fulfill({ status: 500, json: { success: false, error: 'Ошибка сервера' } });
    });
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, told);
    // Exactly one notice is allowed: an error followed by a success would leave the cashier unsure
    // what to do with the money.
    expect(await till.said()).toEqual([expect.stringContaining(told)]);
    await till.page.unrouteAll();
    till.shop.behave();
    await waitForNotice(till, 'Долг погашен', 500);
    expect(bookedRepayments(till)).toEqual([`1 ${sum} cash`]);
  });

  describe('that the server answers three times without confirming it', () => {
    async function tryToPayByCard(till: ShiftTill, amount = '500'): Promise<void> {
      await fillRepaymentForm(till, BAKYT.name, amount);
      await pressButton(till, 'Карта');
      // Three answers without a confirmation are the point at which the till stops insisting on
      // this attempt. The button becomes usable again, which the next line waits for.
      for (let tries = 0; tries < 3; tries++) await pressButton(till, 'ПОГАСИТЬ');
      await till.until('!debtPaymentConfirmBtn.disabled');
    }
    async function payInCash(till: ShiftTill): Promise<void> {
      await pressButton(till, 'Наличные');
      await pressButton(till, 'ПОГАСИТЬ');
      await waitForNotice(till, 'Долг погашен: 500 ₸');
    }

    test.each([
      ['', 0],
      [', even if twenty other customers have a similar name', 20],
    ])('can then be paid in cash%s', async (_, namesakes) => {
      const till = await openTill();
      // The filter stops requests whose body contains the card, so the same repayment in cash gets
      // through.
      await till.filter(BAKYT.path, '"card"');
      await till.run('openDebtPaymentModal()');
      await pressButton(till, BAKYT.name);
      // The others are added after the customer was chosen. Their names contain the whole name of
      // BAKYT, so a search for the name finds them too, and the till must not mix up their debts
      // with his.
      const add = till.shop.db.prepare('INSERT INTO customers (name, current_debt) VALUES (?, 1)');
      for (let n = 0; n < namesakes; n++) add.run(`А. ${BAKYT.name}`);
      for (const key of ['Под расчёт', 'Карта', 'ПОГАСИТЬ', 'ПОГАСИТЬ', 'ПОГАСИТЬ'])
        await pressButton(till, key);
      await till.until('!debtPaymentConfirmBtn.disabled');
      expect((await till.said()).at(-1)).toContain(
        `Погашение 4 350 ₸ (${BAKYT.name}): сервер его не принимает. Попробуйте ту же сумму другим способом`,
      );
      for (const key of ['Наличные', 'ПОГАСИТЬ']) await pressButton(till, key);
      await waitForNotice(till, 'Долг погашен: 4 350 ₸');
      expect(bookedRepayments(till)).toEqual(['1 4350 cash']);
    });

    test.each([
      ['reported before the cash is taken', 0, 'Долг погашен: 500 ₸ (прошлая попытка: Карта)'],
      [
        'not paid twice if the customer has bought something meanwhile',
        480,
        'Проверьте в истории, как записано погашение 500 ₸',
      ],
    ])('but that is booked there, is %s', async (_, bought, text) => {
      const till = await openTill();
      // The first attempt by card is booked, but none of the three answers can be read.
      till.shop.misbehave({ path: BAKYT.path, fault: 'not-json' });
      await tryToPayByCard(till);
      // Raises the debt as a purchase would. Without it the debt is 3 850 ₸, exactly 500 ₸ less
      // than before, which points to the booking. With 480 ₸ more it is 4 330 ₸, which fits
      // neither outcome.
      till.shop.db.exec(
        `UPDATE customers SET current_debt = current_debt + ${bought} WHERE id = ${BAKYT.id}`,
      );
      till.shop.behave();
      await payInCash(till);
      expect((await till.said()).at(-1)).toContain(text);
      // In both cases the repayment by card remains the only one, whatever the cashier was told.
      expect([bookedRepayments(till), debtOf(till, BAKYT.id)]).toEqual([['1 500 card'], 3850 + bought]);
    });

    test('and that is booked there later, after the payment in cash, is booked once', async () => {
      const till = await openTill();
      // The error pages come at once, while the shop would book each attempt three seconds later,
      // after the payment in cash.
      till.shop.misbehave({ path: BAKYT.path, fault: 'late', delay: 3000, times: 3 });
      await tryToPayByCard(till);
      await payInCash(till);
      expect((await till.said()).at(-1)).toContain('Проверьте в истории, как записано погашение 500 ₸');
      // The shop's delay runs in real time, so the test really waits until the late attempts are
      // over. They must add nothing to the row in cash.
      await new Promise((resolve) => setTimeout(resolve, 3500));
      expect(bookedRepayments(till)).toEqual(['1 500 cash']);
    });

    test('and that may still be booked there, is finished before another sum is taken', async () => {
      const till = await openTill();
      till.shop.misbehave({ path: BAKYT.path, fault: 'html-502', times: 3 });
      await tryToPayByCard(till);
      // The new sum must not be sent yet. Pressing the button first finishes the 500 ₸ by card,
      // and the notice names that earlier attempt.
      await pressButton(till, '+1 000');
      await pressButton(till, 'ПОГАСИТЬ');
      await waitForNotice(till, 'Долг погашен: 500 ₸ (прошлая попытка: Карта)');
      expect(bookedRepayments(till)).toEqual(['1 500 card']);
    });

    test('because of its token, gets a new token', async () => {
      const till = await openTill();
      let token: string | undefined;
      await till.page.route(`**${BAKYT.path}`, (route) => {
        const { client_token } = route.request().postDataJSON();
        // Remembers the token of the first request. Any request with it gets an error, others
        // reach the shop, so the repayment can succeed only with a different token.
        token ??= client_token;
        return token === client_token
          ? route.fulfill({ status: 500, body: '<h1>UNIQUE constraint failed</h1>' })
          : route.continue();
      });
      await tryToPayByCard(till);
      // The fourth press follows three failed answers. It is booked once, so the change of token
      // does not create a second repayment.
      await pressButton(till, 'ПОГАСИТЬ');
      await waitForNotice(till, 'Долг погашен: 500 ₸');
      expect(bookedRepayments(till)).toEqual(['1 500 card']);
    });
  });

  test('without an answer waits until the next shift is open', async () => {
    const till = await openTill();
    till.shop.misbehave({ path: BAKYT.path, fault: 'html-502', times: 1 });
    await fillRepaymentForm(till, BAKYT.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, UNANSWERED_NOTICE);
    // Ends the shift in the database without telling the page, as if it had been closed elsewhere.
    till.shop.db.exec(`UPDATE shifts SET closed_at = '2026-01-01T20:00:00.000Z'`);
    // The page is still open from the evening and shows the old shift.
    await till.pass(30_000);
    // After the reload the page tries to open a shift, and this attempt fails. The repayment must
    // go on waiting instead of being refused or forgotten.
    till.shop.misbehave({ path: '/api/shift/open', fault: 'refuse', status: 400, times: 1 });
    await till.page.reload();
    await waitForNotice(till, 'Ошибка сервера');
    await till.pass(30_000);
    await fillRepaymentForm(till, BAKYT.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    // The notice now names the missing shift as the reason, not the connection.
    await waitForNotice(till, 'уже отправлено — касса закончит его, когда откроется смена');
    await till.cashier.post('/api/shift/open', { opening_cash: 0 });
    await waitForNotice(till, 'Долг погашен: 500 ₸', 500);
    expect(bookedRepayments(till)).toEqual(['1 500 cash']);
  });

  test('is stored on the till if the server is away, and a failed save is repeated with the same data', async () => {
    const till = await openTill({ desktop: true });
    await till.run('setOnlineStatus(false); hostAnswers.saveOfflineDebtPayment = { success: false }');
    await fillRepaymentForm(till, BAKYT.name, '500');
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, 'Ошибка сохранения погашения');
    // No paper may leave the printer for a repayment that was not saved.
    expect(await till.spied()).toEqual([]);
    await till.pass(2000);
    // The server is back, but the repayment was meant for the till's storage, and the failed save
    // may have left a record. The repetition therefore goes to the same place, and nothing is sent
    // to the shop.
    await till.run('setOnlineStatus(true); hostAnswers.saveOfflineDebtPayment = { success: true }');
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, 'Долг погашен: 500 ₸');
    const [first, second] = await till.hostCalls('saveOfflineDebtPayment');
    expect(first).toMatchObject([{ customer_id: 1, amount: 500, payment_method: 'cash', cashier_id: 1 }]);
    // Both calls carry identical data, so the host can recognise the second one as the same
    // repayment.
    expect([second, bookedRepayments(till)]).toEqual([first, []]);
  });
});

describe('a correction', () => {
  // Leaves a booked repayment of 1 000 ₸ in cash, a debt of 3 350 ₸ and the details of that
  // repayment open in the history. It is the first one in the shop, hence the number 1.
  async function repayDebtAndOpenDetails(options?: ShiftTillOptions): Promise<ShiftTill> {
    const till = await openTill(options);
    await fillRepaymentForm(till, BAKYT.name, '1000');
    await pressButton(till, 'ПОГАСИТЬ');
    await waitForNotice(till, 'Долг погашен');
    await till.run('showHistoryModal()');
    await till.page.locator('[data-dp-id="1"]').click();
    await till.until('currentDebtPaymentData');
    return till;
  }

  test('that cancels a repayment needs an administrator and a reason, and restores the debt', async () => {
    const till = await repayDebtAndOpenDetails({ settings: { pos_require_admin_for_actions: true } });
    await pressButton(till, 'Отменить');
    await till.type('9999');
    await till.press('Enter');
    // The administrator has been confirmed, but no reason is chosen yet, so this press must change
    // nothing and show the error.
    await pressButton(till, 'Отменить погашение');
    expect(await till.text('debtCancelError')).toBe('Выберите причину отмены');
    // The window shows the debt as it would be afterwards, 3 350 + 1 000 = 4 350 ₸, before
    // anything is cancelled.
    expect(await till.text('debtCancelAfter')).toBe('4 350 ₸');
    expect(await till.text('debtCancelHint')).toBe('«Должно быть в кассе» уменьшится на 1 000 ₸.');
    await pressButton(till, 'Ошиблись суммой');
    await pressButton(till, 'Отменить погашение');
    await till.until('currentDebtPaymentData?.cancelled');
    expect([await till.text('debtCancelDoneDebt'), debtOf(till, BAKYT.id)]).toEqual(['4 350 ₸', 4350]);
    await pressButton(till, 'Готово');
    expect(await till.openWindows()).toEqual(['historyModal']);
    await till.page.click('.history-print');
    expect((await till.spied()).at(-1)).toMatchObject([expect.anything(), { is_cancelled: true }]);
  });

  test.each([
    ['does not prevent another one', true],
    ['but that is booked there is recognised', false],
  ])('that the server answers three times without success %s', async (_, isFiltered) => {
    const till = await repayDebtAndOpenDetails();
    const path = '/api/customers/debt-payments/1/change-method';
    // With the filter the shop doesn't get the change of payment. With the unreadable answer the
    // shop makes the change and the page doesn't learn of it.
    if (isFiltered) await till.filter(path);
    else till.shop.misbehave({ path, fault: 'not-json' });
    await pressButton(till, 'Исправить оплату');
    for (let tries = 0; tries < 3; tries++) await till.page.click('#debtCancelSubmitBtn');
    await till.until('!debtCancelSubmitBtn.disabled');
    await pressButton(till, 'Назад');
    // The cashier now asks for something else. If the change was not made, the cancellation goes
    // ahead. If it was made, the till has to notice that first.
    for (const key of ['Отменить', 'Ошиблись суммой', 'Отменить погашение']) await pressButton(till, key);
    await till.until('currentDebtPaymentData?.cancelled');
    expect(await till.text('debtCancelDoneSubtitle')).toBe(
      isFiltered ? '1 000 ₸ · Наличные' : '1 000 ₸ · Наличные → Карта',
    );
    // A changed payment appears as three rows: the old one, its reversal and the new one by card.
    // In that case no further reversal follows, so the cancellation was not carried out on top.
    expect(bookedRepayments(till)).toEqual(
      isFiltered ? ['1 1000 cash', '1 -1000 cash'] : ['1 1000 cash', '1 -1000 cash', '1 1000 card'],
    );
  });

  test('without an answer is finished before any other correction', async () => {
    const till = await repayDebtAndOpenDetails();
    till.shop.misbehave({ path: '/api/customers/debt-payments/*', fault: 'not-json', times: 1 });
    await pressButton(till, 'Исправить оплату');
    await till.page.click('#debtCancelSubmitBtn');
    await till.until(`debtCancelError.textContent.includes('касса сама закончит исправление оплаты')`);
    await pressButton(till, 'Назад');
    // This press asks for a cancellation, but the unfinished change of payment comes first. The
    // debt stays at 3 350 ₸, because the money has just moved from cash to card.
    await pressButton(till, 'Отменить');
    await till.until('currentDebtPaymentData?.cancelled');
    await waitForNotice(till, 'Касса заканчивает то, что начато раньше: исправление оплаты');
    expect(await till.text('debtCancelDoneSubtitle')).toBe('1 000 ₸ · Наличные → Карта');
    expect(bookedRepayments(till)).toEqual(['1 1000 cash', '1 -1000 cash', '1 1000 card']);
    expect(debtOf(till, BAKYT.id)).toBe(3350);
    await pressButton(till, 'Готово');
    await till.page.click('.history-print');
    const paper = { payment_method: 'cash', is_cancelled: true };
    // The details still belong to the original repayment in cash, so its paper is marked as
    // cancelled.
    expect((await till.spied()).at(-1)).toMatchObject([expect.anything(), paper]);
  });
});

test('the second half of a double touch chooses no customer, confirms no debt and types no sum', async () => {
  const till = await openTill();
  // Sends the late half of a double touch to a button. It has to be ignored, while the ordinary
  // press that follows must work.
  const doubleTouchButton = (text: string) =>
    finishDoubleTouch(till.page.locator('.show button:visible', { hasText: text }).last());
  await openCustomerPicker(till);
  await doubleTouchButton(ROZA.name);
  expect(await till.openWindows()).toEqual(['paymentModal', 'customerSelectModal']);
  await pressButton(till, BAKYT.name);
  await doubleTouchButton('Записать в долг');
  expect(await till.openWindows()).toContain('debtConfirmModal');

  await till.press('Escape');
  await till.run('openDebtPaymentModal()');
  await doubleTouchButton(ROZA.name);
  expect(await till.isShown('debtPaymentForm')).toBe(false);
  await pressButton(till, BAKYT.name);
  // If this touch counted, the next press would bring the sum to 6 000 ₸.
  await doubleTouchButton('+5 000');
  await pressButton(till, '+1 000');
  expect(await till.value('debtPaymentAmount')).toBe('1000');
});

describe('the end of a shift', () => {
  const UNSENT_REPAYMENT_NOTICE =
    'Есть несинхронизированные данные: погашений долга: 1. Дождитесь синхронизации.';

  test('waits for a repayment without an answer, and repeats it immediately', async () => {
    const till = await openTill();
    till.shop.misbehave({ path: BAKYT.path, fault: 'html-502' });
    await fillRepaymentForm(till, BAKYT.name, '500');
    // The steps are chained, so the end of the shift is requested right after the window of the
    // repayment has closed.
    await till.run('confirmDebtPayment().then(closeDebtPaymentModal).then(showCloseShiftModal)');
    expect([(await till.said()).at(-1), await till.openWindows()]).toEqual([UNSENT_REPAYMENT_NOTICE, []]);
    till.shop.behave();
    // The window that closes the shift opens even if the shop does not answer whether a shift is open.
    till.shop.misbehave({ path: '/api/shift/current', fault: 'html-502', times: 1 });
    await till.run('showCloseShiftModal()');
    // Asking for the end of the shift repeats the repayment at once, and the window opens after it
    // is booked.
    expect([bookedRepayments(till), await till.openWindows()]).toEqual([['1 500 cash'], ['closeShiftModal']]);
  });

  // Without a number of times the refusal lasts until the shop behaves again. A row of the table
  // can replace its status and body.
  const refuseRepayments = (till: ShiftTill, answer = {}) =>
    till.shop.misbehave({ path: BAKYT.path, fault: 'refuse', ...answer });

  test.each([
    ['the server refuses', refuseRepayments],
    ['a web filter blocks', (till: ShiftTill) => till.filter(BAKYT.path)],
    [
      'a web filter refuses with JSON',
      (till: ShiftTill) => refuseRepayments(till, { status: 403, body: {} }),
    ],
  ])(
    'only mentions a repayment that %s again and again, while the till still repeats it',
    async (_, fail) => {
      const till = await openTill();
      // The first answer breaks off, which leaves the outcome open. The lasting fault of the table
      // row starts after that, so it affects just the repetitions.
      till.shop.misbehave({ path: BAKYT.path, fault: 'cut-body', times: 1 });
      await fillRepaymentForm(till, BAKYT.name, '500');
      await till.run('confirmDebtPayment().then(closeDebtPaymentModal)');
      await fail(till);
      // The first two requests to end the shift are held up. The third opens the window and names
      // the customer and the sum, so a lasting fault can't keep the shift open for good.
      for (let tries = 0; tries < 2; tries++) await till.run('showCloseShiftModal()');
      expect([(await till.said()).at(-1), await till.openWindows()]).toEqual([UNSENT_REPAYMENT_NOTICE, []]);
      await till.run('showCloseShiftModal()');
      expect((await till.said()).at(-1)).toContain('не подтвердил погашения долга: Бакытжан Сеитов — 500 ₸.');
      expect(await till.openWindows()).toEqual(['closeShiftModal']);
      till.shop.behave();
      await till.page.unrouteAll();
      // Closing was allowed, but the repayment was not given up: once the fault is gone, the till
      // finishes it.
      await waitForNotice(till, `Долг погашен: 500 ₸ (${BAKYT.name})`, 500);
      expect(bookedRepayments(till)).toEqual(['1 500 cash']);
    },
  );

  test('waits for an unsent repayment, but only mentions a stuck one', async () => {
    const script = debtHostScript({
      getUnsyncedDebtPayments: { success: true, payments: [{ customer_id: 1, amount: 500 }] },
      getCustomerByIdOffline: { success: true, customer: localCustomers[0] },
    });
    const till = await openTill({ desktop: true, script });
    // Both ways to end the shift are tried, the window and the direct call, and each must be
    // stopped by the same notice.
    for (const step of ['showCloseShiftModal()', 'closeShift()']) await till.run(step);
    expect([await till.said(), await till.openWindows()]).toEqual([
      [UNSENT_REPAYMENT_NOTICE, UNSENT_REPAYMENT_NOTICE],
      [],
    ]);
    // Changes the answer inside the page, and the host method returns it at the next call. Waiting
    // would not help a repayment that was rejected for good, so the window opens with a notice
    // about it.
    await till.run(`hostAnswers.getUnsyncedDebtPayments.payments[0].rejected_for_good = true;
      showCloseShiftModal()`);
    expect((await till.said()).at(-1)).toContain('погашения долга: Бакытжан Сеитов — 500 ₸.');
    expect(await till.openWindows()).toEqual(['closeShiftModal']);
  });
});
