/**
 * Refunds at a practice shop: the customer gets the paid money back, and only once, whatever the connection
 * does.
 */
import { expect, test } from 'vitest';
import { said } from '../../app/receipts/test-paper.ts';
import { withoutTillFields } from '../../app/sync/uploads/refunds.ts';
import { createClient } from '../../practice-shop/client.ts';
import type { Fault } from '../../practice-shop/faults.ts';
import type { Shop } from '../../practice-shop/server.ts';
import {
  type HistoryOptions,
  localSale,
  MILK_BARCODE,
  openCard,
  openHistory,
  visibleTexts,
  waitForHistoryList,
} from './history-till.ts';
import type { ShiftTill } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

/**
 * The helpers below get their tills from this one object. They drive the page as a cashier does,
 * and then compare what the page shows with what the shop has stored.
 */
const tills = useShiftTills();

const REFUND_PATH = '/api/pos/refund';

/**
 * Leaves the refund window open with no goods chosen yet. The receipt may be only a part of the
 * number: 'OFF-' finds OFF-261226-100001. The default 10001 is the first sale that the shop has in
 * these tests.
 */
async function openRefund(till: ShiftTill, receipt = '10001'): Promise<void> {
  await openCard(till, receipt);
  await till.page.click('#btnOpenRefund');
  await till.until(`refundModal.classList.contains('show')`);
}

/** Opens the refund window with all goods chosen. */
async function openFullRefund(options: HistoryOptions, receipt?: string): Promise<ShiftTill> {
  const till = await openHistory(tills, options);
  await openRefund(till, receipt);
  await till.page.getByText('Вернуть всё').click();
  return till;
}

/**
 * Waits for the end of the processing flag, not for success. So it also returns if the refund was
 * refused, failed or never started, and the caller has to check the result.
 */
async function submitRefund(till: ShiftTill, step = 10): Promise<void> {
  await till.page.click('#refundSubmitBtn');
  await till.until('!isProcessingRefund', step);
}

/** Waits until the shop has the request, then lets the page's request reach its timeout. */
async function submitRefundWithoutAnswer(till: ShiftTill): Promise<void> {
  // Counted before the click, because the till may have sent refunds earlier. The clock moves on
  // only when the count has grown. Otherwise the time could pass before the request is on its way.
  const before = till.sent(REFUND_PATH, 'POST');
  await till.page.click('#refundSubmitBtn');
  await expect.poll(() => till.sent(REFUND_PATH, 'POST')).toBeGreaterThan(before);
  await till.pass(30_000);
  await till.until('!isProcessingRefund');
}

/**
 * The two sides of each check: the rows in the shop's database are what was really booked, and
 * localRefunds is what the page itself holds. A refund can be in one of them, in both or in
 * neither.
 */
const bookedRefunds = ({ shop }: ShiftTill) => shop.db.prepare('SELECT * FROM refunds').all();
const localRefunds = (till: ShiftTill) => till.run<Record<string, unknown>[]>('localRefunds');

// The sale is 3 × 480 − 100 = 1 340 ₸ and 530 ₸, together 1 870 ₸. With the fee of 10 % this makes
// 2 057 ₸. 1 000 ₸ of it were cash, so the rest, 1 057 ₸, was paid by card.
test('a partial refund of a mixed payment includes its fee, and is split between cash and card', async () => {
  const till = await openHistory(tills, {
    desktop: true,
    settings: { service_fee_enabled: true },
    sold: [
      {
        method: 'mixed',
        cash: 1000,
        lines: [
          [1, 3, 100],
          [2, 1],
        ],
      },
    ],
  });
  await openRefund(till);
  // Called directly with no line chosen. The till must answer with a message and send nothing,
  // which the count of one request further down confirms.
  await till.run('submitRefund()');
  expect(await till.said()).toContain('Выберите товары для возврата');
  // A touch on the row chooses all three packs, and "Меньше" then takes one off, which leaves two.
  await till.page.locator('.refund-row').first().click();
  await till.page.locator('.refund-row').getByLabel('Меньше').click();
  await till.page.getByRole('button', { name: 'Брак товара' }).click();
  // Two of three packs that cost 1 340 ₸ are 893 ₸, with the fee 982 ₸. Of the sale's 2 057 ₸, 1 057 ₸ were
  // paid by card, so 505 ₸ go back to the card.
  expect(await visibleTexts(till, '.refund-sums .figure')).toEqual([
    'Обслуживание+89 ₸',
    'Наличными477 ₸',
    'Карта505 ₸',
  ]);
  // Both calls run in one script, so the second one starts before the first has an answer. Only
  // one request may reach the shop, or the customer would be paid twice.
  await till.run('submitRefund(); submitRefund()');
  // One pack and the whole second line were not refunded, but the button is disabled all the same:
  // a sale takes one refund.
  await till.until('!historyDetails.hidden && btnOpenRefund.disabled');

  expect(bookedRefunds(till)).toMatchObject([
    { total: 982, cash_amount: 477, card_amount: 505, reason: 'Брак товара' },
  ]);
  expect([till.sent(REFUND_PATH, 'POST'), await till.openWindows()]).toEqual([1, ['historyModal']]);
  expect(await till.text('historyRefundInfo')).toContain('на 982 ₸ (наличными 477 ₸ + картой 505 ₸)');
  expect(await till.said()).toContain('Возврат #1 оформлен на 982 ₸. Выдать наличными 477 ₸');
  expect(await till.spied()).toMatchObject([
    ['printRefundReceipt', { refund_id: 1 }, false, { cashDrawer: true }],
  ]);
  // The till keeps a record of the refund although the shop has booked it. The id of the sale in
  // this record links it to the till's own copy of the sale, which is used below.
  expect(await localRefunds(till)).toMatchObject([{ refund_id: 1, original_sale_id: 1 }]);
  // For a refund that the shop has booked, the till does not ask its host to change the stock. A
  // refund that is made on the till alone does so, as a later test shows.
  expect(await till.hostCalls('updateProductStock')).toEqual([]);

  // Without the connection the till shows its own copy of this sale. It can't be refunded again there.
  const copy = localSale(5, {
    server_sale_id: 1,
    receipt_number: '10001',
    operation_id: undefined,
    synced: 1,
  });
  // The copy has no operation id, so the till can connect it with the refund only through the ids
  // that the shop gave to the sale.
  await till.run(`localSales.push(${JSON.stringify(copy)}); isOnline = false; loadSalesHistory()`);
  await openCard(till, '10001');
  expect(await till.run('btnOpenRefund.disabled')).toBe(true);
});

