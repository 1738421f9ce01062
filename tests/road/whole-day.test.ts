/**
 * One shift with everything in it. Each subject has tests of its own. This test shows how they affect each
 * other, and that in the evening the shop, the terminals and the drawer agree.
 */
import { expect, test } from 'vitest';
import { connectTerminals } from '../../practice-shop/counter/terminals/connect.ts';
import { shiftSums } from '../../practice-shop/shift-sums.ts';
import { useWorkplace } from '../use-workplace.ts';
import { QUICK_LINK } from '../workplace.ts';

/** Costs 480 ₸. */
const MILK_BARCODE = '4870004110250';
/** This member has 512.5 bonuses and earns 3% of each sale. */
const MEMBER_CARD = '9900000000028';
const DEBTOR = 'Бакытжан Сеитов';
const POLL_OPTIONS = { timeout: 60_000 };

const workplace = useWorkplace({
  settings: { conn: QUICK_LINK },
  counter: true,
  prepare: ({ shop, counter }) => connectTerminals(shop, counter),
  till: 'paired',
});

/**
 * Joins the values of all rows into one flat list, so a query for one column gives for example
 * [750, 960]. Number around a list with one value gives that value, which is what the stock and
 * debt queries below use.
 */
const readValues = (sql: string) => workplace.shop.db.prepare(sql).all().flatMap(Object.values);
const waitForText = (text: string | RegExp) => workplace.page.getByText(text).first().waitFor();
const waitForEmptyReceipt = () => workplace.page.locator('#cartItems .cart-empty').waitFor();

/**
 * A string matches any button whose name contains it, in upper or lower case, and last takes the
 * match that stands last in the document. Where a part of the name is not enough, pass a regular
 * expression such as /^500$/.
 */
async function touchButtons(...names: (string | RegExp)[]): Promise<void> {
  for (const name of names) {
    // With a key press between them, two touches never count as a double touch.
    await workplace.page.keyboard.press('Shift');
    await workplace.page.getByRole('button', { name }).last().click();
  }
}

/** Scans over the serial cable if this system has one, otherwise with keys. */
async function scanMilk(): Promise<void> {
  if (workplace.counter.config.customer_display_enabled) {
    workplace.counter.scanner.scan(MILK_BARCODE);
    await expect.poll(workplace.counter.display.shows, POLL_OPTIONS).toBe('480.00');
  } else await workplace.cashier.scan(MILK_BARCODE);
  await workplace.cashier.receiptHas(1);
}

async function payOnTerminal(terminal: 'Kaspi' | 'Halyk'): Promise<void> {
  await workplace.page.keyboard.press('F12');
  await touchButtons('Безналичная');
  await workplace.page.getByText(`терминал ${terminal} POS — сумма уйдёт сама`).click();
  await workplace.page.click('#paymentPayBtn');
  await waitForEmptyReceipt();
}

/** The cash that must be in the drawer. The test itself adds and subtracts every amount. */
let expectedCash = 0;
const pageErrors: string[] = [];

/**
 * Must run after every start of the till, because the listener belongs to one page object. It is
 * added before signing in, so that errors during the sign-in are recorded too.
 */
async function recordErrorsAndSignIn(): Promise<void> {
  workplace.page.on('pageerror', (error) => pageErrors.push(String(error.stack)));
  await workplace.cashier.signIn();
}

/**
 * Holds one receipt for later and makes four sales: 750 and 960 by terminal, 480 on debt and 980
 * in cash for a delivery. Only the last one adds to the drawer.
 */
async function serveMorningCustomers(): Promise<void> {
  const { page, cashier, counter } = workplace;
  await scanMilk();
  await touchButtons('ОТЛОЖКА', 'Отложить чек');
  await waitForText('Чек отложен: ОТЛ-1');

  await touchButtons('БЫСТРЫЕ', 'Кафетерий', 'Капучино', 'Добавить');
  await cashier.receiptHas(1);
  await payOnTerminal('Kaspi');
  expect((await counter.printer.paper(1)).title).toContain('10001');

  await cashier.scan(MILK_BARCODE, MILK_BARCODE);
  // Both scans must have arrived before paying, otherwise the terminal could be asked for 480
  // instead of 960.
  await page.locator('#totalAmount', { hasText: '960' }).waitFor();
  await payOnTerminal('Halyk');
  expect(await cashier.findReceipt('10002')).toBe(true);
  // The line holds both milks, and their 960 goes back through the terminal. The cash handed out
  // is 0 here, so the drawer does not change.
  expectedCash -= await cashier.refund('first line');

  await cashier.scan(MILK_BARCODE);
  await cashier.receiptHas(1);
  await cashier.sellOnDebt(DEBTOR);

  await touchButtons('ДОСТАВКА', 'Новый заказ');
  await cashier.scan(MILK_BARCODE);
  await page.locator('#deliveryProductResults').getByText('Молоко 2,5%').click();
  await touchButtons('Кому и куда');
  await page.locator('#deliveryCustomerSearch').fill('348');
  await touchButtons('Гульнара Сатпаева', /^500$/, 'Создать и оплатить');
  await page.keyboard.press('Shift');
  await page.click('#deliveryPaymentSubmitBtn');
  await waitForText('Заказ оплачен');
  expectedCash += 480 + 500;
  await page.keyboard.press('Escape');
  await waitForEmptyReceipt();
}

