/** The payment window: amounts, change, mixed payments and the shop's bank accounts. */
import { expect, test } from 'vitest';
import { line, product } from './goods.ts';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

/**
 * Register 1 appears in accounts 2 and 3 but not in 1, so filtering by register changes the
 * offered list. The order matters as well: one test takes only the first entry, and others pick
 * buttons by position.
 */
const bankAccounts = [
  { id: 1, name: 'Алатау Банк', cash_register_ids: [2] },
  { id: 2, name: 'Банк «Дала»', cash_register_ids: [1] },
  { id: 3, name: 'Береке', cash_register_ids: [1, 3] },
];

/** Opens the payment window with 1 500 ₸ to pay. */
async function openPayment(
  rules: { split_bank_accounts?: boolean; [rule: string]: unknown } = {},
  accounts: object[] = [],
): Promise<Till> {
  // The rules reach the page as its store settings, while the switch for separate accounts is also
  // passed straight to initBankAccounts. Boolean() turns an absent rule into false, so the script
  // never contains the word undefined.
  const till = await tills.open('online', {
    data: { storeSettings: rules },
    calls: `initBankAccounts(${JSON.stringify(accounts)}, ${Boolean(rules.split_bank_accounts)})`,
  });
  // Two pieces at 750 make the 1 500 that all sums in these tests are counted from. The cart must
  // be filled before F12, because the window stays closed for an empty cart.
  await till.run(`cart = [${JSON.stringify(line(1, { price: 750, quantity: 2 }))}]; renderCart()`);
  await till.press('F12');
  return till;
}

/**
 * A text filter in Playwright ignores case and accepts a part of the text, so 'Наличная' also fits
 * the button 'Безналичная'. first() settles this by page order, which means the cash button has to
 * stand before the card button. Only visible buttons count, since the hidden parts of the window
 * hold buttons too.
 */
const pressButton = (till: Till, text: string) =>
  till.page.locator('#paymentModal button:visible', { hasText: text }).first().click();
/**
 * The name must match exactly here, because a short name such as '.' could otherwise fit the name
 * of another key.
 */
const pressNumpadKey = (till: Till, name: string) =>
  till.page.locator('#paymentNumpad').getByRole('button', { name, exact: true }).click();
const isPayEnabled = (till: Till) => till.page.locator('#paymentPayBtn').isEnabled();

test('typed amounts, banknotes and the exact sum each give the right change', async () => {
  const till = await openPayment();
  expect(await till.text('paymentTotal')).toBe('1 500₸');
  // Each row starts from the state that the row before has left, so rows can't be moved or removed
  // alone. Change is the field minus 1 500 and never goes below zero: 6000 gives 4 500, while 200
  // gives 0. A remainder below one tenge isn't shown, so 1500.05 also gives 0. Erasing takes one
  // digit off a typed sum (2000 becomes 200) but clears a sum that a banknote button has changed
  // (400 becomes 0). In '01,5' the leading zero is dropped and the comma becomes a point.
  const steps: [action: () => Promise<unknown>, field: string, change: string, enough: boolean][] = [
    [async () => {}, '0', '0₸', false],
    [() => pressButton(till, '+5 000'), '5000', '3 500₸', true],
    [() => pressButton(till, '+1 000'), '6000', '4 500₸', true],
    // The next digit replaces the sum of a banknote. It is not added at the end.
    [() => till.type('2000'), '2000', '500₸', true],
    [() => pressNumpadKey(till, 'Стереть'), '200', '0₸', false],
    [() => pressButton(till, '+200'), '400', '0₸', false],
    [() => pressNumpadKey(till, 'Стереть'), '0', '0₸', false],
    [() => pressButton(till, 'БЕЗ СДАЧИ'), '1500', '0₸', true],
    [() => pressNumpadKey(till, '.'), '1500.', '0₸', true],
    [() => till.type('05'), '1500.05', '0₸', true],
    [() => pressButton(till, 'ОЧИСТИТЬ'), '0', '0₸', false],
    // After a touch on its field, a typed sum can still be corrected, but a sum of banknotes is removed.
    [() => till.type('20000'), '20000', '18 500₸', true],
    [() => till.page.locator('#receivedInput').click(), '20000', '18 500₸', true],
    [() => pressNumpadKey(till, 'Стереть'), '2000', '500₸', true],
    [() => till.type('5'), '20005', '18 505₸', true],
    [() => pressButton(till, 'ОЧИСТИТЬ'), '0', '0₸', false],
    [() => pressButton(till, '+5 000'), '5000', '3 500₸', true],
    [() => pressButton(till, 'Наличная'), '5000', '3 500₸', true],
    [() => pressNumpadKey(till, 'Стереть'), '0', '0₸', false],
    [() => till.type('01,5'), '1.5', '0₸', false],
    [() => till.typeInKazakh('260'), '1.5260', '0₸', false],
  ];
  for (const [action, field, change, enough] of steps) {
    await action();
    const shown = [
      await till.value('receivedInput'),
      await till.text('paymentChange'),
      await isPayEnabled(till),
    ];
    expect(shown).toEqual([field, change, enough]);
    // The warning and the pay button must always disagree: a sum that can't be paid is explained,
    // and one that can be paid shows no warning.
    expect(await till.isShown('paymentWarning')).toBe(!enough);
    // The mark follows the number and not the history of the field, so a sum that was typed and
    // then erased to 0 counts as untouched again. With 200 in the field the warning is shown
    // without the mark.
    expect(await till.run(`paymentWarning.matches('.untouched')`)).toBe(Number(field) === 0);
  }
  await pressButton(till, 'Безналичная');
  expect(await till.isShown('exactAmountBtn')).toBe(false);
  // The field still held 1.5260 from the last step, so the 0 after reopening proves that a closed
  // window doesn't keep its sum.
  await till.press('Escape');
  await till.press('F12');
  expect(await till.value('receivedInput')).toBe('0');
});

