/** Sales at a practice shop: which sums it books, and that it books each receipt only once. */
import { describe, expect, test } from 'vitest';
import type { Fault, Misbehaviour } from '../../practice-shop/faults.ts';
import { sell } from './history-till.ts';
import type { ShiftTill, ShiftTillOptions } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

/**
 * Runs a till against a practice shop, lets requests fail in chosen ways, and compares the rows in
 * the shop's database with the cart and the notices on the page. The usual path is to open a till,
 * scan milk, make the sale request misbehave, pay, let the shop behave again, and then pay, change
 * the cart or reload. The order matters: a fault must be set before the payment that it should
 * hit, and lifted before the attempt that should succeed. Sums are traced from one milk at 480 ₸.
 */
const tills = useShiftTills();

const MILK_BARCODE = '4870004110250';
const SALE_PATH = '/api/pos/sale';

/**
 * Waits until the page knows its shift, so that a test doesn't start selling on a half-loaded
 * till.
 */
async function openTill(options: ShiftTillOptions): Promise<ShiftTill> {
  const till = await tills.open(options);
  await till.until('currentShift?.id');
  return till;
}

/**
 * The cart must be empty beforehand, because the wait ends at exactly one line.
 */
async function scanMilk(till: ShiftTill): Promise<void> {
  // The same code right after the sale would be ignored as a repeat of the scanner.
  await till.pass(1000);
  await till.scan(MILK_BARCODE);
  await till.until('cart.length === 1');
}

/**
 * Reads the database directly, so a test sees what was really booked, whatever the page claims.
 * The order by id puts the first booking first.
 */
const bookedSales = ({ shop }: ShiftTill) => shop.db.prepare('SELECT * FROM sales ORDER BY id').all();

test('with each payment method the shop books the same total as the till', async () => {
  const till = await openTill({
    settings: { service_fee_enabled: true, service_fee_percent: 7.5 },
    // With this price three pieces don't make a whole sum, so till and shop must round alike at
    // each step. After the discount 1 445 − 144 = 1 301 remain; 7.5 % of that is 97.575, of which
    // 97 is charged, and 1 301 + 97 = 1 398.
    before: ({ db }) =>
      db.exec(`UPDATE products SET service_fee = 1, price = 481.5 WHERE barcode = '${MILK_BARCODE}'`),
  });
  // The second part is script that runs after the method is chosen. Card needs no input, mixed
  // gets 500 in cash, and debt needs a customer.
  const ways: [method: string, typed: string][] = [
    ['cash', `setPaymentQuickAmount(2000)`],
    ['card', ''],
    ['mixed', `for (const key of '500') paymentNumpadPress(key)`],
    ['debt', 'selectedCustomerForDebt = { id: 1, name: "Бакытжан" }'],
  ];
  for (const [method, typed] of ways) {
    await scanMilk(till);
    await till.run(`cart[0].quantity = 3; cartDiscountPercent = 10; renderCart(); openPaymentModal();
      selectPaymentMethod('${method}'); ${typed}; completeSale()`);
    await till.until('!isProcessingSale');
  }
  // 3 × 481.5 is 1 445 ₸, less 144, plus a fee of 97.
  expect(bookedSales(till)).toMatchObject([
    { total: 1398, received: 2000, change_amount: 602 },
    { total: 1398 },
    { total: 1398, received: 500 },
    { total: 1398, customer_id: 1 },
  ]);
});

