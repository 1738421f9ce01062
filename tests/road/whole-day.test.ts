/**
 * One shift with everything in it. Each subject has tests of its own; this one is about what they do to each other,
 * and about the evening, when shop, terminals and drawer must tell the same story.
 */
import { expect, test } from 'vitest';
import { connectTerminals } from '../../practice-shop/counter/terminals/connect.ts';
import { shiftSums } from '../../practice-shop/shift-sums.ts';
import { useWorkplace } from '../use-workplace.ts';
import { QUICK_LINK } from '../workplace.ts';

/** 480 ₸. */
const MILK = '4870004110250';
/** 512,5 bonuses, and 3 % on top. */
const CARD = '9900000000028';
const DEBTOR = 'Бакытжан Сеитов';
const PATIENTLY = { timeout: 60_000 };

const place = useWorkplace({
  settings: { conn: QUICK_LINK },
  counter: true,
  prepare: ({ shop, counter }) => connectTerminals(shop, counter),
  till: 'paired',
});

const read = (sql: string) => place.shop.db.prepare(sql).all().flatMap(Object.values);
const sees = (text: string | RegExp) => place.page.getByText(text).first().waitFor();
const receiptIsDone = () => place.page.locator('#cartItems .cart-empty').waitFor();

async function touch(...names: (string | RegExp)[]): Promise<void> {
  for (const name of names) {
    // With a key between them, two touches are never one double touch.
    await place.page.keyboard.press('Shift');
    await place.page.getByRole('button', { name }).last().click();
  }
}

/** By the cable where this system has one. */
async function scanMilk(): Promise<void> {
  if (place.counter.config.customer_display_enabled) {
    place.counter.scanner.scan(MILK);
    await expect.poll(place.counter.display.shows, PATIENTLY).toBe('480.00');
  } else await place.cashier.scan(MILK);
  await place.cashier.receiptHas(1);
}

async function payOn(terminal: 'Kaspi' | 'Halyk'): Promise<void> {
  await place.page.keyboard.press('F12');
  await touch('Безналичная');
  await place.page.getByText(`терминал ${terminal} POS — сумма уйдёт сама`).click();
  await place.page.click('#paymentPayBtn');
  await receiptIsDone();
}

/** What the cashier has put into the drawer and taken out of it, by her own count. */
let drawer = 0;
const pageErrors: string[] = [];

async function signIn(): Promise<void> {
  place.page.on('pageerror', (error) => pageErrors.push(String(error.stack)));
  await place.cashier.signIn();
}

async function morning(): Promise<void> {
  const { page, cashier, counter } = place;
  await scanMilk();
  await touch('ОТЛОЖКА', 'Отложить чек');
  await sees('Чек отложен: ОТЛ-1');

  await touch('БЫСТРЫЕ', 'Кафетерий', 'Капучино', 'Добавить');
  await cashier.receiptHas(1);
  await payOn('Kaspi');
  expect((await counter.printer.paper(1)).title).toContain('10001');

  await cashier.scan(MILK, MILK);
  await page.locator('#totalAmount', { hasText: '960' }).waitFor();
  await payOn('Halyk');
  expect(await cashier.findReceipt('10002')).toBe(true);
  drawer -= await cashier.refund('first line');

  await cashier.scan(MILK);
  await cashier.receiptHas(1);
  await cashier.sellOnDebt(DEBTOR);

  await touch('ДОСТАВКА', 'Новый заказ');
  await cashier.scan(MILK);
  await page.locator('#deliveryProductResults').getByText('Молоко 2,5%').click();
  await touch('Кому и куда');
  await page.locator('#deliveryCustomerSearch').fill('348');
  await touch('Гульнара Сатпаева', /^500$/, 'Создать и оплатить');
  await page.keyboard.press('Shift');
  await page.click('#deliveryPaymentSubmitBtn');
  await sees('Заказ оплачен');
  drawer += 480 + 500;
  await page.keyboard.press('Escape');
  await receiptIsDone();
}

