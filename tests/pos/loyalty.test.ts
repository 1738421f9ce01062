/**
 * A member's discount and bonuses apply once and only to the member's own receipt, and the shop calculates
 * the same sums.
 */
import { expect, test } from 'vitest';
import type { LoyaltyMember } from '../../app/records/people.ts';
import { ean13 } from '../../practice-shop/goods/codes.ts';
import { defaultSettings } from '../../practice-shop/settings.ts';
import type { ShiftTillOptions } from './shift-till.ts';
import { addMilk, holdAnswers, MILK_BARCODE, setLink, useStoreTills } from './store-till.ts';
import { finishDoubleTouch } from './till.ts';

const openStoreTill = useStoreTills();

const SALE_PATH = '/api/pos/sale';
const MEMBER_BY_CODE_PATH = '/api/pos/loyalty/by-code*';
/**
 * The id fills nine digits after 990, so id 1 gives 990000000001, and ean13 makes the card code
 * from these twelve digits.
 */
const cardCodeOf = (id: number) => ean13(`990${String(id).padStart(9, '0')}`);
/**
 * The tags and quotes are deliberate. If a window inserted the name as markup, the tags would
 * vanish from its text and the comparisons would fail.
 */
const MEMBER_NAME = '<i>Дана</i> "Д"';

/** Member 1 gets a discount of 5 %, earns 3 % of the sum as bonuses, and has 500 bonuses. */
async function openLoyaltyTill(options: ShiftTillOptions = {}, rules: object = {}) {
  // The options are spread last, so a caller's own settings or before replace the ones given here
  // completely. A test that passes settings loses the rules argument, and one that passes before
  // loses the 500 bonuses.
  const till = await openStoreTill({
    settings: { loyalty: { ...defaultSettings.loyalty, ...rules } },
    before: ({ db }) =>
      db
        .prepare('UPDATE loyalty_members SET name = ?, balance = 500, bonus_percent = 3 WHERE id = 1')
        .run(MEMBER_NAME),
    ...options,
  });
  const members = () => till.shop.db.prepare('SELECT * FROM loyalty_members ORDER BY id').all();
  // The till keeps its own list of members. It is filled from the shop's rows here, so both sides
  // start with the same balance.
  await till.database.syncLoyaltyMembers(members() as unknown as LoyaltyMember[]);
  return Object.assign(till, {
    // The shop's balance comes first and the till's own second. Both are read anew on each call,
    // so the function can be polled.
    balances: async () => [members()[0]!.balance, (await till.database.getLoyaltyMemberById(1))?.balance],
    sales: () => till.shop.db.prepare(`SELECT total, loyalty ->> 'bonus_spent' AS spent FROM sales`).all(),
    /**
     * Puts four packs of milk on a member's receipt. They cost 1 920 ₸, with the member's discount 1 824 ₸.
     */
    async serveMember() {
      await addMilk(till, 4);
      await till.run(`loyaltySelectByCode('${cardCodeOf(1)}')`);
    },
  });
}

