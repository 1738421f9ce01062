/*
 * Plays card payments with two people: the cashier on the till's page and the customer on a second
 * browser page that shows the counter. `startCardSale` brings a sale to the terminal, and
 * `pressTerminalButton` then answers there as the customer. The shop's sales are compared with the
 * terminals' ledgers. The last sale relies on a charge made while the till was dead, so its steps
 * must keep their order.
 */
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectTerminals } from '../../practice-shop/counter/terminals/connect.ts';
import { launchBrowser } from '../browser.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK_BARCODE = '4870004110250';

const workplace = useWorkplace({
  counter: true,
  prepare: ({ shop, counter }) => connectTerminals(shop, counter),
});
let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
// If the launch failed, `browser` is still undefined, and `?.` keeps the cleanup from adding a
// second error.
afterAll(() => browser?.close());

/**
 * Returns right after the click on the pay button, because the sale can't finish until somebody
 * presses a button on the terminal.
 */
async function startCardSale(terminal: string): Promise<void> {
  const { page } = workplace;
  await workplace.cashier.scan(MILK_BARCODE);
  await workplace.cashier.receiptHas(1);
  await page.keyboard.press('F12');
  await page.getByRole('button', { name: 'Безналичная' }).click();
  await page.getByText(`терминал ${terminal} — сумма уйдёт сама`).click();
  await page.locator('#paymentPayBtn').click();
}

test('customers pay on both practice terminals, and a till that is killed meanwhile remembers the charge', {
  timeout: 120_000,
}, async () => {
  const counterPage = await browser.newPage();
  await counterPage.goto(workplace.counter.url);
  const pressTerminalButton = (bank: string, button: string) =>
    counterPage.locator(`[data-device="${bank}"]`).getByText(button).click();
  await workplace.cashier.pair(workplace.shop);
  await workplace.cashier.signIn();

  await startCardSale('Kaspi POS');
  await pressTerminalButton('kaspi', 'По QR');
  await workplace.counter.printer.paper(1);
  await counterPage.getByLabel('Состояние терминала Halyk').selectOption('Теряет ответ');
  await startCardSale('Halyk POS');
  await pressTerminalButton('halyk', 'Картой');
  await workplace.counter.printer.paper(2);
  // The aliases are the field names of the ledger entries, so a row can serve directly as the
  // expected entry.
  const numbers = workplace.shop.db
    .prepare(`SELECT sent ->> 'terminal_transaction_id' AS number, total AS amount FROM sales`)
    .all();
  expect([...workplace.counter.kaspi.ledger, ...workplace.counter.halyk.ledger]).toMatchObject(
    numbers.map((row) => ({ ...row })),
  );

  await startCardSale('Kaspi POS');
  await workplace.page.getByText('Ожидание клиента').waitFor();
  // The host answers requests in order. So after this answer, it has stored the note of the payment.
  await workplace.page.evaluate(`DesktopBridge.getTerminalNotes('open')`);
  await workplace.till.kill();
  await pressTerminalButton('kaspi', 'Картой');
  await workplace.start();
  await workplace.cashier.signIn();
  await startCardSale('Kaspi POS');
  await workplace.page.getByText('оплата на 480 ₸ по прошлой попытке').waitFor();
  // One deal is the first sale, the other is the payment made while the till was dead. A third
  // would mean that the repeated sale charged the customer again.
  expect(workplace.counter.kaspi.deals).toHaveLength(2);
});
