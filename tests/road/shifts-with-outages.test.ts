/*
 * Works through three shifts on one till and compares its cash, stock and debts with the shop's
 * database. The tests share one workplace and must run in order: the first pairs the till, and
 * each later one signs in another cashier after the shift before it was closed. Each test keeps
 * its own account of the money while it sells, refunds or takes repayments. It then expects the
 * shop to arrive at the same figures, although connections fail and answers get lost on the way.
 */
import { expect, test, vi } from 'vitest';
import { markingCode, weightSticker } from '../../practice-shop/goods/codes.ts';
import { useWorkplace } from '../use-workplace.ts';
import { QUICK_LINK } from '../workplace.ts';

const workplace = useWorkplace({ settings: { conn: QUICK_LINK } });

interface ProductRow {
  id: number;
  barcode: string;
  price: number;
  stock_quantity: number;
}

/**
 * The condition goes into the SQL as it is, so pass only fixed text from this file. Sorting by id
 * makes the choice repeatable. If too few products match, the list is shorter than the count.
 */
const selectProducts = (where: string, count: number) =>
  workplace.shop.db
    .prepare(`SELECT * FROM products WHERE ${where} ORDER BY id LIMIT ${count}`)
    .all() as unknown as ProductRow[];
/**
 * Sorted by id, so the sale with id n stands at index n − 1. The first test relies on this.
 */
const bookedSales = () =>
  workplace.shop.db
    .prepare('SELECT operation_id, came_by, payment_method, total FROM sales ORDER BY id')
    .all() as {
    operation_id: string;
    came_by: string;
    payment_method: string;
    total: number;
  }[];

/** How the latest shift was closed. */
const lastShift = () =>
  workplace.shop.db
    .prepare(
      `SELECT closed_at IS NOT NULL AS closed, closing_cash, summary ->> 'expected_cash' AS expected
       FROM shifts ORDER BY id DESC LIMIT 1`,
    )
    .get();

