/**
 * In every window the next digit or banknote replaces a number that the till itself has put into the field.
 */
import { beforeAll, expect, test } from 'vitest';
import { line } from './goods.ts';
import { replaceNbsp, type Till } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();
/**
 * One till serves all tests in this module. Its page therefore keeps carts, settings and open
 * windows from one case to the next, and openWindow has to clear what would disturb the next case.
 */
let till: Till;

/**
 * The answer of the server to a question about the current shift. Its id and expected_cash match
 * the currentShift that beforeAll sets in the page, so keep both in step.
 */
const shift = { id: 1, opened_at: '2026-12-17T09:00:00', expected_cash: 1000 };
/**
 * These rules set limits that the typing cases run into. With a maximum discount of 50 percent, a
 * typed 150 is too much and the 15 typed after it has to stand alone. Since pos_skip_salary_step
 * is true, salaryScript must switch it off for a moment to reach the salary field.
 */
const rules = {
  pos_allow_discount: true,
  pos_max_discount_percent: 50,
  pos_skip_salary_step: true,
  loyalty: { enabled: true, max_bonus_payment_percent: 100 },
};

beforeAll(async () => {
  // The server refuses each sale with status 400. This gives the cases about a refused sale their
  // starting point, because the cashier then types a second sum for the same cart. The payment
  // cases don't need a successful sale either: they look at the request that was sent, not at the
  // answer.
  till = await tills.open('online', {
    data: { storeSettings: rules },
    server: {
      '/api/shift/current': { body: { success: true, shift } },
      '/api/pos/sale': { status: 400, body: { success: false, error: 'Нет остатка' } },
    },
  });
  // This assignment runs inside the page and needs an open till, so it comes after tills.open.
  await till.run('currentShift = { id: 1, opened_at: "", expected_cash: 1000 }');
});

/**
 * Returns the text of a script and runs nothing yet. The unit stands after the spread, so it wins
 * over a unit that line() may have set. With a quantity of 1 the total equals the price, which
 * keeps the expected change easy to work out: price 730 and a banknote of 5 000 give 4 270₸. The
 * unit matters for decimals: typing 1, a point and 5 leaves 1 for pieces, while a product in кг
 * accepts 1.25.
 */
const cartScript = (price: number, unit = 'шт.') =>
  `cart = [${JSON.stringify({ ...line(1, { price, quantity: 1 }), unit })}]; renderCart()`;
/**
 * The cart has to be filled before the window opens, and the method is chosen in the open window.
 * For 'mixed' the received sum is split into a cash field and a card field.
 */
const paymentScript = (price: number, method = 'cash') =>
  `${cartScript(price)}; openPaymentModal(); selectPaymentMethod('${method}')`;
/**
 * The debt of 690 is the base for the expected change: 700 gives 10₸, 1 000 gives 310₸, and 5 000
 * gives 4 310₸. The await works because openWindow wraps each script in an async function.
 */
const repaymentScript = `await openDebtPaymentModal(); selectDebtCustomer({ id: 1, name: 'Роза', current_debt: 690 })`;
/**
 * An expression for the page, not a value. Reading the three together in one call shows the state
 * of the same moment: cash 1000 and card 500 for a total of 1400 must come with 100₸ of change.
 */
const READ_MIXED_SUMS = '[mixedCashInput.value, mixedCardInput.value, paymentChange.textContent]';
const READ_CHANGE = 'paymentChange.textContent';
const READ_DEBT_CHANGE = 'debtPaymentChange.textContent';
/**
 * The window opens with 50 bonuses already chosen out of a balance of 300. A typed 20 must
 * therefore give 20, not 5020, and a typed 3000 is more than the member has. The member is set
 * after the payment window has opened, unlike in the case with [Все 300], where the member comes
 * first.
 */
const bonusScript = `${paymentScript(730)}; loyaltyMember = { id: 1, balance: 300 }; loyaltySetBonusSpend(50); openLoyaltySpendModal()`;
const weightScript = `${cartScript(500, 'кг')}; openQtyModalForItem(null, 0)`;
/**
 * The count of 500 notes puts a sum into the field before anything is typed, and going back to the
 * 'amount' tab shows it. A typed 1550 has to replace that sum instead of being added behind it.
 */
