/** A parked receipt is either on the list or on one open receipt, whatever the connection does meanwhile. */
import { expect, test } from 'vitest';
import type { ShiftTill } from './shift-till.ts';
import { addMilk, holdAnswers, setLink, useStoreTills } from './store-till.ts';

const openTill = useStoreTills();

const PARK_PATH = '/api/pos/hold-receipt';
const PAY_SCRIPT = 'openPaymentModal(); completeSale()';
/**
 * Takes the first entry of the page's list, so the list must be loaded before. On an empty list
 * the script throws.
 */
const RESTORE_SCRIPT = 'restorePendingReceipt(pendingReceipts[0].id, pendingReceipts[0].is_offline)';

/**
 * An empty left_by means that the receipt still waits. Otherwise the column tells what took it off
 * the list, 'restore' or 'delete'. The order by id puts the receipt that was parked first at the
 * front.
 */
const receiptStatesAtShop = ({ shop }: ShiftTill) =>
  shop.db
    .prepare('SELECT left_by FROM held_receipts ORDER BY id')
    .all()
    .map(({ left_by }) => left_by ?? 'waits');
/**
 * "own": only the till has the receipt. "copy": the server has it, too. "tombstone": the receipt was restored
 * or deleted on this till, but the server does not know this yet.
 */
const receiptStatesOnTill = async (till: Awaited<ReturnType<typeof openTill>>) =>
  (await till.database.getPendingReceipts()).map(({ synced }) => ['own', 'copy', 'tombstone'][synced!]);
/**
 * For results of requests that the page sends in the background. The reader is called again until
 * the matcher agrees or 15 seconds are over, so it must bear being repeated.
 */
const expectEventually = <Value>(read: () => Value) => expect.poll(read, { timeout: 15_000 });

/**
 * Parks milk at 480 apiece and then loads the list, because RESTORE_SCRIPT reads the receipt from
 * there. If the shop is told to misbehave before, a browser keeps the goods in the cart.
 */
async function parkMilk(till: ShiftTill, quantity = 1): Promise<void> {
  // The number of a receipt is made from the time, so two receipts need different times.
  await till.pass(10);
  await addMilk(till, quantity);
  await till.run('holdCurrentReceipt().then(() => loadPendingReceipts())');
}

// Both kinds of till go through the same steps. They differ in the till's database: the program
// keeps a copy of the parked receipt there, while for a browser it stays empty.
test.each([true, false])(
  'a receipt can be parked, restored and paid, but comes back without its discount and member (program: %s)',
  async (desktop) => {
    const till = await openTill({ desktop });
    await addMilk(till, 2);
    // The tags in the name must later appear in the list as plain text. The discounts and the
    // member are set directly, since a parked receipt does not keep them and the message has to
    // say so.
    await till.run(
      `cart[0].name = '<b>Молоко</b>'; cartDiscountPercent = 10; itemDiscounts[cart[0].product_id] = 5;
      loyaltyMember = { id: 4 }`,
    );
    await till.page.click('#pendingTab');
    // The second click of the double click must not park anything again: the badge shows 1 and
    // there is one message.
    await till.page.dblclick('#holdReceiptBtn');
    await till.until(`pendingBadge.textContent === '1'`);
    expect(await till.said()).toEqual(['Чек отложен: ОТЛ-1. Вернётся без скидки и карты клиента']);
    expect(await till.run('[cart, cartDiscountPercent, itemDiscounts]')).toEqual([[], 0, {}]);
    expect([await till.openWindows(), await receiptStatesOnTill(till)]).toEqual([
      [],
      desktop ? ['copy'] : [],
    ]);

    // New goods in the cart block the restoring. The window names what is in the way, one line for
    // 480, until that line is deleted.
    await addMilk(till);
    await till.page.click('#pendingTab');
    expect(await till.text('pendingBusyInfo')).toBe('1 поз. на 480 ₸');
    expect(await till.page.locator('.held-card.blocked').innerText()).toContain('<b>Молоко</b>');
    await till.run('deleteSelected()');
    await till.page.click('.held-restore');
    await till.until('cart.length === 1');
    await till.run(PAY_SCRIPT);
    // 2 × 480 = 960, so neither the 10 % nor the 5 % from before the parking is taken off. The
    // sale also carries the number of the parked receipt.
    const { total, sent } = till.shop.db.prepare('SELECT total, sent FROM sales').get()!;
    expect([total, JSON.parse(String(sent)).source_pending_receipt]).toEqual([960, 'ОТЛ-1']);
    expect([
      receiptStatesAtShop(till),
      await receiptStatesOnTill(till),
      await till.isShown('pendingBadge'),
    ]).toEqual([['restore'], [], false]);
    // A sale counts for the parked receipt whose chain id is set here. If the id outlived the
    // sale, the next customer's sale would be counted for this receipt.
    expect(await till.run('_restoredChainId')).toBe(null);
  },
);