test.each([1200, 9000])('a browser sells even if each answer takes %i ms', async (delay) => {
  // The request reaches the shop at once and only its answer is held back. If the page gives up
  // meanwhile, the wait rejects with the abort reason, as fetch itself would, although the shop
  // may already have booked the sale.
  const till = await tills.open({
    script: `{
      const ask = fetch;
      window.fetch = async (path, options) => {
        const answer = await ask(path, options);
        await new Promise((resolve, reject) => {
          // The browser has only six connections, so the last of many quick scans waits longer.
          setTimeout(resolve, path.includes('/product/') ? ${2 * delay} : ${delay});
          options?.signal?.addEventListener('abort', () => reject(options.signal.reason));
        });
        return answer;
      };
    }`,
  });
  await till.until('currentShift?.id', 500);
  await till.scan(MILK_BARCODE);
  // The payment waits for the goods that are still being looked up.
  await till.press('F12');
  await till.until(`paymentModal.classList.contains('show')`, 500);
  expect(await till.text('paymentTotal')).toBe('480₸');
  await till.press('Enter');
  await till.until('!isProcessingSale && cart.length === 0', 500);
  expect(bookedSales(till)).toMatchObject([{ total: 480 }]);
  // A single notice shows that the slow answers led to no error message on the way.
  expect(await till.said()).toEqual(['Чек №10001 оформлен']);
});

test.each<[Fault, boolean]>([
  ['lost-answer', false],
  ['not-json', false],
  ['lost-answer', true],
  ['head-only', true],
])(
  'a sale that the shop has booked is not booked twice after the fault "%s" (in the program: %s)',
  async (fault, desktop) => {
    // The desktop program keeps an unanswered sale on its own side. Its bridge method is replaced
    // by one that notes the sale in calls and reports success, so the test can read what would be
    // kept.
    const till = await openTill({
      desktop,
      script: `if (window.DesktopBridge) DesktopBridge.saveOfflineSale = async (sale) => {
      calls.push(['saveOfflineSale', [sale]]);
      return { success: true, local_id: 1 };
    }`,
    });
    await scanMilk(till);
    // Every request must fail, because the browser repeats a request by itself if a reused connection breaks.
    till.shop.misbehave({ path: SALE_PATH, fault });
    // void drops the promise, so run() returns while the sale is still going on, and until() can
    // wait for the end of it.
    await till.run('openPaymentModal(); void completeSale()');
    await till.until('!isProcessingSale', 100);
    till.shop.behave();
    // The row is there although the till got no usable answer: these faults strike after the
    // booking. That is what makes a second attempt dangerous.
    const [recorded, ...more] = bookedSales(till);
    expect([recorded!.total, more]).toEqual([480, []]);
    if (desktop) {
      const [[kept]] = (await till.hostCalls('saveOfflineSale')) as [[Record<string, unknown>]];
      // The shared operation_id is what ties the kept copy to the sale that the shop already has.
      expect(kept.operation_id).toBe(recorded!.operation_id);
    } else {
      expect(await till.said()).toContain('Ошибка сервера');
      await till.run('completeSale()');
      await till.until('!isProcessingSale');
      // The second attempt has to end with the number of the receipt booked before, not with a new
      // one.
      expect(await till.said()).toContain(`Чек №${recorded!.receipt_number} оформлен`);
    }
    expect(bookedSales(till)).toHaveLength(1);
    expect(await till.run('cart')).toEqual([]);
  },
);

