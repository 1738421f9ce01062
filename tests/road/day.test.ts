/*
 * Plays three shifts in a row at one till and one shop. The tests share that state, so their order
 * matters: the first pairs the till, and the later ones only sign in another cashier. Actions go
 * through the page, while expected sums are worked out from prices and rows in the shop's
 * database. Each test ends by closing the shift with a counted sum that must equal what the shop
 * expects.
 */
import { expect, test, vi } from 'vitest';
import { markingCode, weightSticker } from '../../practice-shop/goods/codes.ts';
import { useWorkplace } from '../use-workplace.ts';
import { QUICK_LINK } from '../workplace.ts';

const place = useWorkplace({ settings: { conn: QUICK_LINK } });

interface Goods {
  id: number;
  barcode: string;
  price: number;
  stock_quantity: number;
}

/**
 * `where` goes into the SQL as it stands. The order by id makes each run pick the same goods.
 * Fewer rows than `count` come back if fewer match.
 */
const goods = (where: string, count: number) =>
  place.shop.db
    .prepare(`SELECT * FROM products WHERE ${where} ORDER BY id LIMIT ${count}`)
    .all() as unknown as Goods[];
/**
 * Ordered by id, so that sale `id` stands at index `id - 1`. The refund checks rely on this.
 */
const sales = () =>
  place.shop.db
    .prepare('SELECT operation_id, came_by, payment_method, total FROM sales ORDER BY id')
    .all() as {
    operation_id: string;
    came_by: string;
    payment_method: string;
    total: number;
  }[];

/** How the latest shift was handed in. */
const lastShift = () =>
  place.shop.db
    .prepare(
      `SELECT closed_at IS NOT NULL AS closed, closing_cash, summary ->> 'expected_cash' AS expected
       FROM shifts ORDER BY id DESC LIMIT 1`,
    )
    .get();

