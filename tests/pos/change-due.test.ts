/**
 * Which sums stand beside the total. The cashier hands out the largest number on the screen, so it must be
 * right.
 */
import { expect, test } from 'vitest';
import { localSale, MILK_BARCODE, openCard, openHistory, visibleTexts } from './history-till.ts';
import type { ShiftTill } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

/**
 * The said list keeps old notices, so a text that was said before ends the wait at once. Whoever
 * expects the same notice twice must empty said in between.
 */
const waitForNotice = (till: ShiftTill, text: string) =>
  till.until(`said.some((one) => one.includes(${JSON.stringify(text)}))`);
/**
 * Windows can lie on top of each other, so this takes the last visible match in the page. The text
 * may be just a part of the label.
 */
const pressButton = (till: ShiftTill, text: string) =>
  till.page.locator('.modal-overlay.show button:visible', { hasText: text }).last().click();

/** The received sum, the change, and the change in large digits. */
async function shownSums(till: ShiftTill): Promise<string[]> {
  // A hidden change reads as an empty string, so leftover text in the hidden element can't pass
  // for a change that is on the screen.
  const due = (await till.isShown('changeDueAmount')) ? await till.text('changeDueAmount') : '';
  return [await till.text('receivedAmount'), await till.text('changeAmount'), due];
}

/**
 * Needs an empty receipt, because it waits for exactly one line. The milk costs 480 ₸, so 1 000 ₸
 * received leaves 520 ₸ of change on the screen when this returns.
 */
async function sellWithChange(till: ShiftTill): Promise<void> {
  await till.scan(MILK_BARCODE);
  await till.until('cart.length === 1');
  await till.run('openPaymentModal(); setPaymentQuickAmount(1000); completeSale()');
  expect(await shownSums(till)).toEqual(['1 000', '520', '520 ₸']);
  // The notice of an earlier refund also names a sum to hand out, so it must be gone.
  expect((await till.toasts()).join()).not.toContain('Возврат');
}

async function repayDebt(till: ShiftTill, amount: string): Promise<void> {
  await till.run('openDebtPaymentModal()');
  await pressButton(till, 'Бакытжан Сеитов');
  await till.type(amount);
  await till.pass(1000);
  await pressButton(till, 'ПОГАСИТЬ');
  await waitForNotice(till, 'Долг погашен');
}

/**
 * The receipt is a piece of text that identifies the card: '10001' for a sale with a number of the
 * shop, 'OFF-' for the sale that is stored on this computer.
 */
async function refundReceipt(till: ShiftTill, receipt: string): Promise<void> {
  await till.page.click('#historyTab');
  await openCard(till, receipt);
  await till.page.click('#btnOpenRefund');
  await till.page.getByText('Вернуть всё').click();
  await till.page.click('#refundSubmitBtn');
  await waitForNotice(till, 'Возврат');
  await till.run(`closeHistoryModal()`);
}

async function moveCash(till: ShiftTill, mode: 'in' | 'out', notice: string): Promise<void> {
  await till.run(`openCashOpsModal().then(() => { setCashOpsMode('${mode}'); cashOpsNumpad('9') })`);
  await till.page.click('#cashOpsSubmitBtn');
  await waitForNotice(till, notice);
}

const NO_SUMS = ['0', '0', ''];

/**
 * Ways to move money other than a sale, and a receipt that begins without a scan. The third value lists the
 * sums that are shown afterwards. If it is missing, no sums are shown. The customer owes 4 350 ₸.
 */
const moneyMoves: [string, (till: ShiftTill) => Promise<unknown>, string[]?][] = [
  ['a repayment without change', (till) => repayDebt(till, '1000'), ['1 000', '0', '']],
  [
    'a repayment that is cancelled',
    async (till) => {
      await till.run('showHistoryModal()');
      // This is the repayment that the first entry of the table booked, so the order of the
      // entries matters. Cancelling it raises the debt from 3 350 back to 4 350 ₸, and that is why
      // the next entry gets 650 ₸ of change from 5 000 ₸.
      await till.page.locator('[data-dp-id="1"]').click();
      await till.until('currentDebtPaymentData');
      for (const key of ['Отменить', 'Ошиблись суммой', 'Отменить погашение']) await pressButton(till, key);
      await till.until('currentDebtPaymentData?.cancelled');
      await till.run('closeDebtCancelModal(); closeHistoryModal()');
    },
  ],
  ['a repayment with change', (till) => repayDebt(till, '5000'), ['5 000', '650', '650 ₸']],
  ['a refund', (till) => refundReceipt(till, '10001')],
  ['a refund that stays on this computer', (till) => refundReceipt(till, 'OFF-')],
  [
    'the payment of a delivery',
    async (till) => {
      const items = [{ product_id: 1, quantity: 2, price: 480 }];
      await till.cashier.post('/api/pos/delivery/create', { recipient_name: 'Гульнара', items });
      await till.run('showDeliveryModal()');
      await pressButton(till, 'Принять оплату');
      await till.press('Shift');
      await pressButton(till, 'ОПЛАТА');
      await waitForNotice(till, 'Заказ оплачен');
      await till.run('closeDeliveryModal()');
    },
  ],
  ['cash that comes in', (till) => moveCash(till, 'in', 'Внесено')],
  ['cash that goes out', (till) => moveCash(till, 'out', 'Изъято')],
  [
    'a salary',
    async (till) => {
      await till.page.click('#shiftTab');
      await till.until(`closeShiftModal.classList.contains('show')`);
      await till.run(`salaryNumpadPress('9'); submitSalaryAndNext()`);
      await waitForNotice(till, 'Зарплата 9 ₸ изъята');
      await till.run('closeCloseShiftModal()');
    },
  ],
  [
    'a typed price',
    async (till) => {
      await till.run(`openUniversalProductModal(); universalNumpadPress('300'); addUniversalProduct()`);
      expect(await till.text('totalAmount')).toBe('300 ₸');
      // The next move sells again and waits for a single line, so the typed product must not stay
      // on the receipt.
      await till.run('cart = []; renderCart()');
    },
  ],
  [
    'a repayment that stays on this computer',
    async (till) => {
      const customers = [{ id: 1, name: 'Бакытжан Сеитов', current_debt: 500 }];
      // Nothing sets the page online again, so this move has to be the last one. The replaced host
      // names a debt of 500 ₸, and 1 000 ₸ received leaves 500 ₸ to hand out.
      await till.run(`DesktopBridge.saveOfflineDebtPayment = async () => ({ success: true });
        DesktopBridge.getCustomersWithDebtOffline = async () => (${JSON.stringify({ success: true, customers })});
        setOnlineStatus(false)`);
      await repayDebt(till, '1000');
    },
    ['1 000', '500', '500 ₸'],
  ],
];