describe('a browser’s receipt that changes after a lost answer', () => {
  // Milk is product 1. Bread costs 530, so both together make the 1 010 that is expected further
  // down.
  const BREAD_ID = 2;
  // Takes the product row from the shop and puts it into the cart without a scan, so no lookup
  // request is involved. The payment window is closed first, as the cashier would have to do to
  // change the receipt.
  const addProduct = (till: ShiftTill, id: number) => {
    const product = till.shop.db.prepare('SELECT * FROM products WHERE id = ?').get(id);
    return till.run(`closePaymentModal(); addToCart({ ...${JSON.stringify(product)}, _fixed_qty: 1 })`);
  };
  const removeFirstLine = (till: ShiftTill) =>
    till.run('closePaymentModal(); selectedIndex = 0; cart.shift(); renderCart()');
  async function payReceipt(till: ShiftTill) {
    await till.run('openPaymentModal(); void completeSale()');
    await till.until('!isProcessingSale', 100);
  }
  // Leaves a till with one milk still in the cart, one error notice, and a shop that answers
  // normally again. Whether the 480 ₸ are booked depends on the fault: after "lost-answer" they
  // are, after "html-502" they are not, and with "late" they follow after the delay.
  async function startUnansweredSale(misbehaviour: Omit<Misbehaviour, 'path'>) {
    const till = await openTill({});
    await scanMilk(till);
    till.shop.misbehave({ path: SALE_PATH, ...misbehaviour });
    await payReceipt(till);
    till.shop.behave();
    expect(await till.said()).toContain('Ошибка сервера');
    return till;
  }
  const bookedTotals = (till: ShiftTill) => bookedSales(till).map(({ total }) => total);
  const cartLines = (till: ShiftTill) => till.run('cart.map((line) => [line.product_id, line.quantity])');

  // Each row gives the change to the cart, the lines that must remain after the next payment, and
  // words from the notice. With two pieces of milk in the cart and one booked, one piece remains:
  // [[1, 1]].
  test.each<[string, (till: ShiftTill) => Promise<unknown>, unknown[], string]>([
    [
      'gets one more piece',
      (till) => addProduct(till, 1),
      [[1, 1]],
      'Добавленное осталось в чеке, оплатите его отдельно',
    ],
    [
      'gets one more piece after a reload',
      async (till) => {
        await till.page.reload();
        await till.until('cart.length === 1');
        await addProduct(till, 1);
      },
      [[1, 1]],
      'Добавленное осталось',
    ],
    ['gets other goods', (till) => addProduct(till, BREAD_ID), [[BREAD_ID, 1]], 'Добавленное осталось'],
    [
      'has only other goods now',
      (till) => addProduct(till, BREAD_ID).then(() => removeFirstLine(till)),
      [[BREAD_ID, 1]],
      'Убранное из чека оформите возвратом',
    ],
  ])('is not booked twice when it %s', async (_, change, rest, words) => {
    const till = await startUnansweredSale({ fault: 'lost-answer' });
    await change(till);
    await payReceipt(till);
    expect([bookedTotals(till), await cartLines(till)]).toEqual([[480], rest]);
    expect((await till.said()).join()).toContain('Этот чек уже записан на 480 ₸');
    expect((await till.said()).join()).toContain(words);
    // The first repeat only settles the 480 ₸ that were booked. What remains is an ordinary new
    // receipt, so this payment makes the second row and empties the cart.
    await payReceipt(till);
    expect([bookedTotals(till).length, await cartLines(till)]).toEqual([2, []]);
  });

  test.each([500, 401, 409])(
    'is not booked twice if the shop has answered a second attempt with %i',
    async (status) => {
      // A refusal of the second attempt says nothing about the first one. The till must go on
      // treating the 480 ₸ as possibly booked, whatever the status, and find them when the cart
      // has changed.
      const till = await startUnansweredSale({ fault: 'lost-answer' });
      till.shop.misbehave({ path: SALE_PATH, fault: 'refuse', status });
      await payReceipt(till);
      till.shop.behave();
      await addProduct(till, BREAD_ID);
      await payReceipt(till);
      expect([bookedTotals(till), await cartLines(till)]).toEqual([[480], [[BREAD_ID, 1]]]);
    },
  );

  test('is sold after a minute if the shop has not booked the first attempt and refuses the second', async () => {
    // This fault comes before any booking, so the history can't show the sale. At first the till
    // must hold the changed receipt back, since the attempt might still arrive; after 60 000 ms it
    // sells milk and bread as one receipt of 480 + 530 = 1 010.
    const till = await startUnansweredSale({ fault: 'html-502' });
    till.shop.misbehave({ path: SALE_PATH, fault: 'refuse', status: 409 });
    await payReceipt(till);
    till.shop.behave();
    await addProduct(till, BREAD_ID);
    await payReceipt(till);
    expect((await till.said()).at(-1)).toContain('ещё может записаться');
    await till.pass(60_000);
    await payReceipt(till);
    expect([bookedTotals(till), await cartLines(till)]).toEqual([[1010], []]);
  });

  test('counts as the same sale again when its old goods are back', async () => {
    const till = await startUnansweredSale({ fault: 'lost-answer' });
    await addProduct(till, BREAD_ID);
    // With the history failing once, the till can't find out during this payment what was booked.
    // Nothing new may be booked meanwhile, and when pop() takes the bread away again, the cart
    // matches the first attempt and is settled by it.
    till.shop.misbehave({ path: '/api/pos/history', fault: 'html-502', times: 1 });
    await payReceipt(till);
    expect(bookedTotals(till)).toEqual([480]);
    await till.run('closePaymentModal(); cart.pop(); renderCart()');
    await payReceipt(till);
    expect([bookedTotals(till), await cartLines(till)]).toEqual([[480], []]);
  });

  test.each<[string, (till: ShiftTill) => Promise<unknown>]>([
    ['the old goods are back', (till) => addProduct(till, 1).then(() => removeFirstLine(till))],
    ['the page is reloaded', (till) => till.page.reload().then(() => till.until('cart.length === 1'))],
  ])(
    'is recognised even if an attempt with other goods got no answer either, and then %s',
    async (_, changeBack) => {
      const till = await startUnansweredSale({ fault: 'lost-answer' });
      await addProduct(till, BREAD_ID);
      await removeFirstLine(till);
      // The till now has two unanswered attempts with different goods. The later one must not push
      // out the memory of the first, or the milk would be booked again.
      till.shop.misbehave({ path: SALE_PATH, fault: 'lost-answer' });
      await payReceipt(till);
      till.shop.behave();
      await changeBack(till);
      await payReceipt(till);
      expect([bookedTotals(till), await cartLines(till)]).toEqual([[480], []]);
    },
  );

  test.each<Omit<Misbehaviour, 'path'>>([{ fault: 'lost-answer' }, { fault: 'late', delay: 1500 }])(
    'is reported if its goods are deleted although the shop has booked it ($fault)',
    async (how) => {
      const till = await startUnansweredSale(how);
      await removeFirstLine(till);
      // Nobody pays again here: the till has to find the booking by itself after the cart was
      // emptied. With "late" the shop books only after 1500 ms, so a single early look would miss
      // it.
      await till.until(`said.at(-1).startsWith('Очищенный чек всё же записан на 480 ₸')`, 200);
      await till.pass(10_000);
      // The two notices are the server error and this report; ten more seconds must not repeat it.
      expect((await till.said()).length).toBe(2);
    },
  );

  test('is reported with the booked sum, even if another attempt with a discount came later', async () => {
    const till = await startUnansweredSale({ fault: 'lost-answer' });
    till.shop.misbehave({ path: SALE_PATH, fault: 'lost-answer' });
    // The failing history keeps the till from settling the sale during the discounted attempt.
    // That attempt would come to 432 ₸, but the report must name the 480 ₸ that were booked.
    till.shop.misbehave({ path: '/api/pos/history', fault: 'html-502', times: 1 });
    await till.run('closePaymentModal(); cartDiscountPercent = 10; renderCart()');
    await payReceipt(till);
    till.shop.behave();
    await removeFirstLine(till);
    await till.until(`said.at(-1).startsWith('Очищенный чек всё же записан на 480 ₸')`, 200);
  });

  test('gives change for the banknote that the customer hands over now', async () => {
    const till = await startUnansweredSale({ fault: 'lost-answer' });
    await addProduct(till, BREAD_ID);
    await till.run('openPaymentModal(); setPaymentQuickAmount(2000); void completeSale()');
    await till.until('!isProcessingSale', 100);
    // The change is counted from the booked 480 ₸ and not from the cart with the bread: 2000 − 480
    // = 1 520.
    expect([bookedTotals(till), await till.text('changeDueAmount')]).toEqual([[480], '1 520 ₸']);
  });

  test('is also found on the second page of the history', async () => {
    const till = await startUnansweredSale({ fault: 'lost-answer' });
    // A hundred later sales push the unanswered one off the first page of the history. They count
    // in the total, 1 + 100 = 101, and the bread stays in the cart unpaid.
    for (let others = 0; others < 100; others++) await sell(till.shop, till.cashier, {});
    await addProduct(till, BREAD_ID);
    await payReceipt(till);
    expect([bookedTotals(till).length, await cartLines(till)]).toEqual([101, [[BREAD_ID, 1]]]);
  });

  test("can't be paid or parked while the shop may still book the first attempt", async () => {
    const till = await startUnansweredSale({ fault: 'late', delay: 6000 });
    await addProduct(till, BREAD_ID);
    await payReceipt(till);
    await payReceipt(till);
    const refusal = /^Оплата на 480 ₸ осталась без ответа и ещё может записаться/;
    // The receipt was paid twice in the meantime, but the same refusal may stand there just once.
    expect((await till.toasts()).filter((text) => refusal.test(text))).toHaveLength(1);
    await till.run('closePaymentModal(); holdCurrentReceipt()');
    expect((await till.said()).at(-1)).toContain('отложить его нельзя');
    // Waits for the shop itself to book the late attempt. Paying before that would be refused
    // again; afterwards the till can find the 480 ₸ and leave the bread.
    await expect.poll(() => bookedTotals(till), { timeout: 20_000 }).toEqual([480]);
    await payReceipt(till);
    expect([bookedTotals(till), await cartLines(till)]).toEqual([[480], [[BREAD_ID, 1]]]);
  });
});

