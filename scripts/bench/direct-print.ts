import type { Page } from 'playwright-core';
import type { Counter } from '../../practice-shop/counter/counter.ts';
import { cashierAt } from '../../tests/road/cashier.ts';
import type { Workplace, WorkplaceOptions } from '../../tests/workplace.ts';
import { median, percentile, reportTime } from './report.ts';
import { benchAtWorkplace } from './workplace.ts';

const DRAWINGS = 20;
const SALES = 100;

/**
 * Measures direct printing with the whole till in its real window and the practice printer on the network.
 * Every receipt is a fiscal one.
 */
async function benchDirectPrint({ shop, counter, page }: Workplace): Promise<void> {
  // Turn on raster mode now: six seconds after its start, the page prepares itself for drawing in this mode.
  await page.evaluate('escposSaveSettings({ modeChosen: true, raster: true })');
  await page.waitForTimeout(7000);
  const drawings: { whole: number; longest: number }[] = [];
  while (drawings.length < DRAWINGS) drawings.push(await page.evaluate(drawingTimerScript));
  const [first, ...later] = drawings;
  const medianOf = (key: 'whole' | 'longest') => median(later.map((each) => each[key]));
  reportTime('a receipt of 40 lines and a QR code drawn dot by dot', medianOf('whole'), 100);
  reportTime('  its longest slice', medianOf('longest'), 16);
  console.log(
    `  (the page's first one: ${first!.whole.toFixed(0)} ms, longest slice ${first!.longest.toFixed(0)} ms)`,
  );

  const goods = shop.db.prepare("SELECT barcode FROM products WHERE name LIKE 'Айран%'").get()!;
  await page.evaluate(saleTimerScript);
  for (const [how, mode, aim] of [
    ['text', { enabled: true }, 150],
    ['raster', { raster: true }, 400],
  ] as const) {
    const settings = { ...mode, modeChosen: true, transport: 'tcp', ...counter.printer.network };
    await page.evaluate(`escposSaveSettings(${JSON.stringify(settings)})`);
    const times: number[] = [];
    while (times.length < SALES) times.push(await timeToFirstByte(page, counter, String(goods.barcode)));
    const slowest = percentile(times, 0.99);
    reportTime(
      `recorded sale to the first byte at a network printer as ${how}, 99th percentile`,
      slowest,
      aim,
    );
  }
}

async function timeToFirstByte(page: Page, { printer }: Counter, barcode: string): Promise<number> {
  printer.tearOff();
  await cashierAt(page).scan(barcode);
  await cashierAt(page).receiptHas(1);
  await page.keyboard.press('F12');
  await page.keyboard.press('Enter');
  await printer.paper(1);
  return printer.firstBytes.at(-1)! - (await page.evaluate<number>('recordedAt'));
}

/** Notes the moment at which the server's answer to a sale has arrived. */
const saleTimerScript = `new PerformanceObserver((list) => {
  for (const { name, responseEnd } of list.getEntries()) {
    if (name.endsWith('/api/pos/sale')) window.recordedAt = Date.now() - (performance.now() - responseEnd);
  }
}).observe({ type: 'resource' })`;

/**
 * Measures for how long the drawing blocks the page. For this, a message is posted again and again. Each one
 * waits as long as a pressed key would.
 */
const drawingTimerScript = `(async () => {
  const lines = Array.from({ length: 40 }, (_, at) => (
    { t: 'row', l: at + '. Қымыз «Сарыарқа» 1 л, бөтелке', r: '1 250,00 ₸', as: 'price' }));
  const doc = [...lines, { t: 'qr', v: 'https://consumer.ofd.example/?i=1487655210&f=600900012345&s=9450.00&t=20261226T142708' }];
  const { port1, port2 } = new MessageChannel();
  const start = performance.now();
  let last = start;
  let longest = 0;
  const measureDelay = () => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
    port2.postMessage(0);
  };
  port1.onmessage = measureDelay;
  measureDelay();
  escposBytesToBase64((await escposBuildRasterBytes(doc, { paperWidth: 80 })).bytes);
  measureDelay();
  port1.close();
  return { whole: last - start, longest };
})()`;

const workplace: WorkplaceOptions = {
  settings: { ofd_provider: 'webkassa', webkassa_enabled: true },
  counter: true,
  prepare: ({ shop }) => shop.db.exec('UPDATE products SET stock_quantity = 1000'),
};

await benchAtWorkplace(workplace, benchDirectPrint);