test('a day at the till: ten sales, five more without the server, their refunds, and a shift that adds up', {
  timeout: 180_000,
}, async () => {
  await place.cashier.pair(place.shop);
  await place.cashier.signIn();

  // Goods with a promotion are left out, because the refund checks below take the price of a line
  // straight from the product.
  const pieces = goods("unit = 'шт.' AND NOT is_bundle AND NOT is_universal AND promotion_id IS NULL", 12);
  const [apples] = goods("unit = 'кг'", 1);
  const [cigarettes] = goods("name LIKE 'Сигареты%'", 1);
  const codes = pieces.map((product) => product.barcode);
  const stockBefore = new Map(pieces.map((product) => [product.id, product.stock_quantity]));

  for (let sale = 0; sale < 10; sale++) {
    // The basket is a window of four codes that moves with the sale: sale 0 takes codes 0 to 3,
    // sale 1 takes 1 to 4, sale 2 takes 2 to 5, and sale 3 starts at 0 again. Sales 4 and 7 get a
    // fifth line.
    const basket = codes.slice(sale % 3, (sale % 3) + 4);
    await place.cashier.scan(...basket);
    if (sale === 4) await place.cashier.scan(weightSticker(apples!.barcode, 845));
    if (sale === 7) await place.cashier.scan(markingCode(cigarettes!.barcode, 1));
    await place.cashier.receiptHas(basket.length + (sale === 4 || sale === 7 ? 1 : 0));
    if (sale === 6) await place.cashier.giveDiscount('10');
    // The method rotates too: receipt 10001 is cash, 10002 card, 10003 mixed with 100 in cash,
    // 10004 cash again. The refunds below are chosen by this pattern.
    await place.cashier.pay(
      (['Наличная', 'Безналичная', 'Смешанная'] as const)[sale % 3]!,
      sale % 3 === 2 ? '100' : undefined,
    );
  }
  expect(sales()).toHaveLength(10);
  expect(sales().every((sale) => sale.came_by === 'online')).toBe(true);

  // Adds up the cash that the refund window told the cashier to pay out. It is subtracted from the
  // takings when the shift is closed.
  let paidOut = 0;
  const refund = async (receipt: string, what: 'all' | 'first line') => {
    expect(await place.cashier.findReceipt(receipt)).toBe(true);
    paidOut += await place.cashier.refund(what);
  };
  // Cash, card, mixed, a part, and a discounted line.
  for (const receipt of ['10001', '10002', '10003']) await refund(receipt, 'all');
  for (const receipt of ['10004', '10007']) await refund(receipt, 'first line');
  // The till gets no answer to this refund. Sale 10 must still have exactly one row in the list of
  // refunds below.
  place.shop.misbehave({ path: '/api/pos/refund', fault: 'lost-answer' });
  await refund('10010', 'all');
  place.shop.behave();

  await place.shop.unplug();
  for (let sale = 0; sale < 5; sale++) {
    // Three scans give two lines, because the repeated code raises the quantity of its line. The
    // other code between them also spares the pause that `scan` makes before an equal code.
    await place.cashier.scan(codes[sale]!, codes[sale + 1]!, codes[sale]!);
    await place.cashier.receiptHas(2);
    await place.cashier.pay('Наличная');
  }
  await place.page.locator('#statusDot.offline').waitFor();
  expect(await place.cashier.findReceipt('10001'), 'it was refunded online').toBe(false);
  // The receipt number of a sale made offline is asked from the till, since the shop has no row
  // for that sale yet.
  const unsent = await place.page.evaluate<string>(
    'DesktopBridge.getUnsyncedSales().then(({ sales }) => sales[0].receipt_number)',
  );
  // `findReceipt` left the history open, and no refund follows here that would close it.
  await place.page.keyboard.press('Escape');
  await refund(unsent, 'all');
  await refund('10006', 'first line');
  await place.shop.plugIn();
  await vi.waitFor(() => expect(sales()).toHaveLength(15), { timeout: 60_000, interval: 500 });
  await place.page.locator('#statusDot:not(.offline, .syncing)').waitFor();
  // Fifteen rows with fifteen different operation ids: no operation was booked twice.
  expect(new Set(sales().map((sale) => sale.operation_id)).size).toBe(15);
  expect(sales().filter((sale) => sale.came_by === 'upload')).toHaveLength(5);

  const refunds = place.shop.db.prepare('SELECT sale_id, total, card_amount FROM refunds ORDER BY sale_id');
  // Six refunds were made online and two offline. The offline ones arrive on their own time, hence
  // the wait.
  await vi.waitFor(() => expect(refunds.all()).toHaveLength(8), { timeout: 60_000, interval: 200 });
  const total = (id: number) => sales()[id - 1]!.total;
  const price = (at: number) => pieces[at]!.price;
  // A refund goes back the way the sale was paid. Sale 6 was mixed with 100 in cash, so its line
  // is split in proportion: with a total of 1000 and a line of 200, the card gets 200 × 900 / 1000
  // = 180 and cash the other 20. Its first line is product 2, because sale index 5 starts its
  // basket there. Sale 7 had a discount of 10 percent, hence the factor 0.9.
  expect(refunds.all()).toEqual([
    { sale_id: 1, total: total(1), card_amount: 0 },
    { sale_id: 2, total: total(2), card_amount: total(2) },
    { sale_id: 3, total: total(3), card_amount: total(3) - 100 },
    { sale_id: 4, total: price(0), card_amount: 0 },
    { sale_id: 6, total: price(2), card_amount: Math.round((price(2) * (total(6) - 100)) / total(6)) },
    { sale_id: 7, total: price(0) * 0.9, card_amount: 0 },
    { sale_id: 10, total: total(10), card_amount: 0 },
    { sale_id: 11, total: total(11), card_amount: 0 },
  ]);

  const sold = place.shop.db.prepare(
    'SELECT sum(quantity - refunded) AS sold FROM sale_items WHERE product_id = ?',
  );
  const stock = place.shop.db.prepare('SELECT stock_quantity FROM products WHERE id = ?');
  for (const [id, before] of stockBefore) {
    // The sum is null for a product that was never sold. Its stock must then be unchanged.
    const { sold: quantity } = sold.get(id) as { sold: number | null };
    expect((stock.get(id) as { stock_quantity: number }).stock_quantity).toBeCloseTo(
      before - (quantity ?? 0),
    );
  }

  // Counts by the kind of payment, so a mixed sale adds only its cash part.
  const { cash: taken } = place.shop.db
    .prepare("SELECT sum(amount) AS cash FROM sale_payments WHERE kind = 'cash'")
    .get() as {
    cash: number;
  };
  const cash = taken - paidOut;
  await place.cashier.closeShift(cash);
  await place.cashier.readReport();
  expect(lastShift()).toEqual({ closed: 1, closing_cash: cash, expected: cash });
});