describe('a browser’s sale that was booked without an answer', () => {
  // The account buttons are needed for this, so the tests that use it open the till with
  // split_bank_accounts.
  const cardToAccountScript = (id: number) =>
    `selectPaymentMethod('card'); document.querySelector('[data-account="${id}"]').click()`;
  // Of 480 ₸ this pays 200 in cash and leaves 280 for the card.
  const partlyInCashScript = `selectPaymentMethod('mixed'); for (const key of '200') paymentNumpadPress(key)`;

  // The columns after the title are the first way to pay, the second way, what must be printed,
  // and the start of the notice. Where just the banknote differs, the words are empty and no
  // notice may come: 1000 − 480 gives 520 change on paper, the exact sum gives 0.
  test.each<[string, string, string, object, string]>([
    ['by card', '', cardToAccountScript(1), { payment_method: 'cash' }, '480 ₸ наличными —'],
    [
      'in cash',
      partlyInCashScript,
      '',
      { payment_method: 'mixed' },
      '200 ₸ наличными и 280 ₸ картой на счёт «',
    ],
    [
      'to another account',
      cardToAccountScript(1),
      cardToAccountScript(2),
      { payment_method: 'card' },
      '480 ₸ картой на счёт «',
    ],
    ['with a larger banknote', '', 'setPaymentQuickAmount(1000)', { change_amount: 520 }, ''],
    ['with the exact sum', 'setPaymentQuickAmount(1000)', 'setExactAmount()', { change_amount: 0 }, ''],
    [
      'by card, after the banknote was given back',
      'setPaymentQuickAmount(1000)',
      cardToAccountScript(1),
      { change_amount: 0 },
      '480 ₸ наличными —',
    ],
  ])(
    'is reported and printed with the payment method that was booked, if it is paid again %s',
    async (...row) => {
      const [, first, second, paper, words] = row;
      const till = await openTill({ settings: { split_bank_accounts: true } });
      // Printing is replaced by a spy that keeps the sale handed to it, so spied() shows the
      // contents of the paper.
      await till.run('window.autoPrintReceipt = async (sale) => void spied.push(sale)');
      await scanMilk(till);
      till.shop.misbehave({ path: SALE_PATH, fault: 'lost-answer' });
      for (const way of [first, second]) {
        await till.run(`openPaymentModal(); ${way}; void completeSale()`);
        await till.until('!isProcessingSale', 100);
        // Lifts the fault after the first way, so that only the first answer is lost.
        till.shop.behave();
      }
      const notices = (await till.said()).filter((text) => text.includes('уже записан'));
      // toMatchObject also compares the length of arrays. One sale, one print and at most one
      // notice are therefore part of the check.
      expect([bookedSales(till).length, await till.spied(), notices]).toMatchObject([
        1,
        [paper],
        words ? [expect.stringContaining(`Этот чек уже записан на ${words}`)] : [],
      ]);
    },
  );

  const debtScript = `selectPaymentMethod('debt'); selectedCustomerForDebt = { id: 1, name: 'Бакытжан' }`;
  // Replaces the terminal by one that exists and takes every payment at once. If the till let the
  // second attempt through to it, the customer would be charged for goods that are already paid.
  const terminalScript = `getTerminalForAccount = () => ({ id: 9, has_token: true });
    startTerminalPayment = async () => ({ success: true }); ${cardToAccountScript(1)}`;
  const cashPaper = { payment_method: 'cash', total_amount: 480 };
  const undiscountedPaper = { ...cashPaper, discount_amount: 0, items: [{ total: 480 }] };

  test.each<[string, string[], string]>([
    ['fails', ['/api/pos/history'], 'Этот чек уже записан на 480 ₸ наличными'],
    [
      'and the details of its sales fail',
      ['/api/pos/history', `${SALE_PATH}/*`],
      'Чек мог записаться по прежней попытке',
    ],
  ])(
    'can be paid by another method while the history %s, but not on a terminal',
    async (_, failing, words) => {
      const till = await openTill({ settings: { split_bank_accounts: true } });
      await scanMilk(till);
      const noticesAfterPaying = async (way: string) => {
        await till.run(`openPaymentModal(); ${way}; void completeSale()`);
        await till.until('!isProcessingSale', 100);
        return (await till.said()).join();
      };
      till.shop.misbehave({ path: SALE_PATH, fault: 'lost-answer' });
      await noticesAfterPaying('');
      till.shop.behave();
      // behave() has just cleared the fault of the sale path, so from here on only the listed
      // lookups fail. If the history alone fails, the till can still name the booked sum; without
      // the details of the sales, too, it can only say that the receipt may have been booked.
      for (const path of failing) till.shop.misbehave({ path, fault: 'html-502' });
      expect(await noticesAfterPaying(terminalScript)).toContain('Повторите оплату на 480 ₸ наличными');
      expect(await till.run('cart.length')).toBe(1);
      // Without a terminal for the account the same card method is accepted. The till sends the
      // sale, learns that it was booked, and empties the cart without a second row.
      expect(
        await noticesAfterPaying(`getTerminalForAccount = () => null; ${cardToAccountScript(2)}`),
      ).toContain(words);
      expect([bookedSales(till).length, await till.run('cart')]).toEqual([1, []]);
    },
  );

  // Here the shop is slow: it books the first attempt only when the second one arrives.
  test.each<[string, string, string, object, string, lost?: number]>([
    [
      'on debt',
      'setPaymentQuickAmount(1000)',
      debtScript,
      { ...cashPaper, received_amount: 480, change_amount: 0 },
      '480 ₸ наличными',
    ],
    ['on debt, and that attempt is lost, too', '', debtScript, cashPaper, '480 ₸ наличными', 2],
    [
      'with less cash',
      partlyInCashScript,
      partlyInCashScript.replace('200', '100'),
      { cash_amount: 200 },
      '200 ₸ наличными и 280 ₸',
    ],
    [
      'to another account',
      cardToAccountScript(1),
      cardToAccountScript(2),
      {},
      '480 ₸ картой на счёт «Алатау Банк»',
    ],
    ['at a discount', '', 'cartDiscountPercent = 10; renderCart()', undiscountedPaper, '480 ₸ наличными'],
    ['on a terminal', '', terminalScript, cashPaper, '480 ₸ наличными'],
  ])('is reported as it was booked, if that happened only during a second attempt %s', async (...row) => {
    const [, first, second, paper, words, lost = 1] = row;
    const till = await openTill({ settings: { split_bank_accounts: true } });
    await till.run('window.autoPrintReceipt = async (sale) => void spied.push(sale)');
    await scanMilk(till);
    const tries: object[] = [];
    await till.page.route(`**${SALE_PATH}`, async (route) => {
      tries.push(route.request().postDataJSON());
      // Before the second request goes on, the body of the first one is posted to the shop. So the
      // first attempt is booked at the last moment, when the till has already chosen the second
      // way.
      if (tries.length === 2) await till.cashier.post(SALE_PATH, tries[0]!);
      // The first request, or the first two where lost is 2, are cut off before they reach the
      // shop. Later ones pass.
      await (tries.length > lost ? route.continue() : route.abort());
    });
    // One payment more than the number of lost ones is made. With lost = 1 these are the first and
    // second way; with lost = 2 a third follows without any input.
    for (const way of [first, second, ''].slice(0, lost + 1)) {
      await till.run(`openPaymentModal(); ${way}; void completeSale()`);
      await till.until('!isProcessingSale', 100);
    }
    const notices = (await till.said()).filter((text) => text.includes('уже записан'));
    const notice = expect.stringMatching(`^Этот чек уже записан на ${words}.* — рассчитайте`);
    expect([bookedSales(till).length, await till.spied(), notices]).toMatchObject([1, [paper], [notice]]);
  });
});