test('a scanned card gives a discount, bonuses pay a part, and the next customer gets neither', async () => {
  const till = await openLoyaltyTill();
  await till.spy('autoPrintReceipt');
  await till.scan(cardCodeOf(1));
  await till.until('loyaltyMember');
  expect(await till.text('loyaltyBtn')).toBe(`${MEMBER_NAME} 500 Б`);
  // With no goods yet there is no sum to calculate from, so the row shows just the rate.
  expect(await till.text('cartLoyaltyRow')).toContain('Начислим3%');
  await addMilk(till, 4);
  // The bonuses are 3% of the sum after the discount: 1920 − 96 = 1824, and 3% of that is 54.72.
  expect(await till.text('cartLoyaltyRow')).toContain('Скидка 5%−96 ₸Начислим+54,72');
  // A line with a promotion gets no member's discount on top. Its 10% leave 1728, and 3% of 1728
  // are 51.84.
  await till.run('cart[0].promo = { percent: 10 }; renderCart()');
  expect(await till.text('cartLoyaltyRow')).toContain('Скидка 5%—Начислим+51,84');
  await till.run('cart[0].promo = null; renderCart()');

  await till.press('F12');
  // All 500 bonuses fit below the limit of 30% of the receipt (547), so 1824 − 500 = 1324 remains
  // to pay.
  await till.page.click('#payLoyAllBtn');
  expect(await till.text('paymentTotal')).toBe('1 324₸');
  await till.press('Escape');
  // Closing the payment window gives the bonuses back to the member, but the 5% discount stays on
  // the receipt.
  expect(await till.text('totalAmount')).toBe('1 824 ₸');
  // The cashier has closed the payment to add something, and the member still expects to pay with bonuses. So
  // the notice must stay.
  await till.pass(120_000);
  expect((await till.toasts()).join()).toContain('Списание 500 бонусов снято');

  await till.press('F12');
  await till.page.click('#payLoySumBtn');
  await till.type('9999');
  // A typed sum above what can be spent is lowered to that limit while it is typed.
  expect(await till.value('loySpendInput')).toBe('500');
  // This Escape belongs to the sum field. It drops the typed bonuses and must leave the payment
  // window open.
  await till.press('Escape');
  expect([await till.openWindows(), await till.text('payLoySpend')]).toEqual([['paymentModal'], '0']);
  await till.page.click('#payLoySumBtn');
  await till.type('300');
  await till.press('Enter');
  // Choosing bonuses again settles the earlier notice, so it goes away.
  expect((await till.toasts()).join()).not.toContain('бонусов снято');
  // Nothing is earned on the part paid with bonuses: 3% of 1824 − 300 = 1524 are 45.72.
  expect([await till.openWindows(), await till.text('payLoyAccrue')]).toEqual([['paymentModal'], '+45,72']);
  await till.run('completeSale()');

  expect(till.sales()).toEqual([{ total: 1524, spent: 300 }]);
  // 500 − 300 + 45.72 = 245.72. The comparison is polled because the till's own balance may be
  // updated after the sale has returned.
  await expect.poll(till.balances).toEqual([245.72, 245.72]);
  const loyalty = {
    name: MEMBER_NAME,
    discount_amount: 96,
    bonus_spent: 300,
    balance: 245.72,
    estimated: false,
  };
  // The receipt must show the sums as booked, so estimated is false. The match is partial: the
  // printed object may have more fields.
  expect(await till.spied()).toMatchObject([['autoPrintReceipt', { loyalty }]]);
  // The next customer's receipt starts without the member and costs the full 4 × 480 = 1920.
  await addMilk(till, 4);
  expect([await till.text('loyaltyBtn'), await till.text('totalAmount')]).toEqual(['Клиент', '1 920 ₸']);
});

test('the discount window and the customer display show the sum that the member will pay', async () => {
  const till = await openLoyaltyTill();
  await addMilk(till);
  await till.spy('cdShowCartTotal');
  await till.run(`loyaltySelectByCode('${cardCodeOf(1)}')`);
  // Both percentages are taken from the 480 of the single pack: 48 for the receipt and 24 for the
  // member make 72, which leaves 408.
  await till.run(`openCartDiscountModal(); for (const key of '10') discountNumpadPress(key, 'cart')`);
  expect(await till.text('cartDiscountPreview')).toBe('−72 ₸ → итого: 408 ₸');
  await till.run('applyCartDiscount()');
  await till.run('holdCurrentReceipt().then(() => loadPendingReceipts())');
  await till.run('restorePendingReceipt(pendingReceipts[0].id, pendingReceipts[0].is_offline)');
  // The display gets 456 with the member's discount, then 408 with both. After parking and
  // restoring, the receipt is back at 480 without either.
  expect((await till.spied()).map(([, total]) => total)).toEqual([456, 408, 480]);
});

