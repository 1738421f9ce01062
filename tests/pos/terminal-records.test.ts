/** For all money that a terminal has moved there is one record, or a warning that names the sum. */
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { createClient } from '../../practice-shop/client.ts';
import type { ShiftTillOptions } from './shift-till.ts';
import { setLink } from './store-till.ts';
import { type Bank, openTerminalTill, type TerminalTill } from './terminal-till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();
// The tests provoke failures on purpose, so whatever the code in this process logs about them is
// swallowed. The mocks stay for the whole run of these tests.
beforeAll(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Faults and request counts are set by path. The check of the goods before a payment has its own
 * path below this one, so a refusal set for the sale lets that check pass, and the money moves
 * before the shop says no.
 */
const SALE_PATH = '/api/pos/sale';
const REFUND_PATH = '/api/pos/refund';
/**
 * This wording belongs to a later press, when the charge is already history. Straight after the
 * refusal the till uses other words, «чек не записан», so the tests can tell the two messages
 * apart. The sum is that of a plain ring() receipt: 10 pieces at 500 ₸.
 */
const UNRECORDED_CHARGE_NOTICE = 'Терминал уже списал 5 000 ₸ по прошлой попытке';

/**
 * Both terminals get a customer who presents a card at once, so a payment ends without further
 * steps. A test that has to hold a payment open replaces this customer after opening the till, or
 * calls openTerminalTill directly.
 */
async function openTill(options?: ShiftTillOptions) {
  const till = await openTerminalTill(tills, options);
  till.kaspi.customer('card');
  till.halyk.customer('card');
  return till;
}

/**
 * A payment through two banks, with 2 000 ₸ to the second one. The cashier has to type this sum on the second
 * bank's terminal.
 */
const twoBanksScript = `selectPaymentMethod('mixed'); selectPaymentInput('mixedCash');
  for (const key of '2000') paymentNumpadPress(key);
  toggleLeftBankDropdown(); bankDropdownLeft.querySelectorAll('button')[2].click()`;

/**
 * A 409 is a clear no: the shop has recorded nothing, and the next identical request is accepted
 * because the fault is used up. The faults without a readable answer differ, because after them
 * the till can't know whether the shop has the record.
 */
const refuseOnce = ({ shop }: TerminalTill, path: string) =>
  shop.misbehave({ path, fault: 'refuse', status: 409, times: 1 });
/**
 * The order is by terminal and not by time: first all entries of the first terminal, then those of
 * the second. Refunds count as positive sums, too. A charge of 5000 and a refund of 3000 on the
 * first terminal, then a charge and a full refund on the second, give [5000, 3000, 5000, 5000].
 */
const movedAmounts = ({ kaspi, halyk }: TerminalTill) =>
  [...kaspi.ledger, ...halyk.ledger].map(({ amount }) => amount);

/**
 * This suits only payments that end without a question to the cashier. Where a question opens, the
 * tests call till.pay, answer with till.choose, and only then wait for idle.
 */
async function payAndWait(till: TerminalTill, by: Bank | 'cash') {
  await till.pay(by);
  await till.idle();
}

test.each(['kaspi', 'halyk'] as const)(
  "if the page is closed before the cashier has read about an earlier customer's payment, the next page warns (%s)",
  async (bank) => {
    // Both halves run the same story on a fresh till and differ only in whether the cashier
    // presses «Понятно». If so, the next page takes the cash sale without objection. If not, the
    // warning has to survive the reload and stop that sale.
    for (const isRead of [true, false]) {
      const till = await openTill();
      await till.ring();
      till[bank].customer('pin');
      if (bank === 'halyk') till.halyk.misbehave({ path: 'cancel', fault: 'lost-answer' });
      await till.pay(bank);
      // The request must have reached the terminal before the cashier cancels. Otherwise there
      // would be no payment left there that the customer could still complete later.
      await expect.poll(() => till[bank].asked.some((what) => /payment|purchase/.test(what))).toBe(true);
      await till.choose('Отменить');
      // On this terminal the cancellation gets no answer, so the till can't close the payment by
      // itself. The cashier has to give up waiting first and then cancel, which takes two more
      // choices than on the other terminal.
      if (bank === 'halyk') {
        await till.see('С кассы отменить не удалось');
        await till.pass(8000);
        for (const answer of ['Закрыть ожидание', 'Отменить']) await till.choose(answer);
      }
      await till.idle();
      await till.empty();
      // The next receipt costs 4 × 500 = 2 000 ₸. A warning that names 5 000 ₸ can therefore only
      // come from the earlier customer's payment.
      await till.ring(4);
      till[bank].act('card');
      await till.see('ПРОШЛОГО покупателя', 200);
      if (isRead) await till.choose('Понятно');
      await till.reload();
      await till.ring(4);
      await till.pay('cash');
      if (isRead) await till.until('cart.length === 0');
      else await till.hear('Терминал уже списал 5 000 ₸ по прошлой попытке');
    }
  },
);

describe('a charge whose sale is refused', () => {
  // Leaves a till with one charge of 5 000 ₸ on the first terminal, no sale in the shop and the
  // receipt still in the cart. The refusal is used up, so the shop accepts whatever the test sends
  // next. The payment window may still be open, which is why several tests close it before they
  // touch the receipt.
  async function chargeRefusedSale(options?: ShiftTillOptions) {
    const till = await openTill(options);
    refuseOnce(till, SALE_PATH);
    await till.ring();
    await payAndWait(till, 'kaspi');
    expect((await till.said()).at(-1)).toContain('Терминал уже списал 5 000 ₸, чек не записан');
    return till;
  }

  test('must be returned immediately if its receipt is deleted', async () => {
    const till = await chargeRefusedSale();
    // The receipt has a single line, so deleting it removes the only thing that the charge could
    // still pay for. That is the moment to tell the cashier to give the money back.
    await till.run('closePaymentModal(); selectItem(0); deleteSelected()');
    expect((await till.toasts()).join()).toContain('Верните покупателю 5 000 ₸ на терминале');
  });

  test("pays for the same receipt at the next press, and until then the receipt can't be parked", async () => {
    const till = await chargeRefusedSale();
    await till.run('closePaymentModal(); holdCurrentReceipt()');
    expect(await till.run('cart.length')).toBe(1);
    // The receipt and the terminal are the same as before, so this press records the sale with the
    // charge that exists. The ledger keeps one entry, and the sale carries its number.
    await payAndWait(till, 'kaspi');
    // The till asks the shop about the goods before the charge and after the refusal.
    expect([movedAmounts(till), till.sent(`${SALE_PATH}/precheck`, 'POST')]).toEqual([[5000], 2]);
    expect((await till.toasts()).join()).not.toContain('чек не записан');
    expect(till.sales()).toMatchObject([{ terminal_transaction_id: till.kaspi.ledger[0]!.number }]);
    // A charge that has paid for its sale must be forgotten. The same goods in cash now give a
    // second sale at the first press, which a leftover warning would have blocked.
    await till.ring();
    await payAndWait(till, 'cash');
    expect(till.sales()).toHaveLength(2);
  });

  test.each([
    ['has sold out', 'UPDATE products SET stock_quantity = 3'],
    ['has deleted', `DELETE FROM products WHERE barcode = '4870004110250'`],
  ])(
    'for goods that the shop %s meanwhile must be returned, and never pays for the receipt without a question',
    async (_, change) => {
      const till = await openTill();
      till.shop.change({ pos_block_sale_without_stock: true });
      // The change has to fall between the check of the goods and the sale, and the customer's
      // card is the only event between them. With a stock of 3 set here, the check has already
      // passed for 10 pieces, the card is charged, and then the sale is refused.
      till.kaspi.customer((deal) => {
        till.shop.db.exec(change);
        till.kaspi.act('card', deal);
      });
      await till.ring();
      await payAndWait(till, 'kaspi');
      const toasts = (await till.toasts()).join();
      expect(toasts).toContain('Уберите эти товары из чека, верните покупателю 5 000 ₸ на терминале');
      expect(toasts).not.toContain('не меняя чек');
      // The cashier asks for a new payment although the goods are still refused. The ledger must
      // stay at one entry, because the till stops before it charges again, and no sale may appear.
      await till.pay('kaspi');
      await till.choose('Нет, новая оплата');
      await till.idle();
      expect([movedAmounts(till), till.sales()]).toEqual([[5000], []]);
    },
  );

  test('is stored with the sale if the sale is stored on the till', async () => {
    const till = await chargeRefusedSale();
    // With the link down the sale can only be stored on the till. The charge from the online
    // attempt has to move into that stored record with its number and its terminal, so that it is
    // still known when the sale is uploaded.
    await setLink(till, false);
    await payAndWait(till, 'kaspi');
    const { number } = till.kaspi.ledger[0]!;
    expect(await till.host.database.getUnsyncedSales()).toMatchObject([
      { terminal_transaction_id: number, payment_terminal_id: 1 },
    ]);
  });

  // Each row changes one thing that the old charge depends on: the way of payment, the sum, the
  // customer or the page. The third entry makes the change before the next press. In none of these
  // cases may the charge be used silently for the new payment.
  test.each<[string, Bank | 'cash', (till: TerminalTill) => Promise<unknown>]>([
    ['in cash', 'cash', async () => {}],
    ['in cash without the server', 'cash', (till) => setLink(till, false)],
    ['in cash with a fiscal receipt', 'cash', (till) => till.run('completeSale = completeSaleWithOfd; 0')],
    ['on the other terminal', 'halyk', async () => {}],
    ['with more goods', 'kaspi', (till) => till.ring(1)],
    [
      'at a discount',
      'kaspi',
      (till) => till.run('closePaymentModal(); cartDiscountPercent = 10; renderCart()'),
    ],
    ['by the next customer, who buys the same', 'kaspi', (till) => till.empty().then(() => till.ring())],
    ['after a reload', 'kaspi', (till) => till.reload().then(() => till.ring())],
  ])('blocks a payment %s until the cashier could read the warning', async (_, by, meanwhile) => {
    const till = await chargeRefusedSale();
    await meanwhile(till);
    // Two presses in quick succession stand for a double tap, which must not count as having read
    // the warning. Both are blocked, no money moves and the receipt stays. One more piece of the
    // same goods raises the quantity of the existing line, so the cart has one line in every row.
    for (const _tap of [1, 2]) {
      await payAndWait(till, by);
      expect((await till.said()).at(-1)).toContain(UNRECORDED_CHARGE_NOTICE);
      // The cashier has already chosen this terminal. The advice to go back to it would only make the cashier
      // press again and charge twice.
      if (by === 'kaspi') expect((await till.said()).at(-1)).not.toContain('вернитесь к оплате картой');
      expect([movedAmounts(till), await till.run('cart.length')]).toEqual([[5000], 1]);
    }
    // After two seconds the next press is taken as an answer to the warning, and the payment goes
    // through.
    await till.pass(2000);
    await payAndWait(till, by);
    // The payment is accepted now. The warning stays for a moment, so that a cashier in a hurry can still
    // read it, but not for the next customer.
    if (by === 'cash') expect((await till.toasts()).join()).toContain(UNRECORDED_CHARGE_NOTICE);
    await till.pass(6000);
    expect((await till.toasts()).join()).not.toContain(UNRECORDED_CHARGE_NOTICE);
    // The row without the server leaves its sale on the till and the others leave it in the shop,
    // so both lists are joined. Exactly one sale may exist in total.
    const [sale, ...more] = [...till.sales(), ...(await till.host.database.getUnsyncedSales())];
    // In cash the ledger still holds only the old charge. On a terminal it holds the old one and
    // the new one, because the old charge was not used.
    expect([movedAmounts(till).length, more]).toEqual([by === 'cash' ? 1 : 2, []]);
    // The old charge is still owed to the customer. If the new sale carried its number, the books
    // would show it as settled.
    expect(sale!.terminal_transaction_id).not.toBe(till.kaspi.ledger[0]!.number);
  });

  test("does not prevent the next customer's receipt from being parked", async () => {
    const till = await chargeRefusedSale();
    // Emptying the cart cuts the tie between the charge and the receipt. The next receipt is a new
    // one even though it holds the same goods, so it can be parked at once, which the charged
    // receipt could not.
    await till.empty();
    await till.ring();
    await till.run('holdCurrentReceipt()');
    expect(await till.run('cart.length')).toBe(0);
    // This may still be the customer who was charged, so the notice about the charge must appear.
    await till.ring();
    await payAndWait(till, 'cash');
    expect((await till.said()).at(-1)).toContain(UNRECORDED_CHARGE_NOTICE);
  });

  test('still pays for its receipt after an attempt in cash, unless the cashier wants a new payment', async () => {
    const till = await chargeRefusedSale();
    await payAndWait(till, 'cash');
    expect((await till.said()).at(-1)).toContain('верните ему 5 000 ₸ на терминале');
    // The till warns before it parks this receipt. A parked receipt comes back as a new one, and would be
    // charged again.
    await till.run('closePaymentModal(); holdCurrentReceipt()');
    expect((await till.said()).at(-1)).toContain('Чтобы отложить чек, нажмите ещё раз');
    await till.pay('kaspi');
    await till.see('За этот чек терминал уже списал 5 000 ₸');
    // A second refusal is set for the attempt that uses the old charge. The charge must stay
    // available after it, otherwise the cash attempt below would go through without a warning.
    refuseOnce(till, SALE_PATH);
    await till.choose('Да, записать чек');
    await till.idle();
    await payAndWait(till, 'cash');
    await till.pass(2000);
    await till.pay('kaspi');
    await till.choose('Нет, новая оплата');
    await till.idle();
    // The first 5000 was never recorded, and the cashier was told to return it. The second is the
    // new payment that the cashier asked for, and the single sale belongs to it.
    expect([movedAmounts(till), till.sales().length]).toEqual([[5000, 5000], 1]);
  });

  test('through two banks is named in both parts, which must be returned, and can then be made again', async () => {
    const till = await openTill();
    refuseOnce(till, SALE_PATH);
    await till.ring();
    // The word void drops the promise of completeSale, so that run returns while the till is still
    // waiting for the cashier. The test can then answer the question that this payment opens.
    const byBoth = `openPaymentModal(); ${twoBanksScript}; void completeSale()`;
    await till.run(byBoth);
    await till.choose('Да, оплатил');
    await till.idle();
    // The payment was split into 5 000 − 2 000 = 3 000 ₸ on the first terminal and 2 000 ₸ typed
    // by hand on the second. Each part is owed separately and stops one cash attempt. The two
    // seconds let the first warning count as read before the second one comes.
    for (const sum of ['3 000', '2 000']) {
      await payAndWait(till, 'cash');
      expect((await till.said()).at(-1)).toContain(`верните ему ${sum} ₸ на терминале`);
      await till.pass(2000);
    }
    await till.run(byBoth);
    // The till asks about the old charge first and about the part typed by hand afterwards, so the
    // order of these answers matters. The ledger shows 3000 twice and no 2000, because the till
    // doesn't send the second part to a terminal.
    await till.choose('Нет, новая оплата');
    await till.choose('Да, оплатил');
    await till.idle();
    expect([movedAmounts(till), till.sales().length]).toEqual([[3000, 3000], 1]);
  });

  test('through two banks is made once, even if the page is reloaded before the shop has answered', async () => {
    const till = await openTill({ desktop: false });
    till.shop.misbehave({ path: SALE_PATH, fault: 'html-502', times: 1 });
    await till.ring();
    const byBoth = `openPaymentModal(); ${twoBanksScript}; void completeSale()`;
    await till.run(byBoth);
    await till.choose('Да, оплатил');
    await till.idle();
    await till.reload();
    // The receipt comes back by itself after the reload, and the second payment may start only
    // when it is there. No question is answered this time: both parts are known as paid, so the
    // page only has to record the sale.
    await till.until('cart.length');
    await till.run(byBoth);
    await till.idle();
    expect([movedAmounts(till), till.sales().length]).toEqual([[3000], 1]);
  });

  test('must be returned if the shop has refused the bonuses as well, because the sum is now another one', async () => {
    const till = await openTill();
    await till.ring();
    const { card_code } = till.shop.db.prepare('SELECT * FROM loyalty_members WHERE id = 1').get()!;
    till.shop.db.exec('UPDATE loyalty_members SET balance = 100 WHERE id = 1');
    await till.run(`loyaltySelectByCode('${card_code}').then(openPaymentModal).then(payLoyaltyAll)`);
    // The bonuses vanish after the payment has started, so the refusal comes when the money is
    // already taken. With 100 bonuses the customer was charged 100 less than the new sum, so the
    // old charge can't pay for the receipt any more.
    till.kaspi.customer((deal) => {
      till.shop.db.exec('UPDATE loyalty_members SET balance = 0 WHERE id = 1');
      till.kaspi.act('card', deal);
    });
    await payAndWait(till, 'kaspi');
    const [charged] = movedAmounts(till);
    // Both messages are needed in this order: first why the sale was refused, then what to do with
    // the money that was taken.
    expect((await till.said()).slice(-2)).toEqual([
      expect.stringContaining('бонусов'),
      expect.stringMatching(/ по прошлой попытке .* верните ему .* на терминале/),
    ]);
    await till.pass(2000);
    await payAndWait(till, 'kaspi');
    expect(movedAmounts(till)).toEqual([charged, charged! + 100]);
  });

  test('is not made with more bonuses than the member has, and the next press charges the right sum', async () => {
    const till = await openTill();
    await till.ring();
    const { card_code } = till.shop.db.prepare('SELECT * FROM loyalty_members WHERE id = 1').get()!;
    till.shop.db.exec('UPDATE loyalty_members SET balance = 100 WHERE id = 1');
    await till.run(`loyaltySelectByCode('${card_code}').then(openPaymentModal).then(payLoyaltyAll)`);
    // Here the balance falls before the payment starts, so the till notices it while the ledger is
    // still empty. The refusal also tells the till the new balance, which the next press uses.
    till.shop.db.exec('UPDATE loyalty_members SET balance = 40 WHERE id = 1');
    await payAndWait(till, 'kaspi');
    expect([movedAmounts(till), (await till.said()).at(-1)]).toEqual([[], 'На карте только 40 бонусов']);
    await payAndWait(till, 'kaspi');
    // The goods cost 5 000 ₸, but 4710 plus the 40 bonuses make 4750, so this member's price is
    // 250 lower even before bonuses. The charge and the recorded total must agree.
    expect([movedAmounts(till), till.sales().map(({ total }) => total)]).toEqual([[4710], [4710]]);
  });

  test('is not made by hand either if the shop says before the payment that it will refuse the goods', async () => {
    const till = await openTill();
    // Without a working first terminal both parts of the payment would have to be typed by hand.
    // The check of the goods must therefore come before the question, or the cashier would take
    // money for a sale that the shop won't accept.
    await till.run('getTerminals()[0].is_enabled = false');
    refuseOnce(till, `${SALE_PATH}/precheck`);
    await till.ring();
    await till.run(`openPaymentModal(); ${twoBanksScript}; void completeSale()`);
    await till.idle();
    expect([await till.shown(), till.sent(SALE_PATH, 'POST')]).toEqual([null, 0]);
  });

  test('is not made again if the cashier has confirmed it', async () => {
    const till = await openTill();
    till.kaspi.misbehave({ path: '/v2/payment', fault: 'lost-answer', times: 1 });
    refuseOnce(till, SALE_PATH);
    await till.ring();
    await till.pay('kaspi');
    // The terminal has charged the card, but its answer is lost, so the till relies on the
    // cashier's word. That confirmation must outlive the refused sale, and the next press records
    // it instead of charging again.
    await till.choose('Клиент оплатил на терминале');
    await till.idle();
    await payAndWait(till, 'kaspi');
    expect([movedAmounts(till), till.sales().map(({ total }) => total)]).toEqual([[5000], [5000]]);
  });
});

test.each([true, false])(
  'if the page is closed between a charge and its sale, the next page ends the sale without a warning (program: %s)',
  async (desktop) => {
    const till = await openTill({ desktop });
    // The shop gets the request but the page gets no answer, so the reload happens while the
    // result is unknown. The next page has to find out by itself and end the sale.
    till.shop.misbehave({ path: SALE_PATH, fault: 'silence', times: 1 });
    await till.ring();
    await till.pay('kaspi');
    await expect.poll(() => till.sent(SALE_PATH, 'POST'), { timeout: 10_000 }).toBe(1);
    await till.reload();
    // The two words are the two possible endings: the sale was made in the shop, or it was saved
    // on the till. The second receipt may only start after one of them.
    await till.until(`said.some((text) => /оформлен|сохранён/.test(text)) && !isProcessingSale`);
    await till.ring();
    await payAndWait(till, 'cash');
    // A sale that was only saved on the till reaches the shop here, so both variants can be
    // compared by the shop's list. The order of arrival may differ, hence the sort: null is
    // compared as the text "null" and comes after the digits of a transaction number.
    await till.host.uploads.uploadAll();
    expect(
      till
        .sales()
        .map((sale) => sale.terminal_transaction_id ?? null)
        .sort(),
    ).toEqual([till.kaspi.ledger[0]!.number, null]);
  },
);

test.each([
  ['cash', 'kaspi', [], 'рассчитайте покупателя'],
  ['kaspi', 'cash', [5000], '5 000 ₸ покупатель уже заплатил на терминале'],
] as const)(
  'a browser’s sale by %s that was recorded without an answer is not paid again by %s',
  async (first, second, charges, words) => {
    const till = await openTill({ desktop: false });
    // With this fault the shop records the sale, but the browser can't read the answer. The second
    // press, by another way of payment, must discover the existing sale, charge nothing more and
    // empty the cart. The cashier then hears whether money is still to be taken.
    till.shop.misbehave({ path: SALE_PATH, fault: 'not-json', times: 1 });
    await till.ring();
    await payAndWait(till, first);
    await payAndWait(till, second);
    expect([
      movedAmounts(till),
      till.sales().length,
      await till.run('cart.length'),
      await till.notes(),
    ]).toEqual([charges, 1, 0, []]);
    expect((await till.said()).join()).toContain(words);
  },
);

test("a browser's sale through two banks that was recorded without an answer can be finished, even if it has sold the last goods", async () => {
  const till = await openTill({ desktop: false });
  till.shop.change({ pos_block_sale_without_stock: true });
  // The receipt takes all 10 pieces, so after the unread answer the stock is 0. A fresh check of
  // the goods would refuse the same receipt, although it is exactly this sale that emptied the
  // shelf. The second press has to finish the sale without asking for the money again.
  till.shop.db.exec('UPDATE products SET stock_quantity = 10');
  till.shop.misbehave({ path: SALE_PATH, fault: 'not-json', times: 1 });
  await till.run('getTerminals()[0].is_enabled = false');
  await till.ring();
  await till.run(`openPaymentModal(); ${twoBanksScript}; void completeSale()`);
  await till.choose('Да, оплатил');
  await till.idle();
  expect(await till.run('cart.length')).toBe(1);
  await till.run('void completeSale()');
  await till.idle();
  expect([await till.run('cart.length'), till.sales().length]).toEqual([0, 1]);
});

test("the charge of a browser's sale that was recorded without an answer stays with this sale when goods are added", async () => {
  const till = await openTill({ desktop: false });
  till.shop.misbehave({ path: SALE_PATH, fault: 'not-json', times: 1 });
  await till.ring();
  await payAndWait(till, 'kaspi');
  await till.ring(1);
  // The receipt has 11 pieces by now. The first press finds the recorded sale of 10 pieces for 5
  // 000 ₸ and leaves one piece in the cart. The second press sells that piece for 500 ₸ in cash.
  for (const _part of ['recorded', 'added']) await payAndWait(till, 'cash');
  expect([movedAmounts(till), till.sales(), await till.notes()]).toMatchObject([
    [5000],
    [{ total: 5000, terminal_transaction_id: till.kaspi.ledger[0]!.number }, { total: 500 }],
    [],
  ]);
  expect((await till.said()).join()).not.toContain('Терминал уже списал 5 000 ₸ по прошлой попытке');
});

test('a charge whose sale got no answer pays for the receipt when its old goods are back', async () => {
  const till = await openTill({ desktop: false });
  till.shop.misbehave({ path: SALE_PATH, fault: 'html-502', times: 1 });
  await till.ring();
  await payAndWait(till, 'kaspi');
  // With 11 pieces the receipt costs 5 500 ₸ and no longer matches the charge. The till refuses to
  // charge again, because the unanswered sale might still be recorded.
  await till.ring(1);
  await payAndWait(till, 'kaspi');
  expect((await till.said()).at(-1)).toContain(
    'Оплата на 5 000 ₸ осталась без ответа и ещё может записаться',
  );
  // Back at 10 pieces the receipt equals the one that was charged, so the press below records it
  // with the old transaction.
  await till.run('closePaymentModal(); cart[0].quantity = 10; renderCart()');
  await payAndWait(till, 'kaspi');
  expect([movedAmounts(till), till.sales()]).toMatchObject([
    [5000],
    [{ total: 5000, terminal_transaction_id: till.kaspi.ledger[0]!.number }],
  ]);
});

test('if the office has closed the shift, the till opens the next one, and without a shift no money is refunded', async () => {
  const till = await openTill();
  // The statement has no condition, so it closes every shift, including one that the till has
  // opened since the last call.
  const closeShift = () => till.shop.db.exec(`UPDATE shifts SET closed_at = '${new Date().toISOString()}'`);
  await till.ring();
  closeShift();
  await payAndWait(till, 'kaspi');
  await till.hear('касса открыла новую. Нажмите «Оплата» ещё раз');
  // The first press only opened the new shift and charged nothing. This one pays, so the ledger
  // gets a single 5000 for this receipt, and the sale belongs to shift 2.
  await payAndWait(till, 'kaspi');
  for (const by of ['halyk', 'cash'] as const) {
    await till.ring();
    await payAndWait(till, by);
  }
  // The refund of the card sale goes through at the first try and lands in shift 3. The later
  // refund of the cash sale needs a second try and lands in shift 4. No refund may stay in a
  // closed shift.
  closeShift();
  await till.refund(1);
  await till.hear('Возврат #1');
  // After a refund the page opens the refunded sale in the history by itself. The reload prevents this.
  await till.reload();
  closeShift();
  await till.refund(3);
  await till.hear('касса открыла новую. Оформите возврат ещё раз');
  await till.refund(3);
  await till.hear('Возврат #2');
  expect([movedAmounts(till), till.sales(), till.refunds()]).toMatchObject([
    [5000, 5000, 5000],
    [{ shift_id: 2 }, { shift_id: 2 }, { shift_id: 2 }],
    [{ shift_id: 3 }, { shift_id: 4 }],
  ]);

  await till.ring(1);
  closeShift();
  await till.run('closePaymentModal(); holdCurrentReceipt()');
  await till.hear('касса открыла новую. Отложите чек ещё раз');
  await till.run('holdCurrentReceipt()');
  await till.until('cart.length === 0');

  await till.reload();
  closeShift();
  // Someone else opens the shift before the till does, so the cashier at the till has none. The
  // refund of the second card sale has to stop before the terminal, which the unchanged three
  // ledger entries prove.
  const other = createClient(till.shop, 1);
  await other.signIn(2);
  await other.post('/api/shift/open');
  await till.ring(1);
  await till.refund(2);
  await till.hear('у вас нет открытой смены');
  await till.idle();
  expect(movedAmounts(till)).toHaveLength(3);
});

describe('on a local shift', () => {
  // The request for the current shift fails while the till opens, so it works on a shift of its
  // own. Its sales are stored on the till, and nothing is posted to the shop's sale path.
  const openOnLocalShift = () =>
    openTill({ before: ({ misbehave }) => misbehave({ path: '/api/shift/current', fault: 'html-502' }) });
  const typePartScript = (field: string, sum: string) =>
    `selectPaymentInput('${field}'); for (const key of '${sum}') paymentNumpadPress(key)`;
  const mixedPaymentScript = `selectPaymentMethod('mixed'); ${typePartScript('mixedCash', '2000')}`;

  // The third entry is what the terminal should take: the full 5000, or 5000 − 2000 = 3000 when a
  // part is in cash or on the second bank's terminal, or nothing. The last entry holds the fields
  // that the stored sale must have.
  test.each<[string, string, number[], object]>([
    ['by card', `selectPaymentMethod('card')`, [5000], { payment_method: 'card' }],
    ['partly in cash', mixedPaymentScript, [3000], { payment_method: 'mixed', cash_received: 2000 }],
    [
      'through two banks',
      `${mixedPaymentScript}; toggleLeftBankDropdown(); bankDropdownLeft.querySelectorAll('button')[2].click()`,
      [3000],
      { bank_account_id: 1, bank_account_id_left: 2 },
    ],
    ['in cash', `selectPaymentMethod('cash')`, [], { payment_method: 'cash' }],
  ])(
    'a sale paid %s is charged first, and then stored on the till with the charge',
    async (_, choice, charges, record) => {
      const till = await openOnLocalShift();
      // A proxy between the till and the shop refuses the check of the goods before the payment.
      await till.page.route('**/precheck', (route) =>
        route.fulfill({ status: 403, body: '<h1>Forbidden</h1>' }),
      );
      await till.ring();
      await till.run(`openPaymentModal(); ${choice}; void completeSale()`);
      // Only the row with two banks has this field. It is the only one that stops for a question,
      // because the second part has to be typed by hand.
      if ('bank_account_id_left' in record) {
        await till.see('На терминал «Банк «Дала»» сумма сама не уйдёт — наберите на нём 2 000 ₸');
        await till.choose('Да, оплатил');
      }
      await till.idle();
      // A cash sale leaves the ledger empty, so the expected number falls back to null. The stored
      // sale is compared in the same way, which covers both a missing field and an empty one.
      const { number = null } = till.kaspi.ledger[0] ?? {};
      expect([movedAmounts(till), await till.run('cart.length'), till.sent(SALE_PATH, 'POST')]).toEqual([
        charges,
        0,
        0,
      ]);
      const [sale] = await till.host.database.getUnsyncedSales();
      expect(sale).toMatchObject({ total: 5000, ...record });
      expect(sale!.terminal_transaction_id ?? null).toBe(number);
    },
  );

  test('a charge whose sale the disk refuses is not made again', async () => {
    const till = await openOnLocalShift();
    // The real function is kept on window, so that the test can put it back after the failed
    // attempt. With the failing one in place, the charge succeeds and only saving the sale goes
    // wrong.
    await till.run(`window.save = DesktopBridge.saveOfflineSale;
      DesktopBridge.saveOfflineSale = async () => ({ success: false, error: 'Диск полон' })`);
    await till.ring();
    await payAndWait(till, 'halyk');
    expect((await till.said()).at(-1)).toContain('Терминал уже списал 5 000 ₸, чек не записан');
    await till.run('DesktopBridge.saveOfflineSale = save');
    await payAndWait(till, 'halyk');
    expect(movedAmounts(till)).toEqual([5000]);
    expect(await till.host.database.getUnsyncedSales()).toMatchObject([
      { terminal_transaction_id: till.halyk.ledger[0]!.number, payment_terminal_id: 2 },
    ]);
    expect((await till.said()).at(-1)).toMatch(/^Сеть недоступна! Чек №OFF-.* сохранён оффлайн$/);
  });
});

test('without the server a card payment is not sent to the terminal, and the till says so', async () => {
  const till = await openTill();
  await till.ring();
  await till.run(`openPaymentModal(); selectPaymentMethod('card')`);
  // The label promises that the sum goes to the terminal by itself. When the link goes down while
  // the window is open, this promise has to disappear at once, or the cashier would wait for a sum
  // that never arrives.
  expect(await till.text('bankSelectGroup')).toContain('сумма уйдёт сама');
  await setLink(till, false);
  expect(await till.text('bankSelectGroup')).not.toContain('сама');
  await till.pay('kaspi');
  await till.see('сумма сама не уйдёт — наберите на нём 5 000 ₸');
  await till.choose('Да, оплатил');
  await till.idle();
  expect([movedAmounts(till), await till.run('cart.length')]).toEqual([[], 0]);
});

test.each<[string, string, 'sales' | 'debt_payments', string]>([
  [
    'a repayment',
    `selectDebtCustomer({ id: 1, name: 'Светлана', current_debt: 5000 }); selectDebtPaymentMethod('card');
    setFullDebtAmount(); confirmDebtPayment()`,
    'debt_payments',
    '/api/customers/1/debt-payment',
  ],
  [
    'a sale whose terminal is not registered',
    `getTerminals()[0].has_token = false; openPaymentModal();
    selectPaymentMethod('card'); completeSale()`,
    'sales',
    SALE_PATH,
  ],
])(
  'the sum of %s is not sent to the terminal: it is booked once, after the cashier has taken it there',
  async (_, pay, table, path) => {
    const till = await openTill();
    await till.ring();
    // The table may already hold records, so the test compares with the number before the payment
    // and doesn't expect a fixed one.
    const countBookedRecords = () => till.shop.db.prepare(`SELECT * FROM ${table}`).all().length;
    const before = countBookedRecords();
    // The trailing 0 gives run a plain value to return. The payment itself keeps waiting for the
    // cashier, who answers below.
    await till.run(`${pay}; 0`);
    await till.see('На терминал «Алатау Банк» сумма сама не уйдёт — наберите на нём 5 000 ₸');
    await till.choose('Отмена');
    await till.pass(500);
    expect([countBookedRecords(), movedAmounts(till)]).toEqual([before, []]);
    // The cashier confirms the money, and only then the shop refuses the booking. The confirmation
    // has to be remembered: the third attempt answers no question, and still exactly one record is
    // added.
    refuseOnce(till, path);
    await till.run(`${pay}; 0`);
    await till.choose('Да, оплатил');
    await till.hear('Ошибка сервера');
    await till.idle();
    await till.run(`${pay}; 0`);
    await till.pass(500);
    await expect.poll(countBookedRecords).toBe(before + 1);
    expect(await till.shown()).toBeNull();
  },
);

test('a wrongly recorded repayment by card can be cancelled without returning the money', async () => {
  const till = await openTill();
  const countRepayments = () => till.shop.db.prepare('SELECT * FROM debt_payments').all().length;
  await till.run(`selectDebtCustomer({ id: 1, name: 'Светлана', current_debt: 700 }); selectDebtPaymentMethod('card');
    setFullDebtAmount(); confirmDebtPayment(); 0`);
  await till.choose('Да, оплатил');
  await expect.poll(countRepayments).toBe(1);
  // The steps have to follow each other, because the cancel window works on the repayment whose
  // details are shown. A cancellation adds a record and deletes nothing, so the count goes from 1
  // to 2.
  await till.run(
    `(async () => { await showHistoryModal(); await showDebtPaymentDetails(1); openDebtCancelModal(); })()`,
  );
  await till.page.locator('#debtCancelModal .pos-chip-btn').first().click();
  expect(await till.text('debtCancelHint')).toContain('не списывайте их второй раз');
  await till.run('submitDebtCancel(); 0');
  await expect.poll(countRepayments).toBe(2);
});

test.each([
  ['paid', `UPDATE delivery_orders SET sale_id = 1`, 'Заказ уже оплачен. Чек #10001.'],
  [
    'made more expensive',
    'UPDATE delivery_orders SET total_amount = 1460',
    'Сумма заказа изменилась: 1 460 ₸',
  ],
])(
  'if an order was %s while the cashier took the card money, the payment is not booked',
  async (_, change, told) => {
    const till = await openTill();
    const items = [{ product_id: 1, quantity: 2, price: 480 }];
    await till.cashier.post('/api/pos/delivery/create', { recipient_name: 'Гульнара', items });
    // This cash sale gives the first row a sale number 1 to link the order to. It is also the one
    // sale that may exist at the end.
    await till.ring();
    await payAndWait(till, 'cash');
    await till.run(`showDeliveryModal(); openDeliveryPayment(1, 960); setDeliveryPaymentMethod('card');
    void submitDeliveryPayment()`);
    // The order costs 2 × 480 = 960 ₸. The change is made while this question is open, so the till
    // must check the order again after the cashier confirms. The message then gives the reason and
    // the sum to return.
    await till.see('наберите на нём 960 ₸');
    till.shop.db.exec(change);
    await till.choose('Да, оплатил');
    await till.hear(`${told}\nВерните клиенту 960 ₸ на терминале`);
    expect(till.sales()).toHaveLength(1);
  },
);

test('a cancelled payment that succeeds offline is used for its receipt, and not charged again', async () => {
  // No customer is waiting at this terminal, so the payment stays open until it is cancelled. The
  // card comes only after the link to the shop is down: the till can still reach the terminal, and
  // learns there that the cancelled payment went through.
  const till = await openTerminalTill(tills);
  await till.ring();
  await till.pay('kaspi');
  await till.choose('Отменить');
  await till.idle();
  await setLink(till, false);
  till.kaspi.act('card');
  await till.pay('kaspi');
  await till.choose('Да, записать чек');
  await till.idle();
  expect(await till.host.database.getUnsyncedSales()).toMatchObject([
    { terminal_transaction_id: till.kaspi.ledger[0]!.number },
  ]);
  expect((await till.said()).join()).not.toContain('на самом терминале');
});

describe('a refund', () => {
  const OWED_REFUND_NOTICE = 'На карту деньги сами не вернутся — верните 5 000 ₸ на терминале «';

  // The sales get the numbers 1, 2 and so on in the order of the banks, and the tests refund them
  // by these numbers. Each is a plain receipt of 10 pieces for 5 000 ₸, so one returned piece is
  // 500 ₸.
  async function openWithSales(...banks: Bank[]) {
    const till = await openTill();
    for (const bank of banks) {
      await till.ring();
      await payAndWait(till, bank);
    }
    return till;
  }

  async function refundAndWait(till: TerminalTill, saleId: number, quantity?: number) {
    await till.refund(saleId, quantity);
    await till.idle();
  }

  /** Refunds the last sale without the server. */
  async function refundOffline(till: TerminalTill, quantity = 10) {
    await setLink(till, false);
    await till.run('closeRefundModal(); showHistoryModal()');
    await till.page.locator('.history-row').first().click();
    await till.until('currentHistoryIsOfflineUnsynced');
    await till.run(`openRefundModal().then(refundSelectAll).then(() => {
      setRefundQty(0, ${quantity});
      void submitRefund();
    })`);
  }

  test('that the shop refused is not sent to the terminal again, whatever happens in between', async () => {
    const till = await openWithSales('kaspi', 'halyk');
    refuseOnce(till, REFUND_PATH);
    await refundAndWait(till, 1, 6);
    expect((await till.said()).at(-1)).toContain('Терминал уже вернул 3 000 ₸, возврат не записан');
    await refundAndWait(till, 2);
    await till.reload();
    // Four pieces make 2 000 ₸, which doesn't match the 3 000 ₸ that the terminal has already
    // returned. Both presses are stopped, although another refund and a reload lie in between, and
    // the repeated warning may be shown only once.
    for (const _tap of [1, 2]) await refundAndWait(till, 1, 4);
    expect((await till.said()).at(-1)).toContain(
      'уже вернул 3 000 ₸ по этому чеку — возврат тогда не записался. Чтобы вернуть ещё 2 000 ₸',
    );
    const warnings = till.page.locator('.toast', { hasText: 'Терминал уже вернул' });
    expect(await warnings.count()).toBe(1);
    // Six pieces are the 3 000 ₸ that were returned, so this attempt records the earlier refund
    // with its own number and the warning goes away. The second sale's refund comes first in the
    // shop's list, because it was recorded earlier.
    await refundAndWait(till, 1, 6);
    expect(await warnings.count()).toBe(0);
    expect(movedAmounts(till)).toEqual([5000, 3000, 5000, 5000]);
    expect(till.refunds()).toMatchObject([
      { total: 5000, terminal_transaction_id: till.halyk.ledger[1]!.number, payment_terminal_id: 2 },
      { total: 3000, terminal_transaction_id: till.kaspi.ledger[1]!.number, payment_terminal_id: 1 },
    ]);
  });

  // Returns all 10 pieces of the first sale, so nothing is left to refund. The register needs a
  // shift of its own before it can do so.
  async function refundAtOtherRegister({ shop }: TerminalTill) {
    const other = createClient(shop, 2);
    await other.signIn(2);
    await other.post('/api/shift/open', { opening_cash: 1000 });
    await other.post(REFUND_PATH, { sale_id: 1, items: [{ product_id: 1, quantity: 10 }] });
  }

  test.each<[string, number[], ((till: TerminalTill) => void)?]>([
    ['is not sent to a terminal', [5000]],
    [
      'is sent if the shop can’t tell about it',
      [5000, 5000],
      ({ shop }) => shop.misbehave({ path: `${SALE_PATH}/1`, fault: 'html-502' }),
    ],
  ])('that another register has made meanwhile %s', async (_, moves, trouble) => {
    const till = await openWithSales('kaspi');
    // The refund window is filled before the other register acts, so it shows goods that can no
    // longer be returned. The till has to ask the shop about the sale again before it sends money.
    // If this request fails, the refund goes to the terminal and the shop refuses it only
    // afterwards.
    await till.run('showSaleDetails(1).then(openRefundModal).then(refundSelectAll)');
    await refundAtOtherRegister(till);
    trouble?.(till);
    await till.run('submitRefund()');
    await till.idle();
    expect([movedAmounts(till), (await till.said()).join()]).toEqual([
      moves,
      expect.stringContaining('По этому чеку уже оформлен возврат'),
    ]);
  });

  test('that another register has made meanwhile causes no question, even if only the second bank has an enabled terminal', async () => {
    const till = await openTill();
    // Only the second bank keeps an enabled terminal, so both parts would need the cashier's hand.
    // The shop's news must come before such a question.
    await till.run('getTerminals()[0].is_enabled = false');
    await till.ring();
    await till.run(`openPaymentModal(); ${twoBanksScript}; void completeSale()`);
    await till.choose('Да, оплатил');
    await till.idle();
    await till.run('showSaleDetails(1).then(openRefundModal).then(refundSelectAll)');
    await refundAtOtherRegister(till);
    await till.run('void submitRefund()');
    await till.hear('По этому чеку уже оформлен возврат');
    expect(await till.shown()).toBeNull();
  });

  test('through two banks is stopped without a question if another register has refunded the sale meanwhile', async () => {
    const till = await openTill();
    await till.ring();
    await till.run(`openPaymentModal(); ${twoBanksScript}; void completeSale()`);
    await till.choose('Да, оплатил');
    await till.idle();
    await till.refund(1);
    // The refund window stays open after this answer with the goods selected, so the second submit
    // starts from what was true before the other register's refund. It has to check the sale anew.
    await till.choose('Отмена');
    await till.idle();
    await refundAtOtherRegister(till);
    await till.run('void submitRefund()');
    await till.hear('По этому чеку уже оформлен возврат');
    expect(await till.shown()).toBeNull();
  });

  test('without an answer can be recorded by hand, and is not sent again', async () => {
    const till = await openWithSales('kaspi');
    till.kaspi.misbehave({ path: '/v2/refund', fault: 'lost-answer' });
    await till.refund(1, 4);
    expect((await till.see('Возврат мог уже пройти')).buttons).toEqual([
      'Возврат сделан на терминале',
      'Отменить',
    ]);
    await till.choose('Отменить');
    await till.idle();
    // The terminal has returned the 2 000 ₸, but no answer ever arrives. The second attempt must
    // ask about the earlier refund and not send a new one, so the cashier's confirmation leads to
    // one record and one movement of money.
    await till.refund(1, 4);
    await till.see('прошлая операция (возврат на 2 000 ₸)');
    await till.choose('Возврат сделан на терминале');
    await till.idle();
    expect([movedAmounts(till), till.refunds().map(({ total }) => total)]).toEqual([[5000, 2000], [2000]]);
  });

  test('that has succeeded without an answer causes one question at each new attempt', async () => {
    const till = await openWithSales('kaspi');
    till.kaspi.misbehave({ path: '/v2/refund', fault: 'lost-answer', times: 1 });
    await till.refund(1);
    await till.see('Возврат мог уже пройти');
    await till.choose('Отменить');
    for (const _try of [2, 3]) {
      await till.idle();
      await till.refund(1);
      await till.see('прошлая операция (возврат на 5 000 ₸)');
      await till.pass(7000);
      // Repeating only asks the terminal for the result of the old refund, and the terminal can't
      // find it. No attempt in this loop may move money again, so the ledger ends with one charge
      // and one refund.
      await till.choose('Повторить');
      await till.see('Транзакция не найдена на терминале');
      await till.choose('Отменить');
    }
    expect(movedAmounts(till)).toEqual([5000, 5000]);
  });

  // The refusal on the first terminal is final, so the cashier can only cancel. On the second one
  // the cashier may also say that the refund was made by hand. Cancelling leaves no record in
  // either case.
  test.each<[Bank, string, string[]]>([
    ['kaspi', 'Недостаточно средств', ['Отменить']],
    ['halyk', 'Insufficient funds', ['Возврат сделан на терминале', 'Отменить']],
  ])('that the terminal declines is not recorded (%s)', async (bank, why, buttons) => {
    const till = await openWithSales(bank);
    till[bank].customer('decline');
    await till.refund(1);
    expect((await till.see(why)).buttons).toEqual(buttons);
    await till.choose('Отменить');
    await till.idle();
    expect([movedAmounts(till), till.refunds()]).toEqual([[5000], []]);
  });

  test('that may have succeeded is not demanded again when it is stored on the till', async () => {
    const till = await openWithSales('kaspi');
    till.kaspi.misbehave({ path: '/v2/refund', fault: 'lost-answer' });
    await till.refund(1, 4);
    await till.see('Возврат мог уже пройти');
    await till.choose('Отменить');
    await till.idle();
    // The whole receipt is to be refunded, but 2 000 ₸ of it may already be on the card. The
    // question has to mention this part, because a demand to return everything could pay it twice.
    await refundOffline(till);
    expect((await till.see('Возврат на 2 000 ₸ мог уже пройти')).text).not.toContain('сами не вернутся');
  });

  test('that succeeded after the cashier had cancelled it is not demanded again, and is stored with its number', async () => {
    const till = await openWithSales('kaspi');
    till.kaspi.customer('pin');
    await till.refund(1, 4);
    await till.see('PIN');
    await till.choose('Отменить');
    await till.hear('Отмените возврат и на терминале «Алатау Банк»');
    await till.idle();
    // The customer finishes the refund after the cashier has cancelled it. The later refund of the
    // same 4 pieces, stored on the till, must take over this movement with its number and ask
    // nothing.
    till.kaspi.act('card');
    await till.see('возврат на 2 000 ₸ ПРОШЁЛ', 200);
    await till.choose('Понятно');
    await refundOffline(till, 4);
    await till.idle();
    expect(await till.host.database.getUnsyncedRefunds()).toMatchObject([
      { total: 2000, terminal_transaction_id: till.kaspi.ledger[1]!.number },
    ]);
  });

  test('that the terminal has made is not paid out again by the next page', async () => {
    const till = await openWithSales('kaspi');
    // The shop stores the refund, but the page doesn't get the whole answer. The next page has to
    // learn that it is recorded and that the money went to the card, so that the cashier doesn't
    // pay it out in cash.
    till.shop.misbehave({ path: REFUND_PATH, fault: 'head-only' });
    await till.refund(1);
    await expect.poll(() => till.refunds().length, { timeout: 10_000 }).toBe(1);
    await till.reload();
    await till.hear('записан — 5 000 ₸ уже вернулось на карту, деньги не выдавайте', 1000);
  });

  test('that no terminal can make is not reported as done', async () => {
    const till = await openWithSales('kaspi', 'kaspi', 'kaspi');
    await till.run('getTerminals()[0].has_token = false');
    await till.refund(1);
    expect((await till.see(OWED_REFUND_NOTICE)).buttons).toEqual(['Отмена', 'Возврат сделан на терминале']);
    await till.choose('Отмена');
    await till.idle();
    expect(till.refunds()).toEqual([]);

    // A refund that the terminal has made is stored with its number. The cashier has to return nothing.
    await till.run('getTerminals()[0].has_token = true');
    till.shop.misbehave({ path: REFUND_PATH, fault: 'html-502' });
    await refundAndWait(till, 2);
    // Three charges come first in the ledger, so the refund of the second sale is its fourth
    // entry, at index 3.
    expect(await till.host.database.getUnsyncedRefunds()).toMatchObject([
      { terminal_transaction_id: till.kaspi.ledger[3]!.number },
    ]);

    // The till needs its own copy of the shop's sales before the link goes down, because the last
    // one is refunded from the history on the till. While the question is open, the number of
    // stored refunds must not grow.
    await till.host.sync.syncShiftSalesFromServer();
    await refundOffline(till);
    await till.see(OWED_REFUND_NOTICE);
    expect(await till.host.database.getUnsyncedRefunds()).toHaveLength(1);
    await till.choose('Возврат сделан на терминале');
    await till.idle();
    expect(await till.host.database.getUnsyncedRefunds()).toHaveLength(2);
  });

  // The last entry lists what the terminal moves: nothing if the whole sum was taken by hand, or
  // the charge and the refund of 3 000 ₸ for the first bank's part. An empty list also tells the
  // test to take the terminal out of use.
  test.each<[string, string, string, number[]]>([
    ['that was charged by hand', `selectPaymentMethod('card')`, OWED_REFUND_NOTICE, []],
    ['of the second bank’s part', twoBanksScript, 'верните 2 000 ₸ на терминале «', [3000, 3000]],
  ])(
    '%s must be confirmed by the cashier once, before it is recorded',
    async (_, choice, question, moves) => {
      const till = await openTill();
      if (moves.length === 0) await till.run('getTerminals()[0].has_token = false');
      await till.ring();
      await till.run(`openPaymentModal(); ${choice}; void completeSale()`);
      await till.choose('Да, оплатил');
      await till.idle();
      await till.refund(1);
      await till.see(question);
      await till.choose('Отмена');
      await till.idle();
      expect([till.refunds(), till.sent(REFUND_PATH, 'POST')]).toEqual([[], 0]);
      // The refusal comes after the cashier has confirmed, and a reload follows. The last attempt
      // must not ask again and must not repeat the terminal's part, so it only records the refund
      // of 5 000 ₸.
      refuseOnce(till, REFUND_PATH);
      await till.refund(1);
      await till.see(question);
      await till.choose('Возврат сделан на терминале');
      await till.idle();
      await till.reload();
      await refundAndWait(till, 1);
      expect([movedAmounts(till), till.refunds().map(({ total }) => total)]).toEqual([moves, [5000]]);
    },
  );

  test('of a sale that was made in the same outage must be confirmed, too', async () => {
    const till = await openTill();
    await setLink(till, false);
    await till.ring();
    await till.pay('kaspi');
    await till.choose('Да, оплатил');
    await till.idle();
    await refundOffline(till);
    await till.see(OWED_REFUND_NOTICE);
    expect(await till.host.database.getUnsyncedRefunds()).toEqual([]);
    await till.choose('Возврат сделан на терминале');
    await till.idle();
    expect(await till.host.database.getUnsyncedRefunds()).toMatchObject([{ total: 5000 }]);
  });
});

describe('an earlier payment or refund with another sum', () => {
  const UNKNOWN_END_NOTICE = 'не сообщил, чем закончилась прошлая операция';
  // Other requests, such as an echo or a cancellation, move no money and would spoil the count, so
  // only those that start a payment or a refund are taken.
  const countTerminalRequests = ({ kaspi, halyk }: TerminalTill) =>
    [...kaspi.asked, ...halyk.asked].filter((what) => /payment|purchase|refund/.test(what)).length;

  /** Makes a sale by card. After it, the terminal still moves money, but can't tell the result. */
  async function sellAtForgetfulTerminal(bank: Bank) {
    const till = await openTill();
    await till.ring();
    await payAndWait(till, bank);
    // The trouble starts only after the first sale, which needs a known result. From here on the
    // second terminal restarts as soon as it has moved the money and forgets the deal, and the
    // first one loses its answer.
    till.halyk.manners.forgets = true;
    till.halyk.customer((deal) => {
      till.halyk.act('card', deal);
      void till.halyk.restart();
    });
    for (const path of ['/v2/payment', '/v2/refund']) till.kaspi.misbehave({ path, fault: 'lost-answer' });
    return till;
  }

  test.each<Bank>(['kaspi', 'halyk'])(
    'is not recorded for the whole receipt if the cashier confirms it (%s)',
    async (bank) => {
      const till = await sellAtForgetfulTerminal(bank);
      await till.ring(4);
      await till.pay(bank);
      await till.see('мог уже принять оплату');
      await till.choose('Отменить');
      await till.idle();
      // The cart grows from 4 to 10 pieces, so the receipt costs 5 000 ₸ while the uncertain
      // payment was 2 000 ₸. A confirmation may only cover the smaller sum. The till therefore
      // asks for its return, and no sale is recorded.
      await till.ring(6);
      await till.pay(bank);
      const { text } = await till.see(UNKNOWN_END_NOTICE);
      expect(text).toMatch(/^Терминал · .* 2 000 ₸ .*Речь о 2 000 ₸, а к оплате сейчас 5 000 ₸/);
      await till.choose('Клиент оплатил на терминале');
      await till.see('Верните покупателю 2 000 ₸ на терминале');
      await till.choose('Понятно');
      await till.idle();
      await payAndWait(till, 'cash');
      expect((await till.said()).at(-1)).toContain('Терминал уже списал 2 000 ₸ по прошлой попытке');
      expect([movedAmounts(till), till.sales().length]).toEqual([[5000, 2000], 1]);
    },
  );

  test.each<Bank>(['kaspi', 'halyk'])(
    'is recorded with its own sum if it is a refund and the cashier confirms it (%s)',
    async (bank) => {
      const till = await sellAtForgetfulTerminal(bank);
      await till.refund(1, 4);
      await till.see('Возврат мог уже пройти');
      await till.choose('Отменить');
      await till.idle();
      // Six pieces are 3 000 ₸, but the uncertain refund was 2 000 ₸. The confirmation counts only
      // for the old sum, so nothing is recorded for the six pieces. The next attempt with 4 pieces
      // matches and can be recorded.
      await till.refund(1, 6);
      expect((await till.see(UNKNOWN_END_NOTICE)).text).toContain(
        'Речь о 2 000 ₸, а возврат сейчас на 3 000 ₸',
      );
      await till.choose('Возврат сделан на терминале');
      await till.see('прошлый возврат на 2 000 ₸');
      await till.choose('Понятно');
      await till.idle();
      expect(till.refunds()).toEqual([]);
      await till.refund(1, 4);
      await till.choose('Да, записать возврат');
      await till.idle();
      expect([movedAmounts(till), till.refunds().map(({ total }) => total)]).toEqual([[5000, 2000], [2000]]);
    },
  );

  // Each row names the bank of the first payment, what changes before the second one, and the
  // advice expected. The first payment is cancelled, but succeeds after all. Eleven pieces, for
  // example, cost 5 500 ₸, so the charge of 5 000 ₸ doesn't fit and must be returned. Where the
  // receipt stays the same, the charge can still pay for it.
  test.each<[string, Bank, (till: TerminalTill) => Promise<unknown>, string]>([
    [
      'more goods',
      'kaspi',
      (till) => till.ring(1).then(() => till.pay('kaspi')),
      'Верните покупателю 5 000 ₸',
    ],
    [
      'more goods',
      'halyk',
      (till) => till.ring(1).then(() => till.pay('halyk')),
      'Верните покупателю 5 000 ₸',
    ],
    [
      'a part in cash',
      'kaspi',
      (till) =>
        till.run(
          `selectPaymentMethod('mixed'); for (const key of '1200') paymentNumpadPress(key); void completeSale()`,
        ),
      'нажмите «Оплата» на эту же сумму',
    ],
    [
      'the other terminal',
      'kaspi',
      async (till) => {
        // The other terminal's answer is held back, so the result of the old payment arrives
        // before a second charge can start. It is released only after the till has shown the news.
        till.halyk.misbehave({ path: 'echo', fault: 'held', times: 1 });
        await till.pay('halyk');
        await expect.poll(() => till.halyk.asked, { timeout: 10_000 }).toContain('echo');
        await till.see('ПРОШЛА', 200);
        till.halyk.release();
      },
      'нажмите «Оплата» ещё раз',
    ],
    [
      'a receipt that was parked',
      'kaspi',
      async (till) => {
        await till.run('closePaymentModal(); holdCurrentReceipt()');
        await till.until('cart.length === 0');
        await till.run('loadPendingReceipts().then(() => restorePendingReceipt(1))');
        await till.see('ПРОШЛА', 200);
      },
      'нажмите «Оплата» ещё раз',
    ],
  ])('prevents a second charge for %s, as soon as it is found (%s)', async (_, bank, change, advice) => {
    const till = await openTerminalTill(tills);
    if (bank === 'halyk') till.halyk.misbehave({ path: 'cancel', fault: 'lost-answer' });
    till.halyk.customer('pin');
    await till.ring();
    await till.pay(bank);
    await expect.poll(() => countTerminalRequests(till), { timeout: 10_000 }).toBe(1);
    await till.choose('Отменить');
    if (bank === 'halyk') {
      await till.see('С кассы отменить не удалось');
      await till.pass(8000);
      await till.choose('Закрыть ожидание');
      await till.choose('Отменить');
    }
    await till.idle();
    // The first terminal's customer pays before the change and the second one's only while the
    // till is waiting for the old result. Both are ways in which a late payment can come to light.
    if (bank === 'kaspi') till.kaspi.act('card');
    await change(till);
    if (bank === 'halyk') {
      await till.see('ещё не ответил по прошлой операции');
      till.halyk.act('card');
    }
    await till.see(advice);
    await till.choose('Понятно');
    await till.idle();
    await till.pay('cash');
    await till.hear('Терминал уже списал 5 000 ₸ по прошлой попытке');
    // One request in total is the proof that the second payment didn't reach a terminal. The cash
    // attempt was blocked as well, so the shop has no sale.
    expect([countTerminalRequests(till), movedAmounts(till), till.sales()]).toEqual([1, [5000], []]);
  });
});

describe('a receipt that is parked', () => {
  const UNKNOWN_END_NOTICE = 'не сообщил, чем закончилась прошлая операция (оплата на 5 000 ₸)';

  /** Guests at a table may take an hour before they pay. */
  const HOUR_MS = 3_600_000;

  async function parkReceipt(till: TerminalTill) {
    await till.run('closePaymentModal(); holdCurrentReceipt()');
    await till.until('cart.length === 0');
  }
  const restoreReceipt = (till: TerminalTill, id: number) =>
    till.run(`loadPendingReceipts().then(() => restorePendingReceipt(${id}))`);

  test.each<Bank>(['kaspi', 'halyk'])(
    'causes a question when it is charged again, but no other receipt does (%s)',
    async (bank) => {
      const till = await openTill();
      // The first parked receipt costs 3 000 ₸ and has no payment behind it. It shows later that
      // the open question follows only the second receipt, the one for 5 000 ₸ whose payment has
      // an unknown end.
      await till.ring(6);
      await parkReceipt(till);
      till.halyk.manners.forgets = true;
      till.halyk.customer((deal) => {
        till.halyk.act('card', deal);
        void till.halyk.restart();
      });
      till.kaspi.misbehave({ path: '/v2/payment', fault: 'lost-answer', times: 1 });
      await till.ring();
      await till.pay(bank);
      await till.see('мог уже принять оплату');
      await till.pass(7000);
      await till.choose('Повторить');
      await till.idle();
      await parkReceipt(till);
      // The unknown payment must still be tied to its receipt after this time. The first receipt
      // is charged without a question, and the second stops with one, so the ledger ends with 5000
      // and 3000.
      await till.pass(HOUR_MS);
      till.halyk.customer('card');
      await restoreReceipt(till, 1);
      await till.pay(bank);
      await till.until('cart.length === 0 && !isProcessingSale');
      await restoreReceipt(till, 2);
      await till.pay(bank);
      await till.see(UNKNOWN_END_NOTICE);
      expect(movedAmounts(till)).toEqual([5000, 3000]);
    },
  );

  /** Kaspi charges the customer, but the till does not get the result. */
  async function payWithLostAnswer(till: TerminalTill) {
    till.kaspi.misbehave({ path: '/v2/payment', fault: 'lost-answer', times: 1 });
    await till.ring();
    await till.pay('kaspi');
    await till.see('мог уже принять оплату');
    await till.choose('Отменить');
    await till.idle();
  }

  test('and comes back from another till causes this question, too', async () => {
    const till = await openTill();
    await payWithLostAnswer(till);
    await parkReceipt(till);
    // The page plays the other till: it takes receipt 1 back and parks its goods again as receipt
    // 2. The chain id passed along is the only link between the two, and by it the till recognises
    // the receipt whose payment has an unknown end.
    await till.run(`(async () => {
      const post = async (path, body) => (await fetch('/api/pos/' + path, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) })).json();
      const { items, chain_id } = await post('restore-receipt/1', {});
      await post('hold-receipt', { items, client_token: 'other till', source_chain_id: chain_id });
    })()`);
    await restoreReceipt(till, 2);
    await till.pay('kaspi');
    await till.see(UNKNOWN_END_NOTICE);
    expect(movedAmounts(till)).toEqual([5000]);
  });

  test("after its lines were deleted does not take the next customer's payment with it", async () => {
    const till = await openTill({ desktop: false });
    // The slow answer keeps the first receipt's parking unfinished while its lines are deleted and
    // the next customer is already charged. When the answer arrives at last, it must not carry
    // that customer's payment away with the parked receipt.
    till.shop.misbehave({ path: '/api/pos/hold-receipt', fault: 'slow', times: 1 });
    await till.ring(6);
    await till.run('closePaymentModal(); void holdCurrentReceipt()');
    await till.empty();
    await payWithLostAnswer(till);
    await till.hear('Чек отложен', 1000);
    await till.pay('kaspi');
    await till.see(UNKNOWN_END_NOTICE);
    expect(movedAmounts(till)).toEqual([5000]);
  });

  test.each<[string, (till: TerminalTill) => unknown]>([
    ['by itself', () => {}],
    ['before the next payment', (till) => till.pay('kaspi')],
  ])(
    'is paid by its earlier charge when it comes back, if the till has learned of that charge %s',
    async (_, meanwhile) => {
      const till = await openTill();
      // Without an argument no customer acts, which replaces the card that openTill has set up.
      // The payment stays open, so it can be cancelled and its receipt parked before the card is
      // presented.
      till.kaspi.customer();
      await till.ring();
      await till.pay('kaspi');
      await till.choose('Отменить');
      await till.idle();
      await parkReceipt(till);
      await till.ring(6);
      till.kaspi.act('card');
      till.kaspi.customer('card');
      // In the first row the till finds the late charge by itself, in the second while it starts
      // the next customer's payment. Either way the charge belongs to the parked receipt and must
      // not pay for the one in the cart.
      await meanwhile(till);
      await till.see('ПРОШЛА, а чек по ней отложен', 500);
      await till.choose('Понятно');
      await till.idle();
      // Depending on the row, the second receipt may still be unpaid at this point. Paying it in
      // cash makes both rows equal: its sale of 3 000 ₸ comes first, and the parked receipt
      // follows with the number of its own early charge.
      if ((await till.run<number>('cart.length')) > 0) await payAndWait(till, 'cash');
      await till.pass(HOUR_MS);
      await restoreReceipt(till, 1);
      await till.pay('kaspi');
      await till.choose('Да, записать чек');
      await till.until('cart.length === 0 && !isProcessingSale');
      expect(till.sales().map(({ total }) => total)).toEqual([3000, 5000]);
      expect(till.sales()[1]).toMatchObject({ terminal_transaction_id: till.kaspi.ledger[0]!.number });
    },
  );
});