// The line is 0.35 kg at 480 ₸, which is 168 ₸ in full. A quantity of 0.2 gives 96 ₸, so the total
// tells which quantity the window really uses.
test('the quantity keypad takes touches and typed digits but no scan, and a double touch on it starts no refund', async () => {
  const till = await openFullRefund({
    sold: [{ lines: [[1, 0.35]] }],
    before: ({ db }) => db.exec(`UPDATE sale_items SET unit = 'кг'`),
  });
  const numpad = till.page.locator('#refundNumpadPopup');
  await till.page.click('.refund-quantity');
  for (const key of ['back', '.', '2']) await numpad.locator(`[data-key="${key}"]`).click();
  // The first Enter applies the quantity and closes the keypad. The second one finds no keypad and
  // must not go on to submit the refund.
  for (const _press of ['applies it', 'pays nothing']) await till.press('Enter');
  expect([await till.text('refundTotal'), await numpad.isVisible()]).toEqual(['96 ₸', false]);
  await till.page.click('.refund-quantity');
  // A scanner types digits as a keyboard does. If the keypad took them, the barcode would become
  // the quantity, so the display has to stay at 0.2.
  await till.scan(MILK_BARCODE);
  expect(await till.value('numpadDisplay')).toBe('0.2');
  // This edit is left by a touch outside the keypad, without applying it. The line must keep 0.2,
  // and so the total stays 96 ₸.
  await numpad.locator('[data-key="back"]').click();
  await till.page.click('#refundSaleId');
  expect(await till.text('refundTotal')).toBe('96 ₸');

  // With quantity 0 the line is not refunded.
  await till.page.click('.refund-quantity');
  await till.type('0');
  await till.press('Enter');
  expect(await till.text('refundCount')).toBe('0 из 1');
  // Taking the line back restores the last quantity, 0.2, and not the full 0.35. That would be 168
  // ₸.
  await till.page.getByText('+ Вернуть').click();
  expect(await till.text('refundTotal')).toBe('96 ₸');

  await till.pass(700);
  await till.page.click('.refund-quantity');
  // More than was sold. The quantity is cut to 0.35, so the total checked below is 168 ₸ and not 5
  // × 480 = 2 400 ₸.
  await till.type('5');
  // The first touch closes the keypad, so the second one lands on whatever is under it. Even the
  // separate click on the submit button after the pause of 500 must still be ignored: no
  // processing, nothing booked.
  await numpad.getByText('Применить').dblclick();
  await till.pass(500);
  await till.page.click('#refundSubmitBtn');
  expect([await till.text('refundTotal'), await till.run('isProcessingRefund'), bookedRefunds(till)]).toEqual(
    ['168 ₸', false, []],
  );
  // After a longer pause, a touch on the same button starts the refund.
  await till.pass(500);
  await submitRefund(till);
  expect(bookedRefunds(till)).toHaveLength(1);
});

test('the refund of a delivery says that the delivery cost is not included', async () => {
  // The delivery is written straight into the stored sale: 960 ₸ for goods and 500 ₸ for delivery
  // are 1 460 ₸. The refund must come to 960 ₸, or the delivery cost would be paid out with the
  // goods.
  const till = await openHistory(tills, {
    before: ({ db }) =>
      db.exec(`UPDATE sales SET total = total + 500, sent = json_set(sent, '$.delivery_cost', 500)`),
  });
  await openRefund(till);
  await till.page.getByText('Вернуть всё').click();
  expect(await visibleTexts(till, '#refundTotal, #refundDelivery')).toEqual([
    '960 ₸',
    'Доставка 500 ₸ не входит — наличными её возвращают через «Внос / Вынос»',
  ]);
  await submitRefund(till);
  await till.until('!historyDetails.hidden');
  // After the refund the sale still shows its delivery and its full sum of 1 460 ₸, as the refund
  // does not change them.
  expect(await visibleTexts(till, '.history-sum > div')).toEqual(['Доставка: +500 ₸', '1 460 ₸']);
});