// Two pieces are parked and a third is scanned before the answer. The answer takes off only the
// two, so 3 - 2 = 1 stays. The discount of 5 stays as well, because there are still goods that it
// can belong to.
test('a late answer removes only the goods that were parked, and closes a payment window with the old sum', async () => {
  const till = await openTill();
  const answers = await holdAnswers(till, PARK_PATH);
  await addMilk(till, 2);
  // The void keeps run from waiting for a promise that can't settle before the answer is released.
  // Waiting for arrived afterwards makes sure that the milk scanned next is not part of the parked
  // receipt.
  await till.run('void holdCurrentReceipt()');
  await answers.arrived;
  await addMilk(till);
  await till.run('cartDiscountPercent = 5; openPaymentModal()');
  answers.release();
  await till.until('cart[0].quantity === 1');
  expect(await till.said()).toEqual([
    'Корзина изменилась — проверьте товары и откройте оплату заново',
    'Чек отложен: ОТЛ-1. Товары, добавленные позже, остались в корзине',
  ]);
  expect([await till.openWindows(), await till.run('cartDiscountPercent')]).toEqual([[], 5]);

  // A line that was selected meanwhile stays selected, although the lines above it disappear.
  const third = await holdAnswers(till, PARK_PATH);
  await till.run('void holdCurrentReceipt()');
  await third.arrived;
  await till.run(`for (const id of [901, 902]) addToCart({ id, name: String(id), price: 10, unit: 'шт.' });
    selectItem(1)`);
  third.release();
  await till.until('cart.length === 2');
  await till.press('+');
  expect(await till.run('cart.map(({ name, quantity }) => [name, quantity])')).toEqual([
    ['901', 2],
    ['902', 1],
  ]);

  // No goods are added meanwhile. So the new discount is for the parked goods, and is removed with them.
  const again = await holdAnswers(till, PARK_PATH);
  await till.run('void holdCurrentReceipt()');
  await again.arrived;
  await till.run('cartDiscountPercent = 7; itemDiscounts = { 1: 3 }');
  again.release();
  await till.until('cart.length === 0');
  expect(await till.run('[cartDiscountPercent, itemDiscounts]')).toEqual([0, {}]);
});

// Two milks cost 960 and the bread 390. If the parking succeeds, only the bread is left to pay. In
// the other two rows everything is still in the cart, 960 + 390 = 1350. When no answer comes, the
// sale must also take the receipt off the shop's list, hence 'restore'.
test.each<[parking: string, total: number, left: string[]]>([
  ['succeeds', 390, ['waits']],
  ['is refused', 1350, []],
  ['never ends', 1350, ['restore']],
])(
  "goods that are being parked can't be paid together with new goods; then the parking %s",
  async (parking, total, left) => {
    const till = await openTill({ desktop: false });
    if (parking === 'is refused')
      till.shop.misbehave({
        path: PARK_PATH,
        fault: 'refuse',
        status: 409,
        body: { error: 'Смена закрыта' },
      });
    const answers = await holdAnswers(till, PARK_PATH);
    await addMilk(till, 2);
    await till.run('void holdCurrentReceipt()');
    await answers.arrived;
    await till.run(`addToCart({ id: 2, name: 'Хлеб', price: 390, unit: 'шт.' })`);
    await till.spy('cdShowCartTotal', 'cdClear');
    // The key in the payment window and the direct call of completeSaleWithOfd are two ways to
    // pay, and both must be held back while the parking is unanswered.
    for (const key of ['F12', 'Enter']) await till.press(key);
    await till.run('completeSaleWithOfd()');
    // The customer must see neither the sum of both customers nor an older one.
    expect([...new Set((await till.spied()).flat())]).toEqual(['cdClear']);
    expect(await till.said()).toEqual(Array(2).fill('Прошлый чек ещё откладывается — подождите'));
    await till.run(`selectPaymentMethod('debt')`);

    // After 30 seconds the page stops waiting by itself. In that row the answer is never released.
    if (parking === 'never ends') await till.pass(30_000);
    else answers.release();
    // The payment window still shows the sum of both customers, so a quick Enter must not pay that sum.
    await till.until(`!paymentModal.classList.contains('show')`);
    expect(await till.openWindows()).toEqual([]);
    await till.press('Enter');
    expect(till.sent('/api/pos/sale', 'POST')).toBe(0);
    // If the parking did not succeed, the cashier must learn that the earlier goods are to be
    // paid, too. After a success only the bread is left and there is nothing to tell.
    if (left[0] !== 'waits')
      expect((await till.said()).at(-1)).toContain('Товары прошлого чека ещё в корзине');
    // The window is opened anew, so it now shows the sum that Enter pays.
    for (const key of ['F12', 'Enter']) await till.press(key);
    await till.until('cart.length === 0');
    expect(till.shop.db.prepare('SELECT total FROM sales').all()).toEqual([{ total }]);
    await expectEventually(() => receiptStatesAtShop(till)).toEqual(left);
  },
);