test('the exact sum becomes lower with spent bonuses, but a received banknote stays the same', async () => {
  const till = await openLoyaltyTill();
  await till.serveMember();
  // Each case lists the received sum and the change, first with all bonuses spent and then after
  // the reset. An exact sum follows the amount due and leaves no change. A banknote of 2000 stays,
  // and its change moves between 2000 − 1324 = 676 and 2000 − 1824 = 176.
  const cases: [sum: string, spent: string[], back: string[]][] = [
    ['setExactAmount()', ['1 324₸', '0₸'], ['1 824₸', '0₸']],
    ['setPaymentQuickAmount(2000)', ['2 000₸', '676₸'], ['2 000₸', '176₸']],
    [
      `selectPaymentMethod('mixed'); paymentNumpadPress('1000'); setExactAmount()`,
      ['1 324₸', '0₸'],
      ['1 824₸', '0₸'],
    ],
  ];
  for (const [sum, spent, back] of cases) {
    const receivedAndChange = async () => [
      await till.text('paymentReceived'),
      await till.text('paymentChange'),
    ];
    await till.run(`openPaymentModal(); ${sum}; payLoyaltyAll()`);
    expect(await receivedAndChange()).toEqual(spent);
    await till.run('payLoyaltyReset()');
    expect(await receivedAndChange()).toEqual(back);
    // Closing the window discards the received sum, so the next case starts afresh.
    await till.press('Escape');
  }
});

test("bonuses that were spent offline can't be spent again before the server has counted them", async () => {
  const till = await openLoyaltyTill();
  await setLink(till, false);
  await till.serveMember();
  await till.run('openPaymentModal(); payLoyaltyAll(); completeSale()');
  // The shop knows nothing of the offline sale yet and still has 500. The till has already lowered
  // its own balance to 0.
  expect(await till.balances()).toEqual([500, 0]);
  await setLink(till, true);
  await till.run('openLoyaltyModal()');
  // The member list must show the till's lower balance, even though the shop can be reached again
  // and still reports 500.
  expect(
    await till.page.locator('.loy-tile', { hasText: MEMBER_NAME }).locator('.loy-balance').innerText(),
  ).toBe('0');
  await till.serveMember();
  await till.run('openPaymentModal(); payLoyaltyAll(); completeSale()');
  // The shop has booked just the second sale, with no bonuses, although payLoyaltyAll was called.
  expect(till.sales()).toEqual([{ total: 1824, spent: 0 }]);
  // Both sides add 54.72 for the second sale. The difference of 500 remains until the offline sale
  // reaches the shop.
  await expect.poll(till.balances).toEqual([554.72, 54.72]);
});

// The button names a sum only if something can be spent. With 9000 bonuses the limit is 30% of
// 1824, or 547.2, cut to 547 whole bonuses.
test.each([
  [{}, 'balance = -20', 'бонусов пока нет', 'Все'],
  [{}, 'balance = 9000', 'можно до 547 (30% чека)', 'Все 547'],
  [{ allow_offline_redeem: false }, 'balance = 500', 'без интернета списание выключено', 'Все'],
])('with the rules %j and %s the payment window says "%s"', async (rules, balance, note, all) => {
  const till = await openLoyaltyTill({}, rules);
  // The balance changes at the shop alone. The member has to be chosen while the link is up, so
  // that the till learns the new balance before it goes offline.
  till.shop.db.exec(`UPDATE loyalty_members SET ${balance} WHERE id = 1`);
  await till.serveMember();
  await setLink(till, false);
  await till.run('openPaymentModal(); payLoyaltyAll()');
  expect([await till.text('payLoyNote'), await till.text('payLoyAllBtn')]).toEqual([note, all]);
  expect(await till.run('loyaltyBonusSpend')).toBe(all === 'Все' ? 0 : 547);
  // After a refused sale on debt the window stays open, but bonuses can't pay a part of a debt.
  await till.run(`payLoyaltyReset(); paymentMethod = 'debt'; _loyRefreshPayment()`);
  expect(await till.run('payLoyAllBtn.disabled && payLoySumBtn.disabled')).toBe(true);
});

