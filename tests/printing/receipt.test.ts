/** From the cashier's keys to the tape of the practice printer, in the real program. */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { Trouble } from '../../practice-shop/counter/printer/troubles.ts';
import { isBlack, qrCodeOn } from '../paper.ts';
import { useWorkplace } from '../use-workplace.ts';

const place = useWorkplace({
  settings: { ofd_provider: 'webkassa', webkassa_enabled: true, pos_print_webkassa_receipt: true },
  counter: true,
  till: 'signed in',
});
beforeAll(() => place.page.locator('#autoPrintToggle.active').waitFor());
beforeEach(() => {
  place.counter.printer.waiting.length = 0;
  place.counter.printer.behave();
  place.counter.printer.tearOff();
  place.shop.behave();
});

async function sell(): Promise<void> {
  const { barcode } = place.shop.db.prepare("SELECT barcode FROM products WHERE name LIKE 'Айран%'").get()!;
  await place.cashier.scan(String(barcode));
  await place.cashier.receiptHas(1);
  await place.cashier.pay('Наличная');
}

function lastSale() {
  const { receipt_number, fiscal_number, total } = place.shop.db
    .prepare('SELECT * FROM sales ORDER BY id DESC')
    .get()!;
  return { receipt_number, link: `https://ofd.example/ticket?i=${fiscal_number}&s=${total}` };
}

const toast = (text: string) => place.page.locator('.toast').getByText(text).first().waitFor();

async function openWindow(): Promise<void> {
  await place.page.getByText('ДОП. ФУНКЦИИ').click();
  await place.page.getByText('Принтер, лента, отступы').click();
  await place.page.locator('#printerSettingsModal.show').waitFor();
}

test("a sale comes out as the operator's receipt, and as the till's own when that can't be had", async () => {
  await sell();
  const ready = await place.counter.printer.paper(1);
  expect(ready).toMatchObject({ title: 'Чек WebKassa', width: 464 });
  expect(qrCodeOn(ready)).toBe(lastSale().link);

  place.shop.misbehave({ path: '/api/pos/sale/2/webkassa-receipt', fault: 'not-json' });
  await sell();
  const own = await place.counter.printer.paper(2);
  expect(own.title).toBe(`Чек №${lastSale().receipt_number}`);
  expect(qrCodeOn(own)).toBe(lastSale().link);
});

test.each([58, 80])(
  'a long receipt keeps inside a tape of %i mm, and a long code in Kazakh is read back',
  async (width) => {
    const link = `https://oofd.example/түбіртек?i=1487655210&f=600900012345&s=9450.00&t=20261226T142708`;
    const items = Array.from({ length: 40 }, (_, at) => ({
      name: 'Ә'.repeat(at ? 9 : 120),
      quantity: 1000,
      price: 123_456.78,
    }));
    const sale = { items, total: 4_938_271_200, fiscal: { ticket_url: link } };
    await place.page.evaluate(
      `receiptSettings.paper_width = ${width}; printReceipt(${JSON.stringify(sale)})`,
    );
    const paper = await place.counter.printer.paper(1);
    expect(paper.width).toBe(width * 8);
    expect(qrCodeOn(paper)).toBe(link);
    const rightEdge = Array.from({ length: paper.height }, (_, y) => isBlack(paper, paper.width - 12, y));
    expect(rightEdge).not.toContain(true);
    // Every product has two lines of letters, with white between them.
    const hasInk = Array.from({ length: paper.height }, (_, y) =>
      paper.rows.subarray(y * width, (y + 1) * width).some(Boolean),
    );
    expect(hasInk.filter((isInked, y) => isInked && !hasInk[y - 1]).length).toBeGreaterThan(2 * items.length);
  },
);

test('a receipt that fails, or stays in the queue, is not passed over in silence', async () => {
  place.counter.printer.misbehave('refusing');
  await sell();
  await toast('Ошибка печати');

  // A print that ends while its queue is still watched gets no watch of its own.
  const watches = () =>
    place.page.evaluate('DesktopBridge.printer.census().then(({ helper }) => helper.running)');
  await expect.poll(watches, { timeout: 15_000 }).toBe(0);
  place.counter.printer.misbehave('paper-out');
  await sell();
  await toast(`Чек не вышел: в принтере «${place.counter.printer.name}» нет бумаги`);
});

test('the window says what is wrong with the printer', async () => {
  const name = `«${place.counter.printer.name}»`;
  const verdicts: [Trouble, string][] = [
    ['none', 'Принтер на связи: подключён к USB001, очередь пуста'],
    ['paper-out', `Не напечатает: ${name}: нет бумаги`],
    ['unplugged', 'а к нему ничего не подключено. Проверьте кабель и питание принтера'],
    ['removed', `Не напечатает: Принтера ${name} на этой кассе нет, и принтера по умолчанию тоже`],
  ];
  await openWindow();
  await place.page.selectOption('#printerSelect', place.counter.printer.name);
  for (const [trouble, verdict] of verdicts) {
    place.counter.printer.misbehave(trouble);
    await place.page.evaluate('printerHealthRefresh(true)');
    expect(await place.page.textContent('#printerHealthText'), trouble).toContain(verdict);
  }

  await place.page.keyboard.press('Escape');
});

test('without the server the till prints on, with the tape that it was given', async () => {
  await openWindow();
  await place.page.getByRole('option', { name: '80 мм' }).click();
  await place.page.getByRole('button', { name: 'Сохранить' }).click();
  await toast('Настройки печати сохранены для этой кассы');
  await place.shop.unplug();
  await sell();
  expect(await place.counter.printer.paper(1)).toMatchObject({
    title: expect.stringMatching(/^Чек №OFF-/),
    width: 640,
  });

  await place.till.kill();
  await place.start();
  await place.cashier.signIn();
  expect(place.page.url()).toMatch(/pos_offline\.html$/);
  await sell();
  expect(await place.counter.printer.paper(2)).toMatchObject({
    title: expect.stringMatching(/^Чек №OFF-/),
    width: 640,
  });
});
