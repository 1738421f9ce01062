/** Sales of the real till come out of the practice printer past its driver. Each test goes on from the one before. */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Counter, openCounter } from '../../practice-shop/counter/counter.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { qrCodeOn } from '../paper.ts';
import { cashierAt } from '../road/cashier.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';

let shop: Shop;
let printer: Counter['printer'];
let machine: Machine;
let till: Till;

beforeAll(async () => {
  shop = await createShop();
  shop.change({ ofd_provider: 'webkassa', webkassa_enabled: true });
  const counter = await openCounter(shop);
  printer = counter.printer;
  machine = await newMachine(shop, counter);
  till = await startTill(machine);
  await cashierAt(till.page).pair(shop);
  await cashierAt(till.page).signIn('Айгерим Сулейменова', '1111');
});
beforeEach(() => {
  printer.behave();
  printer.tearOff();
  printer.body.drawerPulses = 0;
});
afterAll(async () => {
  await till?.kill();
  await shop?.close();
  machine?.remove();
});

async function setUp(lists: Record<string, string>, fields: Record<string, string> = {}): Promise<void> {
  const { page } = till;
  await page.evaluate('openPrinterSettingsModal()');
  for (const [id, label] of Object.entries(lists)) await page.selectOption(`#${id}`, { label });
  for (const [id, value] of Object.entries(fields)) await page.fill(`#${id}`, value);
  await page.locator('#printerSettingsModal').getByRole('button', { name: 'Сохранить' }).click();
  await page.locator('#printerSettingsModal').waitFor({ state: 'hidden' });
}

async function sell(method: 'Наличная' | 'Безналичная' = 'Наличная'): Promise<void> {
  const cashier = cashierAt(till.page);
  const { barcode } = shop.db.prepare("SELECT barcode FROM products WHERE name LIKE 'Айран%'").get()!;
  await cashier.scan(String(barcode));
  await cashier.receiptHas(1);
  await cashier.pay(method);
}

const toast = (text: string) => till.page.locator('.toast', { hasText: text }).first().waitFor();

test("in the printer's own letters through the queue: near letters, the code, the cut and the drawer", async () => {
  await setUp({
    escposMode: 'Прямая печать (шрифтом принтера)',
    escposDrawer: 'Открывать ящик (при наличных)',
  });
  await sell();
  const paper = await printer.paper(1);
  expect(paper.text).toContainEqual(expect.stringMatching(/^БАРЛЫГЫ\/ИТОГО: +\d/));
  expect([paper.isCut, printer.body.drawerPulses]).toEqual([true, 1]);
  expect(qrCodeOn(paper)).toMatch(/^https:/);
});

test('dot by dot over the network; a card opens no drawer', async () => {
  const { host, port } = printer.network;
  await setUp(
    { escposMode: 'Чёткая печать (рекомендуем)', escposTransport: 'Сеть (IP:9100)' },
    { escposHost: host, escposPort: String(port) },
  );
  await sell();
  await sell('Безналичная');
  await printer.paper(2);
  expect(printer.papers).toMatchObject(Array(2).fill({ title: 'Чек по сети', text: [], isCut: true }));
  for (const paper of printer.papers) expect(qrCodeOn(paper)).toMatch(/^https:/);
  expect(printer.body.drawerPulses).toBe(1);
});

test('a receipt that broke off is not printed again; one that never began goes through the driver', async () => {
  const queued = () => printer.printed.length + printer.waiting.length;
  const before = queued();
  printer.misbehave('closes-early');
  await sell();
  await toast('Ошибка печати: Сеть: ');
  printer.misbehave('switched-off');
  await sell();
  await toast('Чёткая печать не прошла — печатаю обычным способом');
  await expect.poll(queued, { timeout: 20_000 }).toBeGreaterThan(before);
  printer.behave();
  const { receipt_number } = shop.db.prepare('SELECT receipt_number FROM sales ORDER BY id DESC').get()!;
  expect(printer.printed.slice(before).map(({ title }) => title)).toEqual([`Чек №${receipt_number}`]);
  expect(printer.body.drawerPulses).toBe(0);
});

test("a till that starts without its server prints the same way, from the machine's record", async () => {
  await till.kill();
  await shop.unplug();
  till = await startTill(machine);
  await cashierAt(till.page).signIn('Айгерим Сулейменова', '1111');
  expect(till.page.url()).toContain('pos_offline.html');
  await sell();
  expect(await printer.paper(1)).toMatchObject({ title: 'Чек по сети', text: [] });
  expect(printer.body.drawerPulses).toBe(1);
});