test("an administrator's PIN opens the refund that it was asked for, even if another sale is shown meanwhile", async () => {
  const till = await openHistory(tills, {
    settings: { pos_require_admin_for_actions: true },
    sold: [{}, { lines: [[2, 1]] }],
  });
  await openCard(till, '10001');
  await till.page.click('#btnOpenRefund');
  await till.until(`adminAuthModal.classList.contains('show')`);
  // The card changes to the second sale while the PIN is being asked for. The refund must keep the
  // sale that was open when its button was pressed. If it read the current card, the wrong goods
  // would be paid back.
  await till.run('showSaleDetails(2)');
  await till.type('9999');
  await till.until(`refundModal.classList.contains('show')`);
  await till.page.getByText('Вернуть всё').click();
  await submitRefund(till);
  expect(bookedRefunds(till)).toMatchObject([{ sale_id: 1, total: 960 }]);
});

// In both cases the shop has booked the refund, but the till can't read the answer. It has to find
// out by asking the shop again, and must then finish as after a normal answer: notice, paper and
// cash drawer.
test.each<[Fault, boolean]>([
  ['not-json', false],
  ['head-only', true],
])(
  'if the shop has booked a refund before the fault "%s", the till reports the refund as done (program: %s)',
  async (fault, desktop) => {
    const till = await openFullRefund({ desktop });
    till.shop.misbehave({ path: REFUND_PATH, fault });
    // Some servers may name the register that has sold the goods.
    await till.page.route(`**${REFUND_PATH}/1`, async (route) => {
      // The request goes on to the shop, and only the register name in its real answer is changed.
      // The till must still recognise the refund as its own and not reject it because of the other
      // name.
      const response = await route.fetch();
      const text = await response.text();
      await route.fulfill({
        response,
        body: text.replace('"register_name":"Касса 1"', '"register_name":"Касса 2"'),
      });
    });
    // An answer that is not JSON ends the request at once. With "head-only" the request hangs, so
    // the clock has to be moved to its timeout.
    await (fault === 'head-only' ? submitRefundWithoutAnswer(till) : submitRefund(till));
    expect(bookedRefunds(till)).toHaveLength(1);
    expect(await till.said()).toContain('Возврат #1 оформлен на 960 ₸');
    expect(await till.spied()).toMatchObject([
      ['printRefundReceipt', { refund_id: 1 }, false, { cashDrawer: true }],
    ]);
    // A record that is not marked as synced would wait for an upload, although the shop already
    // has this refund.
    expect((await localRefunds(till)).filter((refund) => !refund.synced)).toEqual([]);
  },
);

test('the refund window stays open until the answer, and a refund that was stored on the till is not booked twice', async () => {
  const till = await openFullRefund({ desktop: true });
  // The answer to the refund is cut off, and the look at the sale fails as well. So the till can't
  // learn whether the refund was booked, and has to store it for a later upload.
  till.shop.misbehave({ path: REFUND_PATH, fault: 'head-only' });
  till.shop.misbehave({ path: '/api/pos/sale/1', fault: 'html-502' });
  // Watches the reload that F5 would cause. Its absence from the list of calls below shows that
  // the key did nothing while the request was open.
  await till.spy('reloadPosInterface');
  await till.page.click('#refundSubmitBtn');
  // From here to the scan, each step tries to close the window or to change its goods while the
  // answer is pending. The window must stay with 960 ₸, since that is what the shop may be
  // booking.
  for (const key of ['Escape', 'F5']) await till.press(key);
  await till.page.locator('#refundModal').getByText('Отмена').click();
  await till.run('removeRefundItem(0)');
  await till.scan(MILK_BARCODE);
  expect((await till.said()).at(-1)).toBe(
    'Товары не приняты — отсканируйте их ещё раз после возврата, во вкладке «Продажи»',
  );
  expect([await till.openWindows(), await till.spied(), await till.text('refundTotal')]).toEqual([
    ['refundModal'],
    [],
    '960 ₸',
  ]);

  // The shop has booked the refund before the page gives up waiting. This is the dangerous order:
  // the till then stores a refund that already exists.
  await expect.poll(() => bookedRefunds(till)).toHaveLength(1);
  await till.pass(30_000);
  await till.until('!isProcessingRefund');
  const refunds = await localRefunds(till);
  expect(refunds).toMatchObject([{ original_sale_id: 1, total: 960, synced: 0 }]);
  // Sends the stored records as an upload would, without the fields that only the till uses. The
  // server must count the record as received, so that the till can let it go, but must not add a
  // second row.
  const { body } = await till.cashier.post('/api/cashier-app/sync-refunds', {
    refunds: refunds.map(({ synced, ...refund }) => withoutTillFields(refund)),
  });
  expect([body.synced_count, bookedRefunds(till).length]).toEqual([1, 1]);
});