const countedBanknotesScript = `cart = []; await showCloseShiftModal();
  switchShiftTab('bills'); billStep(500, 3); switchShiftTab('amount')`;
/**
 * The setting is false only while the window opens, so that the salary step is shown. It goes back
 * to true at once because the page is shared: countedBanknotesScript opens the same window later
 * and expects to land on the cash count.
 */
const salaryScript = `cart = []; storeSettings.pos_skip_salary_step = false; await showCloseShiftModal();
  storeSettings.pos_skip_salary_step = true`;
const deliveryScript = `await showDeliveryModal(); switchDeliveryView('new'); showDeliveryPart('recipient')`;
/**
 * The three lines cover different limits: index 0 is 3 pieces, index 1 is 1.5 кг and index 2 is a
 * whole 2 кг. All are selected in full first, so the number pad opens on a number that the till
 * has put there. On index 2, typing .5 must give 0.5 and not 2.5. Cases for the other lines call
 * openRefundNumpad again after this script.
 */
const refundScript = `currentHistorySaleId = 1; currentHistorySaleData = {};
  currentSaleItems = [{ product_id: 1, quantity: 3, price: 100 }, { product_id: 2, quantity: 1.5, price: 100, unit: 'кг' },
    { product_id: 3, quantity: 2, price: 100, unit: 'кг' }];
  await openRefundModal(); refundSelectAll(); openRefundNumpad(0)`;

