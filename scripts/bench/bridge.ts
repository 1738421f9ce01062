/*
 * Times two calls from inside the POS page, one that reads a product and one that needs no lookup,
 * and reports the ratio of their medians. The clock runs in the page, so the way between the
 * benchmark and the browser is not measured.
 */
import type { Workplace } from '../../tests/workplace.ts';
import { median, reportRatio } from './report.ts';
import { benchAtWorkplace } from './workplace.ts';

const PRODUCTS = 100_000;
const CALLS = 1000;

/**
 * Measures how long the page waits for a product from the local database, and compares this with a request
 * that the host answers immediately.
 */
async function benchBridge({ shop, page }: Workplace): Promise<void> {
  // Sorting by the remainder spreads the barcodes over the whole table, so neighbouring lookups do
  // not hit neighbouring rows.
  const rows = shop.db.prepare(`SELECT barcode FROM products ORDER BY id % 97 LIMIT ${CALLS}`).all();
  // Both calls alternate, so a slow moment of the machine affects both.
  const { product, empty } = await page.evaluate<{
    product: number[];
    empty: number[];
  }>(`(async () => {
      const { getAppVersion, getProductByBarcodeOffline } = DesktopBridge;
      const times = { product: [], empty: [] };
      for (const { barcode } of ${JSON.stringify(rows)}) {
        const start = performance.now();
        await getAppVersion();
        const middle = performance.now();
        const { product } = await getProductByBarcodeOffline(barcode);
        times.product.push(performance.now() - middle);
        times.empty.push(middle - start);
        if (product?.barcode !== barcode) throw new Error('Not in the local catalogue: ' + barcode);
      }
      return times;
    })()`);
  reportRatio('barcode to product, asked by the page / empty call', median(product), median(empty), 1.5);
}

if (process.argv[1] === import.meta.filename) await benchAtWorkplace({ products: PRODUCTS }, benchBridge);