/**
 * This answer is readable JSON, but it has a message and no error field. The till must treat it as
 * no answer. A body with an error field is a refusal by the shop, even with status 500, as a test
 * below shows.
 */
const gatewayFault = { fault: 'refuse', status: 504, body: { message: 'Gateway Timeout' } } as const;

// A browser does not store refunds for a later upload, and neither does the program for a sale on
// debt. So the window itself has to keep the refund until the cashier presses the button again.
test.each([
  ['a browser', { desktop: false }, { fault: 'html-502' } as const],
  ['a browser behind a gateway that answers with JSON', { desktop: false }, gatewayFault],
  ['a sale on debt', { desktop: true, sold: [{ method: 'debt' as const }] }, gatewayFault],
])(
  '%s keeps an unanswered refund in its window, and sends it again under the same id',
  async (_, options, fault) => {
    const till = await openFullRefund(options);
    till.shop.misbehave({ path: REFUND_PATH, ...fault, times: 1 });
    // The wait has to start before the click, or the request could be gone already. It is read
    // only at the end, to compare its operation id with the one that was booked.
    const first = till.page.waitForRequest(`**${REFUND_PATH}`);
    await submitRefund(till);
    // The shop may have booked the refund as it was sent, so its goods are fixed now. This call
    // must change nothing, and the total stays 960 ₸.
    await till.run('removeRefundItem(0)');
    expect([(await till.said()).at(-1), await till.text('refundTotal'), await localRefunds(till)]).toEqual([
      'Ответа нет, но возврат мог записаться. Нажмите «Оформить возврат» ещё раз — второго не будет',
      '960 ₸',
      [],
    ]);

    // Closing the window and loading the history anew must not lose the pending refund. Under a
    // new operation id, the shop could not tell the second attempt from another refund.
    await till.press('Escape');
    await till.page.click('#historyTab');
    await waitForHistoryList(till);
    await openRefund(till);
    // Tries once more to change the goods, in the reopened window, and then submits. The booked
    // 960 ₸ and the id of the first request show that the same refund was repeated.
    await till.run('removeRefundItem(0); changeRefundQty(0, -1); submitRefund()');
    const { operation_id } = (await first).postDataJSON();
    expect(bookedRefunds(till)).toMatchObject([{ operation_id, total: 960 }]);
  },
);

/**
 * Sets what the customer still owes at the time of the refund. The sale is 960 ₸: with a debt of
 * 960 nothing is paid out, and with a debt of 500 the customer gets 960 − 500 = 460 ₸.
 */
const debtorOptions = (debt: number) => ({
  sold: [{ method: 'debt' as const }],
  before: ({ db }: Shop) => db.exec(`UPDATE customers SET current_debt = ${debt} WHERE id = 2`),
});

// Each row has the name, the fault, the one notice expected on the next page, the number of
// printed refund receipts and the options of the sale. With "head-only" the shop books the refund,
// with "silence" it does not, so only the first kind prints a paper.
test.each<[string, Fault, string, number, HistoryOptions?]>([
  [
    'was recorded',
    'head-only',
    'Возврат #1 по чеку №10001 записан — выдайте 960 ₸ наличными, если ещё не выдали',
    1,
  ],
  [
    'was subtracted from a debt',
    'head-only',
    'Возврат #1 по чеку №10001 записан — 960 ₸ списано с долга, деньги не выдавайте',
    1,
    debtorOptions(960),
  ],
  [
    'was partly subtracted from a debt',
    'head-only',
    'Возврат #1 по чеку №10001 записан — выдайте 460 ₸ наличными, если ещё не выдали',
    1,
    debtorOptions(500),
  ],
  [
    'went partly to the card',
    'head-only',
    'Возврат #1 по чеку №10001 записан — выдайте 600 ₸ наличными, если ещё не выдали',
    1,
    { sold: [{ method: 'mixed', cash: 600 }] },
  ],
  [
    'must go to the card',
    'head-only',
    'Возврат #1 по чеку №10001 записан — верните 960 ₸ картой, если ещё не вернули',
    1,
    { sold: [{ method: 'card' }] },
  ],
  [
    'never reached the shop',
    'silence',
    'Возврат по чеку №10001 на 960 ₸ не записан — оформите его заново',
    0,
  ],
  [
    'was made at the next till',
    'silence',
    'Возврат по чеку №10001 на 960 ₸ не записан: по этому чеку оформлен другой',
    0,
  ],
])(
  'if the page is closed during a refund that %s, the next page reports this once',
  async (how, fault, told, papers, options = {}) => {
    const till = await openFullRefund(options);
    till.shop.misbehave({ path: REFUND_PATH, fault, times: 1 });
    await till.page.click('#refundSubmitBtn');
    // The shop must have the request before the page is cut off. Otherwise the case would be the
    // one where nothing was ever sent, which has its own test.
    await expect.poll(() => till.sent(REFUND_PATH, 'POST')).toBe(1);
    // From now on the page gets no answers, as if it were already closed.
    await till.run('isOnline = false; window.fetch = () => new Promise(() => {}); 0');
    await till.page.reload();
    if (how.includes('next till')) {
      // The second till refunds the same goods without an operation id. So this till can't take
      // that refund for its own, and has to say that another one was made.
      const other = createClient(till.shop, 2);
      await other.signIn(2);
      await other.post('/api/shift/open', { opening_cash: 1000 });
      await other.post(REFUND_PATH, { sale_id: 1, items: [{ product_id: 1, quantity: 2 }] });
    }
    // Taken after the reload and compared at the end: the new page may ask about the refund, but
    // must not send it again.
    const sent = till.sent(REFUND_PATH, 'POST');
    // The receipt is printed only with the printer settings loaded. The spy is set here because
    // the reload has replaced all functions of the page.
    await till.until('currentShift?.id && printerSettings.auto_print');
    await till.spy('printRefundReceipt');
    await till.until(`said.some((text) => text.startsWith('Возврат'))`, 1000);
    // Gives the page time to repeat itself. Exactly one notice and the expected number of papers
    // must remain after it.
    await till.pass(10_000);
    expect((await till.said()).filter((text) => text.startsWith('Возврат'))).toEqual([told]);
    expect([(await till.spied()).length, till.sent(REFUND_PATH, 'POST')]).toEqual([papers, sent]);
    // The note about the sent refund has to be gone once it was reported, or every later page
    // would report it again.
    expect(await till.run(`localStorage['posTerminalNotes:sent-refunds']`)).toBeUndefined();
  },
);

