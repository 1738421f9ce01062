/** Sales of the real till come out of the practice printer past its driver. Each test goes on from the one before. */
import { beforeEach, expect, test } from 'vitest';
import { qrCodeOn } from '../paper.ts';
import { useWorkplace } from '../use-workplace.ts';

const place = useWorkplace({
  settings: { ofd_provider: 'webkassa', webkassa_enabled: true },
  counter: true,
  till: 'signed in',
});
beforeEach(() => {
  place.counter.printer.behave();
  place.counter.printer.tearOff();
  place.counter.printer.body.drawerPulses = 0;
});

async function setUp(lists: Record<string, string>, fields: Record<string, string> = {}): Promise<void> {
  const { page } = place;
  await page.evaluate('openPrinterSettingsModal()');
  for (const [id, label] of Object.entries(lists)) await page.selectOption(`#${id}`, { label });
  for (const [id, value] of Object.entries(fields)) await page.fill(`#${id}`, value);
  await page.locator('#printerSettingsModal').getByRole('button', { name: 'Сохранить' }).click();
  await page.locator('#printerSettingsModal').waitFor({ state: 'hidden' });
}

async function sell(method: 'Наличная' | 'Безналичная' = 'Наличная'): Promise<void> {
  const { barcode } = place.shop.db.prepare("SELECT barcode FROM products WHERE name LIKE 'Айран%'").get()!;
  await place.cashier.scan(String(barcode));
  await place.cashier.receiptHas(1);
  await place.cashier.pay(method);
}

const toast = (text: string) => place.page.locator('.toast', { hasText: text }).first().waitFor();

test("in the printer's own letters through the queue: near letters, the code, the cut and the drawer", async () => {
  await setUp({
    escposMode: 'Прямая печать (шрифтом принтера)',
    escposDrawer: 'Открывать ящик (при наличных)',
  });
  await sell();
  const paper = await place.counter.printer.paper(1);
  expect(paper.text).toContainEqual(expect.stringMatching(/^БАРЛЫГЫ\/ИТОГО: +\d/));
  expect([paper.isCut, place.counter.printer.body.drawerPulses]).toEqual([true, 1]);
  expect(qrCodeOn(paper)).toMatch(/^https:/);
});

test('dot by dot over the network; a card opens no drawer', async () => {
  const { host, port } = place.counter.printer.network;
  await setUp(
    { escposMode: 'Чёткая печать (рекомендуем)', escposTransport: 'Сеть (IP:9100)' },
    { escposHost: host, escposPort: String(port) },
  );
  await sell();
  await sell('Безналичная');
  await place.counter.printer.paper(2);
  expect(place.counter.printer.papers).toMatchObject(
    Array(2).fill({ title: 'Чек по сети', text: [], isCut: true }),
  );
  for (const paper of place.counter.printer.papers) expect(qrCodeOn(paper)).toMatch(/^https:/);
  expect(place.counter.printer.body.drawerPulses).toBe(1);
});

test('a receipt that broke off is not printed again; one that never began goes through the driver', async () => {
  const queued = () => place.counter.printer.printed.length + place.counter.printer.waiting.length;
  const before = queued();
  place.counter.printer.misbehave('closes-early');
  await sell();
  await toast('Ошибка печати: Сеть: ');
  place.counter.printer.misbehave('switched-off');
  await sell();
  await toast('Чёткая печать не прошла — печатаю обычным способом');
  await expect.poll(queued, { timeout: 20_000 }).toBeGreaterThan(before);
  place.counter.printer.behave();
  const { receipt_number } = place.shop.db
    .prepare('SELECT receipt_number FROM sales ORDER BY id DESC')
    .get()!;
  expect(place.counter.printer.printed.slice(before).map(({ title }) => title)).toEqual([
    `Чек №${receipt_number}`,
  ]);
  expect(place.counter.printer.body.drawerPulses).toBe(0);
});

test("a till that starts without its server prints the same way, from the machine's record", async () => {
  await place.till.kill();
  await place.shop.unplug();
  await place.start();
  await place.cashier.signIn();
  expect(place.page.url()).toContain('pos_offline.html');
  await sell();
  expect(await place.counter.printer.paper(1)).toMatchObject({ title: 'Чек по сети', text: [] });
  expect(place.counter.printer.body.drawerPulses).toBe(1);
});