// The sum of 1000 is typed for a cart that then changes. If the page silently dropped it, Enter
// would finish the sale without showing the change that the cashier has to give.
test('a received sum that is typed while the last receipt is being parked is asked for again', async () => {
  const till = await openTill({ desktop: false });
  const answers = await holdAnswers(till, PARK_PATH);
  await addMilk(till, 2);
  await till.run('void holdCurrentReceipt()');
  await answers.arrived;
  await till.run(`addToCart({ id: 2, name: 'Хлеб', price: 390, unit: 'шт.' })`);
  await till.press('F12');
  await till.type('1000');
  await till.press('Enter');
  // The till closes the window twice: when it stops waiting for the answer, and when the answer comes after
  // all.
  await till.pass(30_000);
  await till.until(`!paymentModal.classList.contains('show')`);
  // Opens the window again with milk and bread in it. The late answer then removes the milk and
  // closes the window a second time.
  await till.press('F12');
  answers.release();
  await till.until('cart.length === 1');
  for (const key of ['F12', 'Enter']) await till.press(key);
  expect((await till.said()).at(-1)).toContain('Наберите сумму заново');
  await till.type('1000');
  await till.press('Enter');
  await till.until('cart.length === 0');
  // The change is counted from the sum that was typed again and from the bread alone: 1000 - 390 =
  // 610.
  expect(await till.text('changeDueAmount')).toBe('610 ₸');
});

test('a received sum that is lost because a restored receipt arrives is asked for, even if its goods are deleted', async () => {
  const till = await openTill({ desktop: false });
  // The receipt has to be on the list before its restoring can be held up.
  await parkMilk(till);
  const answers = await holdAnswers(till, '/api/pos/restore-receipt/*');
  await till.run(`void ${RESTORE_SCRIPT}`);
  await answers.arrived;
  await till.run(`closePendingModal(); addToCart({ id: 2, name: 'Хлеб', price: 390, unit: 'шт.' })`);
  await till.press('F12');
  await till.type('1000');
  answers.release();
  await till.until('cart.length === 2');
  // The restored goods are selected.
  await till.run('deleteSelected()');
  // With the milk deleted the sum is 390 again, the same as when 1000 was typed. Equal sums must
  // not hide that the typed sum is gone.
  for (const key of ['F12', 'Enter']) await till.press(key);
  expect((await till.said()).at(-1)).toContain('Наберите сумму заново');
});

test('the change of a sale stays on the screen when a restored receipt arrives after it', async () => {
  const till = await openTill({ desktop: false });
  await parkMilk(till);
  const answers = await holdAnswers(till, '/api/pos/restore-receipt/*');
  await till.run(`void ${RESTORE_SCRIPT}`);
  await answers.arrived;
  await till.run(`closePendingModal(); addToCart({ id: 2, name: 'Хлеб', price: 390, unit: 'шт.' })`);
  await till.press('F12');
  await till.type('1000');
  await till.press('Enter');
  // The sale has to be finished before the answer is released. Otherwise the receipt would arrive
  // in the middle of the payment, which is the case of the test above.
  await till.until('cart.length === 0');
  answers.release();
  await till.until('cart.length === 1');
  // The arriving goods change the cart, but the cashier may still be counting out the 610, which
  // is 1000 - 390.
  expect([await till.isShown('changeDueAmount'), await till.text('changeDueAmount')]).toEqual([
    true,
    '610 ₸',
  ]);
});