// The status is 500, but the error text shows that the shop itself has decided. So the till shows
// this text and stores nothing. A stored record would be uploaded later, after the customer was
// told no.
test('a refund that the shop refuses with a reason is not paid out', async () => {
  const till = await openFullRefund({ desktop: true });
  const body = { error: 'Смена закрыта' };
  till.shop.misbehave({ path: REFUND_PATH, fault: 'refuse', status: 500, body });
  await submitRefund(till);
  expect([(await till.said()).at(-1), await localRefunds(till)]).toEqual(['Смена закрыта', []]);
});

test('if the page is closed before it has sent the refund, the next page says so until it is recorded', async () => {
  const till = await openFullRefund({});
  // The request never leaves the page, so the shop knows nothing. The next page can report the
  // refund only because the till noted it before sending. The 0 at the end makes a number, not the
  // function, the result of the script.
  await till.run('window.fetch = () => new Promise(() => {}); 0');
  await till.page.click('#refundSubmitBtn');
  await till.page.reload();
  await till.until(`said.includes('Возврат по чеку №10001 на 960 ₸ не записан — оформите его заново')`, 1000);
  expect(till.sent(REFUND_PATH, 'POST')).toBe(0);

  await till.run('showHistoryModal()');
  await openRefund(till);
  await till.page.getByText('Вернуть всё').click();
  await submitRefund(till);
  // This is the complete list of notices: the one about the missing refund has to disappear once
  // the sale is refunded.
  expect(await visibleTexts(till, '.toast')).toEqual(['Возврат #1 оформлен на 960 ₸']);
});

test("after an unanswered refund the till's own copy of the sale offers exactly the same line again", async () => {
  // Two lines with the same product and quantity that differ only in price, 500 and 900 ₸. The
  // product id is therefore not enough to find the chosen line again.
  const items = [500, 900].map((price) => ({ product_id: 1, quantity: 1, price, total: price }));
  const localItems = items.map((item) => ({ ...item, name: 'Товар' }));
  const serverIds = { server_sale_id: 1, receipt_number: '10001', operation_id: undefined, synced: 1 };
  const till = await openHistory(tills, {
    desktop: true,
    sold: [{ more: { items, received: 1400, cash_amount: 1400 } }],
    local: [localSale(5, { ...serverIds, items: localItems })],
  });
  await openRefund(till);
  await till.page.locator('.refund-row').nth(1).click();
  till.shop.misbehave({ path: REFUND_PATH, fault: 'silence' });
  await till.page.click('#refundSubmitBtn');
  await expect.poll(() => till.sent(REFUND_PATH, 'POST')).toBe(1);
  await till.page.reload();
  await till.until('currentShift?.id');
  // Without the connection the window is built from the till's own copy of the sale, not from the
  // shop's answer. The choice made before the reload has to be carried over to that copy.
  await till.run('isOnline = false; showHistoryModal()');
  await openRefund(till);
  // One quantity and 900 ₸: only the second line is chosen. With the first line it would be 500 ₸,
  // and with both 1 400 ₸.
  expect(await visibleTexts(till, '#refundTotal, .refund-quantity')).toEqual(['1/1', '900 ₸']);
});

test('if another till refunds the same sale at the same moment, this till pays nothing out', async () => {
  const till = await openFullRefund({});
  const other = createClient(till.shop, 2);
  await other.signIn(2);
  await other.post('/api/shift/open', { opening_cash: 1000 });
  // Holds this till's request until the other till's refund is booked, so the order is the same in
  // every run. The shop then refuses the request that arrives second, and nothing may be printed.
  await till.page.route(`**${REFUND_PATH}`, async (route) => {
    await other.post(REFUND_PATH, { sale_id: 1, items: [{ product_id: 1, quantity: 2 }] });
    await route.continue();
  });
  await submitRefund(till);
  expect([await till.said(), await till.spied()]).toEqual([['По этому чеку уже оформлен возврат'], []]);
});