// Steps: a text in square brackets is a button to touch, an id is a field to touch. Numbers are typed, and
// keys such as Enter are pressed. The other steps are described in words.
// biome-ignore format: a table
const typingCases: [name: string, open: string, steps: string[], shown: string, meant: unknown][] = [
  ['the exact sum, then a banknote', paymentScript(730), ['[БЕЗ СДАЧИ]', '[+5 000]'], READ_CHANGE, '4 270₸'],
  ['the exact sum, then a scan and a banknote', paymentScript(730), ['[БЕЗ СДАЧИ]', 'a scan', '[+5 000]'], READ_CHANGE, '4 270₸'],
  ['a banknote before and after a look at the payment by card', paymentScript(1350), ['[+2 000]', '[Безналичная]', '[Наличная]', '[+5 000]'], READ_CHANGE, '3 650₸'],
  ['two banknotes, then a typed sum', paymentScript(480), ['[+500]', '[+500]', '2000'], READ_CHANGE, '1 520₸'],
  ['two sums typed behind each other, which are too large together', paymentScript(480), ['5000', '10000'], '[receivedInput.value, paymentPayBtn.disabled]', ['0', true]],
  ['the exact sum of a mixed payment, then a typed one', paymentScript(1400, 'mixed'), ['#mixedCardHalf', '900', '#mixedCashHalf', '1000', '[БЕЗ СДАЧИ]', '2000'], READ_MIXED_SUMS, ['2000', '900', '1 500₸']],
  ['a part of a mixed payment, typed again after the other part', paymentScript(1400, 'mixed'), ['1000', '#mixedCardHalf', '600', '#mixedCashHalf', '900'], READ_MIXED_SUMS, ['900', '600', '100₸']],
  ['a part of a mixed payment that becomes too large', paymentScript(1400, 'mixed'), ['1000', '1500'], '[mixedCashInput.value, mixedCardInput.value, paymentPayBtn.disabled]', ['0', '', true]],
  ['the exact sum of a mixed payment, then the typed part again', paymentScript(1400, 'mixed'), ['500', '[БЕЗ СДАЧИ]', '400'], READ_MIXED_SUMS, ['400', '900', '0₸']],
  ['a part of a mixed payment that is touched and typed again', paymentScript(1400, 'mixed'), ['500', '#mixedCashHalf', '400'], READ_MIXED_SUMS, ['400', '1000', '0₸']],
  ['a banknote that gives change once the card part is typed', paymentScript(1400, 'mixed'), ['1000', '#mixedCardHalf', '500'], READ_MIXED_SUMS, ['1000', '500', '100₸']],
  ['a banknote that is enough once bonuses are spent', `loyaltyMember = { id: 1, balance: 300 }; ${paymentScript(1400, 'mixed')}`, ['1000', '#mixedCardHalf', '300', '[Все 300]'], READ_MIXED_SUMS, ['1000', '300', '200₸']],
  ['a repayment, touched and typed again', repaymentScript, ['500', '#debtPaymentAmount', '700'], READ_DEBT_CHANGE, '10₸'],
  ['a repayment, touched and replaced by a banknote', repaymentScript, ['500', '#debtPaymentAmount', '[+1 000]'], READ_DEBT_CHANGE, '310₸'],
  ['counted cash, touched and typed again', countedBanknotesScript, ['1550', '#closingCashInput', '1650'], 'closingCashInput.value', '1 650'],
  ['a salary, touched and typed again', salaryScript, ['500', '#salaryAmountInput', '700'], 'salaryAmountInput.value', '700'],
  ['no salary after all', salaryScript, ['500', '#salaryAmountInput', '0'], 'salaryAmountInput.value', '0'],
  ['a sum put into the drawer, touched and typed again', 'await openCashOpsModal()', ['500', '#cashOpsAmount', '700'], 'cashOpsAmount.value', '700'],
  ['a quantity, touched and typed again', `${cartScript(500)}; openQtyModalForItem(null, 0)`, ['5', '#qtyInput', '3'], 'qtyInput.value', '3'],
  ['a discount, touched and then taken back', `${cartScript(500)}; openCartDiscountModal()`, ['5', '#cartDiscountInput', '0'], 'cartDiscountInput.value', '0'],
  ['pieces to refund, touched and typed again', refundScript, ['1', '#numpadDisplay', '2'], 'numpadDisplay.value', '2'],
  ['the whole debt, then a banknote', repaymentScript, ['[Под расчёт (вся сумма долга)]', '[+5 000]'], READ_DEBT_CHANGE, '4 310₸'],
  ['a banknote for a debt, then a typed sum', repaymentScript, ['[+5 000]', '10000'], READ_DEBT_CHANGE, '9 310₸'],
  ['another discount on the receipt', `${cartScript(500)}; cartDiscountPercent = 5; openCartDiscountModal()`, ['7'], 'cartDiscountInput.value', '7'],
  ['another discount on a line', `${cartScript(500)}; itemDiscounts = { 1: 10 }; openItemDiscountModal(0)`, ['0'], 'itemDiscountInput.value', '0'],
  ['another number of bonuses', bonusScript, ['20'], 'loySpendInput.value', '20'],
  ['a touched weight, then a typed one', weightScript, ['[0.5]', '0.7'], 'qtyInput.value', '0.7'],
  ['a touched weight with typed decimals', weightScript, ['[1]', '.25'], 'qtyInput.value', '1.25'],
  ['a touched weight, then one typed without its 0', weightScript, ['[0.5]', '.7'], 'qtyInput.value', '.7'],
  ['a weight to refund, typed without its 0', `${refundScript}; openRefundNumpad(1)`, ['.5'], 'numpadDisplay.value', '0.5'],
  ['a whole weight to refund, then one typed without its 0', `${refundScript}; openRefundNumpad(2)`, ['.5'], 'numpadDisplay.value', '0.5'],
  ['a quantity without Enter, then a scan and its quantity', weightScript, ['3', 'a scan', '0.5'], 'qtyInput.value', '0.5'],
  ['a price, then a scan and another price', `${cartScript(500)}; openChangePriceModal(0)`, ['550', 'a scan', '620'], 'changePriceInput.value', '620'],
  ['a price, then a scan and the missing last 0', `${cartScript(500)}; openChangePriceModal(0)`, ['55', 'a scan', '0'], 'changePriceInput.value', '550'],
  ['the price of a universal product, then a serial scan and another price', 'openUniversalProductModal()', ['550', 'a code by the cable', '620'], 'universalPriceInput.value', '620'],
  ['a sum of cash, then a scan and another sum', 'await openCashOpsModal()', ['150', 'a scan', '250'], 'cashOpsAmount.value', '250'],
  ['a salary, then a scan and another salary', salaryScript, ['5000', 'a scan', '7000'], 'salaryAmountInput.value', '7 000'],
  ['a number of banknotes, then a scan and another number', `${countedBanknotesScript}; switchShiftTab('bills')`, ['4', 'a scan', '5'], 'bill_500.value', '5'],
  ['the received cash, then a serial scan and another sum', paymentScript(480), ['200', 'a code by the cable', '1000'], READ_CHANGE, '520₸'],
  ['Tab between the parts of a mixed payment', paymentScript(1040, 'mixed'), ['500', 'Tab', '540'], '[mixedCashInput.value, mixedCardInput.value]', ['500', '540']],
  ['the card part of a mixed payment, erased to type it again', paymentScript(2190, 'mixed'), ['2000', 'Tab', 'Backspace', 'Backspace', 'Backspace'], '[mixedCashInput.value, paymentPayBtn.disabled]', ['2000', true]],
  ['Tab from a sum to its comment', 'await openCashOpsModal()', ['500', 'Tab', '2'], '[cashOpsAmount.value, cashOpsComment.value]', ['500', '2']],
  ['decimals for a product that is sold by the piece', `${cartScript(500)}; openQtyModalForItem(null, 0)`, ['1', '.', '5'], 'qtyInput.value', '1'],
  ['counted banknotes, then a typed sum', countedBanknotesScript, ['1550'], 'closingCashInput.value', '1 550'],
  ['a sum typed again after a look at the banknotes', countedBanknotesScript, ['1550', '[КУПЮРЫ]', '[СУММА]', '1650'], 'closingCashInput.value', '1 650'],
  ['the cost of a delivery, touched and then typed', deliveryScript, ['[500]', '#deliveryCostInput', '700'], 'deliveryCostInput.value', '700'],
  ['cash typed again after a refused sale', paymentScript(1400), ['5000', 'Enter', '2000'], READ_CHANGE, '600₸'],
  ['a banknote after a double touch on «ОПЛАТА» and a refused sale', paymentScript(1500), ['5000', 'a double touch', '[+5 000]'], READ_CHANGE, '3 500₸'],
  ['too little cash, confirmed with Enter, then the whole sum', paymentScript(1500), ['200', 'Enter', '2000'], READ_CHANGE, '500₸'],
  ['too little cash, confirmed by touch, then the missing digits', paymentScript(1500), ['20', '#paymentPayBtn', '00'], READ_CHANGE, '500₸'],
  ['too little cash, then a banknote', paymentScript(1500), ['500', 'Enter', '[+2 000]'], READ_CHANGE, '1 000₸'],
  ['too little cash, then one digit less', paymentScript(1500), ['1000', 'Enter', 'Backspace'], 'receivedInput.value', '100'],
  ['the cost of a delivery, then a scan', deliveryScript, ['#deliveryCostInput', '75', 'a scan'], '[deliveryCostInput.value, deliveryCartTotal.textContent]', ['75', '75 ₸']],
  ['the cost of a delivery, typed again later', deliveryScript, ['#deliveryCostInput', '700', '#deliveryAddress', '#deliveryCostInput', '500'], 'deliveryCostInput.value', '500'],
  ['the cost of a delivery, erased and typed again', deliveryScript, ['#deliveryCostInput', '700', '#deliveryCostInput', 'Backspace', '500'], 'deliveryCostInput.value', '500'],
  ['more bonuses than the member has, then fewer', bonusScript, ['3000', 'Backspace', '250'], 'loySpendInput.value', '250'],
  ['more pieces than can be refunded, then fewer', refundScript, ['5', '2'], 'numpadDisplay.value', '2'],
  ['more weight than can be refunded, then less', `${refundScript}; openRefundNumpad(1)`, ['2.00', '0.5'], 'numpadDisplay.value', '0.5'],
  ['a weight to refund that gets one more decimal later', `${refundScript}; openRefundNumpad(1)`, ['1', '.5', '2'], 'numpadDisplay.value', '1.52'],
  ['a weight to refund that gets its decimals after a touch', `${refundScript}; openRefundNumpad(1)`, ['1', '#numpadDisplay', '.2'], 'numpadDisplay.value', '1.2'],
  ['a weight to refund, deleted with "C" and typed again', `${refundScript}; openRefundNumpad(2)`, ['1.16', '[Стереть]', '2'], 'numpadDisplay.value', '2'],
  ['quantity 0 in a refund, confirmed by a touch on the old quantity', refundScript, ['0', '#refundItemsList [data-index="0"]'], 'refundNumpadPopup.hidden', true],
  ['a percentage with a 0 too many, then the right one', `${cartScript(500)}; openCartDiscountModal()`, ['150', '15'], 'cartDiscountInput.value', '15'],
  ['a sum from the number block without Num Lock', paymentScript(150), ['Numpad2', 'Numpad0', 'Numpad0', 'NumpadDecimal', 'Numpad5'], 'receivedInput.value', '200.5'],
  ['pieces to refund, then a touch on another line', refundScript, ['1', '#refundItemsList [data-index="1"]'], 'document.querySelector("#refundItemsList b").textContent', '1'],
];

