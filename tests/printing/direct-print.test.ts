/**
 * Direct printing in the real till: receipts reach the practice printer without its driver. Each test
 * continues where the test before has ended.
 */
import { beforeEach, expect, test } from 'vitest';
import { qrCodeOn } from '../paper.ts';
import { useWorkplace } from '../use-workplace.ts';

const workplace = useWorkplace({
  settings: { ofd_provider: 'webkassa', webkassa_enabled: true },
  counter: true,
  till: 'signed in',
});
// Tearing off the papers makes `paper(1)` mean the first paper of the current test. The saved
// printer settings and the list of printed jobs are not reset here.
beforeEach(() => {
  workplace.counter.printer.behave();
  workplace.counter.printer.tearOff();
  workplace.counter.printer.body.drawerPulses = 0;
});

/**
 * `lists` maps the id of a select box to the visible label of its option, `fields` maps the id of
 * an input to its text. Lists come first, so the network is chosen before its host and port are
 * filled in. Waiting for the window to disappear keeps it out of the way of the next sale.
 */
async function savePrinterSettings(
  lists: Record<string, string>,
  fields: Record<string, string> = {},
): Promise<void> {
  const { page } = workplace;
  await page.evaluate('openPrinterSettingsModal()');
  for (const [id, label] of Object.entries(lists)) await page.selectOption(`#${id}`, { label });
  for (const [id, value] of Object.entries(fields)) await page.fill(`#${id}`, value);
  await page.locator('#printerSettingsModal').getByRole('button', { name: 'Сохранить' }).click();
  await page.locator('#printerSettingsModal').waitFor({ state: 'hidden' });
}

async function sellOneProduct(method: 'Наличная' | 'Безналичная' = 'Наличная'): Promise<void> {
  const { barcode } = workplace.shop.db
    .prepare("SELECT barcode FROM products WHERE name LIKE 'Айран%'")
    .get()!;
  await workplace.cashier.scan(String(barcode));
  await workplace.cashier.receiptHas(1);
  await workplace.cashier.pay(method);
}

/**
 * Several notices can contain the same text, and Playwright refuses to wait for more than one
 * match, hence `first()`.
 */
const waitForNotice = (text: string) => workplace.page.locator('.toast', { hasText: text }).first().waitFor();

test('the printer’s own font replaces Kazakh letters, the QR code can be read, the paper is cut and the drawer opens', async () => {
  await savePrinterSettings({
    escposMode: 'Прямая печать (шрифтом принтера)',
    escposDrawer: 'Открывать ящик (при наличных)',
  });
  await sellOneProduct();
  const paper = await workplace.counter.printer.paper(1);
  // The expected word has a plain Г where Kazakh writes Ғ.
  expect(paper.text).toContainEqual(expect.stringMatching(/^БАРЛЫГЫ\/ИТОГО: +\d/));
  expect([paper.isCut, workplace.counter.printer.body.drawerPulses]).toEqual([true, 1]);
  expect(qrCodeOn(paper)).toMatch(/^https:/);
});

test('over the network receipts are printed as pictures, and a card payment does not open the drawer', async () => {
  const { host, port } = workplace.counter.printer.network;
  // The drawer setting is not touched, so the choice of the test before still holds: open for
  // cash.
  await savePrinterSettings(
    { escposMode: 'Чёткая печать (рекомендуем)', escposTransport: 'Сеть (IP:9100)' },
    { escposHost: host, escposPort: String(port) },
  );
  await sellOneProduct();
  await sellOneProduct('Безналичная');
  await workplace.counter.printer.paper(2);
  // An array in `toMatchObject` must also have the same length, so a third paper would fail here.
  // The empty `text` shows that the receipts came as pictures.
  expect(workplace.counter.printer.papers).toMatchObject(
    Array(2).fill({ title: 'Чек по сети', text: [], isCut: true }),
  );
  for (const paper of workplace.counter.printer.papers) expect(qrCodeOn(paper)).toMatch(/^https:/);
  // The cash sale gives one pulse and the card sale none.
  expect(workplace.counter.printer.body.drawerPulses).toBe(1);
});

test('a receipt that broke off is not printed again, but the driver prints one that never began', async () => {
  const countJobs = () => workplace.counter.printer.printed.length + workplace.counter.printer.waiting.length;
  // Jobs from earlier tests may still be in these lists, so only what is added after this point
  // counts.
  const before = countJobs();
  workplace.counter.printer.misbehave('closes-early');
  await sellOneProduct();
  await waitForNotice('Ошибка печати: Сеть: ');
  workplace.counter.printer.misbehave('switched-off');
  await sellOneProduct();
  await waitForNotice('Чёткая печать не прошла — печатаю обычным способом');
  // The driver's job arrives some time after the notice, so the count is polled.
  await expect.poll(countJobs, { timeout: 20_000 }).toBeGreaterThan(before);
  workplace.counter.printer.behave();
  const { receipt_number } = workplace.shop.db
    .prepare('SELECT receipt_number FROM sales ORDER BY id DESC')
    .get()!;
  // Exactly one new job, with the number of the second sale: the receipt that broke off must not
  // appear.
  expect(workplace.counter.printer.printed.slice(before).map(({ title }) => title)).toEqual([
    `Чек №${receipt_number}`,
  ]);
  expect(workplace.counter.printer.body.drawerPulses).toBe(0);
});

test('a till that starts offline prints the same way, with the settings that are stored on this computer', async () => {
  // The server is unplugged before the new start, so the network settings saved two tests ago
  // can't come from it.
  await workplace.till.kill();
  await workplace.shop.unplug();
  await workplace.start();
  await workplace.cashier.signIn();
  expect(workplace.page.url()).toContain('pos_offline.html');
  await sellOneProduct();
  expect(await workplace.counter.printer.paper(1)).toMatchObject({ title: 'Чек по сети', text: [] });
  expect(workplace.counter.printer.body.drawerPulses).toBe(1);
});