test.each<Fault>(['head-only', 'silence'])(
  'a sale is booked once if the browser is reloaded while the sale is unanswered (%s)',
  async (fault) => {
    const till = await openTill({});
    await scanMilk(till);
    till.shop.misbehave({ path: SALE_PATH, fault });
    await till.run('openPaymentModal(); setPaymentQuickAmount(1000); void completeSale()');
    // The reload must not come before the request has left, or there would be no unanswered sale
    // to take up again.
    await expect.poll(() => till.sent(SALE_PATH, 'POST')).toBe(1);
    till.shop.behave();
    await till.page.reload();
    await till.until(`said.some((text) => text.includes('оформлен')) && !isProcessingSale`);
    // The repeat is sent by the reloaded page itself. The banknote has to outlive the reload as
    // well: 1000 received, 480 due, 520 change.
    expect(bookedSales(till)).toMatchObject([{ total: 480, received: 1000 }]);
    expect([await till.text('changeDueAmount'), await till.run('cart')]).toEqual(['520 ₸', []]);
    await till.page.reload();
    await till.until('currentShift?.id');
    // A settled sale is forgotten, so the second reload sends no third request.
    expect(till.sent(SALE_PATH, 'POST')).toBe(2);
  },
);

test('if the shop refuses the repeat after a reload, the browser still knows that the first attempt may be booked', async () => {
  const till = await openTill({});
  await scanMilk(till);
  // The first request uses up this fault, which is limited to one time. The repeat after the
  // reload then meets the refusal that is set next.
  till.shop.misbehave({ path: SALE_PATH, fault: 'head-only', times: 1 });
  till.shop.misbehave({ path: SALE_PATH, fault: 'refuse' });
  await till.run('openPaymentModal(); void completeSale()');
  await expect.poll(() => bookedSales(till).length).toBe(1);
  await till.page.reload();
  await till.until(`said.includes('Ошибка сервера') && !isProcessingSale`);
  till.shop.behave();
  await till.run(
    'closePaymentModal(); cart[0].quantity = 3; renderCart(); openPaymentModal(); completeSale()',
  );
  // One of the three pieces was booked by the first attempt, so two remain to be paid and no new
  // row appears.
  expect([bookedSales(till).length, await till.run('cart[0].quantity')]).toEqual([1, 2]);
});