/**
 * Takes the show class from windows that the case before left open, then resets the member and the
 * discounts, and only then runs the script. That order matters, because several scripts set these
 * same variables themselves. Other page state, such as storeSettings, is not reset here, so a
 * script that changes it has to put it back. The returned promise ends when the awaits of the
 * script are done.
 */
const openWindow = (script: string) =>
  till.run(`(async () => {
    for (const left of document.querySelectorAll('.modal-overlay.show')) left.classList.remove('show');
    loyaltyMember = null; itemDiscounts = {}; cartDiscountPercent = 0;
    ${script};
  })()`);

// Each row of the table becomes a test of its own, and %s takes the name from its first element.
// The callback ignores that name.
test.each(typingCases)(
  'touches, typed digits and scans give the right number: %s',
  async (_, open, steps, shown, meant) => {
    await openWindow(open);
    // The branches below are tried from top to bottom, and whatever matches none of them is typed
    // as text. A new step described in words therefore needs its own branch, or its description
    // would land in the field.
    for (const step of steps) {
      // The pause comes before each step, so two neighbouring entries such as '5000' and '10000'
      // are 700 ms apart and don't run together like the digits of one entry.
      await till.pass(700);
      // Takes the button name out of the brackets: '[+5 000]' gives '+5 000', and a step without
      // them gives undefined. Both ends are anchored, so '#refundItemsList [data-index="0"]' isn't
      // mistaken for a button although it ends with a bracket.
      const touched = /^\[(.+)\]$/.exec(step)?.[1];
      // Windows can lie on top of each other, as with the bonuses over the payment, and the same
      // button may exist in more than one. The last open overlay in document order is used. The
      // locator is only resolved when it is clicked, so it finds the window that is open at that
      // moment.
      const upper = till.page.locator('.modal-overlay.show').last();
      // The exact name is needed because short names are part of longer ones: '[500]' must not
      // touch '+500'. If several buttons share a name, the first one is taken, since Playwright
      // refuses a click on more than one match.
      if (touched) await upper.getByRole('button', { name: touched, exact: true }).first().click();
      else if (step.startsWith('#')) await till.page.click(step, { force: true });
      else if (/^(Backspace|Enter|Tab|Numpad\w+)$/.test(step)) await till.press(step);
      else if (step === 'a double touch') await till.page.dblclick('#paymentPayBtn', { force: true });
      else if (step === 'a scan') await till.scan('4870004110251');
      else if (step === 'a code by the cable') await till.push('scanner:code', { code: '4870004110251' });
      else await till.type(step);
    }
    // Passing the result through JSON text lets one call of replaceNbsp reach all strings inside
    // an array, so the table can use ordinary spaces in sums such as '1 520₸'. Parsing brings back
    // booleans and arrays, which toEqual compares by content.
    expect(JSON.parse(replaceNbsp(JSON.stringify(await till.run(shown))))).toEqual(meant);
  },
);