async function noonWithoutTheServer(): Promise<void> {
  await place.shop.unplug();
  await scanMilk();
  await place.cashier.pay('Наличная');
  drawer += 480;
  await place.page.locator('#statusDot.offline').waitFor();
  await expectNoteWhole();
  await place.cashier.takeRepayment(DEBTOR, '1500');
  drawer += 1500;

  await place.till.kill();
  await place.start();
  await signIn();
  const { page, cashier } = place;
  expect(page.url()).toMatch(/pos_offline\.html$/);
  await touch('ОТЛОЖКА', 'Восстановить');
  await cashier.receiptHas(1);
  await cashier.scan(CARD);
  await page.keyboard.press('F12');
  await touch('Все 144', 'БЕЗ СДАЧИ');
  await page.click('#paymentPayBtn');
  await receiptIsDone();
  drawer += 480 - 144;
}

/** At the smallest screen the keys must leave the note of unsent sales its place. */
async function expectNoteWhole(): Promise<void> {
  const bottomOf = async (selector: string) => {
    const box = await place.page.locator(selector).boundingBox();
    return box!.y + box!.height;
  };
  await place.page.setViewportSize({ width: 1024, height: 768 });
  await place.page.locator('.link-note').waitFor();
  expect(await bottomOf('.link-note')).toBeLessThanOrEqual(await bottomOf('.till-notes'));
}

async function afternoonWithNewPages(): Promise<void> {
  await place.till.close();
  await place.shop.plugIn();
  place.counter.updates.release('pages');
  await place.start();
  await place.cashier.arriveAt(/renderer-override\/select_cashier\.html$/);
  await signIn();
  await expect.poll(() => read('SELECT count(*) FROM sales'), PATIENTLY).toEqual([6]);

  expect(await place.cashier.findReceipt('10005'), 'sold without the server').toBe(true);
  drawer -= await place.cashier.refund('all');
  await place.cashier.takeOut('300');
  drawer -= 300;
}

test('a whole day, and in the evening shop, terminals and drawer agree', { timeout: 280_000 }, async () => {
  const { shop, counter } = place;
  const stock = () => Number(read(`SELECT stock_quantity FROM products WHERE barcode = '${MILK}'`));
  const debt = () => Number(read(`SELECT current_debt FROM customers WHERE name = '${DEBTOR}'`));
  const before = { stock: stock(), debt: debt() };
  counter.kaspi.customer('qr');
  counter.halyk.customer('card');

  await signIn();
  await morning();
  await noonWithoutTheServer();
  await afternoonWithNewPages();
  await place.cashier.closeShift(drawer);
  await place.cashier.readReport();

  expect(drawer).toBe(2516);
  expect(read('SELECT closing_cash FROM shifts WHERE closed_at IS NOT NULL')).toEqual([drawer]);
  expect(read('SELECT total FROM sales ORDER BY id')).toEqual([750, 960, 480, 980, 480, 336]);
  expect([...counter.kaspi.ledger, ...counter.halyk.ledger]).toMatchObject([
    { kind: 'payment', amount: 750 },
    { kind: 'payment', amount: 960 },
    { kind: 'refund', amount: 960 },
  ]);
  expect(shiftSums(shop.db, { id: 1, opening_cash: 0 })).toMatchObject({
    sales: { card: 750 + 960, debt: 480 },
    refunds: { card: 960, cash: 480 },
    expected_cash: drawer,
  });
  expect({ stock: stock(), debt: debt() }).toEqual({
    stock: before.stock - 3,
    debt: before.debt + 480 - 1500,
  });
  expect(read('SELECT balance FROM loyalty_members WHERE id = 2')).toEqual([378.58]);
  expect(read('SELECT id FROM held_receipts WHERE left_by IS NULL')).toEqual([]);
  expect(pageErrors).toEqual([]);
});