test('the next cashier closes her shift once, though the answer to it gets lost', async () => {
  await place.cashier.signIn('Алия Нурпеисова', '2222');
  const basket = goods("unit = 'шт.' AND price > 400 AND NOT is_bundle", 3);
  await place.cashier.scan(...basket.map((product) => product.barcode));
  await place.cashier.receiptHas(3);
  await place.cashier.pay('Наличная');
  await place.cashier.takeOut('500');

  // To the browser's own repeats, too.
  place.shop.misbehave({ path: '/api/shift/close', fault: 'lost-answer' });
  // The money taken out lowers the expected cash. With prices of 450, 480 and 520, the drawer
  // holds 1450 - 500 = 950.
  const inDrawer = basket.reduce((sum, product) => sum + product.price, 0) - 500;
  await place.cashier.closeShift(inDrawer);
  // The fault stays on until the till has left the page, so the till has to get there without an
  // answer to the closing.
  await place.cashier.arriveAt(/select_cashier\.html$/);
  place.shop.behave();
  expect(lastShift()).toEqual({ closed: 1, closing_cash: inDrawer, expected: inDrawer });
  // Free for everybody again, with the server and without.
  await place.page.getByText('Смена закрыта').first().waitFor();
  expect(await place.page.getByText('Смена открыта').count()).toBe(0);
});

test('the notebook: goods on debt and repayments, with the server and without, and every debt is right', {
  timeout: 180_000,
}, async () => {
  const [bakyt, roza] = ['Бакытжан Сеитов', 'Роза Касенова'];
  const debtsOf = (rows: Record<string, unknown>[]) =>
    Object.fromEntries(rows.map(({ name, current_debt }) => [name, current_debt])) as Record<string, number>;
  const inShop = () => debtsOf(place.shop.db.prepare('SELECT * FROM customers').all());
  const onTill = async () =>
    debtsOf(
      await place.page.evaluate('DesktopBridge.getCustomersOffline().then(({ customers }) => customers)'),
    );
  // Finds a repayment by its amount alone, so this test uses a different amount for each one.
  const repayment = (amount: number) =>
    Number(place.shop.db.prepare('SELECT id FROM debt_payments WHERE amount = ?').get(amount)!.id);
  // The expected debts of all customers, read once at the start. From here on `sell`, `repay` and
  // the cancellation below keep them up to date, and both databases are compared with them.
  const owed = inShop();
  const [first, second] = goods(
    "unit = 'шт.' AND price BETWEEN 400 AND 2000 AND NOT is_bundle AND promotion_id IS NULL",
    2,
  );

  async function sell({ barcode, price }: Goods, customer: string): Promise<void> {
    await place.cashier.scan(barcode);
    await place.cashier.receiptHas(1);
    await place.cashier.sellOnDebt(customer);
    owed[customer]! += price;
  }
  async function repay(customer: string, amount: number): Promise<void> {
    // The till must show the debt as it was before this repayment, so every call also checks the
    // steps before it.
    expect(await place.cashier.takeRepayment(customer, String(amount))).toBe(owed[customer]);
    owed[customer]! -= amount;
  }

  await place.cashier.signIn('Данияр Ахметов', '3333');
  await sell(first!, bakyt);
  await place.shop.unplug();
  await sell(second!, roza);
  await repay(bakyt, 1500);
  // The two records are the sale to one customer and the repayment of the other.
  await place.page.locator('#unsyncedCount', { hasText: '2' }).waitFor();
  expect(await onTill()).toEqual(owed);
  // The host has noticed too, and will tell the page when the line is back.
  await expect
    .poll(() => place.page.evaluate('DesktopBridge.getOnlineStatus()'), { timeout: 60_000 })
    .toMatchObject({ online: false });

  // After a short outage too, the money goes up at once.
  await place.shop.plugIn();
  await vi.waitFor(() => expect(inShop()).toEqual(owed), { timeout: 60_000, interval: 500 });
  await place.page.locator('#statusDot:not(.offline)').waitFor();
  await repay(bakyt, 700);
  await place.cashier.correctRepayment(repayment(700), 'Отменить', 'Ошиблись суммой', 'Отменить погашение');
  // Cancelling the repayment brings the debt back.
  owed[bakyt]! += 700;
  await repay(bakyt, 70);
  await repay(roza, 300);
  // This correction leaves the debt as it is, so `owed` doesn't change. The 300 no longer count as
  // cash, though.
  await place.cashier.correctRepayment(repayment(300), 'Исправить оплату', 'Исправить');
  await vi.waitFor(async () => expect(await onTill()).toEqual(owed), { timeout: 10_000 });

  // Cash in the drawer: 1500 + 70. The cancelled 700 and the corrected 300 are not in it, and
  // goods on debt bring no cash.
  await place.cashier.closeShift(1570);
  // While the report stands: reading it leaves the page.
  await place.page.getByText('Расхождений нет', { exact: true }).waitFor();
  expect([inShop(), await onTill()]).toEqual([owed, owed]);
  await place.cashier.readReport();
  expect(lastShift()).toEqual({ closed: 1, closing_cash: 1570, expected: 1570 });
});
