import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { TAPE_DPI } from '../../app/printing/picture.ts';
import { startBrowser } from '../../app/shell/browser.ts';
import { openHiddenPage } from '../../app/shell/printing/hidden-page.ts';
import { type Counter, openCounter } from '../../practice-shop/counter/counter.ts';
import { createShop } from '../../practice-shop/server.ts';
import { cashierAt } from '../../tests/road/cashier.ts';
import { newMachine, startTill } from '../../tests/till.ts';
import { median, report, timed } from './report.ts';
import { sell, stopwatch } from './sale.ts';

const SALES = 40;
/** No customer follows sooner; what the last print has set going is over by then. */
const BETWEEN_SALES_MS = 700;

/** The whole till with the practice printer, selling with the automatic receipt and without it in turns. */
async function benchPrint(): Promise<void> {
  const shop = await createShop({ products: 11_000 });
  const counter = await openCounter(shop);
  const machine = await newMachine(shop, counter);
  const till = await startTill(machine);
  const { page } = till;
  try {
    await cashierAt(page).pair(shop);
    await cashierAt(page).signIn('Айгерим Сулейменова', '1111');
    await page.waitForFunction('window.printerSettings?.auto_print');
    await page.evaluate(stopwatch + notingSales);
    const { plain, printing, toQueue } = await sellInTurns(page, counter);
    const html = await page.evaluate<string>('generateReceiptHtml(lastSale)');
    await till.close();

    report('"ОПЛАТА" to the next customer, with the automatic receipt and without', printing, plain, 1.1);
    const bare = await bareDrawing(html, join(machine.userDataPath, 'bare'));
    report("the recorded sale to the job in the printer's queue, against drawing it", toQueue, bare, 1.5);
  } finally {
    await till.kill();
    await shop.close();
    machine.remove();
  }
}

async function sellInTurns(page: Page, { printer }: Counter) {
  const [plain, printing, toQueue]: [number[], number[], number[]] = [[], [], []];
  for (let sale = 0; sale < 2 * SALES; sale++) {
    const prints = sale % 2 === 0;
    await page.evaluate(`printerSettings.auto_print = ${prints}`);
    await sell(page, sale);
    (prints ? printing : plain).push(await page.evaluate<number>('painted'));
    if (prints) {
      await printer.paper(printing.length);
      toQueue.push(printer.printed.at(-1)!.queuedAt - (await page.evaluate<number>('recordedAt')));
    }
    await page.waitForTimeout(BETWEEN_SALES_MS);
  }
  return { plain: median(plain), printing: median(printing), toQueue: median(toQueue) };
}

/** The same document to dots in a page that stands ready, with no till around it. */
async function bareDrawing(html: string, profile: string): Promise<number> {
  const browser = startBrowser(profile, 'about:blank');
  try {
    const page = await openHiddenPage(browser.tools);
    const times: number[] = [];
    while (times.length < SALES) {
      times.push(
        await timed(() =>
          page.draw(html.replace('</body>', `<i id="n${times.length}"></i>$&`), 58, TAPE_DPI),
        ),
      );
      await new Promise((resolve) => setTimeout(resolve, BETWEEN_SALES_MS));
    }
    return median(times);
  } finally {
    await browser.tools.send('Browser.close').catch(() => {});
  }
}

/** The moment at which the page hands a recorded sale to printing. */
const notingSales = `{
  const print = autoPrintReceipt;
  window.autoPrintReceipt = (sale) => {
    window.recordedAt = performance.timeOrigin + performance.now();
    window.lastSale = sale;
    return print(sale);
  };
}`;

await benchPrint();