test.each([true, false])(
  'a receipt that is paid while its parking is unanswered disappears from the list (program: %s)',
  async (desktop) => {
    const till = await openTill({ desktop });
    const answers = await holdAnswers(till, PARK_PATH);
    await addMilk(till);
    // The promise is kept on window, so that the test can later wait until the page has dealt with
    // the late answer.
    await till.run('void (window.holding = holdCurrentReceipt())');
    await answers.arrived;
    await till.run(PAY_SCRIPT);
    // The shop has already put the receipt on its list, although the page does not know it. The
    // sale must therefore take it off, or the paid goods could be restored and sold again.
    await expectEventually(() => receiptStatesAtShop(till)).toEqual(['restore']);
    // This milk belongs to the next customer. It is the same product as the parked one, yet the
    // late answer must leave it in the cart.
    await addMilk(till);
    answers.release();
    await till.run('holding');
    expect(await till.run('[cart.length, pendingReceipts]')).toEqual([1, []]);
    // The program may still hold a tombstone for the paid receipt. The flush brings the shop up to
    // date and then removes it. In a browser there is nothing to remove.
    await till.run(`flushPendingTombstones('timer')`);
    await expectEventually(() => receiptStatesOnTill(till)).toEqual([]);
  },
);

test('a browser repeats an unanswered parking with the same token, but parks a restored receipt with a new one', async () => {
  const till = await openTill({ desktop: false });
  // With this fault the shop does its work but the page can't read the answer. It covers the first
  // two attempts.
  till.shop.misbehave({ path: PARK_PATH, fault: 'not-json', times: 2 });
  await parkMilk(till);
  await till.run('holdCurrentReceipt()');
  // This body is proper JSON, but a gateway's 504 does not tell whether the shop has parked the
  // receipt. So the page must keep the token here, too. All three attempts together leave one
  // receipt at the shop.
  const gateway = { status: 504, body: { message: 'Gateway Timeout' } };
  till.shop.misbehave({ path: PARK_PATH, fault: 'refuse', ...gateway, times: 1 });
  await till.run('holdCurrentReceipt()');
  expect([await till.said(), receiptStatesAtShop(till)]).toEqual([
    Array(3).fill('Ошибка сервера'),
    ['waits'],
  ]);
  // If the list could not be loaded, the window must not say that it is empty.
  till.shop.misbehave({ path: '/api/pos/pending-receipts', fault: 'refuse' });
  await till.run('openPendingModal()');
  await till.until('!pendingLoadError.hidden && pendingEmptyNote.hidden');
  till.shop.behave();
  await till.run('loadPendingReceipts()');
  // No parking was confirmed, so the goods are still in the cart and are deleted before the
  // receipt is restored.
  await till.run(`deleteSelected(); ${RESTORE_SCRIPT}`);
  // With the old token the shop would take this for the parking that has already been restored.
  // The new token makes it a second receipt, which waits.
  await till.run('holdCurrentReceipt()');
  expect(receiptStatesAtShop(till)).toEqual(['restore', 'waits']);
});

test("in a browser a receipt whose sale is unanswered can't be parked, because it would come back as a new one", async () => {
  const till = await openTill({ desktop: false });
  // The shop books the sale, but the page can't tell. If the goods were parked now, they would
  // come back without their tie to that sale and could be booked twice.
  till.shop.misbehave({ path: '/api/pos/sale', fault: 'not-json', times: 1 });
  await addMilk(till);
  await till.run(PAY_SCRIPT);
  await till.run('closePaymentModal(); holdCurrentReceipt()');
  expect([receiptStatesAtShop(till), (await till.said()).at(-1)]).toEqual([
    [],
    expect.stringContaining('отложить его нельзя'),
  ]);
  // Repeating the sale settles it: the shop still has a single sale of 480. Only then can the next
  // receipt be parked.
  await till.run(PAY_SCRIPT);
  await parkMilk(till);
  expect([till.shop.db.prepare('SELECT total FROM sales').all(), receiptStatesAtShop(till)]).toEqual([
    [{ total: 480 }],
    ['waits'],
  ]);
});