test('in a mixed payment the till fills in the other part itself, and too much cash gives change', async () => {
  const till = await openPayment();
  await pressButton(till, 'Смешанная');
  // The order is cash part, card part, message, pay button. Both parts are read as raw field text,
  // so an empty field ('') differs from a typed or filled-in zero ('0').
  const splitState = async () => [
    await till.value('mixedCashInput'),
    await till.value('mixedCardInput'),
    await till.text('mixedRemaining'),
    await isPayEnabled(till),
  ];
  const touchField = (id: string) => till.page.locator(`#${id}`).click();
  expect(await splitState()).toEqual(['', '', 'Осталось: 1 500 ₸', false]);
  // No field is touched first, because typing goes to the cash part when the mixed payment opens.
  // The card part becomes 1500 - 500 = 1000.
  await till.type('500');
  expect(await splitState()).toEqual(['500', '1000', 'Сумма введена полностью', true]);
  expect(await till.text('mixedAutoHint')).toMatch(/^Остаток на карту подставлен сам/);

  await touchField('mixedCardHalf');
  // The digit replaces the 1000 that the till had filled in. The cash part is now the one that
  // follows, although 500 was typed there: 1500 - 2 = 1498.
  await till.type('2');
  expect(await splitState()).toEqual(['1498', '2', 'Сумма введена полностью', true]);
  // The next digits are added to the 2 that was typed, so the card part grows to 200 and the cash
  // part is counted again as 1300.
  await till.type('00');
  expect(await splitState()).toEqual(['1300', '200', 'Сумма введена полностью', true]);
  expect(await till.text('mixedAutoHint')).toMatch(/^Остаток наличными подставлен сам/);

  await touchField('mixedCashHalf');
  // Cash alone is now more than the total, and the card part keeps its 200. Together that is 2200,
  // so 700 goes back to the customer, all of it from the cash. Nothing was filled in by the till,
  // so the hint must disappear.
  await till.type('2000');
  expect(await splitState()).toEqual(['2000', '200', 'Сдача с наличных: 700 ₸', true]);
  expect([await till.text('paymentReceived'), await till.text('paymentChange')]).toEqual(['2 200₸', '700₸']);
  expect(await till.isShown('mixedAutoHint')).toBe(false);
  // The exact sum lowers only the cash part, to 1500 - 200 = 1300. The card part stays as it was
  // typed.
  await pressButton(till, 'БЕЗ СДАЧИ');
  expect(await splitState()).toEqual(['1300', '200', 'Сумма введена полностью', true]);

  // Choosing the mixed payment again starts it afresh, which is why the cash part is empty in the
  // next check and not 1300.
  await pressButton(till, 'Смешанная');
  await touchField('mixedCardHalf');
  // A card can't be charged more than the total and give change, so 1600 blocks the payment,
  // unlike too much cash. The exact sum then lowers the card part to 1500 and leaves the cash part
  // empty.
  await till.type('1600');
  expect(await splitState()).toEqual(['', '1600', 'Карта больше суммы чека на 100 ₸ — уменьшите', false]);
  await pressButton(till, 'БЕЗ СДАЧИ');
  expect(await splitState()).toEqual(['', '1500', 'Сумма введена полностью', true]);

  // An erased field counts as not typed, so the till still fills in the other part.
  await pressButton(till, 'Смешанная');
  await till.type('5');
  await pressNumpadKey(till, 'Стереть');
  expect(await splitState()).toEqual(['0', '1500', 'Сумма введена полностью', true]);
  // A part that the till fills in gets two decimals if it isn't whole (1500 - 100.5 = 1399.50),
  // but the typed part stays exactly as it was typed.
  await till.type('100.5');
  expect(await splitState()).toEqual(['100.5', '1399.50', 'Сумма введена полностью', true]);
  // The customer pays everything by card after all.
  await touchField('mixedCashHalf');
  // After the touch, 0 replaces 100.5 and isn't added as one more decimal. The card part then
  // takes the whole 1500.
  await till.type('0');
  expect(await splitState()).toEqual(['0', '1500', 'Сумма введена полностью', true]);

  // A sale on debt needs no received sum.
  await pressButton(till, 'В долг');
  expect([await till.isShown('paymentBody'), await isPayEnabled(till)]).toEqual([false, true]);
  // Without a customer there is no sale on debt, so the payment changes back to cash.
  await till.page.locator('#customerSelectModal .modal-close').click();
  // The payment is back to cash with nothing received, so the pay button is off again. The 7 typed
  // afterwards shows that the keyboard works for the received sum once more.
  expect([await till.run('paymentMethod'), await isPayEnabled(till)]).toEqual(['cash', false]);
  await till.type('7');
  expect(await till.value('receivedInput')).toBe('7');
});

