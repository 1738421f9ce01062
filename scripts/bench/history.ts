import type { Page } from 'playwright-core';
import type { OnlineSaleMirror } from '../../app/records/sale.ts';
import type { Workplace } from '../../tests/workplace.ts';
import { percentile, reportTime } from './report.ts';
import { benchAtWorkplace } from './workplace.ts';

const SALES = 10_000;
const WEEK_MS = 7 * 86_400_000;
const TRIES = 200;

interface Goods {
  product_id: number;
  name: string;
  barcode: string;
  price: number;
  unit: string;
}

/**
 * Measures how long it takes until the sales history is painted. The whole till runs in its real window,
 * offline and with the sales of a busy week.
 */
async function benchHistory({ shop, page }: Workplace): Promise<void> {
  const select =
    'SELECT id AS product_id, name, barcode, price, unit FROM products WHERE price > 0 LIMIT 500';
  const goods = shop.db.prepare(select).all() as unknown as Goods[];
  await shop.unplug();
  for (let at = 0; at < SALES; at += 500) {
    const sales = Array.from({ length: 500 }, (_, next) => makeSale(at + next, goods));
    await page.evaluate(
      `Promise.all(${JSON.stringify(sales)}.map((sale) => DesktopBridge.saveOnlineSale(sale)))`,
    );
  }
  await page.locator('#statusDot.offline').waitFor({ timeout: 60_000 });

  const opening = await measurePercentile99(page, () => 'showHistoryModal()', 'closeHistoryModal()');
  reportTime('the history opens, 99th percentile', opening, 100);
  // The searches take turns: a barcode, a letter that nearly every sale contains, the number of a receipt
  // from a week ago, and a product's name.
  const queryOf = (at: number) => [goods[at]!.barcode, 'о', String(100_000 + at), goods[at]!.name][at % 4];
  const search = await measurePercentile99(
    page,
    (at) => `historySearchQuery = ${JSON.stringify(queryOf(at))}, loadSalesHistory()`,
  );
  reportTime('a search in it, 99th percentile', search, 100);
  const bare = await measurePercentile99(page, (at) => `currentTime.textContent = ${at}`);
  console.log(`  (on this machine one word is painted in ${bare.toFixed(0)} ms, 99th percentile)`);
}

function makeSale(at: number, goods: Goods[]): OnlineSaleMirror {
  const items = Array.from({ length: 1 + (at % 9) }, (_, line) => {
    const product = goods[(at * 7 + line * 31) % goods.length]!;
    return { ...product, product_name: product.name, quantity: 1, total: product.price, discount: 0 };
  });
  const total = items.reduce((sum, item) => sum + item.total, 0);
  return {
    server_sale_id: at + 1,
    receipt_number: String(100_000 + at),
    created_at: new Date(Date.now() - WEEK_MS * 0.99 * (1 - at / SALES)).toISOString(),
    items,
    total,
    payment_method: 'cash',
    cash_received: total,
    change_amount: 0,
    cashier_id: 1,
    cashier_name: 'Айгерим Сулейменова',
    register_id: 1,
  };
}

/**
 * Returns the 99th percentile of the times from `load` until the list is painted. Throws an error if the list
 * is empty.
 */
async function measurePercentile99(page: Page, load: (at: number) => string, before = ''): Promise<number> {
  const times: number[] = [];
  for (let at = 0; at < TRIES; at++) {
    times.push(
      await page.evaluate<number>(`(async () => {
        const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        ${before};
        await painted();
        const start = performance.now();
        await (${load(at)});
        await painted();
        if (!historyList.querySelector('.history-row')) throw new Error('Nothing for ' + historySearchQuery);
        return performance.now() - start;
      })()`),
    );
  }
  return percentile(times, 0.99);
}

if (process.argv[1] === import.meta.filename) await benchAtWorkplace({}, benchHistory);