test('a typed price gets the service fee of the universal product, and changes only its own line', async () => {
  const till = await openTill({
    settings: { service_fee_enabled: true, service_fee_percent: 10, pos_allow_price_edit: true },
    before: ({ db }) => db.exec('UPDATE products SET service_fee = 1 WHERE is_universal'),
  });
  // Reads the row anew at each call, because the last check must see the price after the sale.
  const universalProduct = () =>
    till.shop.db.prepare('SELECT barcode, price FROM products WHERE is_universal').get()!;
  const pressKeysScript = (press: string, price: string) => `for (const key of '${price}') ${press}(key)`;
  await till.run(`openUniversalProductModal(); ${pressKeysScript('universalNumpadPress', '700')}; addUniversalProduct();
    openPaymentModal()`);
  await till.until(`paymentModal.classList.contains('show')`);
  expect(await till.text('paymentTotal')).toBe('770₸');
  await till.press('Escape');

  await till.scan(String(universalProduct().barcode));
  await till.until(`universalProductModal.classList.contains('show')`);
  await till.run(`${pressKeysScript('universalNumpadPress', '500')}; addUniversalProduct()`);
  // Index 1 is the second line, typed as 500. Both lines hold the same product, so a change by
  // product would hit the first one, too. Correct is 700 + 300 = 1 000, plus 10 % fee, which gives
  // 1 100.
  await till.run(
    `openChangePriceModal(1); ${pressKeysScript('changePriceNumpadPress', '300')}; applyChangePrice()`,
  );
  await till.run('openPaymentModal(); completeSale()');
  expect(bookedSales(till)).toMatchObject([{ total: 1100, service_fee_amount: 100 }]);
  // The typed prices belong to the receipt, and the product in the shop keeps its zero.
  expect(universalProduct().price).toBe(0);
});