test('after ten online sales, five offline sales and several refunds, the cash of the shift is correct', {
  timeout: 180_000,
}, async () => {
  await workplace.cashier.pair(workplace.shop);
  await workplace.cashier.signIn();

  // Bundles, universal goods and promotions are left out, so that a piece costs its listed price
  // and the refund sums below can be worked out from it.
  const pieces = selectProducts(
    "unit = 'шт.' AND NOT is_bundle AND NOT is_universal AND promotion_id IS NULL",
    12,
  );
  const [apples] = selectProducts("unit = 'кг'", 1);
  const [cigarettes] = selectProducts("name LIKE 'Сигареты%'", 1);
  const codes = pieces.map((product) => product.barcode);
  const stockBefore = new Map(pieces.map((product) => [product.id, product.stock_quantity]));

  for (let sale = 0; sale < 10; sale++) {
    // Four neighbouring products, starting at 0, 1 or 2 in turn. The sale with id 6 has the
    // counter 5, and 5 % 3 = 2, so its first line is the product at index 2. The expected refunds
    // depend on this pattern.
    const basket = codes.slice(sale % 3, (sale % 3) + 4);
    await workplace.cashier.scan(...basket);
    if (sale === 4) await workplace.cashier.scan(weightSticker(apples!.barcode, 845));
    if (sale === 7) await workplace.cashier.scan(markingCode(cigarettes!.barcode, 1));
    // The sticker in sale 4 and the marking code in sale 7 add a fifth line to four pieces.
    await workplace.cashier.receiptHas(basket.length + (sale === 4 || sale === 7 ? 1 : 0));
    if (sale === 6) await workplace.cashier.giveDiscount('10');
    // Cash, card and mixed payments take turns. A mixed payment gets 100 in cash and the rest by
    // card.
    await workplace.cashier.pay(
      (['Наличная', 'Безналичная', 'Смешанная'] as const)[sale % 3]!,
      sale % 3 === 2 ? '100' : undefined,
    );
  }
  expect(bookedSales()).toHaveLength(10);
  expect(bookedSales().every((sale) => sale.came_by === 'online')).toBe(true);

  // Counts the cash that refunds take out of the drawer. It is subtracted from the cash payments
  // at the end, so a card refund such as that of 10002 must add nothing.
  let paidOut = 0;
  const refundReceipt = async (receipt: string, what: 'all' | 'first line') => {
    expect(await workplace.cashier.findReceipt(receipt)).toBe(true);
    paidOut += await workplace.cashier.refund(what);
  };
  // Refunds of a cash, a card and a mixed payment, then of a single line and of a line with a discount.
  for (const receipt of ['10001', '10002', '10003']) await refundReceipt(receipt, 'all');
  for (const receipt of ['10004', '10007']) await refundReceipt(receipt, 'first line');
  // The shop books this refund although the till gets no answer. The list below may still hold
  // just one refund for sale 10.
  workplace.shop.misbehave({ path: '/api/pos/refund', fault: 'lost-answer' });
  await refundReceipt('10010', 'all');
  workplace.shop.behave();

  await workplace.shop.unplug();
  for (let sale = 0; sale < 5; sale++) {
    await workplace.cashier.scan(codes[sale]!, codes[sale + 1]!, codes[sale]!);
    // Three scans make two lines, because the first product is scanned twice.
    await workplace.cashier.receiptHas(2);
    await workplace.cashier.pay('Наличная');
  }
  await workplace.page.locator('#statusDot.offline').waitFor();
  expect(await workplace.cashier.findReceipt('10001'), 'it was refunded online').toBe(false);
  // The sale has no number from the shop yet, so the cashier finds it by the till's own receipt
  // number. It is the first of the five, and becomes sale 11 after the upload.
  const unsent = await workplace.page.evaluate<string>(
    'DesktopBridge.getUnsyncedSales().then(({ sales }) => sales[0].receipt_number)',
  );
  await workplace.page.keyboard.press('Escape');
  await refundReceipt(unsent, 'all');
  await refundReceipt('10006', 'first line');
  await workplace.shop.plugIn();
  await vi.waitFor(() => expect(bookedSales()).toHaveLength(15), { timeout: 60_000, interval: 500 });
  await workplace.page.locator('#statusDot:not(.offline, .syncing)').waitFor();
  // Fifteen different operation ids show that no sale was booked twice during the outage.
  expect(new Set(bookedSales().map((sale) => sale.operation_id)).size).toBe(15);
  expect(bookedSales().filter((sale) => sale.came_by === 'upload')).toHaveLength(5);

  const refunds = workplace.shop.db.prepare(
    'SELECT sale_id, total, card_amount FROM refunds ORDER BY sale_id',
  );
  // Five refunds before the lost answer, one with it and two offline make eight.
  await vi.waitFor(() => expect(refunds.all()).toHaveLength(8), { timeout: 60_000, interval: 200 });
  const saleTotal = (id: number) => bookedSales()[id - 1]!.total;
  const productPrice = (at: number) => pieces[at]!.price;
  // A refund goes back the way the sale was paid. For one line of the mixed sale 6, the card part
  // keeps its share of the total: with a total of 2000 and a line of 500, 1900 was paid by card,
  // so 500 × 1900 / 2000 = 475 goes to the card. The line of sale 7 returns 90% of its price
  // because of the discount of 10%.
  expect(refunds.all()).toEqual([
    { sale_id: 1, total: saleTotal(1), card_amount: 0 },
    { sale_id: 2, total: saleTotal(2), card_amount: saleTotal(2) },
    { sale_id: 3, total: saleTotal(3), card_amount: saleTotal(3) - 100 },
    { sale_id: 4, total: productPrice(0), card_amount: 0 },
    {
      sale_id: 6,
      total: productPrice(2),
      card_amount: Math.round((productPrice(2) * (saleTotal(6) - 100)) / saleTotal(6)),
    },
    { sale_id: 7, total: productPrice(0) * 0.9, card_amount: 0 },
    { sale_id: 10, total: saleTotal(10), card_amount: 0 },
    { sale_id: 11, total: saleTotal(11), card_amount: 0 },
  ]);

  const sold = workplace.shop.db.prepare(
    'SELECT sum(quantity - refunded) AS sold FROM sale_items WHERE product_id = ?',
  );
  const stock = workplace.shop.db.prepare('SELECT stock_quantity FROM products WHERE id = ?');
  for (const [id, before] of stockBefore) {
    // The sum is null for a product that was not sold, and its stock must then be unchanged.
    // Refunded pieces count as back in stock.
    const { sold: quantity } = sold.get(id) as { sold: number | null };
    expect((stock.get(id) as { stock_quantity: number }).stock_quantity).toBeCloseTo(
      before - (quantity ?? 0),
    );
  }

  // The shop had no sales before this test, as the count of ten above shows, so the sum over the
  // whole table belongs to this shift.
  const { cash: taken } = workplace.shop.db
    .prepare("SELECT sum(amount) AS cash FROM sale_payments WHERE kind = 'cash'")
    .get() as {
    cash: number;
  };
  const cash = taken - paidOut;
  await workplace.cashier.closeShift(cash);
  await workplace.cashier.readReport();
  // SQLite has no booleans, so a closed shift gives 1.
  expect(lastShift()).toEqual({ closed: 1, closing_cash: cash, expected: cash });
});

