import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { TAPE_DPI } from '../../app/printing/picture.ts';
import { type HiddenPage, openHiddenPage } from '../../app/shell/printing/hidden-page.ts';
import { startHeadlessBrowser } from '../../app/shell/printing/hidden-page-opener.ts';
import type { Counter } from '../../practice-shop/counter/counter.ts';
import type { Workplace } from '../../tests/workplace.ts';
import { measureTime, median, reportRatio } from './report.ts';
import { saleTimerScript, sell } from './sale.ts';
import { benchAtWorkplace } from './workplace.ts';

const TURNS = 30;
/** The pause before each sale. Real customers do not come faster, and the last print is finished by then. */
const PAUSE_MS = 700;

/** Measures printing with the whole till and the practice printer. */
async function benchPrint({ counter, machine, page }: Workplace): Promise<void> {
  const bareBrowser = startHeadlessBrowser(join(machine.userDataPath, 'bare'));
  try {
    await page.waitForFunction('window.printerSettings?.auto_print');
    await page.evaluate(saleTimerScript + noteSaleScript);
    const times = await measureInTurns(page, counter, await openHiddenPage(bareBrowser.tools));
    const medianOf = (what: keyof typeof times) => median(times[what]);
    reportRatio(
      '"ОПЛАТА" to the next customer, with the automatic receipt and without',
      medianOf('printing'),
      medianOf('plain'),
      1.1,
    );
    reportRatio(
      "the recorded sale to the job in the printer's queue, against drawing it",
      medianOf('toQueue'),
      medianOf('drawing'),
      1.5,
    );
  } finally {
    await bareBrowser.tools.send('Browser.close').catch(() => {});
  }
}

/**
 * Measures a sale with a printed receipt, a sale without, and the drawing of the same receipt in a page
 * without the till. The three alternate, so that other work of the computer slows all of them equally.
 */
async function measureInTurns(page: Page, { printer }: Counter, bare: HiddenPage) {
  const times: Record<'printing' | 'toQueue' | 'plain' | 'drawing', number[]> = {
    printing: [],
    toQueue: [],
    plain: [],
    drawing: [],
  };
  async function measureSale(sale: number, prints: boolean): Promise<number> {
    await page.waitForTimeout(PAUSE_MS);
    await page.evaluate(`printerSettings.auto_print = ${prints}`);
    await sell(page, sale);
    return page.evaluate<number>('painted');
  }

  for (let turn = 0; turn < TURNS; turn++) {
    times.printing.push(await measureSale(2 * turn, true));
    await printer.paper(turn + 1);
    times.toQueue.push(printer.printed[turn]!.queuedAt - (await page.evaluate<number>('recordedAt')));
    const html = await page.evaluate<string>('generateReceiptHtml(lastSale)');
    times.plain.push(await measureSale(2 * turn + 1, false));
    await page.waitForTimeout(PAUSE_MS);
    times.drawing.push(await measureTime(() => bare.draw(html, 58, TAPE_DPI)));
  }
  return times;
}

/** Notes the moment at which the page starts to print a sale. */
const noteSaleScript = `{
  const print = autoPrintReceipt;
  window.autoPrintReceipt = (sale) => {
    window.recordedAt = performance.timeOrigin + performance.now();
    window.lastSale = sale;
    return print(sale);
  };
}`;

await benchAtWorkplace({ products: 11_000, counter: true }, benchPrint);
