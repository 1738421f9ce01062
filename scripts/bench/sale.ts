import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Page } from 'playwright-core';
import type { Workplace } from '../../tests/workplace.ts';
import { percentile, reportTime } from './report.ts';
import { benchAtWorkplace } from './workplace.ts';

const PRODUCTS = 100_000;
const SALES = 300;
const LINES = 5;
/** From this id on, products have no special rules. Some of the others can't be sold at night. */
const FIRST_ID = 10_000;

/**
 * Measures the time from the key that pays until the empty receipt is painted. The whole till runs in its
 * real window, offline. Right after the last sale the program is killed. All sales must then be on the disk.
 */
async function benchSale({ shop, machine, till, page }: Workplace): Promise<void> {
  // There is no printer here, and notices about this would cover the screen. `print.ts` measures sales with a
  // printer.
  await page.locator('#autoPrintToggle[aria-pressed="true"]').click();
  await shop.unplug();
  await page.waitForFunction('!isOnline', null, { timeout: 60_000 });
  await page.evaluate(saleTimerScript);
  const bare = await measureTimes(() => page.keyboard.press('F9'), page);
  const sales = await measureTimes((sale) => sell(page, sale), page);
  await till.kill();

  const kept = countSalesOnDisk(machine.userDataPath);
  if (kept !== SALES) throw new Error(`Of ${SALES} sales ${kept} are on the disk`);
  reportTime('"ОПЛАТА" without the server to the next customer, 99th percentile', percentile99(sales), 100);
  console.log(`  (on this machine a bare key paints the same in ${percentile99(bare).toFixed(0)} ms)`);
}

/** The till has one database file for each shop, and one from the time before it was paired. */
function countSalesOnDisk(folder: string): number {
  const files = readdirSync(folder).filter((name) => name.endsWith('.db'));
  return files.reduce((sum, file) => {
    const database = new DatabaseSync(join(folder, file));
    const { count } = database.prepare('SELECT count(*) AS count FROM sales WHERE synced = 0').get()!;
    database.close();
    return sum + Number(count);
  }, 0);
}

async function measureTimes(press: (at: number) => Promise<unknown>, page: Page): Promise<number[]> {
  const all: number[] = [];
  while (all.length < SALES) {
    await press(all.length);
    all.push(await page.evaluate<number>('painted'));
  }
  return all;
}

const percentile99 = (all: number[]) => percentile(all, 0.99);

export async function sell(page: Page, sale: number): Promise<void> {
  const first = FIRST_ID + sale * LINES;
  await page.evaluate(`for (let id = ${first}; id < ${first + LINES}; id++) {
    addToCart({ id, name: 'Товар ' + id, barcode: '', price: 480, unit: 'шт.', stock_quantity: 50 });
  }`);
  await page.keyboard.press('F12');
  await page.keyboard.press('Enter');
}

/** Measures from the time of the key event to the time at which the browser painted the empty receipt. */
export const saleTimerScript = `{
  let from = 0;
  let done = () => {};
  document.addEventListener('keydown', ({ key, timeStamp }) => {
    if (key !== 'Enter' && key !== 'F9') return;
    from = timeStamp;
    window.painted = new Promise((resolve) => { done = resolve; });
    if (key === 'F9') cartItems.replaceChildren(cartItems.firstElementChild.cloneNode(true));
  }, { capture: true });
  new MutationObserver(() => {
    cartItems.querySelector('.cart-empty')?.setAttribute('elementtiming', 'empty');
  }).observe(cartItems, { childList: true });
  new PerformanceObserver((list) => {
    if (document.activeElement !== searchInput) throw new Error('The till is not ready for a scan');
    for (const { renderTime } of list.getEntries()) done(renderTime - from);
  }).observe({ type: 'element' });
}`;

if (process.argv[1] === import.meta.filename) await benchAtWorkplace({ products: PRODUCTS }, benchSale);