/**
 * Sells once, takes a repayment of 1500, then kills the till while the server is still away. The
 * sale, the repayment and the receipt held in the morning must all survive this, and the second
 * sale is made from that held receipt.
 */
async function serveCustomersOffline(): Promise<void> {
  await workplace.shop.unplug();
  await scanMilk();
  await workplace.cashier.pay('Наличная');
  expectedCash += 480;
  await workplace.page.locator('#statusDot.offline').waitFor();
  await expectUnsentNoteVisible();
  await workplace.cashier.takeRepayment(DEBTOR, '1500');
  expectedCash += 1500;

  await workplace.till.kill();
  await workplace.start();
  await recordErrorsAndSignIn();
  const { page, cashier } = workplace;
  expect(page.url()).toMatch(/pos_offline\.html$/);
  await touchButtons('ОТЛОЖКА', 'Восстановить');
  await cashier.receiptHas(1);
  await cashier.scan(MEMBER_CARD);
  await page.keyboard.press('F12');
  await touchButtons('Все 144', 'БЕЗ СДАЧИ');
  await page.click('#paymentPayBtn');
  await waitForEmptyReceipt();
  // Bonuses pay 144 of the 480, so 336 in cash reaches the drawer.
  expectedCash += 480 - 144;
}

/** On the smallest screen, the buttons must leave room for the note about unsent sales. */
async function expectUnsentNoteVisible(): Promise<void> {
  const bottomOf = async (selector: string) => {
    const box = await workplace.page.locator(selector).boundingBox();
    return box!.y + box!.height;
  };
  await workplace.page.setViewportSize({ width: 1024, height: 768 });
  await workplace.page.locator('.link-note').waitFor();
  expect(await bottomOf('.link-note')).toBeLessThanOrEqual(await bottomOf('.till-notes'));
}

/**
 * The till is closed before the server returns and the new pages are released, so the next start
 * meets both. The address with renderer-override shows that the released pages are in use.
 */
async function updatePagesAndPayOut(): Promise<void> {
  await workplace.till.close();
  await workplace.shop.plugIn();
  workplace.counter.updates.release('pages');
  await workplace.start();
  await workplace.cashier.arriveAt(/renderer-override\/select_cashier\.html$/);
  await recordErrorsAndSignIn();
  // Four sales were made with the server and two without it. The last two may arrive some time
  // after the start, so the count is polled.
  await expect.poll(() => readValues('SELECT count(*) FROM sales'), POLL_OPTIONS).toEqual([6]);

  expect(await workplace.cashier.findReceipt('10005'), 'sold without the server').toBe(true);
  expectedCash -= await workplace.cashier.refund('all');
  await workplace.cashier.takeOut('300');
  expectedCash -= 300;
}

test('after a whole day, the shop, the terminals and the drawer agree', { timeout: 280_000 }, async () => {
  const { shop, counter } = workplace;
  const milkStock = () =>
    Number(readValues(`SELECT stock_quantity FROM products WHERE barcode = '${MILK_BARCODE}'`));
  const debtorDebt = () => Number(readValues(`SELECT current_debt FROM customers WHERE name = '${DEBTOR}'`));
  const before = { stock: milkStock(), debt: debtorDebt() };
  counter.kaspi.customer('qr');
  counter.halyk.customer('card');

  await recordErrorsAndSignIn();
  await serveMorningCustomers();
  await serveCustomersOffline();
  await updatePagesAndPayOut();
  await workplace.cashier.closeShift(expectedCash);
  await workplace.cashier.readReport();

  // 980 + 480 + 1500 + 336 - 480 - 300 = 2516: the delivery, the offline sale, the repayment, the
  // sale with bonuses, the refund in cash and the cash taken out.
  expect(expectedCash).toBe(2516);
  expect(readValues('SELECT closing_cash FROM shifts WHERE closed_at IS NOT NULL')).toEqual([expectedCash]);
  expect(readValues('SELECT total FROM sales ORDER BY id')).toEqual([750, 960, 480, 980, 480, 336]);
  expect([...counter.kaspi.ledger, ...counter.halyk.ledger]).toMatchObject([
    { kind: 'payment', amount: 750 },
    { kind: 'payment', amount: 960 },
    { kind: 'refund', amount: 960 },
  ]);
  expect(shiftSums(shop.db, { id: 1, opening_cash: 0 })).toMatchObject({
    sales: { card: 750 + 960, debt: 480 },
    refunds: { card: 960, cash: 480 },
    expected_cash: expectedCash,
  });
  // Six milks were sold and three came back: two with receipt 10002 and one with 10005. The debt
  // grew by one milk and fell by the repayment.
  expect({ stock: milkStock(), debt: debtorDebt() }).toEqual({
    stock: before.stock - 3,
    debt: before.debt + 480 - 1500,
  });
  // 512.5 - 144 spent + 3% of the 336 paid (10.08) = 378.58.
  expect(readValues('SELECT balance FROM loyalty_members WHERE id = 2')).toEqual([378.58]);
  expect(readValues('SELECT id FROM held_receipts WHERE left_by IS NULL')).toEqual([]);
  expect(pageErrors).toEqual([]);
});