test('only bank accounts of this register are offered, and a mixed payment can use two of them', async () => {
  const till = await openPayment({ split_bank_accounts: true }, bankAccounts);
  // The first id belongs to the card side, the second to the left side, which is normally cash. A
  // null on the left means real cash.
  const chosenAccounts = () => till.run('[selectedBankAccountId, selectedBankAccountIdLeft]');
  // The shift has to be set before the payment method is chosen, because the list of accounts
  // depends on its register.
  await till.run('currentShift = { id: 1, register_id: 1, opened_at: "" }');
  await pressButton(till, 'Безналичная');
  // The locator is evaluated again at each use, so the same constant finds two buttons here and
  // three after the shift is removed.
  const buttons = till.page.locator('.bank-select-btn');
  const subtitle = 'перевод / карта без терминала';
  expect(await buttons.allTextContents()).toEqual([`Банк «Дала»${subtitle}`, `Береке${subtitle}`]);
  expect(await till.isShown('paymentNumpad')).toBe(false);
  // The second button is account 3. It stays chosen when the payment changes to mixed.
  await buttons.nth(1).click();
  expect([await chosenAccounts(), await isPayEnabled(till)]).toEqual([[3, null], true]);

  await pressButton(till, 'Смешанная');
  expect([await chosenAccounts(), await till.text('mixedBankTag')]).toEqual([[3, null], 'Береке']);
  const chooseLeftAccount = async (name: string) => {
    await till.page.locator('#mixedCashBankArrow').click();
    await till.page.locator('#bankDropdownLeft button', { hasText: name }).click();
  };
  // The left side is still cash, so 2000 is allowed and 500 is change. The same sum becomes an
  // error as soon as the left side is a bank account.
  await till.type('2000');
  expect(await till.text('mixedRemaining')).toBe('Сдача с наличных: 500 ₸');
  await chooseLeftAccount('Береке');
  expect(await till.toasts()).toEqual(['Этот счёт уже выбран справа']);
  // The refused choice leaves the list open. This click closes it, so that the click inside the
  // helper opens it again.
  await till.page.locator('#mixedCashBankArrow').click();
  await chooseLeftAccount('Банк «Дала»');
  expect(await chosenAccounts()).toEqual([3, 2]);
  // A bank account gives no change.
  expect([await till.text('mixedRemaining'), await isPayEnabled(till)]).toEqual(['Превышено: 500 ₸', false]);
  // The same rule holds in the other direction: account 2 is now taken on the left and can't be
  // chosen on the right. Earlier messages may still be on the screen, so the check only looks for
  // this one among them.
  await till.page.locator('#mixedBankTag').click();
  await till.page.locator('#bankDropdown button', { hasText: 'Банк «Дала»' }).click();
  expect(await till.toasts()).toContain('Этот счёт уже выбран слева');

  // Cash must clear both accounts, or the sale would keep a bank account that received nothing.
  await pressButton(till, 'Наличная');
  expect([await chosenAccounts(), await till.text('mixedCashLabel')]).toEqual([[null, null], 'Наличные']);
  // Without a shift there is no register to filter by, so all three accounts are offered and the
  // first is chosen without a click.
  await till.run('currentShift = null');
  await pressButton(till, 'Безналичная');
  expect([await buttons.count(), await chosenAccounts()]).toEqual([3, [1, null]]);
});