// A row gives the money entered before the refused sale, the money entered after it and the
// received sum expected then. After БЕЗ СДАЧИ the cashier has confirmed 1324, so a banknote of
// 1000 is added to make 2324. Typed digits start a new sum: the result is 2000, not digits joined
// to the old 1324.
test.each([
  ['БЕЗ СДАЧИ, then a banknote', 'setExactAmount();', 'setPaymentQuickAmount(1000)', '2 324₸'],
  // Nobody has counted the money yet, so nothing is added to the sum that the till has put in.
  ['only Enter, then a banknote', '', 'setPaymentQuickAmount(1000)', '1 000₸'],
  ['only Enter, then a typed sum', '', `['backspace', ...'2000'].forEach(paymentNumpadPress)`, '2 000₸'],
  [
    'a typed sum, then another one',
    `[...'1324'].forEach(paymentNumpadPress);`,
    `['backspace', ...'2000'].forEach(paymentNumpadPress)`,
    '2 000₸',
  ],
])(
  'if bonuses were spent at another till, the server refuses them, and the window offers the rest (%s)',
  async (_, exactSum, newMoney, received) => {
    const till = await openLoyaltyTill();
    await till.serveMember();
    // Lowers the balance behind the till's back: the till still believes in 500 and sends them
    // with the sale.
    till.shop.db.exec('UPDATE loyalty_members SET balance = 120.5 WHERE id = 1');
    await till.run(`openPaymentModal(); payLoyaltyAll(); ${exactSum} completeSale()`);
    // Whole bonuses are spent, so 120.5 gives 120, and 1824 − 120 = 1704 is due.
    expect([(await till.said()).at(-1), await till.text('paymentTotal')]).toEqual([
      'На карте только 120 бонусов',
      '1 704₸',
    ]);
    // The received sum is still the old one, so it is too low now, also without any bonuses.
    for (const button of ['', 'payLoyaltyReset()', 'payLoyaltyAll()']) {
      // The empty string checks the window just as the refusal left it. With 1824 due or with
      // 1704, the received 1324 is too low, so the warning must stay.
      await till.run(button);
      expect([await till.text('paymentReceived'), await till.isShown('paymentWarning')]).toEqual([
        '1 324₸',
        true,
      ]);
    }
    await till.run(newMoney);
    expect(await till.text('paymentReceived')).toBe(received);
    await till.run('setExactAmount(); completeSale()');
    // One row in the table: the refused attempt must not have been booked.
    expect(till.sales()).toEqual([{ total: 1704, spent: 120 }]);
  },
);

test("after a refund the member's next receipt does not offer the bonuses that the refund has taken back", async () => {
  const till = await openLoyaltyTill();
  await till.serveMember();
  await till.run('openPaymentModal(); completeSale()');
  // The same member is on a new receipt before the refund, so the till already shows the old
  // balance of 500 + 54.72.
  await till.serveMember();
  expect(await till.text('loyaltyBtn')).toBe(`${MEMBER_NAME} 554,72 Б`);
  // The refund steps are chained because each works in the window that the step before it opens.
  await till.run(`showSaleDetails(1).then(openRefundModal).then(refundSelectAll).then(submitRefund)`);
  // The refund takes back the 54.72 earned by the sale. The member on the open receipt must be
  // refreshed without being chosen again.
  await till.until(`loyaltyBtn.textContent.includes('500 Б')`);
  expect(await till.text('cartLoyaltyRow')).toContain('Бонусы500');
});

test("a card that the server refuses is not accepted from the till's own list", async () => {
  const till = await openLoyaltyTill();
  // Deleted at the shop alone; the till's own list still has this member. That list must not
  // overrule a clear refusal.
  till.shop.db.exec('DELETE FROM loyalty_members WHERE id = 1');
  await till.run(`loyaltySelectByCode('${cardCodeOf(1)}')`);
  till.shop.change({ loyalty: { ...defaultSettings.loyalty, enabled: false } });
  await till.run(`loyaltySelectByCode('${cardCodeOf(2)}')`);
  expect(await till.run('loyaltyMember')).toBe(null);
  expect(await till.said()).toEqual(['Карта клиента не найдена', 'Программа лояльности выключена']);
});

