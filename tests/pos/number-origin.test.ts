/**
 * In every window the next digit or banknote replaces a number that the till itself has put into the field.
 */
import { beforeAll, expect, test } from 'vitest';
import { line } from './goods.ts';
import { replaceNbsp, type Till } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();
let till: Till;

const shift = { id: 1, opened_at: '2026-12-17T09:00:00', expected_cash: 1000 };
const rules = {
  pos_allow_discount: true,
  pos_max_discount_percent: 50,
  pos_skip_salary_step: true,
  loyalty: { enabled: true, max_bonus_payment_percent: 100 },
};

beforeAll(async () => {
  till = await tills.open('online', {
    data: { storeSettings: rules },
    server: {
      '/api/shift/current': { body: { success: true, shift } },
      '/api/pos/sale': { status: 400, body: { success: false, error: 'Нет остатка' } },
    },
  });
  await till.run('currentShift = { id: 1, opened_at: "", expected_cash: 1000 }');
});

const cartScript = (price: number, unit = 'шт.') =>
  `cart = [${JSON.stringify({ ...line(1, { price, quantity: 1 }), unit })}]; renderCart()`;
const paymentScript = (price: number, method = 'cash') =>
  `${cartScript(price)}; openPaymentModal(); selectPaymentMethod('${method}')`;
const repaymentScript = `await openDebtPaymentModal(); selectDebtCustomer({ id: 1, name: 'Роза', current_debt: 690 })`;
const READ_MIXED_SUMS = '[mixedCashInput.value, mixedCardInput.value, paymentChange.textContent]';
const READ_CHANGE = 'paymentChange.textContent';
const READ_DEBT_CHANGE = 'debtPaymentChange.textContent';
const bonusScript = `${paymentScript(730)}; loyaltyMember = { id: 1, balance: 300 }; loyaltySetBonusSpend(50); openLoyaltySpendModal()`;
const weightScript = `${cartScript(500, 'кг')}; openQtyModalForItem(null, 0)`;
const countedNotesScript = `cart = []; await showCloseShiftModal();
  switchShiftTab('bills'); billStep(500, 3); switchShiftTab('amount')`;
const salaryScript = `cart = []; storeSettings.pos_skip_salary_step = false; await showCloseShiftModal();
  storeSettings.pos_skip_salary_step = true`;
const deliveryScript = `await showDeliveryModal(); switchDeliveryView('new'); showDeliveryPart('recipient')`;
const refundScript = `currentHistorySaleId = 1; currentHistorySaleData = {};
  currentSaleItems = [{ product_id: 1, quantity: 3, price: 100 }, { product_id: 2, quantity: 1.5, price: 100, unit: 'кг' },
    { product_id: 3, quantity: 2, price: 100, unit: 'кг' }];
  await openRefundModal(); refundSelectAll(); openRefundNumpad(0)`;