test('a weight can be typed while a scanner on a serial port reads the barcode of its bag again and again', async () => {
  await openWindow(`${cartScript(900, 'кг')}; openQtyModalForItem(null, 0)`);
  // An empty text is a round in which only the scanner speaks. The seven rounds type 1, a point, 2
  // and 5, with a scan before each of them and three extra scans in between.
  for (const key of ['', '1', '.', '', '2', '', '5']) {
    // The scan comes before the key on purpose. If it ended the number being typed, the next digit
    // would start a new one and the field would finish with 5 or another fragment instead of 1.25.
    await till.push('scanner:code', { code: '4870004110251' });
    await till.pass(600);
    await till.type(key);
  }
  expect(await till.value('qtyInput')).toBe('1.25');
});

/**
 * Used in two ways: typed very quickly as digits and followed by Enter, like a scanner that acts
 * as a keyboard, or sent as one message by the 'cable' step.
 */
const BOTTLE_BARCODE = '4870004110250';
/** The payment window opens late, because F12 waits for a scan that is still being looked up. */
const slowPaymentScript = `${cartScript(1500)}; searchInput.focus(); addEventListener('keydown',
  () => awaitBeforePayment(new Promise((end) => setTimeout(end, 1500))), { capture: true, once: true })`;
/**
 * The payment cases in cash expect this full sentence. The mixed payment cases expect only its
 * first part, without the hint about the button, so the two texts are kept apart in the table.
 */