test('the payment window waits until a scanned card has been looked up', async () => {
  const till = await openLoyaltyTill();
  await addMilk(till, 4);
  // Holds the answer to the card lookup back until release, so F12 arrives while the lookup is
  // still open.
  const answers = await holdAnswers(till, MEMBER_BY_CODE_PATH);
  await till.scan(cardCodeOf(1));
  await till.press('F12');
  expect(await till.openWindows()).toEqual([]);
  answers.release();
  // The payment opens without a second F12, and its total already has the discount. Opened too
  // early, it would have asked for 1920.
  await till.until(`paymentModal.classList.contains('show')`);
  expect(await till.text('paymentTotal')).toBe('1 824₸');
});

test('the next customer never gets a member from an emptied receipt, a scan during a sale or a late answer', async () => {
  const till = await openLoyaltyTill();
  await till.serveMember();
  // The four packs are one line, so this empties the receipt, and the member has to leave with the
  // goods.
  await till.run('deleteSelected()');
  expect([await till.run('loyaltyMember'), (await till.said()).at(-1)]).toEqual([null, 'Клиент снят с чека']);

  await addMilk(till);
  const sale = await holdAnswers(till, SALE_PATH);
  // The promise is kept on window and hidden behind void, so run returns at once and the scan can
  // happen during the sale.
  await till.run('openPaymentModal(); void (window.selling = completeSale())');
  await till.scan(cardCodeOf(1));
  sale.release();
  // Waits for the sale and then for the scan. Without the second wait the check could pass before
  // the card was handled.
  await till.run('selling.then(() => scansUnderWay())');
  expect(await till.run('loyaltyMember')).toBe(null);

  await addMilk(till);
  const card = await holdAnswers(till, MEMBER_BY_CODE_PATH);
  // The receipt is emptied while the lookup waits for its answer. The answer then belongs to a
  // receipt that no longer exists and must be dropped.
  await till.run(`void (window.looking = loyaltySelectByCode('${cardCodeOf(1)}')); deleteSelected()`);
  card.release();
  await till.run('looking');
  expect(await till.run('loyaltyMember')).toBe(null);
});

// Member 1 was on the parked receipt and goes away with it. Member 2 was chosen for the next
// receipt while the answer was pending and must stay.
test.each([
  [1, null],
  [2, 2],
])(
  'a late answer to the parking removes only the member of the parked receipt (scanned meanwhile: %i)',
  async (id, stays) => {
    const till = await openLoyaltyTill();
    await till.serveMember();
    const answers = await holdAnswers(till, '/api/pos/hold-receipt');
    await till.run('void (window.holding = holdCurrentReceipt())');
    await till.run(`loyaltySelectByCode('${cardCodeOf(id)}')`);
    answers.release();
    await till.run('holding');
    expect(await till.run('loyaltyMember?.id ?? null')).toBe(stays);
  },
);

// With the first fault the shop has booked the sale, 1324 with 500 bonuses, but the till can't
// read the answer. With the second nothing was booked, so the repeat counts, at 1824 and without
// bonuses.
test.each([
  ['not-json', { total: 1324, spent: 500 }],
  ['html-502', { total: 1824, spent: 0 }],
] as const)(
  'if a browser repeats a sale without bonuses after the fault "%s", it tells what was booked',
  async (fault, booked) => {
    const till = await openLoyaltyTill({ desktop: false });
    await till.serveMember();
    till.shop.misbehave({ path: SALE_PATH, fault, times: 1 });
    await till.run('openPaymentModal(); payLoyaltyAll(); completeSale()');
    // Opening the window again drops the chosen bonuses, so the repeated sale differs from the
    // first one.
    await till.run('closePaymentModal(); openPaymentModal(); completeSale()');
    // One booked sale in both cases. The repeat of a booked sale must not add another, and the
    // receipt is empty afterwards.
    expect([till.sales(), await till.run('cart')]).toEqual([[booked], []]);
    expect((await till.said()).some((text) => text.startsWith('Этот чек уже записан на 1 324 ₸'))).toBe(
      booked.spent > 0,
    );
  },
);