// The parking and the sale of the same milk are both open at once. The shop has received both, so
// the milk must not wait on the list as if it were unsold.
test.each([false, true])(
  'goods do not stay parked if the server may have booked their sale (new goods on the receipt: %s)',
  async (hasNewGoods) => {
    const till = await openTill({ desktop: false });
    till.shop.misbehave({ path: '/api/pos/sale', fault: 'not-json', times: 1 });
    const answers = await holdAnswers(till, PARK_PATH);
    await addMilk(till);
    await till.run('void holdCurrentReceipt()');
    await answers.arrived;
    await till.run(PAY_SCRIPT);
    await till.run('closePaymentModal()');
    if (hasNewGoods) {
      await till.run(`addToCart({ id: 2, name: 'Хлеб', price: 390, unit: 'шт.' })`);
      // The bread can't be added to a sale that may be booked already, so the page says that the
      // earlier receipt is recorded.
      await till.run(PAY_SCRIPT);
      expect((await till.said()).join()).toContain('уже записан');
    }
    answers.release();
    await expectEventually(() => receiptStatesAtShop(till)).toEqual(['restore']);
    // Without new goods the milk stays in the cart, although its parking was answered. With new
    // goods only the bread is left for the next sale.
    expect(await till.run('cart.map((line) => line.product_id)')).toEqual([hasNewGoods ? 2 : 1]);
  },
);

test('in a browser the sale of a receipt also ends its unanswered parking, even after a reload', async () => {
  const till = await openTill({ desktop: false });
  // The sale first asks what became of the parking. That gets no answer, either.
  till.shop.misbehave({ path: PARK_PATH, fault: 'not-json', times: 2 });
  till.shop.misbehave({ path: '/api/pos/sale', fault: 'not-json', times: 1 });
  await parkMilk(till);
  await till.run(PAY_SCRIPT);
  // The cart and the knowledge of the unanswered parking must both survive the reload, or the sale
  // could no longer end the parking.
  await till.page.reload();
  await till.until(`said.some((text) => text.includes('остался без ответа сервера'))`);
  // Starting the page again changes nothing at the shop. Only the sale takes the receipt off the
  // list.
  expect(receiptStatesAtShop(till)).toEqual(['waits']);
  await till.run(PAY_SCRIPT);
  await expectEventually(() => receiptStatesAtShop(till)).toEqual(['restore']);
});

// In the first two rows the shop parks the receipt and only its answer is lost. In the last row
// the request fails before the shop has parked anything, so there is nothing to warn about.
test.each([
  [true, false],
  [true, true],
  [false, false],
])(
  'a browser warns before it sells goods that another browser has restored (parking arrived: %s, a second one was refused: %s)',
  async (hasArrived, isRefusedThen) => {
    const till = await openTill({ desktop: false });
    till.shop.misbehave({ path: PARK_PATH, fault: hasArrived ? 'not-json' : 'html-502', times: 1 });
    await parkMilk(till);
    if (isRefusedThen) {
      // The refusal concerns the second attempt only. It must not make the page forget that the
      // first one may have succeeded.
      till.shop.misbehave({ path: PARK_PATH, fault: 'refuse', times: 1 });
      await till.run('holdCurrentReceipt()');
    }
    // Another browser of the shop takes the receipt off the list, so the same goods may now be in
    // two carts.
    if (hasArrived) await till.cashier.post('/api/pos/restore-receipt/1');
    const countSales = () => till.shop.db.prepare('SELECT 1 FROM sales').all().length;
    await till.run(PAY_SCRIPT);
    expect([countSales(), (await till.said()).join().includes('уже восстановили')]).toEqual(
      hasArrived ? [0, true] : [1, false],
    );
    // After the warning a second attempt sells the goods, as the cashier has decided. In the last
    // row the cart is already empty, so the number of sales stays 1.
    await till.run(PAY_SCRIPT);
    expect([countSales(), receiptStatesAtShop(till)]).toEqual([1, ['restore']]);
    // The warning must not be taken for the next customer's receipt.
    await till.until(`!document.body.textContent.includes('уже восстановили')`);
  },
);

test('a receipt that was parked without an answer exists once, and can also be restored offline', async () => {
  const till = await openTill();
  till.shop.misbehave({ path: PARK_PATH, fault: 'not-json', times: 1 });
  await parkMilk(till);
  expect(await till.said()).toEqual([expect.stringMatching(/^Чек отложен локально: OFF-\d+$/)]);
  expect([await till.run('isOnline'), await receiptStatesOnTill(till)]).toEqual([false, ['own']]);
  // Loading the list while online also uploads what only the till has. The shop recognises the
  // receipt from the unanswered attempt, so one receipt waits there, not two.
  await till.run('isOnline = true; loadPendingReceipts()');
  expect([await receiptStatesOnTill(till), receiptStatesAtShop(till)]).toEqual([['copy'], ['waits']]);

  await setLink(till, false);
  await till.run(RESTORE_SCRIPT);
  expect([await till.run('cart.length'), await receiptStatesOnTill(till)]).toEqual([1, ['tombstone']]);
  // The shop refuses to take the receipt off its list. The till keeps a tombstone, which hides the shop's
  // copy.
  till.shop.misbehave({ path: '/api/pos/pending-receipt/*', fault: 'refuse' });
  // The shop's list still contains the receipt. If the page showed it, the same goods could be
  // restored a second time.
  await till.run('isOnline = true; loadPendingReceipts()');
  expect([await till.run('pendingReceipts'), await receiptStatesOnTill(till)]).toEqual([[], ['tombstone']]);
  till.shop.behave();
  await setLink(till, true);
  await expectEventually(() => receiptStatesOnTill(till)).toEqual([]);
  expect(receiptStatesAtShop(till)).toEqual(['restore']);
});