test('each line of the refund window keeps its place, and a double touch counts as one', async () => {
  // Line n has product n with quantity n. So each quantity shown names its row: 7/7 is the row
  // with index 6.
  const lines = Array.from({ length: 12 }, (_, at): [number, number] => [at + 1, at + 1]);
  const till = await openHistory(tills, { sold: [{ lines }] });
  await openRefund(till);
  // Only chosen rows show a quantity, so this list gives both the choice and the amounts.
  const refundQuantities = () => visibleTexts(till, '.refund-quantity');
  const rowBoxes = () =>
    till.run<Record<'left' | 'right' | 'top' | 'bottom', number>[]>(
      `[...refundItemsList.children].map((row) => row.getBoundingClientRect().toJSON())`,
    );
  // Measured before the first touch and used for all the touches below. This works only if no row
  // moves or grows when it is chosen, which the comparison with these boxes checks at the end.
  const before = await rowBoxes();
  // The first touch makes "−" or "×" appear at this place. The second half of a double touch must not press
  // it.
  for (const at of [6, 1]) await till.page.mouse.dblclick(before[at]!.left + 40, before[at]!.bottom - 30);
  for (const at of [2, 7]) await till.page.mouse.dblclick(before[at]!.right - 30, before[at]!.top + 30);
  expect(await refundQuantities()).toEqual(['2/2', '3/3', '7/7', '8/8']);
  // The first touch presses "×" and removes the line. The second one hits the bare row at the same
  // place and must not choose it again.
  await till.page.mouse.dblclick(before[1]!.right - 30, before[1]!.top + 30);
  // A slow second touch does not choose the removed line again, either.
  await till.page.mouse.click(before[2]!.right - 30, before[2]!.top + 30);
  await till.pass(500);
  await till.page.mouse.click(before[2]!.right - 30, before[2]!.top + 30);
  // Two quick presses on a "−" that was already there are meant as two: 7 becomes 5. The guard
  // against double touches must not swallow them.
  for (const _quickly of [1, 2]) await till.page.locator('.refund-row').getByLabel('Меньше').first().click();
  expect(await refundQuantities()).toEqual(['5/7', '8/8']);
  // "−" appears under the first of these touches. So the first one only chooses the line, and the other two
  // count as "−".
  for (const _quickly of [1, 2, 3]) {
    await till.page.mouse.click(before[3]!.left + 40, before[3]!.bottom - 30);
    await till.pass(400);
  }
  expect(await refundQuantities()).toEqual(['2/4', '5/7', '8/8']);
  expect(await rowBoxes()).toEqual(before);
  expect(await visibleTexts(till, '.refund-sums > b')).toEqual(['Сумма возврата (позиций: 3 из 12):']);

  // After an unanswered refund the goods can't be changed, but the cashier must still be able to
  // read a long list. The pointer goes over a row first, because the wheel scrolls what is under
  // it.
  till.shop.misbehave({ path: REFUND_PATH, ...gatewayFault, times: 1 });
  await submitRefund(till);
  await till.page.mouse.move(before[3]!.left + 40, before[3]!.top + 30);
  await till.page.mouse.wheel(0, 300);
  await expect.poll(() => till.run('refundItemsList.scrollTop')).toBeGreaterThan(0);
});

test('after a refund the till updates its own lists of debts and bonuses', async () => {
  const syncedLists: string[] = [];
  // Notes the call and reports success at once: push returns the new length, which is at least 1.
  const recordSync = (list: string) => () => ({ success: syncedLists.push(list) > 0 });
  const till = await openFullRefund({
    desktop: true,
    sold: [{ method: 'debt', more: { loyalty: { member_id: 2, bonus_spent: 0 } } }],
    host: { syncCustomers: recordSync('debts'), syncLoyaltyMembers: recordSync('bonuses') },
  });
  await submitRefund(till);
  await expect.poll(() => syncedLists).toEqual(['debts', 'bonuses']);
  const doneNotice = 'Возврат #1 оформлен на 960 ₸. Списано с долга 960 ₸, деньги не выдавайте';
  await till.until(`said.includes('${doneNotice}')`);
  // Offline the list comes from the till's own records. They too must say that the money went
  // against the debt, or it would look like cash paid out.
  await till.run('isOnline = false; showRefundsModal()');
  expect(await visibleTexts(till, '.refund-way')).toEqual(['С долга']);
});