// Steps: a text in square brackets is a button to touch, an id is a field to touch. Other texts are typed.
// biome-ignore format: a table
const typingCases: [name: string, open: string, steps: string[], shown: string, meant: unknown][] = [
  ['an exact sum, then a note', paymentScript(730), ['[БЕЗ СДАЧИ]', '[+5 000]'], READ_CHANGE, '4 270₸'],
  ['the same with a scan in between', paymentScript(730), ['[БЕЗ СДАЧИ]', 'a scan', '[+5 000]'], READ_CHANGE, '4 270₸'],
  ['a note before a try by card, and one after it', paymentScript(1350), ['[+2 000]', '[Безналичная]', '[Наличная]', '[+5 000]'], READ_CHANGE, '3 650₸'],
  ['notes, then a typed sum', paymentScript(480), ['[+500]', '[+500]', '2000'], READ_CHANGE, '1 520₸'],
  ['a sum behind another one', paymentScript(480), ['5000', '10000'], '[receivedInput.value, paymentPayBtn.disabled]', ['0', true]],
  ['an exact part of a mixed payment, then a typed one', paymentScript(1400, 'mixed'), ['#mixedCardHalf', '900', '#mixedCashHalf', '1000', '[БЕЗ СДАЧИ]', '2000'], READ_MIXED_SUMS, ['2000', '900', '1 500₸']],
  ['a part typed anew after a look at the other', paymentScript(1400, 'mixed'), ['1000', '#mixedCardHalf', '600', '#mixedCashHalf', '900'], READ_MIXED_SUMS, ['900', '600', '100₸']],
  ['a part that grows too long', paymentScript(1400, 'mixed'), ['1000', '1500'], '[mixedCashInput.value, mixedCardInput.value, paymentPayBtn.disabled]', ['0', '', true]],
  ['the typed part of an exact payment, typed anew', paymentScript(1400, 'mixed'), ['500', '[БЕЗ СДАЧИ]', '400'], READ_MIXED_SUMS, ['400', '900', '0₸']],
  ['a part that is touched and typed anew', paymentScript(1400, 'mixed'), ['500', '#mixedCashHalf', '400'], READ_MIXED_SUMS, ['400', '1000', '0₸']],
  ['a note whose change the card makes', paymentScript(1400, 'mixed'), ['1000', '#mixedCardHalf', '500'], READ_MIXED_SUMS, ['1000', '500', '100₸']],
  ['a note that is enough once bonuses are spent', `loyaltyMember = { id: 1, balance: 300 }; ${paymentScript(1400, 'mixed')}`, ['1000', '#mixedCardHalf', '300', '[Все 300]'], READ_MIXED_SUMS, ['1000', '300', '200₸']],
  ['a whole debt, then a note', repaymentScript, ['[Под расчёт (вся сумма долга)]', '[+5 000]'], READ_DEBT_CHANGE, '4 310₸'],
  ['a note for a debt, then a typed sum', repaymentScript, ['[+5 000]', '10000'], READ_DEBT_CHANGE, '9 310₸'],
  ['a discount of the receipt', `${cartScript(500)}; cartDiscountPercent = 5; openCartDiscountModal()`, ['7'], 'cartDiscountInput.value', '7'],
  ['a discount of a line', `${cartScript(500)}; itemDiscounts = { 1: 10 }; openItemDiscountModal(0)`, ['0'], 'itemDiscountInput.value', '0'],
  ['bonuses', bonusScript, ['20'], 'loySpendInput.value', '20'],
  ['a quick weight, then a typed one', weightScript, ['[0.5]', '0.7'], 'qtyInput.value', '0.7'],
  ['a quick weight that is continued', weightScript, ['[1]', '.25'], 'qtyInput.value', '1.25'],
  ['a quick weight, then one without its 0', weightScript, ['[0.5]', '.7'], 'qtyInput.value', '.7'],
  ['the same of a weight to return', `${refundScript}; openRefundNumpad(1)`, ['.5'], 'numpadDisplay.value', '0.5'],
  ['the same of a whole weight', `${refundScript}; openRefundNumpad(2)`, ['.5'], 'numpadDisplay.value', '0.5'],
  ['a quantity without its Enter, then the next goods and theirs', weightScript, ['3', 'a scan', '0.5'], 'qtyInput.value', '0.5'],
  ['a price that a scan follows', `${cartScript(500)}; openChangePriceModal(0)`, ['550', 'a scan', '620'], 'changePriceInput.value', '620'],
  ['the same, and only its last 0 was missing', `${cartScript(500)}; openChangePriceModal(0)`, ['55', 'a scan', '0'], 'changePriceInput.value', '550'],
  ['the price of a universal product and a code by the cable', 'openUniversalProductModal()', ['550', 'a code by the cable', '620'], 'universalPriceInput.value', '620'],
  ['cash that a scan follows', 'await openCashOpsModal()', ['150', 'a scan', '250'], 'cashOpsAmount.value', '250'],
  ['a salary that a scan follows', salaryScript, ['5000', 'a scan', '7000'], 'salaryAmountInput.value', '7 000'],
  ['notes that a scan follows', `${countedNotesScript}; switchShiftTab('bills')`, ['4', 'a scan', '5'], 'bill_500.value', '5'],
  ['cash received and a code by the cable', paymentScript(480), ['200', 'a code by the cable', '1000'], READ_CHANGE, '520₸'],
  ['Tab between the parts of a payment', paymentScript(1040, 'mixed'), ['500', 'Tab', '540'], '[mixedCashInput.value, mixedCardInput.value]', ['500', '540']],
  ['a card’s part that is erased to type it anew', paymentScript(2190, 'mixed'), ['2000', 'Tab', 'Backspace', 'Backspace', 'Backspace'], '[mixedCashInput.value, paymentPayBtn.disabled]', ['2000', true]],
  ['Tab from a sum to its comment', 'await openCashOpsModal()', ['500', 'Tab', '2'], '[cashOpsAmount.value, cashOpsComment.value]', ['500', '2']],
  ['decimals of a piece', `${cartScript(500)}; openQtyModalForItem(null, 0)`, ['1', '.', '5'], 'qtyInput.value', '1'],
  ['counted notes, then a typed sum', countedNotesScript, ['1550'], 'closingCashInput.value', '1 550'],
  ['a typed sum after a look at the notes', countedNotesScript, ['1550', '[КУПЮРЫ]', '[СУММА]', '1650'], 'closingCashInput.value', '1 650'],
  ['what a delivery costs', deliveryScript, ['[500]', '#deliveryCostInput', '700'], 'deliveryCostInput.value', '700'],
  ['cash typed anew after a try that has failed', paymentScript(1400), ['5000', 'Enter', '2000'], READ_CHANGE, '600₸'],
  ['a double touch on «ОПЛАТА» that has failed, then a note', paymentScript(1500), ['5000', 'a double touch', '[+5 000]'], READ_CHANGE, '3 500₸'],
  ['too little, told by Enter, then the whole sum', paymentScript(1500), ['200', 'Enter', '2000'], READ_CHANGE, '500₸'],
  ['too little, told by a touch, then the rest of it', paymentScript(1500), ['20', '#paymentPayBtn', '00'], READ_CHANGE, '500₸'],
  ['too little, then a note', paymentScript(1500), ['500', 'Enter', '[+2 000]'], READ_CHANGE, '1 000₸'],
  ['too little, then one digit less', paymentScript(1500), ['1000', 'Enter', 'Backspace'], 'receivedInput.value', '100'],
  ['the same, with a scan behind it', deliveryScript, ['#deliveryCostInput', '75', 'a scan'], '[deliveryCostInput.value, deliveryCartTotal.textContent]', ['75', '75 ₸']],
  ['the same, typed again later', deliveryScript, ['#deliveryCostInput', '700', '#deliveryAddress', '#deliveryCostInput', '500'], 'deliveryCostInput.value', '500'],
  ['the same, erased first', deliveryScript, ['#deliveryCostInput', '700', '#deliveryCostInput', 'Backspace', '500'], 'deliveryCostInput.value', '500'],
  ['more bonuses than he has', bonusScript, ['3000', 'Backspace', '250'], 'loySpendInput.value', '250'],
  ['more pieces than there are to return', refundScript, ['5', '2'], 'numpadDisplay.value', '2'],
  ['more than there is to return, then less', `${refundScript}; openRefundNumpad(1)`, ['2.00', '0.5'], 'numpadDisplay.value', '0.5'],
  ['a weight that the scales show a little heavier now', `${refundScript}; openRefundNumpad(1)`, ['1', '.5', '2'], 'numpadDisplay.value', '1.52'],
  ['nothing of a row, confirmed by a touch on its old quantity', refundScript, ['0', '#refundItemsList [data-index="0"]'], 'refundNumpadPopup.hidden', true],
  ['a percent with a 0 too many, then the right one', `${cartScript(500)}; openCartDiscountModal()`, ['150', '15'], 'cartDiscountInput.value', '15'],
  ['a sum from the number block without Num Lock', paymentScript(150), ['Numpad2', 'Numpad0', 'Numpad0', 'NumpadDecimal', 'Numpad5'], 'receivedInput.value', '200.5'],
  ['pieces to return, then another row', refundScript, ['1', '#refundItemsList [data-index="1"]'], 'document.querySelector("#refundItemsList b").textContent', '1'],
];