test('a discount on one line of the universal product applies to no other line, and ends with its line or by parking', async () => {
  const till = await openTill({});
  const pressKeysScript = (press: string, typed: string, more = '') =>
    `for (const key of '${typed}') ${press}(key${more});`;
  const addUniversalProduct = (price: string) =>
    till.run(
      `openUniversalProductModal(); ${pressKeysScript('universalNumpadPress', price)} addUniversalProduct()`,
    );
  // The field is emptied first, so that the pressed digits don't join a value that is already
  // there.
  const setItemDiscount = (index: number, percent: string) =>
    till.run(`openItemDiscountModal(${index}); itemDiscountInput.value = '';
      ${pressKeysScript('discountNumpadPress', percent, `, 'item'`)} applyItemDiscount()`);
  const itemDiscountSums = () => till.run('cart.map((line) => getItemDiscountAmount(line))');
  for (const price of ['350', '5000']) await addUniversalProduct(price);
  await setItemDiscount(0, '20');
  await addUniversalProduct('350');
  await setItemDiscount(2, '10');
  expect([await itemDiscountSums(), await till.text('totalAmount')]).toEqual([[70, 0, 35], '5 595 ₸']);

  await till.run('selectedIndex = 2; deleteSelected()');
  // The list must be loaded before the next script reads its first entry.
  await till.run('holdCurrentReceipt().then(() => loadPendingReceipts())');
  await till.run('restorePendingReceipt(pendingReceipts[0].id)');
  expect([await till.text('totalAmount'), await till.run('discountBtn.disabled')]).toEqual([
    '5 350 ₸',
    false,
  ]);

  await setItemDiscount(0, '20');
  await till.run('openPaymentModal(); completeSale()');
  const lines = till.shop.db.prepare('SELECT total, discount FROM sale_items').all();
  expect([bookedSales(till), lines]).toMatchObject([
    [{ total: 5280, discount_amount: 70 }],
    [
      { total: 280, discount: 70 },
      { total: 5000, discount: 0 },
    ],
  ]);
});

test('if the answer to a scan gets lost, a browser soon asks again', async () => {
  const till = await openTill({});
  till.shop.misbehave({ path: '/api/pos/product/*', fault: 'silence', times: 1 });
  await till.scan(MILK_BARCODE);
  // Runs the page's timers for three seconds, within which the second request has to go out. The
  // fault is used up by the first one, so the second gets its answer.
  await till.page.clock.runFor(3000);
  await till.until('cart.length === 1', 0);
});
