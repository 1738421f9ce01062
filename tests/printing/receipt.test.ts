/** Prints receipts in the real program, from the cashier's keys to the paper of the practice printer. */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { Trouble } from '../../practice-shop/counter/printer/troubles.ts';
import { isBlack, qrCodeOn } from '../paper.ts';
import { useWorkplace } from '../use-workplace.ts';

const workplace = useWorkplace({
  settings: { ofd_provider: 'webkassa', webkassa_enabled: true, pos_print_webkassa_receipt: true },
  counter: true,
  till: 'signed in',
});
// Sales print by themselves only with this switch on, so the tests wait until the page shows it as
// active.
beforeAll(() => workplace.page.locator('#autoPrintToggle.active').waitFor());
// The queue is emptied before the printer recovers. Otherwise receipts left over from a test with
// a fault would come out and be counted as papers of the next test.
beforeEach(() => {
  workplace.counter.printer.waiting.length = 0;
  workplace.counter.printer.behave();
  workplace.counter.printer.tearOff();
  workplace.shop.behave();
});

async function sellOneProduct(): Promise<void> {
  const { barcode } = workplace.shop.db
    .prepare("SELECT barcode FROM products WHERE name LIKE 'Айран%'")
    .get()!;
  await workplace.cashier.scan(String(barcode));
  await workplace.cashier.receiptHas(1);
  await workplace.cashier.pay('Наличная');
}

/**
 * Takes the sale with the highest id, so call it after the sale has been stored, for example once
 * its paper is there. The link is what the QR code must contain, on the operator's receipt and on
 * the till's own.
 */
function lastSale() {
  const { receipt_number, fiscal_number, total } = workplace.shop.db
    .prepare('SELECT * FROM sales ORDER BY id DESC')
    .get()!;
  return { receipt_number, link: `https://ofd.example/ticket?i=${fiscal_number}&s=${total}` };
}

const waitForNotice = (text: string) => workplace.page.locator('.toast').getByText(text).first().waitFor();

async function openPrinterSettings(): Promise<void> {
  await workplace.page.getByText('ДОП. ФУНКЦИИ').click();
  await workplace.page.getByText('Принтер, лента, отступы').click();
  await workplace.page.locator('#printerSettingsModal.show').waitFor();
}

test('a sale prints the operator’s receipt or, if that can’t be loaded, the till’s own', async () => {
  await sellOneProduct();
  const operatorReceipt = await workplace.counter.printer.paper(1);
  expect(operatorReceipt).toMatchObject({ title: 'Чек WebKassa', width: 464 });
  expect(qrCodeOn(operatorReceipt)).toBe(lastSale().link);

  // The path contains the sale's id. It is 2 because this test comes first in the file and has
  // already made one sale, so a sale added before this line would move the fault to the wrong
  // receipt.
  workplace.shop.misbehave({ path: '/api/pos/sale/2/webkassa-receipt', fault: 'not-json' });
  await sellOneProduct();
  const ownReceipt = await workplace.counter.printer.paper(2);
  expect(ownReceipt.title).toBe(`Чек №${lastSale().receipt_number}`);
  expect(qrCodeOn(ownReceipt)).toBe(lastSale().link);
});

