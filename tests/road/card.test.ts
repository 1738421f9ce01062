import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectTerminals } from '../../practice-shop/counter/terminals/connect.ts';
import { launchBrowser } from '../browser.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK = '4870004110250';

const place = useWorkplace({
  counter: true,
  prepare: ({ shop, counter }) => connectTerminals(shop, counter),
});
let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());

async function payBy(terminal: string): Promise<void> {
  const { page } = place;
  await place.cashier.scan(MILK);
  await place.cashier.receiptHas(1);
  await page.keyboard.press('F12');
  await page.getByRole('button', { name: 'Безналичная' }).click();
  await page.getByText(`терминал ${terminal} — сумма уйдёт сама`).click();
  await page.locator('#paymentPayBtn').click();
}

test('a newcomer pays on both practice terminals, and a till that dies meanwhile forgets no charge', {
  timeout: 120_000,
}, async () => {
  const customer = await browser.newPage();
  await customer.goto(place.counter.url);
  const touch = (bank: string, key: string) =>
    customer.locator(`[data-device="${bank}"]`).getByText(key).click();
  await place.cashier.pair(place.shop);
  await place.cashier.signIn();

  await payBy('Kaspi POS');
  await touch('kaspi', 'По QR');
  await place.counter.printer.paper(1);
  await customer.getByLabel('Состояние терминала Halyk').selectOption('Теряет ответ');
  await payBy('Halyk POS');
  await touch('halyk', 'Картой');
  await place.counter.printer.paper(2);
  const numbers = place.shop.db
    .prepare(`SELECT sent ->> 'terminal_transaction_id' AS number, total AS amount FROM sales`)
    .all();
  expect([...place.counter.kaspi.ledger, ...place.counter.halyk.ledger]).toMatchObject(
    numbers.map((row) => ({ ...row })),
  );

  await payBy('Kaspi POS');
  await place.page.getByText('Ожидание клиента').waitFor();
  // The host answers in turn: by this answer it has kept the note.
  await place.page.evaluate(`DesktopBridge.getTerminalNotes('open')`);
  await place.till.kill();
  await touch('kaspi', 'Картой');
  await place.start();
  await place.cashier.signIn();
  await payBy('Kaspi POS');
  await place.page.getByText('оплата на 480 ₸ по прошлой попытке').waitFor();
  expect(place.counter.kaspi.deals).toHaveLength(2);
});