test("after the end of the cashier's session a receipt is still parked and restored, on the till", async () => {
  const till = await openTill();
  // A refused session is no lost connection. The till parks the receipt in its own database, but
  // isOnline stays true.
  till.shop.endSessions();
  await parkMilk(till);
  expect([await till.said(), await till.run('[cart.length, isOnline]')]).toEqual([
    [expect.stringMatching(/^Чек отложен локально: OFF-/)],
    [0, true],
  ]);
  await till.run(RESTORE_SCRIPT);
  expect(await till.run('cart.length')).toBe(1);
});

test('if the shop is silent, a receipt is parked on the till, and a late booking makes no second one', async () => {
  const till = await openTill();
  // The first promise holds back the booking at the shop, the second tells the test that it is
  // done. The route never answers the page, so the page sees only silence.
  const { promise: late, resolve: arrive } = Promise.withResolvers<void>();
  const { promise: booked, resolve: book } = Promise.withResolvers<void>();
  await till.page.route(`**${PARK_PATH}`, async (route) => {
    const body = route.request().postDataJSON();
    await late;
    // The till no longer waits, but the shop still does what was requested.
    await till.cashier.post(PARK_PATH, body);
    book();
  });
  await till.pass(10);
  await addMilk(till);
  // The cashier presses "Отложить и выйти" while the first parking is still unanswered. The page does not
  // really exit: it only notes "left".
  await till.run(`void holdCurrentReceipt(); askBeforeLosingReceipt({ mayHold: true }, () => spied.push(['left']));
    void (window.leaving = exitConfirmHold())`);
  await till.pass(1000);
  expect(await till.said()).toEqual(['Чек откладывается — дождитесь ответа']);
  // With the second above, 5 seconds have passed. Now the program stops waiting and keeps the
  // receipt itself, and the pending exit can go on.
  await till.pass(4000);
  await till.run('leaving');
  expect([await receiptStatesOnTill(till), await till.run('cart'), await till.spied()]).toEqual([
    ['own'],
    [],
    [['left']],
  ]);

  // The customer comes back before the shop has booked the parking.
  await till.run(`${RESTORE_SCRIPT}; 0`);
  await till.until('cart.length === 1');
  await setLink(till, true);
  // The shop has nothing to take off its list yet. The tombstone must stay nevertheless, because
  // without it the receipt that is booked later would appear as waiting.
  await till.run(`flushPendingTombstones('timer')`);
  expect([await receiptStatesOnTill(till), receiptStatesAtShop(till)]).toEqual([['tombstone'], []]);
  arrive();
  await booked;
  // The test checks only the number of receipts. Their state may already change, because another upload may
  // be taking this receipt off the shop's list.
  expect(receiptStatesAtShop(till)).toHaveLength(1);
  // Each try flushes again, until the shop has the receipt, has taken it off its list and the
  // tombstone is no longer needed.
  await expectEventually(() =>
    till.run(`flushPendingTombstones('timer')`).then(() => receiptStatesOnTill(till)),
  ).toEqual([]);
  expect(receiptStatesAtShop(till)).toEqual(['restore']);
});

test('a receipt that is restored during its upload does not return to the list with the answer', async () => {
  const till = await openTill();
  // Parks the receipt without a connection, so the later request to the shop is its upload.
  await setLink(till, false);
  await parkMilk(till);
  const answers = await holdAnswers(till, PARK_PATH);
  await till.run('isOnline = true; void (window.uploading = syncOfflinePendingReceipts())');
  await answers.arrived;
  await setLink(till, false);
  await till.run(RESTORE_SCRIPT);
  answers.release();
  // Waits until the page has dealt with the answer to the upload. The answer must not turn the
  // tombstone back into a copy, since the goods are already in the cart.
  await till.run('uploading');
  expect([await receiptStatesOnTill(till), await till.run('pendingReceipts')]).toEqual([['tombstone'], []]);
  await setLink(till, true);
  await expectEventually(() => receiptStatesAtShop(till)).toEqual(['restore']);
});