test('a sale that only the till has is refunded there, with its fee and its split between cash and card', async () => {
  // Only the first line carries the fee: 10 % of 1 000 ₸ is 100 ₸, and with 900 ₸ for the second
  // line the sale is 2 000 ₸. The cash part is what stayed in the drawer, 1 000 − 400 = 600 ₸, so
  // the card part is 1 400 ₸.
  const items = [
    { product_id: 1, name: 'Кефир', unit: 'л', quantity: 2, price: 500, total: 1000, service_fee: true },
    { product_id: 9, name: 'Обед', quantity: 1, price: 900, total: 900, is_bundle: true },
  ];
  const fee = { service_fee_amount: 100, service_fee_percent: 10 };
  const sale = localSale(1, {
    items,
    ...fee,
    total: 2000,
    payment_method: 'mixed',
    cash_received: 1000,
    change_amount: 400,
  });
  const till = await openFullRefund({ desktop: true, local: [sale] }, 'OFF-');
  await till.page.getByRole('button', { name: 'Брак товара' }).click();
  // If the refund can't be stored, there must be no paper and no change of stock. The till would
  // otherwise give out money with no record of it.
  await till.run('isDiskFull = true');
  await submitRefund(till);
  expect([
    (await till.said()).at(-1),
    await till.spied(),
    await till.hostCalls('updateProductStock'),
  ]).toEqual(['Ошибка сохранения возврата', [], []]);

  // The host stores a refund under another number if the wanted one is used. The paper must show this number.
  await till.run(`{
    isDiskFull = false;
    const save = DesktopBridge.saveOfflineRefund;
    DesktopBridge.saveOfflineRefund = async (refund) => ({ ...(await save(refund)), local_id: 'REF-2' });
  }`);
  await till.pass(600);
  await submitRefund(till);
  // This record is all that the server gets about the refund.
  expect(await localRefunds(till)).toEqual([
    {
      local_id: expect.stringMatching(/^REF-\d+$/),
      operation_id: expect.stringMatching(/^[\w-]{36}$/),
      original_sale_id: null,
      original_operation_id: 'OP-local-1',
      original_receipt: 'OFF-261226-100001',
      items: [
        {
          product_id: 1,
          name: 'Кефир',
          quantity: 2,
          price: 500,
          total: 1000,
          is_bundle: false,
          chosen_components: null,
          original_quantity: 2,
        },
        expect.objectContaining({ product_id: 9, total: 900, is_bundle: true }),
      ],
      total: 2000,
      service_fee_amount: 100,
      refund_method: 'mixed',
      cash_amount: 600,
      card_amount: 1400,
      reason: 'Брак товара',
      cashier_id: 1,
      created_at: expect.stringMatching(/^20.+Z$/),
      synced: 0,
    },
  ]);
  expect((await till.said()).at(-1)).toBe('Наличными: 600 ₸\nКарта: 1 400 ₸');
  expect(await till.spied()).toMatchObject([
    ['printRefundReceipt', { items: [{ unit: 'л' }, {}] }, false, { cashDrawer: true }],
  ]);
  // Builds the paper from the refund that was handed to the printing function: spied[0] is the
  // first call, and its element 1 is the first argument. It has to show REF-2, the number from the
  // host.
  expect(said(await till.run('escposRefundDoc(spied[0][1])'))).toEqual([
    'Магазин «Достық»',
    'ЖСН/ИИН 820714300518',
    '-',
    expect.stringMatching(/^Касса 1 \d\d\.\d\d\.\d{4} \d\d:\d\d/),
    'Кассир Айгерим Сулейменова',
    'ҚАЙТАРУ/ВОЗВРАТ №REF-2',
    'Түпнұсқа чек/Оригинал чека: №OFF-261226-100001',
    '-',
    '1. Кефир',
    '  2 л/л x 500,00 1 000,00',
    '2. Обед',
    '  1 дана/шт x 900,00 900,00',
    '-',
    'Қайтару/Возврат нал.: 600,00',
    'Қайтару/Возврат карта: 1 400,00',
    'Обслуживание: 100,00',
    'БАРЛЫҒЫ/ИТОГО: 2 000,00',
    'Себебі/Причина: Брак товара',
    'Спасибо за покупку!',
    'TORVEL.EXAMPLE',
  ]);
  // The stock goes up by 2 for product 1 only, as the bundle is no stock item of its own in these
  // calls. No refund request was sent to the shop.
  expect([await till.hostCalls('updateProductStock'), till.sent(REFUND_PATH, 'POST')]).toEqual([[[1, 2]], 0]);
  // The details of the sale are still open and have their refund button, but it opens no second refund.
  await till.run('openRefundModal()');
  expect(await till.openWindows()).toEqual([]);
});

test.each<[string, HistoryOptions, string | undefined, string]>([
  [
    'that only the till has can be refunded after its upload',
    { local: [localSale(1, { payment_method: 'debt' })] },
    'OFF-',
    'Возврат долгового чека будет доступен после синхронизации чека',
  ],
  [
    'can’t be refunded on a local shift',
    { sold: [{ method: 'debt' }] },
    undefined,
    'Возврат по продаже в долг возможен только при онлайн-подключении',
  ],
])('a sale on debt %s', async (_, options, receipt, told) => {
  const till = await openFullRefund({ desktop: true, ...options }, receipt);
  // Only the server knows how much of the debt is already paid. For a sale that only the till has, the window
  // does not show it.
  expect(await till.isShown('refundDebtInfo')).toBe(!receipt);
  // The till changes to a local shift while the window is already open. So the check has to be
  // made on submitting, not just on opening.
  if (!receipt) await till.run('_isLocalShiftMode = () => true; 0');
  await submitRefund(till);
  expect([(await till.said()).at(-1), await localRefunds(till)]).toEqual([told, []]);
});