const openWindow = (script: string) =>
  till.run(`(async () => {
    for (const left of document.querySelectorAll('.modal-overlay.show')) left.classList.remove('show');
    loyaltyMember = null; itemDiscounts = {}; cartDiscountPercent = 0;
    ${script};
  })()`);

test.each(typingCases)(
  'touches, typed digits and scans give the right number: %s',
  async (_, open, steps, shown, meant) => {
    await openWindow(open);
    for (const step of steps) {
      await till.pass(700);
      const touched = /^\[(.+)\]$/.exec(step)?.[1];
      const upper = till.page.locator('.modal-overlay.show').last();
      if (touched) await upper.getByRole('button', { name: touched, exact: true }).first().click();
      else if (step.startsWith('#')) await till.page.click(step, { force: true });
      else if (/^(Backspace|Enter|Tab|Numpad\w+)$/.test(step)) await till.press(step);
      else if (step === 'a double touch') await till.page.dblclick('#paymentPayBtn', { force: true });
      else if (step === 'a scan') await till.scan('4870004110251');
      else if (step === 'a code by the cable') await till.push('scanner:code', { code: '4870004110251' });
      else await till.type(step);
    }
    expect(JSON.parse(replaceNbsp(JSON.stringify(await till.run(shown))))).toEqual(meant);
  },
);

