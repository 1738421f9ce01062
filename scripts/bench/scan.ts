import type { Page } from 'playwright-core';
import { hasCables } from '../../practice-shop/counter/cable.ts';
import type { Workplace } from '../../tests/workplace.ts';
import { median, percentile, reportRatio, reportTime } from './report.ts';
import { benchAtWorkplace } from './workplace.ts';

const PRODUCTS = 100_000;
const SCANS = 400;
/** The number of lines on each receipt, which is a long one. */
const LINES = 100;
const SCANS_PER_SECOND = 10;
const KEY_MS = 3;

/**
 * Measures the time from the last key of a scan until the new line is painted. The whole till runs in its
 * real window, offline and with a large catalogue. Throws an error if a scan is lost or counted twice.
 */
async function benchScan({ shop, counter, page }: Workplace): Promise<void> {
  const codes = shop.db
    .prepare(
      `SELECT barcode FROM products
         WHERE price > 0 AND unit = 'шт.' AND length(barcode) = 13 AND barcode NOT LIKE '27%'
           AND NOT is_bundle AND NOT is_universal
         ORDER BY (id * 7919) % 100003 LIMIT ?`,
    )
    .all(SCANS)
    .map((row) => String(row.barcode));
  await shop.unplug();
  await page.evaluate(scanTimerScript);
  await scanAll(page, codes, async (code) => {
    await page.keyboard.type(code, { delay: KEY_MS });
    await page.keyboard.press('Enter');
  });
  await pressBareKeys(page);
  const { scan, bare } = await page.evaluate<Record<'scan' | 'bare', number[]>>('times');
  reportUnseenLines(scan);
  reportTime('scan to painted line, 99th percentile', percentile(scan, 0.99), 50);
  reportRatio(
    'scan to painted line, against a bare key',
    percentile(scan, 0.99),
    percentile(bare, 0.99),
    1.5,
  );
  console.log(`  (medians: ${[scan, bare].map((times) => median(times).toFixed(1)).join(' against ')} ms)`);
  if (!hasCables) return;
  const cable = await measureCableScans(page, codes, counter.scanner.scan);
  reportUnseenLines(cable);
  reportTime('cable to painted line, 99th percentile', percentile(cable, 0.99), 50);
  reportRatio(
    'cable to painted line, against a bare key',
    percentile(cable, 0.99),
    percentile(bare, 0.99),
    1.5,
  );
  console.log(`  (median: ${median(cable).toFixed(1)} ms)`);
}

/**
 * Reports lines that were not painted before the next line came. They have no time, so the slowest scans
 * would be missing from the result.
 */
function reportUnseenLines(times: number[]): void {
  if (times.length < SCANS)
    console.log(`✗ ${SCANS - times.length} of ${SCANS} lines were not seen before the next`);
}

async function scanAll(page: Page, codes: string[], scan: (code: string) => unknown): Promise<void> {
  for (let at = 0; at < codes.length; at += LINES) {
    const receipt = codes.slice(at, at + LINES);
    await page.evaluate('cart = []; renderCart()');
    for (const code of receipt) {
      const next = performance.now() + 1000 / SCANS_PER_SECOND;
      await scan(code);
      await page.waitForTimeout(Math.max(0, next - performance.now()));
    }
    await page.waitForTimeout(500);
    const sold = await page.evaluate<string[]>(`cart.map((line) => line.barcode + ' × ' + line.quantity)`);
    const expected = receipt.map((code) => `${code} × 1`);
    const wrong = [...expected.filter((line) => !sold.includes(line)), ...sold.slice(expected.length)];
    if (wrong.length > 0) throw new Error(`Scans were lost or doubled: ${wrong.join(', ')}`);
  }
}

/**
 * Measures from the moment at which the code was sent to the serial port. Both processes use the same clock.
 */
async function measureCableScans(
  page: Page,
  codes: string[],
  scan: (code: string) => void,
): Promise<number[]> {
  const sent = new Map<string, number>();
  await page.evaluate('window.painted = {}');
  await scanAll(page, codes, (code) => {
    sent.set(code, performance.timeOrigin + performance.now());
    scan(code);
  });
  const painted = await page.evaluate<Record<string, number>>('painted');
  return Object.entries(painted).map(([code, at]) => at - sent.get(code)!);
}

async function pressBareKeys(page: Page): Promise<void> {
  for (let press = 0; press < SCANS; press++) {
    await page.keyboard.press('F9');
    await page.waitForTimeout(1000 / SCANS_PER_SECOND);
  }
}

/**
 * Measures from the time of the key event to the time at which the browser painted the name of the new line.
 * For comparison, the F9 key paints a single word.
 */
const scanTimerScript = `{
  window.times = { scan: [], bare: [] };
  let enterAt = 0;
  const notePaintTime = (element, what, from) => element?.setAttribute('elementtiming', what + ' ' + from);
  document.addEventListener('keydown', ({ key, timeStamp }) => {
    if (key === 'Enter') enterAt = timeStamp;
    if (key !== 'F9') return;
    const word = document.createElement('div');
    word.textContent = Math.round(timeStamp);
    notePaintTime(word, 'bare', timeStamp);
    receiptNumber.replaceChildren(word);
  }, { capture: true });
  new MutationObserver(() => {
    const name = cartItems.lastElementChild?.querySelector('.cart-name');
    if (enterAt) notePaintTime(name, 'scan', enterAt);
    else if (window.painted) notePaintTime(name, 'cable', cart.at(-1)?.barcode);
    enterAt = 0;
  }).observe(cartItems, { childList: true });
  new PerformanceObserver((list) => {
    for (const { identifier, renderTime } of list.getEntries()) {
      const [what, from] = identifier.split(' ');
      if (what === 'cable') painted[from] ??= performance.timeOrigin + renderTime;
      else times[what].push(renderTime - from);
    }
  }).observe({ type: 'element' });
}`;

if (process.argv[1] === import.meta.filename)
  await benchAtWorkplace({ products: PRODUCTS, counter: true }, benchScan);