test('if the server refuses a sale after a reload, the receipt still has its member', async () => {
  const till = await openLoyaltyTill({ desktop: false });
  await till.serveMember();
  till.shop.misbehave({ path: SALE_PATH, fault: 'silence', times: 1 });
  // The call is not awaited, because the shop stays silent and the sale would not end. The poll
  // below makes sure that the request has left before the page is reloaded.
  await till.run('openPaymentModal(); payLoyaltyAll(); void completeSale()');
  await expect.poll(() => till.sent(SALE_PATH, 'POST')).toBe(1);
  // Makes the shop refuse the sale when the reloaded page sends it again, since 500 bonuses are no
  // longer there.
  till.shop.db.exec('UPDATE loyalty_members SET balance = 100 WHERE id = 1');
  await till.page.reload();
  await till.until(`said.includes('На карте только 100 бонусов') && !isProcessingSale`);
  // The discount of 5% is still applied, and the button shows the new balance from the shop.
  expect([await till.text('loyaltyBtn'), await till.text('totalAmount')]).toEqual([
    `${MEMBER_NAME} 100 Б`,
    '1 824 ₸',
  ]);
});

test('a receipt that comes back after the sign-in tells the cashier to choose the bonuses again', async () => {
  const till = await openLoyaltyTill({ desktop: false });
  await till.serveMember();
  // Each API call is answered with 401, so the sale ends in the sign-in lock. The shop must behave
  // again before the reload, or the receipt could not come back to a working till.
  till.shop.misbehave({ path: '/api/*', fault: 'refuse', status: 401 });
  await till.run('openPaymentModal(); payLoyaltyAll(); completeSale()');
  await till.until('_shiftLockActive');
  till.shop.behave();
  await till.page.reload();
  await till.until(`said.some((text) => text.startsWith('Списание 500 бонусов снято'))`);
  // The member's discount returns with the receipt, but the bonuses do not, and the message tells
  // the cashier so.
  expect([await till.run('loyaltyBonusSpend'), await till.text('totalAmount')]).toEqual([0, '1 824 ₸']);
});

test.each([true, false])('the window lists, searches and chooses members (online: %s)', async (online) => {
  const till = await openLoyaltyTill();
  await setLink(till, online);
  await till.page.click('#loyaltyBtn');
  // The list is filled and the field focused some time after the click, so both are awaited before
  // anything is touched.
  await till.until(`document.activeElement === loySearchInput && loyList.querySelector('.loy-tile')`);
  // A new member can be created only while the shop can be reached.
  expect(await till.page.locator('#loyNewBtn').isEnabled()).toBe(online);
  await till.page.click('.loy-tile.blocked');
  expect(await till.said()).toEqual([expect.stringMatching(/: карта заблокирована — карта утеряна$/)]);

  // Part of the name in small letters, with its closing tag, so the search has to ignore case and
  // treat the tag as text.
  await till.page.fill('#loySearchInput', 'дана</i>');
  await till.until('loyList.children.length === 1');
  // A name with a single hit is still not chosen by Enter: the window stays open with its list.
  await till.run(`onLoyaltySearchKeydown(new KeyboardEvent('keydown', { key: 'Enter' }))`);
  expect([await till.openWindows(), await till.text('loyList')]).toEqual([
    ['loyaltyModal'],
    expect.stringContaining(MEMBER_NAME),
  ]);
  // The card must be recognised with the Kazakh keyboard layout too. Unlike Enter after a name, a
  // scan chooses the member and closes the window.
  await till.scanInKazakh(cardCodeOf(2));
  await till.until('loyaltyMember?.id === 2');
  expect(await till.openWindows()).toEqual([]);
});