test('a single bank account is shown with the card terminal that will get the sum', async () => {
  const till = await openPayment({ split_bank_accounts: true }, bankAccounts.slice(0, 1));
  // The answer has a token only for id 1, so the note depends on the till asking about the account
  // that gets the sum.
  await till.run(`window.getTerminalForAccount = (id) => ({ id: 9, name: '', has_token: id === 1 })`);
  await pressButton(till, 'Безналичная');
  expect(await till.text('bankSingleNote')).toBe(
    'Зачисление: Алатау Банк · ● терминал Kaspi Smart POS — сумма уйдёт сама',
  );
  expect(await till.run('selectedBankAccountId')).toBe(1);
  // This script runs in the page, so bankAccounts is the page's own list and not the constant
  // above. With separate accounts off, the earlier choice of account 1 must be dropped too.
  await till.run('initBankAccounts(bankAccounts, false)');
  await pressButton(till, 'Безналичная');
  expect(await till.isShown('bankSelectGroup')).toBe(false);
  expect(await till.run('selectedBankAccountId')).toBe(null);
});

test.each(['online', 'offline'] as const)(
  'the %s page shows only the features that the shop has switched on',
  async (edition) => {
    // Each call opens a new till, so nothing from the run with the features on can leak into the
    // run with them off.
    const readShownFeatures = async (isOn: boolean) => {
      const rules = {
        ...{
          service_fee_enabled: isOn,
          service_fee_percent: 10,
          debt_sales_enabled: isOn,
          split_bank_accounts: isOn,
          universal_product_enabled: isOn,
          universal_product_id: 9,
          loyalty: { enabled: isOn },
        },
        ...{ ofd_provider: 'webkassa', webkassa_enabled: isOn, ofd_fiscal_mode: 'card' },
      };
      // The online page has the rules in its data, while the offline page gets them only from the
      // host's answer. Both editions must end up with the same features.
      const till = await tills.open(edition, {
        data: edition === 'online' ? { storeSettings: rules } : {},
        calls: `initBankAccounts(${JSON.stringify(bankAccounts)}, ${isOn})`,
        host: {
          getStoreSettings: rules,
          getBankAccounts: bankAccounts,
          searchProductsOffline: { success: true, products: [{ id: 9, is_universal: 1 }] },
        },
        // A real host never answers before all scripts of the page are loaded, so this one waits, too.
        before: `{
          const read = DesktopBridge.getStoreSettings;
          DesktopBridge.getStoreSettings = () => new Promise((answer) => setTimeout(() => answer(read()), 10));
        }`,
      });
      // The product is marked for the service fee, so the total shows whether the fee is on: 1000
      // plus 10% is 1100.
      await till.run(`addToCart(${JSON.stringify(product(1, { price: 1000, service_fee: 1 }))}, 1)`);
      // The reads follow the screens: this button and the loyalty button are read before the
      // payment window opens, the debt tab and fiscal button after F12, and the bank list after
      // card payment is chosen.
      const universal = await till.run('!universalProductBtn.disabled');
      const loyalty = await till.isShown('loyaltyBtn');
      await till.press('F12');
      const [debt, fiscal] = [
        await till.run('!paymentTabDebt.disabled'),
        await till.isShown('btnPayWithOfd'),
      ];
      await pressButton(till, 'Безналичная');
      return {
        total: await till.text('paymentTotal'),
        universal,
        loyalty,
        debt,
        fiscal,
        banks: await till.isShown('bankSelectGroup'),
      };
    };
    const allFeatures = (isOn: boolean) => ({
      universal: isOn,
      loyalty: isOn,
      debt: isOn,
      fiscal: isOn,
      banks: isOn,
    });
    expect(await readShownFeatures(true)).toEqual({ total: '1 100₸', ...allFeatures(true) });
    expect(await readShownFeatures(false)).toEqual({ total: '1 000₸', ...allFeatures(false) });
  },
);