test('the refunds of the shift include those that the server refused, and lead to the history', async () => {
  const till = await openFullRefund({
    desktop: true,
    sold: [{ method: 'debt' }, {}],
    // The customer owes 500 ₸, less than the sale of 960 ₸. So the refund has two parts: 500 ₸ off
    // the debt and 460 ₸ in cash.
    before: ({ db }) => db.exec('UPDATE customers SET current_debt = 500 WHERE id = 2'),
  });
  expect((await visibleTexts(till, '.refund-sums .figure')).slice(3)).toEqual([
    'Списать с долга500 ₸',
    'Выдать наличными460 ₸',
  ]);
  await submitRefund(till);
  await till.until('!historyDetails.hidden');
  expect(await till.toasts()).toEqual([
    'Возврат #1 оформлен на 960 ₸. Списано с долга 500 ₸. Выдать наличными 460 ₸',
  ]);
  await till.run('closeHistoryModal(); showHistoryModal()');
  await openRefund(till, '10002');
  // The notice with the amount to pay out belongs to the first sale. It must be gone when the next
  // refund is opened, or the cashier could pay it for the wrong one.
  expect(await till.toasts()).toEqual([]);
  await till.run('closeRefundModal()');
  // The refused refund belongs to an earlier shift. It stays on the list, but is not in the sum of this
  // shift.
  await till.run(`localRefunds.push({ total: 70, card_amount: 70, original_receipt: '7', reject_reason: 'Уже был',
      created_at: '2020-01-01T00:00:00Z' },
    { total: 5, synced: 1, created_at: '2020-01-01T00:00:00Z' }); closeHistoryModal(); showRefundsModal()`);
  // The head counts one refund of 960 ₸, without the refused 70 ₸. The old refund of 5 ₸ was
  // uploaded and belongs to no current list, so it is not shown at all.
  expect(await visibleTexts(till, '.refund-card, #refundsHeadChip')).toEqual([
    '1 · −960 ₸',
    expect.stringMatching(/^Возврат\d\d:\d\dКартачек №7оффлайнСервер не принял: Уже был−70 ₸$/),
    expect.stringMatching(/^Возврат №1\d\d:\d\dС долга \+ нал 460 ₸чек №10001−960 ₸$/),
  ]);
  await till.page.locator('.refund-card').getByTitle('Печать').click();
  await till.until(`said.includes('Чек возврата отправлен на печать')`);
  // Without the shop the list is made from the till's own records. The refund of this shift and
  // the refused one must both still be there.
  await till.run('isOnline = false; loadRefundsHistory()');
  expect(await visibleTexts(till, '.refund-card-sum')).toEqual(['−960 ₸', '−70 ₸']);
  await till.page.click('.refund-start');
  expect(await till.openWindows()).toEqual(['historyModal']);
});

test('a refund to two bank accounts is not shown as cash, neither online nor offline', async () => {
  // With two accounts the sale is still "mixed", but its cash field holds the part for one of the
  // accounts: 400 ₸ there and 960 − 400 = 560 ₸ on the other. Shown as cash, it would make the
  // drawer seem 400 ₸ short.
  const banks = { bank_account_id: 1, bank_account_id_left: 2 };
  const till = await openFullRefund({ desktop: true, sold: [{ method: 'mixed', cash: 400, more: banks }] });
  await submitRefund(till);
  await till.run('showRefundsModal()');
  await till.until(`refundsHistoryList.querySelector('.refund-card')`);
  expect(await visibleTexts(till, '.refund-way')).toEqual(['Карта 400 ₸ + карта 560 ₸']);
  await till.run('isOnline = false; loadRefundsHistory()');
  expect(await visibleTexts(till, '.refund-way')).toEqual(['Карта 400 ₸ + карта 560 ₸']);
});

test.each([true, false])(
  'a deleted line is logged with the number of the parked receipt that it came from (program: %s)',
  async (desktop) => {
    const till = await openHistory(tills, { desktop });
    await till.press('Escape');
    // Sets up the cart as if it came from the parked receipt H-1, and deletes its only line in the
    // same script.
    await till.run(`cart = [{ product_id: 1, name: 'Молоко', price: 480, quantity: 2, unit: 'шт.' }]; selectedIndex = 0;
    renderCart(); _restoredPendingNumber = 'H-1'; deleteSelected()`);
    const item = {
      product_id: 1,
      quantity: 2,
      reason: 'Удалено из корзины',
      pending_receipt_number: 'H-1',
      register_id: 1,
    };
    const reports = till.shop.db.prepare(`SELECT body FROM reports WHERE kind = 'cancelled_item'`);
    // The program hands the line to its host, and the browser sends it to the shop as a report.
    // Each host call is a list of arguments, so flat() leaves the logged lines themselves. Both
    // ways then compare with the same item.
    const loggedItems = async () =>
      desktop
        ? (await till.hostCalls('saveCancelledItem')).flat()
        : reports.all().map(({ body }) => JSON.parse(String(body)));
    await expect.poll(loggedItems).toMatchObject([item]);
  },
);