test('a parked receipt that comes back late is added to the goods that were scanned meanwhile', async () => {
  const till = await openTill();
  await parkMilk(till, 2);
  const answers = await holdAnswers(till, '/api/pos/restore-receipt/1');
  await till.page.click('#pendingTab');
  await till.run(`void ${RESTORE_SCRIPT}`);
  await answers.arrived;
  // Until the answer arrives, the cashier can't start to close the shift.
  await till.page.click('#shiftTab', { force: true });
  expect(await till.openWindows()).toEqual(['pendingModal']);
  await addMilk(till, 3);
  answers.release();
  await till.until(`said.some((text) => text.includes('добавлен к товарам в корзине'))`);
  // The restored 2 form a line of their own below the scanned 3, although both are the same milk.
  expect(await till.run('cart.map(({ quantity }) => quantity)')).toEqual([3, 2]);
});

test.each([
  [true, 'head-only'],
  [true, 'silence'],
  [false, 'head-only'],
  [false, 'silence'],
] as const)(
  "if the shop does not answer, a parked receipt is restored from the till's own data (program: %s, %s)",
  async (desktop, fault) => {
    const till = await openTill({ desktop });
    await parkMilk(till, 3);
    const list = '/api/pos/pending-receipts';
    for (const path of [list, '/api/pos/restore-receipt/*']) till.shop.misbehave({ path, fault });
    // Parking has already loaded the list, so only a higher count proves that the restoring asks
    // for it again. Time may pass only after that request has been sent.
    const before = till.sent(list);
    await till.run(`void ${RESTORE_SCRIPT}`);
    await expectEventually(() => till.sent(list)).toBeGreaterThan(before);
    // A browser waits ten seconds for each of the two answers.
    await till.pass(desktop ? 3000 : 10_000);
    await expectEventually(() => till.sent('/api/pos/restore-receipt/1', 'POST')).toBe(1);
    // The list is answered again, but the request to restore still is not.
    till.shop.behave(list);
    await till.press('F5');
    expect(await till.said()).toContain('Чек восстанавливается — дождитесь ответа');
    // With the 3 seconds above, the program has waited 8 seconds for the shop. Then it uses its own data.
    await till.pass(desktop ? 5000 : 10_000);
    // The second argument is the step by which time moves on between two tries. With 0 no more
    // time passes, so the goods must be there after the 8 seconds of the program or the 10 + 10 of
    // the browser.
    await till.until('cart[0]?.quantity === 3', 0);
    await expectEventually(() => receiptStatesAtShop(till)).toEqual(['restore']);
    expect(await till.run('[_restoredPendingNumber, pendingReceipts]')).toEqual(['ОТЛ-1', []]);
  },
);

test.each([true, false])(
  'a parked receipt that was probably sold already is restored only after a warning (online: %s)',
  async (online) => {
    const till = await openTill();
    await parkMilk(till);
    await till.pass(60_000);
    await setLink(till, online);
    await addMilk(till);
    const { chain_id } = till.shop.db.prepare('SELECT chain_id FROM held_receipts').get()!;
    // Setting the chain id makes this sale of 480 count for the parked receipt, although that was
    // never restored and still waits at the shop.
    await till.run(`_restoredChainId = '${chain_id}'; ${PAY_SCRIPT}`);
    await till.run(RESTORE_SCRIPT);
    expect(await till.text('pendingSoldWarnText')).toMatch(
      /^Её пробили чеком №\S+ в .*\d\d:\d\d на 480 ₸\.$/,
    );
    // A scanner or a quick cashier may send Enter. It must neither confirm the warning nor close
    // it, and the cart stays empty.
    await till.press('Enter');
    expect([await till.openWindows(), await till.run('cart')]).toEqual([['pendingSoldWarnModal'], []]);
    const pressButton = (name: string) => till.page.getByRole('button', { name, exact: true }).click();
    await pressButton('Закрыть');
    expect([receiptStatesAtShop(till), await till.run('cart')]).toEqual([['waits'], []]);
    // Deleting the receipt from within the warning must not be a way around the administrator's
    // permission.
    await till.run(`storeSettings.pos_require_admin_for_actions = true; ${RESTORE_SCRIPT}`);
    await till.run('pendingSoldWarnDelete()');
    expect(await till.openWindows()).toEqual(['adminAuthModal']);
    await till.run(`closeAdminAuthModal(); ${RESTORE_SCRIPT}`);
    await till.pass(1000);
    await pressButton('Восстановить');
    await till.until('cart.length');
    expect(await till.run('cart.length')).toBe(1);
  },
);