test('the payment window opens only with goods and an open shift, and leaves no scanned digits in the search', async () => {
  const till = await openPayment({
    ofd_provider: 'webkassa',
    webkassa_enabled: true,
    ofd_fiscal_mode: 'card',
  });
  expect(await till.isShown('btnPayWithOfd')).toBe(true);
  // A serial scan while the window is open must not stay in the search, where the next code would be added to
  // it.
  await till.run(`posDeliverScannedCode('4870000000001')`);
  await pressButton(till, 'ОТМЕНА');
  expect([await till.openWindows(), await till.value('searchInput')]).toEqual([[], '']);
  // The cart still holds goods here, so only the shift lock can stop F12. The next step lifts the
  // lock and empties the cart, so the two reasons are tried one at a time.
  await till.run('_shiftLockActive = true');
  await till.press('F12');
  await till.run('_shiftLockActive = false; cart = []; renderCart()');
  await till.press('F12');
  expect(await till.openWindows()).toEqual([]);
});

test('the payment window waits for goods that were scanned just before F12, but only for a limited time', async () => {
  // Every barcode lookup is parked in window.waiting and gets its answer only when the test calls
  // the stored function. This lets the test decide whether F12 comes before or after the answer.
  const till = await tills.open('offline', {
    host: { getOnlineStatus: { online: false } },
    before: `window.waiting = [];
      DesktopBridge.getProductByBarcodeOffline = (code) => new Promise((resolve) => waiting.push(() =>
        resolve({ success: true, product: ${JSON.stringify(product(5, { price: 480 }))} })));`,
  });
  await till.run(`cart = [${JSON.stringify(line(1, { price: 1000 }))}]; renderCart()`);
  await till.scan('4870004110251');
  await till.press('F12');
  expect(await till.openWindows()).toEqual([]);
  // The first call takes the oldest lookup from the queue, the second one answers it. The window
  // may open a moment later, hence the polling, and 1000 + 480 gives 1 480.
  await till.run('waiting.shift()()');
  await expect.poll(() => till.openWindows()).toEqual(['paymentModal']);
  expect(await till.text('paymentTotal')).toBe('1 480₸');

  // A lookup that never gets an answer delays the payment only for some seconds.
  await till.press('Escape');
  await till.scan('4870004110268');
  await till.press('F12');
  // The lookup is still unanswered after these 8 000 ms, so the window opens for the goods that
  // are already in the cart.
  await till.pass(8000);
  await expect.poll(() => till.openWindows()).toEqual(['paymentModal']);

  // If the goods are found after all, Enter must not sell them for the sum that the customer has been told.
  await till.run('waiting.shift()()');
  // The late product raises the cart from 1 480 to 1 960. The open window was still asking for 1
  // 480, so it has to close.
  await expect.poll(() => till.text('totalAmount')).toBe('1 960 ₸');
  expect(await till.openWindows()).toEqual([]);
});
