import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Counter, openCounter } from '../../practice-shop/counter/counter.ts';
import { connectTerminals } from '../../practice-shop/counter/terminals/connect.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { launchBrowser } from '../browser.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';
import { cashierAt } from './cashier.ts';

const MILK = '4870004110250';

let shop: Shop;
let counter: Counter;
let machine: Machine;
let till: Till;
let browser: Awaited<ReturnType<typeof launchBrowser>>;

beforeAll(async () => {
  shop = await createShop();
  counter = await openCounter(shop);
  connectTerminals(shop, counter);
  machine = await newMachine(shop, counter);
  [till, browser] = await Promise.all([startTill(machine), launchBrowser()]);
});

afterAll(async () => {
  await till?.kill();
  await browser?.close();
  await shop?.close();
  machine?.remove();
});

async function payBy(terminal: string): Promise<void> {
  const { page } = till;
  await cashierAt(page).scan(MILK);
  await cashierAt(page).receiptHas(1);
  await page.keyboard.press('F12');
  await page.getByRole('button', { name: 'Безналичная' }).click();
  await page.getByText(`терминал ${terminal} — сумма уйдёт сама`).click();
  await page.locator('#paymentPayBtn').click();
}

test('a newcomer pays on both practice terminals, and a till that dies meanwhile forgets no charge', {
  timeout: 120_000,
}, async () => {
  const customer = await browser.newPage();
  await customer.goto(counter.url);
  const touch = (bank: string, key: string) =>
    customer.locator(`[data-device="${bank}"]`).getByText(key).click();
  await cashierAt(till.page).pair(shop);
  await cashierAt(till.page).signIn('Айгерим Сулейменова', '1111');

  await payBy('Kaspi POS');
  await touch('kaspi', 'По QR');
  await counter.printer.paper(1);
  await customer.getByLabel('Состояние терминала Halyk').selectOption('Теряет ответ');
  await payBy('Halyk POS');
  await touch('halyk', 'Картой');
  await counter.printer.paper(2);
  const numbers = shop.db
    .prepare(`SELECT sent ->> 'terminal_transaction_id' AS number, total AS amount FROM sales`)
    .all();
  expect([...counter.kaspi.ledger, ...counter.halyk.ledger]).toMatchObject(
    numbers.map((row) => ({ ...row })),
  );

  await payBy('Kaspi POS');
  await till.page.getByText('Ожидание клиента').waitFor();
  // The host answers in turn: by this answer it has kept the note.
  await till.page.evaluate(`DesktopBridge.getTerminalNotes('open')`);
  await till.kill();
  await touch('kaspi', 'Картой');
  till = await startTill(machine);
  await cashierAt(till.page).signIn('Айгерим Сулейменова', '1111');
  await payBy('Kaspi POS');
  await till.page.getByText('оплата ПРОШЛОГО покупателя на 480 ₸').waitFor();
  expect(counter.kaspi.deals).toHaveLength(2);
});
