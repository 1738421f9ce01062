/** From the cashier's keys to the tape of the practice printer, in the real program. */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Counter, openCounter } from '../../practice-shop/counter/counter.ts';
import type { Trouble } from '../../practice-shop/counter/printer/troubles.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { isBlack, qrCodeOn } from '../paper.ts';
import { type CashierHands, cashierAt } from '../road/cashier.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';

let shop: Shop;
let counter: Counter;
let machine: Machine;
let till: Till;
let hands: CashierHands;

beforeAll(async () => {
  shop = await createShop();
  shop.change({ ofd_provider: 'webkassa', webkassa_enabled: true, pos_print_webkassa_receipt: true });
  counter = await openCounter(shop);
  machine = await newMachine(shop, counter);
  till = await startTill(machine);
  hands = cashierAt(till.page);
  await hands.pair(shop);
  await hands.signIn('Айгерим Сулейменова', '1111');
  await till.page.locator('#autoPrintToggle.active').waitFor();
});
beforeEach(() => {
  counter.printer.waiting.length = 0;
  counter.printer.behave();
  counter.printer.tearOff();
  shop.behave();
});
afterAll(async () => {
  await till?.kill();
  await shop?.close();
  machine?.remove();
});

async function sell(): Promise<void> {
  const { barcode } = shop.db.prepare("SELECT barcode FROM products WHERE name LIKE 'Айран%'").get()!;
  await hands.scan(String(barcode));
  await hands.receiptHas(1);
  await hands.pay('Наличная');
}

function lastSale() {
  const { receipt_number, fiscal_number, total } = shop.db
    .prepare('SELECT * FROM sales ORDER BY id DESC')
    .get()!;
  return { receipt_number, link: `https://ofd.example/ticket?i=${fiscal_number}&s=${total}` };
}

const toast = (text: string) => till.page.locator('.toast').getByText(text).first().waitFor();

async function openWindow(): Promise<void> {
  await till.page.getByText('ДОП. ФУНКЦИИ').click();
  await till.page.getByText('Принтер, лента, отступы').click();
  await till.page.locator('#printerSettingsModal.show').waitFor();
}

test("a sale comes out as the operator's receipt, and as the till's own when that can't be had", async () => {
  await sell();
  const ready = await counter.printer.paper(1);
  expect(ready).toMatchObject({ title: 'Чек WebKassa', width: 464 });
  expect(qrCodeOn(ready)).toBe(lastSale().link);

  shop.misbehave({ path: '/api/pos/sale/2/webkassa-receipt', fault: 'not-json' });
  await sell();
  const own = await counter.printer.paper(2);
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
    await till.page.evaluate(`receiptSettings.paper_width = ${width}; printReceipt(${JSON.stringify(sale)})`);
    const paper = await counter.printer.paper(1);
    expect(paper.width).toBe(width * 8);
    expect(qrCodeOn(paper)).toBe(link);
    const rightEdge = Array.from({ length: paper.height }, (_, y) => isBlack(paper, paper.width - 12, y));
    expect(rightEdge).not.toContain(true);
  },
);

test('a receipt that fails, or stays in the queue, is not passed over in silence', async () => {
  counter.printer.misbehave('refusing');
  await sell();
  await toast('Ошибка печати');

  // A print that ends while its queue is still watched gets no watch of its own.
  const watches = () =>
    till.page.evaluate('DesktopBridge.printer.census().then(({ helper }) => helper.running)');
  await expect.poll(watches, { timeout: 15_000 }).toBe(0);
  counter.printer.misbehave('paper-out');
  await sell();
  await toast(`Чек не вышел: в принтере «${counter.printer.name}» нет бумаги`);
});

test('the window says what is wrong with the printer', async () => {
  const name = `«${counter.printer.name}»`;
  const verdicts: [Trouble, string][] = [
    ['none', 'Принтер на связи: подключён к USB001, очередь пуста'],
    ['paper-out', `Не напечатает: ${name}: нет бумаги`],
    ['unplugged', 'а к нему ничего не подключено. Проверьте кабель и питание принтера'],
    ['removed', `Не напечатает: Принтера ${name} на этой кассе нет, и принтера по умолчанию тоже`],
  ];
  await openWindow();
  await till.page.selectOption('#printerSelect', counter.printer.name);
  for (const [trouble, verdict] of verdicts) {
    counter.printer.misbehave(trouble);
    await till.page.evaluate('printerHealthRefresh(true)');
    expect(await till.page.textContent('#printerHealthText'), trouble).toContain(verdict);
  }

  await till.page.keyboard.press('Escape');
});

test('without the server the till prints on, with the tape that it was given', async () => {
  await openWindow();
  await till.page.getByRole('option', { name: '80 мм' }).click();
  await till.page.getByRole('button', { name: 'Сохранить' }).click();
  await toast('Настройки печати сохранены для этой кассы');
  await shop.unplug();
  await sell();
  expect(await counter.printer.paper(1)).toMatchObject({
    title: expect.stringMatching(/^Чек №OFF-/),
    width: 640,
  });

  await till.kill();
  till = await startTill(machine);
  hands = cashierAt(till.page);
  await hands.signIn('Айгерим Сулейменова', '1111');
  expect(till.page.url()).toMatch(/pos_offline\.html$/);
  await sell();
  expect(await counter.printer.paper(2)).toMatchObject({
    title: expect.stringMatching(/^Чек №OFF-/),
    width: 640,
  });
});