test('text that is typed in the member window searches members, even after a touch on another button', async () => {
  const till = await openLoyaltyTill();
  await till.page.click('#loyaltyBtn');
  await till.page.click('#loySearchInput');
  await till.type('12');
  const keyboardButtons = ['#loySearchBlock .loy-keys', '#virtualKeyboard [aria-label="Закрыть"]'];
  // The first touch clears the "12". Each of the five touches is followed by one 7, so "77777"
  // shows that none of them took the typing away from the search.
  for (const key of [
    '#loySearchClear',
    '[title="Скрыть подсказки"]',
    '.loy-tile.blocked',
    ...keyboardButtons,
  ]) {
    await till.page.click(key);
    await till.pass(100);
    await till.type('7');
  }
  await till.pass(1000);
  expect([await till.value('loySearchInput'), await till.value('searchInput')]).toEqual(['77777', '']);

  // A scanned product still goes to the receipt.
  await till.scan(MILK_BARCODE);
  await till.until('cart.length === 1');
  // Digits that are typed afterwards still belong to the member's phone number.
  await till.type('1');
  expect(await till.value('loySearchInput')).toBe('777771');
});

test('in the member window a known barcode adds its product to the receipt, and an unknown one creates no product', async () => {
  // These settings replace the ones of openLoyaltyTill. Quick adding is switched on, because
  // otherwise the unknown barcode could not show that this window leaves it unused.
  const till = await openLoyaltyTill({
    settings: { quick_add_product_enabled: true, pos_ask_weight_on_add: false },
  });
  // Just seven digits, so it could also be the start of a phone number. It counts as a scan here
  // and adds its product.
  const shortCode = '2710403';
  await till.run('localSearchMode = false; openLoyaltyModal()');
  await till.until('document.activeElement === loySearchInput');
  await till.scan(shortCode);
  await till.until('cart.length === 1');
  await till.scan('4870004119995');
  await till.until(`said.includes('Товар не найден')`);
  // The quickly typed end of a phone number is not taken for a scan, and a scan does not get into a
  // customer's name.
  await till.type('8701444', 120);
  await till.pass(400);
  await till.type('1025', 60);
  // Enter after quickly typed digits looks like the end of a scan. The digits must still join the
  // slower ones before them: 8701444 and 1025.
  await till.press('Enter');
  await till.pass(500);
  expect(await till.value('loySearchInput')).toBe('87014441025');
  await till.page.click('#loyNewBtn');
  await till.type('Дана', 120);
  await till.pass(400);
  await till.scan(MILK_BARCODE);
  await till.until('cart.length === 2');
  // The barcode was scanned while the name field had the focus, and none of its digits may remain
  // there.
  expect(await till.value('loyNewName')).toBe('Дана');
  expect(await till.run('cart.map((line) => line.barcode)')).toEqual([shortCode, MILK_BARCODE]);
});

test('a double touch on "Клиент" chooses no member', async () => {
  const till = await openLoyaltyTill();
  await till.run('openLoyaltyModal()');
  // The second touch of a double touch lands on the window that the first one has opened, here on
  // a member's tile. It must be ignored.
  await finishDoubleTouch(till.page.locator('.loy-tile').first());
  expect([await till.run('loyaltyMember'), await till.openWindows()]).toEqual([null, ['loyaltyModal']]);
});

test('text from the on-screen keyboard of the member window does not get into the product search', async () => {
  const till = await openLoyaltyTill();
  // The on-screen keyboard types for the member window here. When Escape closes everything, its
  // "7" must not be handed to the product search.
  await till.run(`openLoyaltyModal(); openVirtualKeyboardFor('loySearchInput'); keyboardPress('7')`);
  await till.press('Escape');
  expect([await till.openWindows(), await till.value('searchInput')]).toEqual([[], '']);
});

