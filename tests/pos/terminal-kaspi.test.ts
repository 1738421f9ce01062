/** A Kaspi terminal charges the customer once, even if its answers get lost. */
import { beforeAll, describe, expect, test, vi } from 'vitest';
import type { ShiftTillOptions } from './shift-till.ts';
import { type Bank, openTerminalTill, type TerminalTill } from './terminal-till.ts';
import { useShiftTills } from './use-tills.ts';

/**
 * One set of tills serves the whole file. Each test passes it to `openTerminalTill`, directly or
 * through `startPayment`, and gets a till of its own to work with.
 */
const tills = useShiftTills();
// The spies replace `console.log` and `console.error` with functions that do nothing, because many
// tests provoke failures on purpose. Nothing here reads the calls, so a failure must show up in an
// assertion and not in the output.
beforeAll(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Tests wait for this text before they reload, unplug or scan, so that the payment has already
 * reached the terminal. Without this wait, such a step could come before the request.
 */
const WAITING_TEXT = 'Ожидание клиента';
/**
 * The receipt that `till.ring()` builds has ten units of the milk at 500 each, which makes the
 * 5000 that most tests expect. `ring(1)` on top of it gives 5500, and `ring(4)` alone gives 2000.
 */
const [MILK_BARCODE, BREAD_BARCODE] = ['4870004110250', '4870004110267'];
const MAYBE_PAID_NOTICE = 'мог уже принять оплату';

/**
 * `prepare` runs after the till is open but before goods are rung up and the payment starts, so
 * whatever it sets on the terminal or the server already applies to the first request. The
 * function returns without checking an outcome: the payment may still be waiting, declined or
 * finished.
 */
async function startPayment(options?: ShiftTillOptions, prepare?: (till: TerminalTill) => unknown) {
  const till = await openTerminalTill(tills, options);
  await prepare?.(till);
  await till.ring();
  await till.pay('kaspi');
  return till;
}

/**
 * This counts requests and not charges: a declined payment and one whose answer was lost count
 * too. Tests use it to prove that no new request was sent, which the ledger alone can't show.
 */
const countPaymentRequests = ({ kaspi }: TerminalTill) =>
  kaspi.asked.filter((path) => path === '/v2/payment').length;

/** Waits for the end of the sale. There must be one charge, and one sale with the number of this charge. */
async function expectOneCharge(till: TerminalTill) {
  await till.until('cart.length === 0 && !isProcessingSale', 100);
  // `toMatchObject` also compares the length of arrays, so a second charge or a second sale fails
  // here even if its fields would match.
  expect(till.kaspi.ledger).toMatchObject([{ amount: 5000 }]);
  expect(till.sales()).toMatchObject([
    { total: 5000, terminal_transaction_id: till.kaspi.ledger[0]!.number },
  ]);
}

test.each([true, false])(
  "the sale waits for the customer's card, and no key closes its windows (in the program: %s)",
  async (desktop) => {
    const till = await startPayment({ desktop });
    expect((await till.see(WAITING_TEXT)).text).toContain('5 000₸');
    // These keys and the digits "12" could close a window or change an input if they reached it.
    // The second that passes afterwards gives a delayed reaction time to appear before the windows
    // are checked.
    for (const key of ['Escape', 'Enter', 'F5']) await till.press(key);
    await till.type('12');
    await till.pass(1000);
    expect(await till.openWindows()).toEqual(['paymentModal', 'terminalWaitModal']);
    expect(await till.said()).toContain('Идёт операция на терминале — дождитесь её завершения');
    // A direct call for the other terminal must be turned away as well. The running payment blocks
    // every terminal of this till, and the caller gets the same result as for a cancelled payment.
    expect(await till.run('startTerminalPayment(getTerminals()[1], 10)')).toEqual({ cancelled: true });
    // Entering the PIN is only an intermediate state. The text must follow it, but the sale may be
    // recorded only after the card has been accepted.
    till.kaspi.act('pin');
    await till.see('Ожидание ввода PIN-кода...', 100);
    till.kaspi.act('card');
    await expectOneCharge(till);
    const [sale] = till.sales();
    expect(sale).toMatchObject({
      terminal_payment_method: 'card',
      payment_terminal_id: 1,
      terminal_process_id: till.kaspi.ledger[0]!.tag,
    });
    // When the sale is recorded, the note about the payment must be gone. A note that stayed would
    // make the next page report this payment as an open one.
    expect([await till.run('terminalOperationAlive()'), await till.notes()]).toEqual([false, []]);
  },
);

describe('goods that are scanned while a card is awaited', () => {
  const INCOMPLETE_NOTICE = 'Чек нового покупателя может быть неполным — сверьте его с товарами';
  const NEXT_RECEIPT_NOTICE = 'Отсканированное войдёт в следующий чек';
  const furtherBarcodes = ['4600000000015', '4600000000022'];
  /** Scans as slowly as a person types, because some scanners do. */
  const scanByKeys = (till: TerminalTill, code: string) => till.scan(code, 90);
  // This hands the code straight to the till's function for serial scanners and sends no key
  // events. `JSON.stringify` quotes the code and escapes control characters, so the separator in a
  // mark code survives inside the script text.
  const scanByCable = (till: TerminalTill, code: string) =>
    till.run(`posDeliverScannedCode(${JSON.stringify(code)}, 'serial')`);
  const cartQuantities = (till: TerminalTill) =>
    till.run('cart.map(({ barcode, quantity }) => [barcode, quantity])');

  test.each([
    ['kaspi', scanByKeys],
    ['halyk', scanByCable],
  ] as const)('go to the next receipt, except products that are just being paid (%s)', async (bank, scan) => {
    const till = await openTerminalTill(tills, {
      // The milk gets two more codes before the till starts, so three different codes lead to one
      // product. A comparison of the scanned text with the barcode in the cart would not recognise
      // the two others as paid goods.
      before({ db }) {
        const add = db.prepare('INSERT INTO product_codes SELECT ?, id FROM products WHERE barcode = ?');
        for (const code of furtherBarcodes) add.run(code, MILK_BARCODE);
      },
    });
    // Eight units and one scan of each further code give ten, so the sum is 5000 again. The wait
    // for quantity 10 in the first line proves that the further codes were added to the same line
    // of the cart.
    await till.ring(8);
    for (const code of furtherBarcodes) await till.scan(code);
    await till.until('cart[0].quantity === 10');
    await till.pay(bank);
    await till.see('5 000₸');
    // Bread is not on the receipt that is being paid, so the till can be sure that it belongs to
    // the next customer and keeps it.
    await scan(till, BREAD_BARCODE);
    expect(await till.toasts()).toEqual([NEXT_RECEIPT_NOTICE]);
    // Milk is on the paid receipt, so a further scan may be a repeat of paid goods or an item of
    // the next customer. The till does not record it and warns instead. Five such readings, 700 ms
    // apart, must leave a single warning and not five.
    for (const reading of [MILK_BARCODE, ...furtherBarcodes, ...furtherBarcodes]) {
      await till.pass(700);
      await scan(till, reading);
    }
    expect(await till.toasts()).toEqual([NEXT_RECEIPT_NOTICE, INCOMPLETE_NOTICE]);
    for (const key of ['+', 'F4']) await till.press(key);
    expect(await till.toasts()).toContain('Не записано: F4 — шла оплата');
    till[bank].act('card');
    // The bread moves into the cart as soon as the sale ends, so the cart does not stay empty.
    // `expectOneCharge` waits for an empty cart and can't be used here.
    await till.until('cart.length > 0 && !isProcessingSale && !paymentModal.classList.contains("show")', 100);
    // Just the bread has been carried over. None of the five milk readings was added, which is why
    // the warning has to outlast the sale while the other notice ends.
    expect(await cartQuantities(till)).toEqual([[BREAD_BARCODE, 1]]);
    expect(await till.toasts()).not.toContain(NEXT_RECEIPT_NOTICE);
    expect(till.sales()).toMatchObject([{ total: 5000 }]);
    // The next receipt still lacks the milk, and the cashier continues to scan without looking.
    await till.scan(BREAD_BARCODE);
    expect(await till.toasts()).toContain(INCOMPLETE_NOTICE);
    // Opening the payment window for the next receipt is the moment when the cashier should have
    // compared it with the goods. From then on the warning is no longer needed.
    await till.press('F12');
    await till.until('paymentModal.classList.contains("show")');
    expect(await till.toasts()).not.toContain(INCOMPLETE_NOTICE);
  });

  test('are refused immediately after a declined card, and a notice says so until the next receipt is paid', async () => {
    const till = await startPayment({}, ({ kaspi }) => kaspi.customer('decline'));
    await till.see('Недостаточно средств');
    await till.scan(BREAD_BARCODE);
    // The till asks whether the customer has paid by card after all, and the cashier continues to scan.
    await till.choose('Без терминала');
    await till.see('Клиент оплатил картой?');
    await till.scan(MILK_BARCODE);
    expect(await till.toasts()).toEqual([NEXT_RECEIPT_NOTICE, INCOMPLETE_NOTICE]);
    // The first answer leads back from the question to the choice after the decline, and the
    // second one leaves the terminal payment without a sale.
    for (const answer of ['Отмена', 'Отменить']) await till.choose(answer);
    await till.idle();
    // The declined receipt is still open, so the notice about the next receipt no longer holds.
    // The warning stays because the bread and the milk scanned meanwhile were not recorded: the
    // cart still has exactly ten units of milk.
    expect(await till.toasts()).toEqual([INCOMPLETE_NOTICE]);
    expect(await cartQuantities(till)).toEqual([[MILK_BARCODE, 10]]);
    // The same customer pays in cash after a long pause.
    await till.press('Escape');
    // The pause and the cash payment lie between the refused scans and the next receipt. Neither
    // of them may end the warning, since the goods that it is about are still missing there.
    await till.pass(20_000);
    await till.pay('cash');
    await till.idle();
    await till.scan(BREAD_BARCODE);
    expect(await till.toasts()).toContain(INCOMPLETE_NOTICE);
    await till.press('F12');
    await till.until('paymentModal.classList.contains("show")');
    expect(await till.toasts()).not.toContain(INCOMPLETE_NOTICE);
  });

  test('are not reported as missing if a scanner without Enter has only read a loyalty card', async () => {
    const till = await startPayment();
    await till.see(WAITING_TEXT);
    for (const [code, notice] of [
      ['9900000000011', 'Бонусная карта не принята'],
      [BREAD_BARCODE, INCOMPLETE_NOTICE],
    ]) {
      // The code arrives quickly and without a closing Enter, so the till can recognise its end
      // only by the pause that follows.
      await till.type(code!, 10);
      await till.pass(1000);
      expect(await till.toasts()).toContain(notice);
      // The loyalty card must bring its own notice and no warning about goods. The bread, read in
      // the same way, must bring the warning. Checking both directions shows that the till tells
      // the two kinds of codes apart.
      expect((await till.toasts()).includes(INCOMPLETE_NOTICE)).toBe(notice === INCOMPLETE_NOTICE);
    }
  });

  test('are distinguished from the paid goods by their own codes, if they have any', async () => {
    const till = await startPayment();
    await till.see(WAITING_TEXT);
    // Two packs of the same product share the barcode and differ in the serial. The serial is
    // therefore what decides whether a scanned pack is the one being paid.
    const markCode = (serial: string) => `010${MILK_BARCODE}21${serial}93abcd`;
    // The bag is identified by its barcode together with its quantity. In 2710012012502 the
    // barcode is followed by 01250, which fits 1.25. In 2710012008000 it is followed by 00800, so
    // this is another bag of the same goods.
    const paidLines = {
      bag: { barcode: '2710012', quantity: 1.25 },
      pack: { barcode: MILK_BARCODE, mark_code: markCode('kkkkkkkk') },
    };
    const codes: [keyof typeof paidLines, code: string, isPaid: boolean][] = [
      ['bag', '2710012012502', true],
      ['bag', '2710012008000', false],
      ['pack', `010${MILK_BARCODE}21kkkkkkkk\u001d93abcd`, true],
      ['pack', MILK_BARCODE, true],
      ['pack', markCode('mmmmmmmm'), false],
    ];
    for (const [line, code, isPaid] of codes) {
      // The line in the cart is changed in place while the payment is running, so all five cases
      // share one payment. `Object.assign` keeps the fields that a case does not name: the pack
      // still has the quantity 1.25 of the bag.
      await till.run(`Object.assign(cart[0], ${JSON.stringify(paidLines[line])})`);
      await scanByCable(till, code);
      // The code is part of both compared values so that a failure names the case that caused it.
      expect([code, (await till.toasts()).includes(INCOMPLETE_NOTICE)]).toEqual([code, isPaid]);
      // This ends the warning before the next case. Otherwise a case that expects no warning would
      // still see the one from the case before.
      await till.run(`endToasts('paid')`);
    }
    // The notice lasts a minute. Each refused scan must start this minute anew, because the customer may take
    // a long time to pay.
    for (const pause of [0, 50_000]) {
      await till.pass(pause);
      await scanByCable(till, MILK_BARCODE);
    }
    // The first scan was 70 seconds ago by now and the second one 20 seconds ago. The warning can
    // still be there only if the second scan has started its minute again.
    await till.pass(20_000);
    expect(await till.toasts()).toContain(INCOMPLETE_NOTICE);
  });
});

test('the terminal gets only the card part of a payment, and only if the shop can sell the goods', async () => {
  const refusal = { path: '/api/pos/sale/precheck', fault: 'refuse', times: 1 } as const;
  const till = await startPayment({ desktop: false }, ({ shop }) =>
    shop.misbehave({ ...refusal, status: 409, body: { error: 'Нет товара' } }),
  );
  await till.hear('Нет товара');
  // The stock check comes before the terminal, so a refusal by the shop must leave the terminal
  // without any request. Otherwise the customer could pay for goods that can't be sold.
  expect(till.kaspi.asked).toEqual([]);
  // This time the check itself fails with status 500, which says nothing about the goods. The
  // payment must go on in spite of it. The 409 with a reason, by contrast, has stopped it.
  till.shop.misbehave({ ...refusal, status: 500 });
  till.kaspi.customer('qr');
  // The cashier types 1200.5 as the cash part, so 5000 − 1200.5 = 3799.5 is left for the card.
  // `completeSale()` is the last expression, so its promise is awaited and the sale can be read
  // right afterwards.
  await till.run(
    `selectPaymentMethod('mixed'); for (const key of '1200.5') paymentNumpadPress(key); completeSale()`,
  );
  expect(till.sales()).toMatchObject([{ card_amount: 3799.5, terminal_payment_method: 'qr' }]);
  // The refund goes to the terminal too and must be rounded like the payment: 3799.5 became 3800,
  // so 3800 has to go back. The sale itself keeps the exact 3799.5.
  await till.refund(1);
  await till.idle();
  // A terminal takes whole tenge.
  expect(till.kaspi.ledger.map(({ amount }) => amount)).toEqual([3800, 3800]);
});

test('after a declined card the payment can be repeated immediately, or made without the terminal', async () => {
  const till = await startPayment({}, ({ kaspi }) => kaspi.customer('decline'));
  expect((await till.see('Недостаточно средств')).buttons).toEqual([
    'Повторить',
    'Без терминала',
    'Отменить',
  ]);
  await till.choose('Повторить');
  await till.idle();
  // The customer is still set to decline, so this second request fails like the first and opens
  // the same choice again.
  await till.pay('kaspi');
  await till.choose('Без терминала');
  // "Да, оплатил" has appeared under the finger. The second half of a slow double touch must not press it.
  await till.see('Клиент оплатил картой?');
  await till.pass(450);
  await till.page.mouse.down();
  await till.page.mouse.up();
  // "Отмена" leads back to the choice before this question, because the card can also be declined
  // when the cashier types the sum on the terminal by hand.
  await till.choose('Отмена');
  await till.choose('Без терминала');
  await till.choose('Да, оплатил');
  await till.idle();
  // Both declined attempts were sent, and the sale that the cashier confirmed by hand sent no
  // third one. It has no transaction number, because the till got none from the terminal.
  expect([countPaymentRequests(till), till.sales().map((sale) => sale.terminal_transaction_id)]).toEqual([
    2,
    [undefined],
  ]);
});

test('after «Повторить» a notice tells which button to press, until the cashier does something', async () => {
  const till = await startPayment({}, ({ kaspi }) => kaspi.customer('decline'));
  const REPEAT_NOTICE = 'Чтобы повторить оплату, нажмите «ОПЛАТА»';
  // Each of the three actions must end the notice. `void` keeps `till.run` from waiting for the
  // result of the sale, which would not come before the cashier answers the next decline.
  for (const next of ['void completeSale()', `selectPaymentMethod('cash')`, 'closePaymentModal()']) {
    await till.choose('Повторить');
    await till.idle();
    await till.pass(20_000);
    expect(await till.toasts()).toEqual([REPEAT_NOTICE]);
    await till.run(next);
    expect(await till.toasts()).toEqual([]);
    // `completeSale()` has already started the next payment. After the other two actions a payment
    // has to be started here, so that the next round finds a declined one.
    if (!next.includes('completeSale')) await till.pay('kaspi');
  }
});

test('the result of the payment before is not taken for the result of this one', async () => {
  const till = await startPayment({}, ({ kaspi }) => kaspi.customer('card'));
  await expectOneCharge(till);
  till.kaspi.customer('decline');
  // The first status answer is an old one, and the payment before was successful. If the till took
  // it for the new payment, it would record a second sale although this card is declined.
  till.kaspi.misbehave({ path: '/v2/status', fault: 'stale', times: 1 });
  await till.ring();
  await till.pay('kaspi');
  await till.see('Недостаточно средств', 100);
  expect(till.sales()).toHaveLength(1);
});

test('no second payment starts while a cancelled one is still open, and if the customer pays that one, it is recorded', async () => {
  // The request reaches the terminal, but its answer is held back until `release()`. The window
  // offers no button in this phase.
  const till = await startPayment({}, ({ kaspi }) => kaspi.misbehave({ path: '/v2/payment', fault: 'held' }));
  expect((await till.see('Подключение')).buttons).toEqual([]);
  // The request arrives outside the page, in real time, so the test polls for it. Only when it has
  // been counted does the test let the answer go, which ensures that the terminal really has an
  // open payment to cancel.
  await expect.poll(() => countPaymentRequests(till), { timeout: 10_000 }).toBe(1);
  till.kaspi.release();
  await till.choose('Отменить');
  await till.hear('Отмените оплату и на терминале «Алатау Банк»');
  await till.idle();
  await till.pay('kaspi');
  // The till has cancelled on its side, but the terminal still shows the sum. A second request
  // must therefore wait for the end of the first payment.
  await till.see('ещё выполняется предыдущая операция');
  // The notice stays, because it is about the payment that the terminal still shows.
  expect((await till.toasts()).join()).toContain('Отмените оплату');
  await till.choose('Отменить');
  // The customer pays as late as the terminal allows it.
  await till.pass(200_000);
  till.kaspi.act('qr');
  const { text } = await till.see('оплата на 5 000 ₸ ПРОШЛА', 200);
  expect(text).toContain('выберите «Безналичная», «Алатау Банк» и нажмите «Оплата»');
  await till.choose('Понятно');
  // The cashier tries all other payment methods, and does not return the money.
  for (const by of ['cash', 'halyk'] as const) {
    // Cash or the other bank would make the customer pay twice. Each attempt must end with a
    // notice that leads the cashier back to the terminal that already has the money.
    await till.pay(by);
    await till.idle();
    expect((await till.toasts()).join()).toContain('вернитесь к оплате картой на «Алатау Банк»');
  }
  // The same payment method now sends no new request. It offers to record the sale with the late
  // payment, and `expectOneCharge` then checks that the sale carries the number of that charge.
  await till.pay('kaspi');
  await till.choose('Да, записать чек');
  expect((await till.toasts()).join()).not.toContain('верните');
  await expectOneCharge(till);
});

test('if a cancelled payment is paid, and then the other terminal as well, the till tells the cashier to return one', async () => {
  const till = await startPayment();
  await till.choose('Отменить');
  await till.idle();
  await till.pay('halyk');
  await expect.poll(() => till.halyk.asked, { timeout: 10_000 }).toContain('purchase');
  // The first terminal still shows the sum, so the customer could pay twice.
  expect((await till.toasts()).join()).toContain('Отмените оплату и на терминале');
  // The order matters: the cancelled payment succeeds first and the running one second. While the
  // second one is open, the till can't know yet whether money has to be returned.
  till.kaspi.act('qr');
  await till.see('оплата на 5 000 ₸ ПРОШЛА', 200);
  till.halyk.act('card');
  await till.choose('Понятно');
  await till.until('cart.length === 0');
  expect((await till.toasts()).join()).toContain('заплатил дважды. Верните ему 5 000 ₸');
  // The double payment must not affect the next customer.
  await till.pass(2000);
  await till.ring();
  await till.pay('cash');
  await till.idle();
  // One sale belongs to the payment on the second terminal and the other to the next customer's
  // cash. The late first charge has no sale, which is why the cashier was told to return it.
  expect(till.sales()).toHaveLength(2);
});

describe('while the bank does not answer,', () => {
  // The bank gives no result for the payment, and the request that asks about it again gets an
  // HTML error page. The till therefore can't learn the result in either way until `behave()` is
  // called on the terminal.
  const silenceBank = ({ kaspi }: TerminalTill) => {
    kaspi.customer('bank-silent');
    kaspi.misbehave({ path: '/v2/actualize', fault: 'html-502' });
  };

  test.each<[string, Bank | 'cash' | undefined]>([
    ['the cashier records one', undefined],
    ['the cashier tries to take cash and then records one', 'cash'],
  ])(
    'three payments can be made for one receipt. If %s, the till tells the cashier to return two',
    async (_, triedBefore) => {
      const till = await startPayment({}, silenceBank);
      // The first payment is already running, and each "Повторить" leads to another one, so three
      // payments with unknown results exist after the loop. The 7000 ms let the lock of the repeat
      // button run out.
      for (const answer of ['Повторить', 'Повторить', 'Отменить']) {
        await till.see('Банк не ответил', 100);
        await till.pass(7000);
        await till.choose(answer);
        await till.idle();
        if (answer === 'Повторить') await till.pay('kaspi');
      }
      till.kaspi.behave();
      // All three payments turn out to be successful, and each has a message of its own that must
      // be confirmed before the next one can be read.
      for (let message = 0; message < 3; message++) {
        await till.see('оплата на 5 000 ₸ ПРОШЛА', 200);
        await till.choose('Понятно');
      }
      // No sale is recorded at this point. A customer who paid in cash would have to get all three
      // payments back, so the notice says 3 × 5 000.
      if (triedBefore) {
        await till.pay(triedBefore);
        await till.idle();
        expect((await till.toasts()).join()).toContain('верните ему 3 × 5 000 ₸ на терминале');
      }
      await till.pay('kaspi');
      await till.choose('Да, записать чек');
      await till.until('cart.length === 0');
      // One of the three payments now covers the sale, so two are left to return. The count must
      // follow what has been recorded and not simply how many payments succeeded.
      expect((await till.toasts()).join()).toContain('Верните ему 2 × 5 000 ₸ на терминале');
      // These payments must not stop the next customer's payment.
      await till.pass(2000);
      await till.ring();
      await till.pay('cash');
      await till.idle();
      // Three charges and two sales: one sale uses the first customer's card payment, and the
      // other is the next customer's cash.
      expect([till.kaspi.ledger.length, till.sales().length]).toEqual([3, 2]);
    },
  );

  test('the next customer waits only once for the results of all earlier payments, and can pay in cash meanwhile', async () => {
    const till = await startPayment({}, silenceBank);
    // The first round abandons the payment of 5000, then rings up three units and starts a payment
    // of 1500. The second round abandons that one too and rings up four units for the next
    // customer. No payment has been started for these 2000 yet.
    for (const quantity of [3, 4]) {
      await till.see('Банк не ответил', 100);
      await till.choose('Отменить');
      await till.idle();
      await till.empty();
      await till.ring(quantity);
      if (quantity === 3) await till.pay('kaspi');
    }
    // After this time the till no longer asks in the background.
    await till.pass(300_000);
    await till.pass(2000);
    till.kaspi.behave();
    till.kaspi.misbehave({ path: '/v2/actualize', fault: 'held' });
    // The position in the list is remembered so that the requests of the background checks before
    // it are not counted.
    const before = till.kaspi.asked.length;
    await till.pay('kaspi');
    // One after the other, the second request would come ten seconds later, when the first one has failed.
    await expect
      .poll(() => till.kaspi.asked.slice(before).filter((path) => path === '/v2/actualize'), {
        timeout: 8000,
      })
      .toHaveLength(2);
    // Both questions are still without an answer. The customer must be able to leave the card
    // payment and pay in cash, without waiting for results that concern other people.
    await till.choose('Отменить');
    await till.idle();
    await till.pay('cash');
    await till.idle();
    till.kaspi.release();
    // The answers come after the cash sale, and both earlier payments must still be reported, each
    // with its own sum.
    for (const sum of ['5 000', '1 500']) {
      await till.see(`оплата ПРОШЛОГО покупателя на ${sum} ₸`);
      await till.choose('Понятно');
    }
    // The two requests are those of the earlier customers. The payment of 2000 was never sent,
    // because the till was still asking about the earlier ones when the cashier cancelled.
    expect([countPaymentRequests(till), till.sales().length]).toEqual([2, 1]);
  });

  test('if the cashier cancels a repeated payment before it is sent, the till asks again at the next one', async () => {
    const till = await startPayment({}, silenceBank);
    await till.see('Банк не ответил', 100);
    await till.choose('Отменить');
    // The first round chooses to repeat and cancels while the till is still checking the old
    // payment. The second round cancels directly. The question at the start of the second round
    // proves that the cancelled repeat has not made the till forget the old payment.
    for (const answer of ['Повторить', 'Отменить']) {
      await till.idle();
      await till.pay('kaspi');
      await till.see('прошлая операция');
      await till.pass(7000);
      till.kaspi.behave();
      // The check gets no answer at all, which keeps the repeat waiting before its request is
      // sent. That leaves time for the cancellation.
      till.kaspi.misbehave({ path: '/v2/actualize', fault: 'silence' });
      await till.choose(answer);
      if (answer === 'Повторить') await till.choose('Отменить');
      till.kaspi.behave();
      silenceBank(till);
    }
    await till.idle();
    expect(countPaymentRequests(till)).toBe(1);
  });

  test('with restored receipts, the till asks each customer about only one earlier payment', async () => {
    const till = await openTerminalTill(tills);
    silenceBank(till);
    // Three receipts of 5000, 4500 and 4000 are parked one after the other, before any payment is
    // started.
    for (const quantity of [10, 9, 8]) {
      await till.ring(quantity);
      await till.run('closePaymentModal(); holdCurrentReceipt()');
      await till.until('cart.length === 0');
      await till.pass(1500);
    }
    for (const id of [1, 2, 3]) {
      await till.run(`loadPendingReceipts().then(() => restorePendingReceipt(${id}))`);
      await till.until('cart.length > 0');
      await till.pay('kaspi');
      // The first receipt has nothing before it. At the third one two earlier payments are open,
      // yet a single "Повторить" must be enough to get to the new payment. A second question would
      // keep the next wait from succeeding.
      if (id > 1) {
        await till.see('прошлая операция');
        await till.pass(7000);
        await till.choose('Повторить');
      }
      await till.see('Банк не ответил', 100);
      await till.choose('Отменить');
      await till.idle();
      await till.pay('cash');
      await till.until('cart.length === 0 && !isProcessingSale');
      await till.pass(2500);
    }
  });

  test('after a declined repeat, the till asks about the first payment again', async () => {
    const till = await startPayment({}, silenceBank);
    await till.see('Банк не ответил', 100);
    await till.choose('Отменить');
    await till.idle();
    // The repeat gets a clear decline, but this says nothing about the first payment, whose result
    // is still unknown. The till must not let the newer result settle the older one.
    till.kaspi.customer('decline');
    await till.pay('kaspi');
    await till.see('прошлая операция');
    await till.pass(7000);
    await till.choose('Повторить');
    await till.see('Недостаточно средств', 100);
    await till.choose('Отменить');
    await till.idle();
    await till.pay('kaspi');
    await till.see('прошлая операция');
    expect(countPaymentRequests(till)).toBe(2);
  });
});

test('an answer that was on its way during the cancellation still counts', async () => {
  const till = await startPayment({}, ({ kaspi }) => {
    kaspi.customer('qr');
    kaspi.misbehave({ path: '/v2/status', fault: 'held' });
  });
  // The test waits until the status request has arrived and is being held. The cancellation then
  // falls between the request and its answer.
  await expect.poll(() => till.kaspi.asked, { timeout: 10_000 }).toContain('/v2/status');
  await till.choose('Отменить');
  // A new payment is requested before the old answer is released. The answer says that the first
  // one was paid, so the till must use it and not charge again. `expectOneCharge` would find a
  // second charge in the ledger.
  await till.pay('kaspi');
  till.kaspi.release();
  await expectOneCharge(till);
});

// The functions break the link to the terminal in two ways: the device is gone, or it answers
// without saying anything about the payment. In both cases the till learns nothing, which is not
// the same as a payment that has failed.
test.each<[string, (till: TerminalTill) => unknown, string]>([
  ['is switched off', ({ kaspi }) => kaspi.unplug(), 'Нет связи с терминалом'],
  ['answers without a status', ({ kaspi }) => kaspi.issue('Somebody'), 'Ожидание...'],
])('a cancellation does not end a payment while the terminal %s', async (_, part, words) => {
  const till = await startPayment();
  await till.see(WAITING_TEXT);
  await part(till);
  await till.see(words, 200);
  // The customer pays now, while the till can't see it. If the cancellation simply ended the
  // payment, the charge would have no sale.
  till.kaspi.act('card');
  await till.choose('Отменить');
  expect((await till.see(MAYBE_PAID_NOTICE)).buttons).toEqual([
    'Проверить статус',
    'Клиент оплатил на терминале',
    'Отменить',
  ]);
  // The cashier's word replaces the missing answer, so the sale is recorded without another
  // request to the terminal.
  await till.choose('Клиент оплатил на терминале');
  await till.idle();
  expect([countPaymentRequests(till), till.sales().length]).toEqual([1, 1]);
});

test('a payment that succeeds after its customer has left never pays for the next customer', async () => {
  const till = await startPayment();
  await till.choose('Отменить');
  await till.idle();
  await till.empty();
  await till.ring();
  // The old payment succeeds while the next customer's goods are already in the cart with the same
  // sum of 5000. A comparison of sums alone would take it for the new customer's payment. The line
  // after it makes the next customer pay at once.
  till.kaspi.act('qr');
  till.kaspi.customer('card');
  await till.pay('kaspi');
  const { text } = await till.see('оплата ПРОШЛОГО покупателя на 5 000 ₸');
  // The new customer may have paid the sum that the terminal still showed.
  expect(text).toContain('заплатил нынешний покупатель, верните ему 5 000 ₸');
  await till.choose('Понятно');
  await till.idle();
  // The message about the old payment has stopped the new one before it was sent. The cashier must
  // press again once it is clear whose money it was.
  expect(countPaymentRequests(till)).toBe(1);
  await till.pay('kaspi');
  await till.until('cart.length === 0');
  // The sale must carry the number of the second charge. With the first number it would look paid
  // by the customer who has left.
  expect(till.sales()).toMatchObject([{ terminal_transaction_id: till.kaspi.ledger[1]!.number }]);
});

test('if the start of a payment got no answer, the cashier can repeat it, but only after seven seconds', async () => {
  const till = await startPayment({}, ({ kaspi }) => {
    kaspi.customer('card');
    // The terminal gets the request and charges the customer, and just its answer is lost. To the
    // till this looks like a payment that has never started.
    kaspi.misbehave({ path: '/v2/payment', fault: 'lost-answer', times: 1 });
  });
  expect((await till.see(MAYBE_PAID_NOTICE)).buttons).toEqual(['Клиент оплатил на терминале', 'Отменить']);
  await till.choose('Отменить');
  await till.idle();
  await till.ring(1);
  await till.pay('kaspi');
  await till.see('прошлая операция (оплата на 5 000 ₸)');
  // 6500 ms are just short of the lock, and the 500 ms afterwards complete the seven seconds.
  // Checking both sides shows that the button is neither early nor late.
  await till.pass(6500);
  expect([countPaymentRequests(till), (await till.shown())!.buttons.includes('Повторить')]).toEqual([
    1,
    false,
  ]);
  await till.pass(500);
  await till.choose('Повторить');
  await till.until('cart.length === 0');
  // Both charges exist: the lost one of 5000 and the repeated one of 5500, with the added unit.
  // The lock gives the cashier time to look at the terminal, but the decision to repeat remains
  // with the cashier.
  expect(till.kaspi.ledger.map(({ amount }) => amount)).toEqual([5000, 5500]);
});

test('after several payments without an answer, the till asks only once about each sum', async () => {
  const till = await startPayment({}, ({ kaspi }) => {
    kaspi.customer('decline');
    kaspi.misbehave({ path: '/v2/payment', fault: 'lost-answer', times: 4 });
  });
  // Each row adds goods and lists the questions that must follow. Row one belongs to the payment
  // that `startPayment` began. Rows two and three ask about 5000 once, although two payments of
  // 5000 are open by row three. The fourth row asks about 5500 first and then about 5000, so the
  // newest sum comes first.
  for (const [newGoods, ...sums] of [[0], [0, '5 000'], [1, '5 000'], [0, '5 500', '5 000']] as const) {
    if (newGoods) await till.ring(newGoods);
    if (sums.length > 0) await till.pay('kaspi');
    for (const sum of sums) {
      await till.see(`прошлая операция (оплата на ${sum} ₸)`);
      await till.pass(7000);
      await till.choose('Повторить');
    }
    await till.see('socket hang up');
    await till.choose('Отменить');
    await till.idle();
  }
  // One start and three repeats make four requests, and each of them lost its answer. The
  // questions themselves must not send any payment.
  expect(countPaymentRequests(till)).toBe(4);
});

// Each function brings the till into a state in which the unanswered payment could be forgotten.
// It begins while the message about that payment is shown and ends with a receipt that is ready to
// be paid.
test.each<[string, (till: TerminalTill) => Promise<unknown>]>([
  [
    'its repeat was refused',
    async (till) => {
      await till.pass(7000);
      await till.choose('Повторить');
      await till.idle();
      await till.pay('kaspi');
      await till.see('ещё выполняется предыдущая операция');
      await till.choose('Отменить');
      await till.idle();
      // The charge happens after the refused repeat. The till must keep its doubt about the first
      // payment, since the refusal of the second request does not say how the first one ended.
      till.kaspi.act('card');
    },
  ],
  [
    'the terminal was deleted and set up anew',
    async (till) => {
      await till.choose('Отменить');
      await till.idle();
      till.kaspi.act('card');
      till.shop.db.exec('UPDATE terminals SET id = 3 WHERE id = 1');
      // The id changes in the database and in the page's own list. A note that could be found only
      // through the old id 1 would be lost here.
      await till.run('initTerminals(getTerminals().map((one) => (one.id === 1 ? { ...one, id: 3 } : one)))');
    },
  ],
  [
    'its receipt was parked while another customer paid',
    async (till) => {
      await till.choose('Отменить');
      await till.idle();
      till.kaspi.act('card');
      await till.run('closePaymentModal(); holdCurrentReceipt()');
      till.kaspi.customer('card');
      // The other customer pays 500 in between, and this payment is successful. It must not clear
      // the note that belongs to the parked receipt.
      await till.ring(1);
      await till.pay('kaspi');
      await till.until('cart.length === 0 && !isProcessingSale');
      await till.run('loadPendingReceipts().then(() => restorePendingReceipt(1))');
    },
  ],
  [
    'its receipt was parked and then got more goods',
    async (till) => {
      await till.choose('Отменить');
      await till.idle();
      till.kaspi.act('card');
      await till.run('closePaymentModal(); holdCurrentReceipt()');
      await till.until('cart.length === 0');
      await till.run('loadPendingReceipts().then(() => restorePendingReceipt(1))');
      await till.ring(1);
    },
  ],
  [
    'a reload and more goods',
    async (till) => {
      await till.choose('Отменить');
      await till.idle();
      till.kaspi.act('card');
      await till.reload();
      // The cart is empty after the reload, so eleven units make 5500. The sum differs from the
      // 5000 of the lost payment, and the till must still ask about it.
      await till.ring(11);
    },
  ],
])(
  'if the start of a payment got no answer, a second charge is still prevented after %s',
  async (_, meanwhile) => {
    const till = await startPayment({}, ({ kaspi }) =>
      kaspi.misbehave({ path: '/v2/payment', fault: 'lost-answer', times: 1 }),
    );
    await till.see(MAYBE_PAID_NOTICE);
    await meanwhile(till);
    // The count is taken after the interruption, because some cases send further payments
    // themselves. What matters is that the last attempt adds none.
    const before = countPaymentRequests(till);
    await till.pay('kaspi');
    await till.see('прошлая операция (оплата на 5 000 ₸)');
    expect(countPaymentRequests(till)).toBe(before);
  },
);

test.each<[string, (till: TerminalTill) => Promise<unknown>]>([
  ['the cashier has cancelled', (till) => till.choose('Отменить')],
  [
    'the cashier wants to repeat',
    async (till) => {
      await till.see(MAYBE_PAID_NOTICE);
      await till.pass(7000);
      await till.choose('Повторить');
    },
  ],
])(
  'a payment that %s and that is still running is not recorded for a receipt with more goods',
  async (what, end) => {
    const till = await startPayment({}, ({ kaspi }) => {
      // Only the case with the repeat needs the lost answer. In the other case the payment starts
      // normally and is then cancelled while the terminal goes on with it.
      if (what.includes('repeat')) kaspi.misbehave({ path: '/v2/payment', fault: 'lost-answer', times: 1 });
    });
    await end(till);
    await till.idle();
    await till.ring(1);
    await till.pay('kaspi');
    expect((await till.see('ещё выполняется предыдущая операция')).text).toContain(
      'Речь о 5 000 ₸, а к оплате сейчас 5 500 ₸',
    );
    // The cashier confirms a payment of 5000 for a receipt of 5500. The till must not record the
    // sale, because 500 would be missing, so it shows a message and the list of sales stays empty.
    await till.choose('Клиент оплатил на терминале');
    await till.choose('Понятно');
    await till.idle();
    expect(till.sales()).toEqual([]);
  },
);

describe('after a power cut a terminal always answers "wait", although it is free, and', () => {
  const UNKNOWN_END_NOTICE = 'прошлая операция (оплата на 5 000 ₸)';

  // The cancellation must come first, since it leaves the payment open on the terminal. The
  // restart then makes its real end impossible to find out. The customer is set to pay at once, so
  // a later repeat gets through without further help. Refunds use this function too.
  async function cancelPaymentAndCutPower(till: TerminalTill) {
    await till.choose('Отменить');
    await till.idle();
    till.kaspi.manners.keepsWaiting = true;
    await till.kaspi.restart();
    till.kaspi.customer('card');
  }

  test.each<[string, (till: TerminalTill) => Promise<unknown>]>([
    ['after five minutes', (till) => till.pass(300_000)],
    [
      'even after a reload',
      async (till) => {
        await till.pass(300_000);
        await till.reload();
        await till.ring();
      },
    ],
    [
      'even if the clock was set back',
      (till) => till.run('{ const now = Date.now; Date.now = () => now() - 86_400_000; }'),
    ],
  ])('the same receipt can be charged again after a short lock, %s', async (_, meanwhile) => {
    const till = await startPayment();
    await cancelPaymentAndCutPower(till);
    // Right after the cancellation the payment may really be running, so the till refuses a new
    // one. After the interruption it must stop trusting the endless "wait" and offer the choice to
    // the cashier.
    await till.pay('kaspi');
    await till.see('ещё выполняется предыдущая операция');
    await till.choose('Отменить');
    await till.idle();
    await meanwhile(till);
    await till.pay('kaspi');
    // "Повторить" is absent at first and appears when the 7000 ms are over.
    expect((await till.see(UNKNOWN_END_NOTICE)).buttons).toEqual(['Клиент оплатил на терминале', 'Отменить']);
    await till.pass(7000);
    await till.choose('Повторить');
    await expectOneCharge(till);
  });

  test('the next customers can pay after a single message', async () => {
    const till = await startPayment();
    await cancelPaymentAndCutPower(till);
    await till.empty();
    await till.pass(300_000);
    await till.ring();
    await till.pay('kaspi');
    await till.see(UNKNOWN_END_NOTICE);
    await till.choose('Понятно');
    // The abandoned payment was never charged, so the ledger holds just the new customer's 5000.
    // The receipt after that must go through without another message about the old payment.
    await expectOneCharge(till);
    await till.ring();
    await till.pay('kaspi');
    await till.until('cart.length === 0 && !isProcessingSale', 100);
    expect(till.sales()).toHaveLength(2);
  });

  // Each function stops at a moment when the old payment has been looked at but not settled. If
  // the till deleted its note when it merely showed or checked the payment, the reload would lose
  // it.
  test.each<[string, (till: TerminalTill) => Promise<unknown>]>([
    [
      'a message waits behind another one',
      async (till) => {
        await till.empty();
        await till.ring(4);
        await till.pay('kaspi');
        // `void` keeps `till.run` from waiting until this alert is confirmed. The alert takes the
        // screen, and the message about the old payment has to wait behind it, so the cashier has
        // not seen it yet.
        await till.run(`void _terminalAlert('Другое сообщение')`);
        await till.see('Другое сообщение');
        await till.pass(3000);
      },
    ],
    [
      'the till asks about it',
      async (till) => {
        await till.pay('kaspi');
        await till.see(UNKNOWN_END_NOTICE);
      },
    ],
    [
      'the repeated payment is running',
      async (till) => {
        // Without an argument the customer does nothing, so the repeated payment stays open. The
        // restart afterwards interrupts it as well, and the page is then closed with two payments
        // unsettled.
        till.kaspi.customer();
        await till.pay('kaspi');
        await till.see(UNKNOWN_END_NOTICE);
        await till.pass(7000);
        await till.choose('Повторить');
        await till.see(WAITING_TEXT);
        await till.kaspi.restart();
      },
    ],
    [
      'the answer to "Проверить статус" is still unread',
      async (till) => {
        till.kaspi.customer('bank-silent');
        till.kaspi.misbehave({ path: '/v2/actualize', fault: 'html-502' });
        await till.pay('kaspi');
        await till.see(UNKNOWN_END_NOTICE);
        await till.pass(7000);
        await till.choose('Повторить');
        await till.choose('Проверить статус');
        await till.see('Деньги могли уже списаться');
      },
    ],
  ])('if the page is closed while %s, the next page still reports the payment', async (_, until) => {
    const till = await startPayment();
    await cancelPaymentAndCutPower(till);
    await till.pass(300_000);
    await until(till);
    await till.reload();
    await till.pass(300_000);
    // Four units make 2000, so the 5000 in the message can't come from the receipt on the screen.
    // It has to come from the stored note.
    await till.ring(4);
    await till.pay('kaspi');
    await till.see(UNKNOWN_END_NOTICE);
    await till.choose('Понятно');
  });

  test('the till still waits for a payment that was sent after a message had been unread for a long time', async () => {
    const till = await startPayment();
    await cancelPaymentAndCutPower(till);
    await till.empty();
    await till.pass(300_000);
    till.kaspi.customer();
    await till.ring();
    await till.pay('kaspi');
    await till.see(UNKNOWN_END_NOTICE);
    // The new payment is requested before this pause but is sent only after the message has been
    // confirmed. If its age were counted from the key press, it would already look five minutes
    // old and the till would stop waiting for it.
    await till.pass(300_000);
    await till.choose('Понятно');
    await till.see(WAITING_TEXT);
    await till.choose('Отменить');
    await till.idle();
    await till.pay('kaspi');
    // The second payment is fresh, so the till must refuse another one and not offer to repeat it.
    // The count of two covers the abandoned payment and this one.
    await till.see('ещё выполняется предыдущая операция');
    expect(countPaymentRequests(till)).toBe(2);
  });

  test('a refund can be repeated after a short lock', async () => {
    const till = await startPayment({}, ({ kaspi }) => kaspi.customer('card'));
    await expectOneCharge(till);
    till.kaspi.customer();
    // Four units at 500 make the refund of 2000. The customer was set to do nothing just before,
    // so the refund is still open when it is cancelled.
    await till.refund(1, 4);
    await cancelPaymentAndCutPower(till);
    await till.pass(300_000);
    await till.refund(1, 4);
    expect((await till.see('прошлая операция (возврат на 2 000 ₸)')).buttons).not.toContain('Повторить');
    await till.pass(7000);
    await till.choose('Повторить');
    await till.idle();
    // The repeated refund must be recorded once. The length of the list is compared too, so a
    // record of the interrupted attempt would fail here.
    expect(till.refunds()).toMatchObject([{ total: 2000 }]);
  });
});

test('a payment that the customer makes while the repeat button is locked is not charged again', async () => {
  const till = await startPayment();
  await till.see(WAITING_TEXT);
  await till.reload();
  await till.pass(300_000);
  await till.ring();
  await till.pay('kaspi');
  await till.see(MAYBE_PAID_NOTICE);
  // The customer pays after the question has appeared, so what the window shows is out of date.
  // "Повторить" must ask the terminal again before it charges, and then it reports the payment it
  // finds.
  till.kaspi.act('card');
  await till.pass(7000);
  await till.choose('Повторить');
  await till.see('оплата на 5 000 ₸ по прошлой попытке');
  expect(countPaymentRequests(till)).toBe(1);
});

test('"Проверить статус" finds a payment that has succeeded meanwhile, and says so if it finds nothing', {
  timeout: 120_000,
}, async () => {
  const till = await startPayment();
  await till.see(WAITING_TEXT);
  // In each step the page's time moves on by a second, and the terminal answers.
  let seconds = 0;
  // The loop counts the page's seconds until the waiting window gives way to another one. The
  // count shows how long the till has waited without fixing an exact limit.
  for (; (await till.shown())?.id === 'terminalWaitModal'; seconds++) await till.pass(1000);
  // The terminal itself waits 180 seconds for the customer, so the till must wait longer.
  expect(seconds).toBeGreaterThan(180);
  expect((await till.see('Таймаут ожидания')).buttons[0]).toBe('Проверить статус');
  till.kaspi.act('qr');
  await till.choose('Проверить статус');
  await expectOneCharge(till);

  till.kaspi.customer('bank-silent');
  await till.ring();
  await till.pay('kaspi');
  await till.see('Банк не ответил');
  // The terminal can't be reached, so the check brings no result, and the message must say that
  // the money may be gone already.
  await till.kaspi.unplug();
  await till.choose('Проверить статус');
  await till.see('Деньги могли уже списаться');
  await till.kaspi.plugIn();
  // The customer pays while the cashier reads the message. The cashier must not take the sum again in another
  // way.
  for (let step = 0; step < 20; step += 1) await till.pass(500);
  // The till has gone on asking for these ten seconds behind the message. The payment that it
  // found must be shown as soon as the message is confirmed.
  await till.choose('Понятно');
  expect((await till.shown())?.text).toContain('оплата на 5 000 ₸ ПРОШЛА');
});

test.each([true, false])(
  'if the page is closed while the customer pays, the next page knows it, but no token is stored (in the program: %s)',
  async (desktop) => {
    const till = await startPayment({ desktop });
    await till.see(WAITING_TEXT);
    // The notes must hold enough to recognise the payment later, but no access or refresh token of
    // the terminal. The pattern looks for the form of such a token anywhere in the text of the
    // notes.
    expect(JSON.stringify(await till.notes())).not.toMatch(/[AR]-[\da-f]{8}/);
    await till.reload();
    till.kaspi.act('card');
    await till.ring();
    await till.pay('kaspi');
    await till.see('оплата на 5 000 ₸ по прошлой попытке');
    await till.choose('Понятно');
    await till.idle();
    // The message about the old payment does not settle it. A second attempt must still be
    // stopped, because the new page can't tell whether this is the same customer.
    await till.pay('kaspi');
    await till.hear('Если это тот же покупатель');
    expect(countPaymentRequests(till)).toBe(1);
  },
);

test.each([true, false])(
  'the next page continues to ask the terminal, so that nobody also pays in cash (in the program: %s)',
  async (desktop) => {
    const till = await startPayment({ desktop });
    await till.see(WAITING_TEXT);
    await till.reload();
    await till.ring();
    // No payment method has been chosen yet. The new page has found the note by itself and asks
    // the terminal in the background, so the warning comes before anybody takes cash.
    await till.hear('На терминале «Алатау Банк» ещё стоит оплата 5 000 ₸', 200);
    till.kaspi.act('card');
    const { text } = await till.see('оплата на 5 000 ₸ по прошлой попытке', 200);
    // The page can't know whose payment this was.
    expect(text).not.toContain('ПРОШЛОГО покупателя');
    await till.choose('Понятно');
    await till.pay('cash');
    await till.hear('Если это тот же покупатель, верните ему 5 000 ₸');
    expect(till.sales()).toEqual([]);
  },
);

test('a payment that another tab of the browser has recorded is not reported as unrecorded', async () => {
  const till = await startPayment({ desktop: false });
  await till.see(WAITING_TEXT);
  await till.reload();
  // The other tab deletes this note when it has recorded its sale.
  await till.run(`localStorage.removeItem('posTerminalNotes:open')`);
  till.kaspi.act('card');
  const asked = till.kaspi.asked.length;
  for (let seconds = 0; seconds < 10; seconds++) await till.pass(1000);
  // The page asks once more, finds out that the note is gone and stops. It must not show a
  // message, because the payment has a sale in the other tab.
  expect(till.kaspi.asked.length).toBe(asked + 1);
  expect(await till.openWindows()).toEqual([]);
});

// The third value is the exact order of requests. A token that is refused costs one failed
// payment, then the renewal, then the payment again. A token that is known to expire soon is
// renewed first, so the payment goes through at the first try.
test.each<[string, (till: TerminalTill) => unknown, string[]]>([
  [
    'is refused',
    ({ kaspi }) => kaspi.expireToken(),
    ['/v2/payment', '/v2/revoke', '/v2/revoke', '/v2/payment'],
  ],
  [
    'is refused by a terminal that keeps its refresh token',
    ({ kaspi }) => {
      kaspi.manners.keepsRefreshToken = true;
      kaspi.expireToken();
    },
    ['/v2/payment', '/v2/revoke', '/v2/revoke', '/v2/payment'],
  ],
  [
    'is refused with an HTML page',
    ({ kaspi }) => {
      kaspi.manners.expiryAsHtml = true;
      kaspi.expireToken();
    },
    ['/v2/payment', '/v2/revoke', '/v2/revoke', '/v2/payment'],
  ],
  [
    'expires soon',
    (till) => till.run(`getTerminals()[0].token_expires = '2020-01-01T10:00'`),
    ['/v2/revoke', '/v2/payment'],
  ],
  [
    'has expired, and that the starting terminal did not renew at first,',
    async (till) => {
      await till.run(`getTerminals()[0].token_expires = '2020-01-01T10:00'`);
      till.kaspi.expireToken();
      // The early renewal is cut off, so the till tries the payment with the old token. After the
      // refusal it renews again, this time with success, and repeats the payment. This explains
      // the five requests.
      till.kaspi.misbehave({ path: '/v2/revoke', fault: 'cut', times: 1 });
    },
    ['/v2/revoke', '/v2/payment', '/v2/revoke', '/v2/revoke', '/v2/payment'],
  ],
  [
    'another till has renewed',
    ({ kaspi, shop }) =>
      shop.db
        .prepare('UPDATE terminals SET access_token = ? WHERE id = 1')
        .run(kaspi.issue('Torvel-2').accessToken),
    ['/v2/payment', '/v2/revoke', '/v2/revoke', '/v2/payment'],
  ],
])(
  'an access token that %s is replaced without a notice, on the till and on the server',
  async (_, spoil, asked) => {
    const till = await startPayment({}, async (till) => {
      till.kaspi.customer('card');
      await spoil(till);
    });
    await expectOneCharge(till);
    // The refused attempt must not charge anything, and one status request must be enough to
    // finish the sale. An additional request of any kind would fail this comparison.
    expect(till.kaspi.asked).toEqual([...asked, '/v2/status']);
    // The new tokens must be the same in the database and on the page. If one side kept the old
    // pair, its next request would be refused.
    const saved = till.shop.db.prepare('SELECT access_token, refresh_token FROM terminals').get()!;
    expect(await till.run('getTerminals()[0]')).toMatchObject({ ...saved });
  },
);

test("a token that can't be renewed is reported, and the till tries again some seconds later", async () => {
  const till = await startPayment({}, ({ kaspi }) => kaspi.issue('Somebody'));
  await till.see('Токен терминала истёк, продлить его не удалось');
  await till.choose('Отменить');
  await till.idle();
  await till.pay('kaspi');
  await till.see('Токен терминала истёк');
  const asked = ['/v2/payment', '/v2/revoke', '/v2/revoke', '/v2/payment'];
  // The first attempt sent a payment and two renewals. The fourth entry is the payment of the
  // second attempt, which came too soon after the failed renewal, so the till did not try to renew
  // again.
  expect(till.kaspi.asked).toEqual(asked);
  await till.choose('Отменить');
  await till.idle();
  await till.pass(5000);
  await till.pay('kaspi');
  await till.see('Токен терминала истёк');
  // After five more seconds the third attempt sends a payment and both renewals again. A failed
  // renewal thus blocks the next one just for a short time and not until a reload.
  expect(till.kaspi.asked).toEqual([...asked, '/v2/payment', '/v2/revoke', '/v2/revoke']);
});