test('the change of a sale disappears as soon as other money moves', {
  timeout: 300_000,
}, async () => {
  const till = await openHistory(tills, { desktop: true, local: [localSale(1)] });
  await till.run('closeHistoryModal()');
  const seenSums: Record<string, unknown> = {};
  for (const [name, move] of moneyMoves) {
    // A notice with the same wording from an earlier move would end the wait of this move too
    // soon.
    await till.run('said.length = 0');
    await sellWithChange(till);
    await till.pass(3000);
    await move(till);
    // The names of windows that are still open join the sums, so a move that leaves a window open
    // fails the comparison too.
    seenSums[name] = [...(await shownSums(till)), ...(await till.openWindows())];
  }
  expect(seenSums).toEqual(Object.fromEntries(moneyMoves.map(([name, , own = NO_SUMS]) => [name, own])));
});

test('goods that are scanned ahead leave the change visible, marked as that of the previous customer', async () => {
  const till = await openHistory(tills, { desktop: true });
  await till.run('closeHistoryModal()');
  const shownTotals = () => visibleTexts(till, '.totals > :not(.total-label)');
  const previousChange = 'СДАЧА ПРОШЛОМУ ПОКУПАТЕЛЮ 520 ₸';
  const scanMilk = async (count: number) => {
    await till.scan(MILK_BARCODE);
    await till.until(`cart[0]?.quantity === ${count}`);
  };
  const sellAndScanAhead = async () => {
    await till.pass(500);
    await sellWithChange(till);
    // The cashier already had the next products in hand, and scans them before looking at the change.
    for (const count of [1, 2]) {
      await till.pass(1500);
      await scanMilk(count);
      expect(await shownTotals()).toEqual([previousChange, `${count * 480} ₸`]);
    }
  };
  await sellAndScanAhead();
  await till.run('holdCurrentReceipt()');
  expect(await shownTotals()).toEqual(['ПОЛУЧЕНО 0 СДАЧА 0', '0']);

  await sellAndScanAhead();
  await till.pass(3000);
  await repayDebt(till, '1000');
  // With goods on the receipt, a repayment without change shows no received sum, unlike the same
  // repayment on an empty receipt in the table above.
  expect(await shownTotals()).toEqual(['ПОЛУЧЕНО 0 СДАЧА 0', '960 ₸']);
  await till.run('said.length = 0');
  await repayDebt(till, '5000');
  // After the first repayment 3 350 ₸ are still owed, so 5 000 ₸ give 1 650 ₸ of change. It
  // replaces the zeros, while the total of the goods stays.
  expect(await shownTotals()).toEqual(['СДАЧА 1 650 ₸', '960 ₸']);
  await till.pass(3000);
  await scanMilk(3);
  expect(await shownTotals()).toEqual(['ПОЛУЧЕНО 0 СДАЧА 0', '1 440 ₸']);
});

test("the change is still shown after the browser's print dialog, which stops the page for ten seconds", async () => {
  const till = await openHistory(tills);
  // The script runs in documents that load after this call, including frames, so a print from a
  // new frame reaches the function on the top page.
  await till.page.addInitScript('window.print = () => top.lookAtPaper()');
  // The declaration with var makes the function reachable through top. It moves the page's clock
  // ahead by ten seconds without a real wait, and keeps the old clock function so that time still
  // runs on from there.
  await till.run(`closeHistoryModal(); var lookAtPaper = () => {
    const before = performance.now;
    performance.now = () => before.call(performance) + 10_000;
    hasPrinted = true;
  }`);
  await sellWithChange(till);
  await till.until('window.hasPrinted');
  await till.scan(MILK_BARCODE);
  await till.until('cart.length === 1');
  expect(await shownSums(till)).toEqual(['1 000', '520', '520 ₸']);
});