test('the next cashier’s shift is closed once, although the answer gets lost', async () => {
  await workplace.cashier.signIn('Алия Нурпеисова', '2222');
  const basket = selectProducts("unit = 'шт.' AND price > 400 AND NOT is_bundle", 3);
  await workplace.cashier.scan(...basket.map((product) => product.barcode));
  await workplace.cashier.receiptHas(3);
  await workplace.cashier.pay('Наличная');
  await workplace.cashier.takeOut('500');

  // The browser repeats a request by itself if the answer gets lost. So the fault applies to all requests.
  workplace.shop.misbehave({ path: '/api/shift/close', fault: 'lost-answer' });
  // Three products above 400 bring in more than 1200, so 500 can be taken out. Prices of 450, 600
  // and 700 would leave 1250.
  const inDrawer = basket.reduce((sum, product) => sum + product.price, 0) - 500;
  await workplace.cashier.closeShift(inDrawer);
  await workplace.cashier.arriveAt(/select_cashier\.html$/);
  workplace.shop.behave();
  expect(lastShift()).toEqual({ closed: 1, closing_cash: inDrawer, expected: inDrawer });
  // Any cashier can use the register again, online and offline.
  await workplace.page.getByText('Смена закрыта').first().waitFor();
  // This count does not wait, so it is read after the closing notice has appeared.
  expect(await workplace.page.getByText('Смена открыта').count()).toBe(0);
});

test('debts stay correct after sales on debt, repayments and corrections, online and offline', {
  timeout: 180_000,
}, async () => {
  const [bakyt, roza] = ['Бакытжан Сеитов', 'Роза Касенова'];
  // Names are the keys, so two customers with the same name would be merged into one.
  const debtsByName = (rows: Record<string, unknown>[]) =>
    Object.fromEntries(rows.map(({ name, current_debt }) => [name, current_debt])) as Record<string, number>;
  const shopDebts = () => debtsByName(workplace.shop.db.prepare('SELECT * FROM customers').all());
  const tillDebts = async () =>
    debtsByName(
      await workplace.page.evaluate('DesktopBridge.getCustomersOffline().then(({ customers }) => customers)'),
    );
  // Looks a repayment up by its amount, so each amount in this test may be used just once. The
  // repayment must already be in the shop's database.
  const repaymentId = (amount: number) =>
    Number(workplace.shop.db.prepare('SELECT id FROM debt_payments WHERE amount = ?').get(amount)!.id);
  // Starts from the debts the shop already has. From here on, the helpers change it along with
  // each sale and repayment.
  const expectedDebts = shopDebts();
  const [first, second] = selectProducts(
    "unit = 'шт.' AND price BETWEEN 400 AND 2000 AND NOT is_bundle AND promotion_id IS NULL",
    2,
  );

  async function sellOnDebt({ barcode, price }: ProductRow, customer: string): Promise<void> {
    await workplace.cashier.scan(barcode);
    await workplace.cashier.receiptHas(1);
    await workplace.cashier.sellOnDebt(customer);
    expectedDebts[customer]! += price;
  }
  async function takeRepayment(customer: string, amount: number): Promise<void> {
    // The till shows the debt as it was before the repayment, so compare first and subtract
    // afterwards.
    expect(await workplace.cashier.takeRepayment(customer, String(amount))).toBe(expectedDebts[customer]);
    expectedDebts[customer]! -= amount;
  }

  await workplace.cashier.signIn('Данияр Ахметов', '3333');
  await sellOnDebt(first!, bakyt);
  await workplace.shop.unplug();
  await sellOnDebt(second!, roza);
  await takeRepayment(bakyt, 1500);
  // The sale on debt and the repayment made during the outage.
  await workplace.page.locator('#unsyncedCount', { hasText: '2' }).waitFor();
  expect(await tillDebts()).toEqual(expectedDebts);
  // Wait until the host has noticed the outage too. Then it will tell the page when the connection is back.
  await expect
    .poll(() => workplace.page.evaluate('DesktopBridge.getOnlineStatus()'), { timeout: 60_000 })
    .toMatchObject({ online: false });

  // When the connection is back, the till uploads its money records, also after a short outage.
  await workplace.shop.plugIn();
  await vi.waitFor(() => expect(shopDebts()).toEqual(expectedDebts), { timeout: 60_000, interval: 500 });
  await workplace.page.locator('#statusDot:not(.offline)').waitFor();
  await takeRepayment(bakyt, 700);
  await workplace.cashier.correctRepayment(
    repaymentId(700),
    'Отменить',
    'Ошиблись суммой',
    'Отменить погашение',
  );
  // Cancelling the repayment puts the 700 back on the debt.
  expectedDebts[bakyt]! += 700;
  await takeRepayment(bakyt, 70);
  await takeRepayment(roza, 300);
  // This correction leaves the debt as it is, but the 300 no longer counts as cash when the shift
  // is closed.
  await workplace.cashier.correctRepayment(repaymentId(300), 'Исправить оплату', 'Исправить');
  await vi.waitFor(async () => expect(await tillDebts()).toEqual(expectedDebts), { timeout: 10_000 });

  // 1500 and 70 are the repayments that stay in the drawer. Sales on debt bring no cash, the 700
  // was cancelled and the 300 was corrected.
  await workplace.cashier.closeShift(1570);
  // Check this while the report is open, because closing the report leaves the page.
  await workplace.page.getByText('Расхождений нет', { exact: true }).waitFor();
  expect([shopDebts(), await tillDebts()]).toEqual([expectedDebts, expectedDebts]);
  await workplace.cashier.readReport();
  expect(lastShift()).toEqual({ closed: 1, closing_cash: 1570, expected: 1570 });
});
