import type { Workplace } from '../../tests/workplace.ts';
import { median, percentile, reportTime } from './report.ts';
import { benchAtWorkplace } from './workplace.ts';

const PRODUCTS = 100_000;
const TOUCHES = 200;
const TOUCH_MS = 150;
/** Two groups whose tabs are visible at the same time. The second group fills a whole page. */
const GROUPS = ['Хлеб и выпечка', 'Овощи и фрукты'];

/**
 * Measures the time from the touch on a group's tab until its products are painted. The whole till runs in
 * its real window, offline.
 */
async function benchQuick({ shop, page }: Workplace): Promise<void> {
  await shop.unplug();
  await page.getByRole('button', { name: 'БЫСТРЫЕ ТОВАРЫ' }).click();
  await page.locator('.quick-group', { hasText: GROUPS[0] }).click();
  await page.locator('.quick-product').first().waitFor();

  await page.evaluate(touchTimerScript);
  for (let touch = 1; touch <= TOUCHES; touch++) {
    await page.locator('#quickTabs button', { hasText: GROUPS[touch % 2] }).click();
    await page.waitForTimeout(TOUCH_MS);
    await page.waitForFunction(`times.length === ${touch}`);
  }
  const times = await page.evaluate<number[]>('times');
  reportTime('touch to painted page of quick products, 99th percentile', percentile(times, 0.99), 50);
  console.log(`  (median: ${median(times).toFixed(1)} ms)`);
}

/**
 * Measures from the time of the touch event to the time at which the browser painted the name of the last
 * product.
 */
const touchTimerScript = `{
  window.times = [];
  let touchedAt = 0;
  document.addEventListener('click', ({ timeStamp }) => (touchedAt = timeStamp), { capture: true });
  new MutationObserver(() => {
    quickTiles.querySelector('.quick-product:last-child .tile-name')?.setAttribute('elementtiming', touchedAt);
  }).observe(quickTiles, { childList: true });
  new PerformanceObserver((list) => {
    for (const { identifier, renderTime } of list.getEntries()) times.push(renderTime - identifier);
  }).observe({ type: 'element' });
}`;

if (process.argv[1] === import.meta.filename) await benchAtWorkplace({ products: PRODUCTS }, benchQuick);