// Both ways to leave the page clear the cart and offer to park it. Milk alone loses nothing by
// that, so the text stays short. Once a member is set, it names the card.
test.each([
  ['exitPos()', 'exitConfirmText'],
  ['reloadPosInterface()', 'reloadConfirmText'],
])('%s tells what a parked receipt would lose, if it would lose anything', async (leave, text) => {
  const till = await openTill();
  await addMilk(till);
  await till.run(leave);
  expect(await till.text(text)).not.toContain('вернётся');
  await till.run(`loyaltyMember = { id: 4 }; ${leave}`);
  expect(await till.text(text)).toMatch(/очищена\..* Отложенный чек вернётся без карты клиента\.$/);
});

test('the list shows what a parked receipt will cost, but the shop stores the total without promotion and fee', async () => {
  const till = await openTill({ settings: { service_fee_enabled: true, service_fee_percent: 10 } });
  await addMilk(till, 2);
  await till.run(
    `Object.assign(cart[0], { promo: { percent: 15, name: '' }, service_fee: true }); holdCurrentReceipt()`,
  );
  await till.run('openPendingModal()');
  // Two milks cost 960. Less 15 % that is 816, and with the fee of 10 % it is 897.6, shown as 897.
  expect(await till.text('pendingList')).toContain('897 ₸');
  expect(till.shop.db.prepare('SELECT total_amount FROM held_receipts').all()).toEqual([
    { total_amount: 960 },
  ]);
  // The till's copy holds 960 like the shop, so the list can't simply show the stored total. It
  // has to work out the price from the lines.
  expect((await till.database.getPendingReceipts())[0]).toMatchObject({ total_amount: 960 });
  await till.run(RESTORE_SCRIPT);
  expect(await till.text('totalAmount')).toBe('897 ₸');
});

test('deleting a parked receipt needs a confirmation, or an administrator if the shop requires one', async () => {
  const till = await openTill();
  await parkMilk(till);
  await parkMilk(till, 2);
  await till.run('openPendingModal()');
  await till.page.locator('.held-bin').first().click();
  expect(await till.text('pendDeleteInfo')).toMatch(/^ОТЛ-1 · 1 поз\. · 480 ₸ · отложен в \d\d:\d\d$/);
  await till.run('pendDeleteConfirm()');
  expect([receiptStatesAtShop(till), await receiptStatesOnTill(till)]).toEqual([
    ['delete', 'waits'],
    ['copy'],
  ]);

  // The rule is changed at the shop and also in the page, which has loaded its settings already.
  till.shop.change({ pos_require_admin_for_actions: true });
  await till.run('storeSettings.pos_require_admin_for_actions = true; deletePendingReceipt(2)');
  expect(await till.openWindows()).toEqual(['pendingModal', 'adminAuthModal']);
  await till.type('9999');
  await till.press('Enter');
  await expectEventually(() => receiptStatesAtShop(till)).toEqual(['delete', 'delete']);
});

test('parked receipts that the shop does not have are uploaded by a timer, which pauses after a refusal', async () => {
  const till = await openTill();
  await setLink(till, false);
  await parkMilk(till);
  // The state is set directly and no event is pushed. An event would start the upload at once, and
  // the timer would not be tested.
  await till.run('hostAnswers.getOnlineStatus = { online: true }; isOnline = true');
  till.shop.misbehave({ path: PARK_PATH, fault: 'refuse', times: 1 });
  await till.pass(30_000);
  await expectEventually(() => till.sent(PARK_PATH, 'POST')).toBe(1);
  // The shop refuses only once, so a second request would succeed. Still, none is sent until the
  // page's clock has reached five minutes.
  await till.until(`performance.now() > 300_000`, 20_000);
  expect(till.sent(PARK_PATH, 'POST')).toBe(1);
  // Ask the host whether the receipt is uploaded. The page's list would ask the shop, and with such large
  // steps of time this request could time out before a busy shop could answer.
  await till.until(
    'DesktopBridge.getPendingReceiptsOffline().then(({ receipts }) => receipts[0].synced)',
    10_000,
  );
  expect([receiptStatesAtShop(till), await receiptStatesOnTill(till)]).toEqual([['waits'], ['copy']]);
});