test.each([58, 80])(
  'a long receipt fits on a tape of %i mm, and a long QR code with Kazakh letters can be read',
  async (width) => {
    const link = `https://oofd.example/түбіртек?i=1487655210&f=600900012345&s=9450.00&t=20261226T142708`;
    // The first name has 120 letters and must wrap, the other 39 have 9. Each line costs 1000 ×
    // 123 456.78 = 123 456 780, and forty of them give the total below.
    const items = Array.from({ length: 40 }, (_, at) => ({
      name: 'Ә'.repeat(at ? 9 : 120),
      quantity: 1000,
      price: 123_456.78,
    }));
    const sale = { items, total: 4_938_271_200, fiscal: { ticket_url: link } };
    await workplace.page.evaluate(
      `receiptSettings.paper_width = ${width}; printReceipt(${JSON.stringify(sale)})`,
    );
    const paper = await workplace.counter.printer.paper(1);
    expect(paper.width).toBe(width * 8);
    expect(qrCodeOn(paper)).toBe(link);
    // A column 12 dots, or 1.5 mm, from the right edge must be white over the whole length. On 58
    // mm tape that is column 452 of 464. Ink there would mean that a name or sum runs off the
    // tape.
    const rightEdge = Array.from({ length: paper.height }, (_, y) => isBlack(paper, paper.width - 12, y));
    expect(rightEdge).not.toContain(true);
    // Each product has two lines of text, with white space between them.
    const hasInk = Array.from({ length: paper.height }, (_, y) =>
      paper.rows.subarray(y * width, (y + 1) * width).some(Boolean),
    );
    // Counts the rows where ink begins after a blank row, which is the number of separate text
    // lines and other blocks. For 40 products it must be above 80. Overlapping lines would merge
    // and lower the count.
    expect(hasInk.filter((isInked, y) => isInked && !hasInk[y - 1]).length).toBeGreaterThan(2 * items.length);
  },
);

test('the cashier sees a notice if a receipt can’t be printed or stays in the queue', async () => {
  workplace.counter.printer.misbehave('refusing');
  await sellOneProduct();
  await waitForNotice('Ошибка печати');

  // While a queue is watched, the next print gets no watch of its own. So wait until the first
  // watch has ended.
  const countQueueWatches = () =>
    workplace.page.evaluate('DesktopBridge.printer.census().then(({ helper }) => helper.running)');
  // The watch can outlast the usual polling time, hence the longer limit.
  await expect.poll(countQueueWatches, { timeout: 15_000 }).toBe(0);
  workplace.counter.printer.misbehave('paper-out');
  await sellOneProduct();
  await waitForNotice(`Чек не вышел: в принтере «${workplace.counter.printer.name}» нет бумаги`);
});

test('the printer settings say what is wrong with the printer', async () => {
  const name = `«${workplace.counter.printer.name}»`;
  // Pairs of a fault and a part of the text shown for it. The healthy printer comes first, which
  // proves that the later texts are caused by the faults.
  const verdicts: [Trouble, string][] = [
    ['none', 'Принтер на связи: подключён к USB001, очередь пуста'],
    ['paper-out', `Не напечатает: ${name}: нет бумаги`],
    ['unplugged', 'а к нему ничего не подключено. Проверьте кабель и питание принтера'],
    ['removed', `Не напечатает: Принтера ${name} на этой кассе нет, и принтера по умолчанию тоже`],
  ];
  await openPrinterSettings();
  await workplace.page.selectOption('#printerSelect', workplace.counter.printer.name);
  for (const [trouble, verdict] of verdicts) {
    workplace.counter.printer.misbehave(trouble);
    // The fault is set from outside the page, so the check has to be asked for again before the
    // text is read.
    await workplace.page.evaluate('printerHealthRefresh(true)');
    expect(await workplace.page.textContent('#printerHealthText'), trouble).toContain(verdict);
  }

  // The next test opens this window by clicking in the till, so it must not be left open.
  await workplace.page.keyboard.press('Escape');
});

test('offline the till still prints, with the tape width that was set before', async () => {
  await openPrinterSettings();
  await workplace.page.getByRole('option', { name: '80 мм' }).click();
  await workplace.page.getByRole('button', { name: 'Сохранить' }).click();
  // The notice shows that saving is done. Only then is the server unplugged.
  await waitForNotice('Настройки печати сохранены для этой кассы');
  await workplace.shop.unplug();
  await sellOneProduct();
  expect(await workplace.counter.printer.paper(1)).toMatchObject({
    title: expect.stringMatching(/^Чек №OFF-/),
    width: 640,
  });

  // Up to here the width could come from the page's memory. After a restart without the server it
  // must have been stored on this computer. The papers are not torn off in between, so the next
  // one is number 2.
  await workplace.till.kill();
  await workplace.start();
  await workplace.cashier.signIn();
  expect(workplace.page.url()).toMatch(/pos_offline\.html$/);
  await sellOneProduct();
  expect(await workplace.counter.printer.paper(2)).toMatchObject({
    title: expect.stringMatching(/^Чек №OFF-/),
    width: 640,
  });
});