const RETYPE_NOTICE = 'Наберите сумму заново или нажмите «БЕЗ СДАЧИ»';

// Keys: texts, each with a pause in milliseconds. Digits are typed one by one, with this pause after each.
// "cable" is a scan from the serial port, an id is a button to touch. The outcome is the received sum of the
// sale, or the notice if nothing was sold.
// biome-ignore format: a table
const paymentCases: [name: string, open: string, keys: [text: string, pause: number][], outcome: string | number][] = [
  ['Enter very soon after the sum', paymentScript(1500), [['200', 150], ['0', 40], ['Enter', 0]], 2000],
  ['three quickly typed digits', paymentScript(1500), [['500', 70], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ["the next customer's bottle, scanned right after the sum", paymentScript(1500), [['2000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['a bottle, scanned right after a sum that has replaced the exact one', `${paymentScript(1500)}; setExactAmount()`, [['2000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['two sums typed behind each other, which are too large together', paymentScript(1500), [['2000', 150], ['', 500], ['15000', 150], ['Enter', 0]], RETYPE_NOTICE],
  ['a bottle, scanned right after the cash part of a mixed payment', paymentScript(1400, 'mixed'), [['1000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Enter', 0]], 'Наберите сумму заново'],
  ['the same, then Tab to the card part', paymentScript(1400, 'mixed'), [['1000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Tab', 200], ['Enter', 0]], 'Наберите сумму заново'],
  ['the same, then the whole sum by card', paymentScript(1400, 'mixed'), [['1000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Tab', 200], ['1400', 150], ['Enter', 0]], 0],
  ['a serial scan while the cashier types the sum', paymentScript(1500), [['2', 200], ['cable', 200], ['000', 150], ['Enter', 0]], 2000],
  ['a sum typed right after a scan', paymentScript(1500), [[BOTTLE_BARCODE, 5], ['Enter', 200], ['2000', 100], ['Enter', 0]], 2000],
  ['a sum typed again after a scan', paymentScript(400), [['500', 150], ['', 600], [BOTTLE_BARCODE, 5], ['Enter', 300], ['500', 100], ['Enter', 0]], 500],
  ['a label of the shop, scanned some time after the sum', paymentScript(1500), [['2000', 150], ['', 800], ['2587990717', 8], ['Enter', 1500], ['Enter', 0]], 2000],
  ['a short code, scanned right after the sum', paymentScript(400), [['500', 150], ['', 100], ['4821', 5], ['Enter', 1500], ['Enter', 0]], RETYPE_NOTICE],
  ['only a scanned bottle', paymentScript(1500), [[BOTTLE_BARCODE, 5], ['Enter', 900], ['Enter', 0]], 1500],
  ['two sums that look like a barcode together', paymentScript(2480), [['1000', 150], ['#paymentPayBtn', 600], ['3480', 150], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['a 0 for a sum that was touched', paymentScript(1500), [['200', 150], ['#receivedInput', 600], ['0', 150], ['Enter', 0]], RETYPE_NOTICE],
  ['a 0 for a banknote', `${paymentScript(1500)}; setPaymentQuickAmount(200)`, [['0', 150], ['Enter', 0]], RETYPE_NOTICE],
  ['five quickly typed digits', paymentScript(1500), [['12000', 45], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['a sum typed before F12', `${cartScript(1777)}; searchInput.focus()`, [['2000', 150], ['F12', 300], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['a single digit typed before F12', `${cartScript(1777)}; clearProductSearch(); searchInput.focus()`, [['3', 150], ['F12', 300], ['Enter', 900]], 1777],
  ['a phone number typed before F12', `${cartScript(1777)}; searchInput.focus()`, [['87014445566', 150], ['F12', 300], ['Enter', 900]], 1777],
  ['a sum typed before the window has opened', slowPaymentScript, [['F12', 300], ['2000', 150], ['', 2000], ['Enter', 0]], RETYPE_NOTICE],
  ['the same, confirmed with Enter', slowPaymentScript, [['F12', 300], ['2000', 150], ['Enter', 300], ['Enter', 2000], ['Enter', 0]], RETYPE_NOTICE],
  ['a bottle scanned before the window has opened', slowPaymentScript, [['F12', 300], [BOTTLE_BARCODE, 5], ['Enter', 2000], ['Enter', 0]], 1500],
  ['only a bottle from a slow scanner', paymentScript(1500), [[BOTTLE_BARCODE, 120], ['Enter', 900], ['Enter', 0]], 1500],
];

test.each(paymentCases)(
  'Enter pays the right sum, or the till asks to type the sum again: %s',
  async (_, open, keys, outcome) => {
    // The script may fill the search field's cart or delay F12, but no key of the case is pressed
    // until it has finished.
    await openWindow(open);
    // Wait until the notices of the case before have disappeared.
    await till.pass(8000);
    // The till also asks for other paths, such as the current shift, so requests are filtered
    // before they are counted.
    const isSaleRequest = ({ path }: { path: string }) => path === '/api/pos/sale';
    // The list of requests grows over all cases, because the till is shared. Remembering the count
    // allows the check at the end to look at new sales only: with 3 sales before, slice(3) leaves
    // those of this case.
    const salesBefore = till.asked.filter(isSaleRequest).length;
    // The pause has two meanings. For digits it follows each digit, so ['2000', 150] takes about
    // 600 ms and a barcode with 5 takes about 65 ms. For anything else it is waited once, after
    // the action. These gaps are what separates a typing cashier from a scanner in the table, so
    // changing them changes the case.
    for (const [text, pause] of keys) {
      // Only the first character decides. Sums and barcodes start with a digit, whereas key names
      // such as 'F12' start with a letter and go to the other branch.
      if (/^\d/.test(text)) await till.type(text, pause);
      else {
        // The forced click skips Playwright's checks of whether the element can be clicked, so a
        // touch on a pay button that is disabled or covered still goes ahead. An empty text
        // matches none of these three branches and is simply a wait.
        if (text.startsWith('#')) await till.page.click(text, { force: true });
        else if (text === 'cable') await till.push('scanner:code', { code: BOTTLE_BARCODE });
        else if (text) await till.press(text);
        await till.pass(pause);
      }
    }
    // The last key often has a pause of 0, so a sale that it starts gets a little time to reach
    // the list of requests.
    await till.pass(100);
    const newSales = till.asked.filter(isSaleRequest).slice(salesBefore);
    // Comparing whole lists also checks the number of sales: 2000 means exactly one request with
    // that sum, so a second Enter must not sell twice, and a notice means no request at all. The
    // typeof test matters for the outcome 0, where the card pays everything: a plain truth test
    // would treat it as no sale.
    expect(newSales.map(({ body }) => (body as { received: number }).received)).toEqual(
      typeof outcome === 'number' ? [outcome] : [],
    );
    // An empty list of sales alone would also fit a till that ignored the keys, so the cashier
    // must have been told what to do as well.
    if (typeof outcome === 'string') expect(await till.toasts()).toContain(outcome);
  },
);