test('if the shop hides the list of members, only a complete phone number is searched', async () => {
  const till = await openLoyaltyTill({}, { cashier_exact_only: true });
  await till.run('openLoyaltyModal()');
  // Nine digits, one too few. The till answers by itself and sends no search, so the shop gives
  // nothing away.
  await till.page.fill('#loySearchInput', '701 444 20 1');
  await till.until(`loyList.textContent === 'Введите номер телефона полностью — 10 цифр после +7'`);
  expect(till.sent('/api/pos/loyalty/search')).toBe(0);
  // The leading 8, the brackets and the dashes do not count: ten digits remain, which are enough
  // to find member 1.
  await till.page.fill('#loySearchInput', '8 (701) 444-20-10');
  await till.press('Enter');
  await till.until('loyaltyMember?.id === 1');
});

test('a new member is created once, and needs a phone number that no other member has', async () => {
  const till = await openLoyaltyTill();
  await till.run('openLoyaltyModal()');
  // The nine digits are carried over into the phone field of the new member's form. The helper
  // below adds to them.
  await till.page.fill('#loySearchInput', '701 444 20 1');
  await till.page.click('#loyNewBtn');
  const submitNewMember = async (name: string, phone: string) => {
    await till.page.fill('#loyNewName', name);
    // fill replaces the whole field, so the present text is read first and put in front of the new
    // digits.
    await till.page.fill('#loyNewPhone', (await till.value('loyNewPhone')) + phone);
    // Two submissions at once stand for a double touch on the button.
    await till.run('Promise.all([loySubmitCreate(), loySubmitCreate()])');
    return till.text('loyCreateError');
  };
  expect(await submitNewMember('', '')).toBe('Укажите имя клиента');
  expect(await submitNewMember('Гүлнар', '')).toBe('Телефон — 10 цифр после +7, например 701 123 45 67');
  // The added 0 completes 701 444 20 10, the number of member 1.
  expect(await submitNewMember('Гүлнар', '0')).toBe(
    `Телефон уже у клиента ${MEMBER_NAME} — найдите его через поиск`,
  );
  await till.page.fill('#loyNewPhone', '');
  expect(await submitNewMember('Гүлнар', '8 777 000 11 22')).toBe('');
  // Two requests in total: the refused number and the new member. The two incomplete forms send
  // none, and each double submission sends a single one.
  expect([await till.text('loyaltyBtn'), till.sent('/api/pos/loyalty/members', 'POST')]).toEqual([
    'Гүлнар 0 Б',
    2,
  ]);
});

test('while a search runs, nobody can touch a member of the last one', async () => {
  const till = await openLoyaltyTill();
  await till.run('openLoyaltyModal()');
  await till.until('loyList.children.length > 1');
  const { arrived, release } = await holdAnswers(till, '/api/pos/loyalty/search?**');
  await till.page.fill('#loySearchInput', '701');
  await till.press('Enter');
  // Waits until the search request has arrived, so the list is checked while the answer is
  // certainly still pending.
  await arrived;
  // The old tiles must be gone by now, or a touch could choose a person from the previous result.
  expect(await till.run('loyList.children.length')).toBe(0);
  release();
  await till.until('loyList.children.length > 0');
});

test('Enter chooses no member by an incomplete phone number, because it may belong to another person', async () => {
  const till = await openLoyaltyTill();
  const owner = { id: 1, name: 'Айнур Байжанова', phone: '+7 701 444 20 10', card_code: '9900000000015' };
  const json = { success: true, members: [owner], pages: 1 };
  // The answer contains this one member whatever was typed. The till itself must therefore compare
  // the number and not trust a single hit.
  await till.page.route('**/api/pos/loyalty/search?**', (route) => route.fulfill({ json }));
  await till.run('openLoyaltyModal()');
  // The first number lacks its last digit and must choose nobody. The second is complete and
  // matches the phone of member 1.
  for (const [number, member] of [
    ['8 701 444 20 1', null],
    ['8 701 444 20 10', 1],
  ] as const) {
    await till.page.fill('#loySearchInput', number);
    await till.press('Enter');
    // Leaves time for a late choice before the check, so that null means that no member was
    // chosen.
    await till.pass(500);
    expect(await till.run('loyaltyMember?.id ?? null')).toBe(member);
  }
});