test('a weight can be typed while a scanner on a serial port reads the barcode of its bag again and again', async () => {
  await openWindow(`${cartScript(900, 'кг')}; openQtyModalForItem(null, 0)`);
  for (const key of ['', '1', '.', '', '2', '', '5']) {
    await till.push('scanner:code', { code: '4870004110251' });
    await till.pass(600);
    await till.type(key);
  }
  expect(await till.value('qtyInput')).toBe('1.25');
});

const BOTTLE_BARCODE = '4870004110250';
/** The payment window opens late, because F12 waits for a scan that is still being looked up. */
const slowPaymentScript = `${cartScript(1500)}; searchInput.focus(); addEventListener('keydown',
  () => awaitBeforePayment(new Promise((end) => setTimeout(end, 1500))), { capture: true, once: true })`;
const RETYPE_NOTICE = 'Наберите сумму заново или нажмите «БЕЗ СДАЧИ»';

// Each text has a pause in milliseconds. Digits are typed one by one, with this pause after each of them.
// biome-ignore format: a table
const paymentCases: [name: string, open: string, keys: [text: string, pause: number][], outcome: string | number][] = [
  ['Enter right behind the sum', paymentScript(1500), [['200', 150], ['0', 40], ['Enter', 0]], 2000],
  ['three quick digits', paymentScript(1500), [['500', 70], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ["the next customer's bottle right behind the sum", paymentScript(1500), [['2000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['the same behind an exact sum', `${paymentScript(1500)}; setExactAmount()`, [['2000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['a sum that has grown too long', paymentScript(1500), [['2000', 150], ['', 500], ['15000', 150], ['Enter', 0]], RETYPE_NOTICE],
  ['the same of a mixed payment', paymentScript(1400, 'mixed'), [['1000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Enter', 0]], 'Наберите сумму заново'],
  ['the same, and on to the card', paymentScript(1400, 'mixed'), [['1000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Tab', 200], ['Enter', 0]], 'Наберите сумму заново'],
  ['the same, and the card takes it all', paymentScript(1400, 'mixed'), [['1000', 150], [BOTTLE_BARCODE, 5], ['Enter', 900], ['Tab', 200], ['1400', 150], ['Enter', 0]], 0],
  ['goods that the cable reads while she types', paymentScript(1500), [['2', 200], ['cable', 200], ['000', 150], ['Enter', 0]], 2000],
  ['a sum right behind a bottle', paymentScript(1500), [[BOTTLE_BARCODE, 5], ['Enter', 200], ['2000', 100], ['Enter', 0]], 2000],
  ['a sum typed again after a bottle', paymentScript(400), [['500', 150], ['', 600], [BOTTLE_BARCODE, 5], ['Enter', 300], ['500', 100], ['Enter', 0]], 500],
  ['a sum with a label of the shop behind it', paymentScript(1500), [['2000', 150], ['', 800], ['2587990717', 8], ['Enter', 1500], ['Enter', 0]], 2000],
  ['a sum right before a short code', paymentScript(400), [['500', 150], ['', 100], ['4821', 5], ['Enter', 1500], ['Enter', 0]], RETYPE_NOTICE],
  ['a bottle alone', paymentScript(1500), [[BOTTLE_BARCODE, 5], ['Enter', 900], ['Enter', 0]], 1500],
  ['two sums that make a barcode', paymentScript(2480), [['1000', 150], ['#paymentPayBtn', 600], ['3480', 150], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['five quick digits', paymentScript(1500), [['12000', 45], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['a sum before F12', `${cartScript(1777)}; searchInput.focus()`, [['2000', 150], ['F12', 300], ['Enter', 900], ['Enter', 0]], RETYPE_NOTICE],
  ['a stray digit before F12', `${cartScript(1777)}; clearProductSearch(); searchInput.focus()`, [['3', 150], ['F12', 300], ['Enter', 900]], 1777],
  ['a phone number before F12', `${cartScript(1777)}; searchInput.focus()`, [['87014445566', 150], ['F12', 300], ['Enter', 900]], 1777],
  ['a sum before the window has opened', slowPaymentScript, [['F12', 300], ['2000', 150], ['', 2000], ['Enter', 0]], RETYPE_NOTICE],
  ['the same, confirmed', slowPaymentScript, [['F12', 300], ['2000', 150], ['Enter', 300], ['Enter', 2000], ['Enter', 0]], RETYPE_NOTICE],
  ['a bottle before the window has opened', slowPaymentScript, [['F12', 300], [BOTTLE_BARCODE, 5], ['Enter', 2000], ['Enter', 0]], 1500],
  ['the same from a slow scanner', paymentScript(1500), [[BOTTLE_BARCODE, 120], ['Enter', 900], ['Enter', 0]], 1500],
];

test.each(paymentCases)(
  'Enter pays the right sum, or the till asks to type the sum again: %s',
  async (_, open, keys, outcome) => {
    await openWindow(open);
    // Wait until the notices of the case before have disappeared.
    await till.pass(8000);
    const isSaleRequest = ({ path }: { path: string }) => path === '/api/pos/sale';
    const salesBefore = till.asked.filter(isSaleRequest).length;
    for (const [text, pause] of keys) {
      if (/^\d/.test(text)) await till.type(text, pause);
      else {
        if (text.startsWith('#')) await till.page.click(text, { force: true });
        else if (text === 'cable') await till.push('scanner:code', { code: BOTTLE_BARCODE });
        else if (text) await till.press(text);
        await till.pass(pause);
      }
    }
    await till.pass(100);
    const newSales = till.asked.filter(isSaleRequest).slice(salesBefore);
    expect(newSales.map(({ body }) => (body as { received: number }).received)).toEqual(
      typeof outcome === 'number' ? [outcome] : [],
    );
    if (typeof outcome === 'string') expect(await till.toasts()).toContain(outcome);
  },
);
