/*
 * Tests the start page of the till by playing the host: `tillHandlers` gives the answers of a
 * smooth online start, and each test replaces those that should go wrong. The page sends its
 * requests one after another, and `calls` keeps them in order, so the tests can check what it
 * asked for as well as what it shows. The page's clock stands still until a test moves it. That is
 * why the final `navigate-to` comes only after `runFor`, and why a long wait can prove that the
 * page stays where it is.
 */
import { expect, test, vi } from 'vitest';
import type { RequestHandlers } from '../../app/bridge/contract.ts';
import { findDrawingFaults } from '../drawing-faults.ts';
import { useLocalPages, waitUntilPasses } from './local-pages.ts';

/**
 * Must be called at the top level of the file, because it registers the hooks that start and close
 * the browser.
 */
const openPage = useLocalPages();

/**
 * `changes` comes last and therefore wins over the defaults. A request that is in neither does not
 * exist for the page, so a test that needs another one, such as `exit-app`, has to add it.
 */
function tillHandlers(changes: RequestHandlers): RequestHandlers {
  return {
    'check-renderer-update': () => ({ hasUpdate: false }),
    'init-database': () => ({ success: true }),
    'check-connection': () => ({ online: true }),
    'smart-sync-products': () => ({ success: true, inserted: 12, updated: 340, deleted: 0 }),
    'sync-cashiers': () => ({ success: true, count: 8 }),
    'sync-quick-products': () => ({ success: true, products: 24 }),
    'sync-customers': () => ({ success: true, count: 41 }),
    'sync-offline-sales': () => ({ success: true, synced: 3 }),
    'sync-shift-sales': () => ({ success: true }),
    'get-db-info': () => ({ productsCount: 100_312 }),
    'get-cashiers-count': () => ({ count: 8 }),
    'get-customers-count': () => ({ count: 41 }),
    'get-selected-cashier': () => null,
    'navigate-to': () => {},
    ...changes,
  };
}

test('an online start downloads all lists in order, shows the counts and opens the cashier page', async () => {
  const { page, calls } = await openPage(
    'loading',
    tillHandlers({ 'sync-customers': () => Promise.reject(new Error('Request timeout')) }),
    { lateBridge: true },
  );
  await page.getByText('Синхронизация завершена!').waitFor();
  // The failed download of the customers does not stop the start: the page asks for the stored
  // count instead and goes on. The stored number of cashiers is not requested, since the download
  // has already told it.
  expect(calls.map(([name]) => name)).toEqual([
    'check-renderer-update',
    'init-database',
    'check-connection',
    'smart-sync-products',
    'sync-cashiers',
    'sync-quick-products',
    'sync-customers',
    'get-customers-count',
    'sync-offline-sales',
    'sync-shift-sales',
    'get-db-info',
  ]);
  // 41 is the stored count, because the download of the customers failed. The large number is
  // grouped with a non-breaking space, which a normal space in the test would not match.
  expect(await page.locator('dd').allTextContents()).toEqual(['100\u00a0312', '24', '8', '41']);
  expect(await page.locator('#badge').textContent()).toBe('+12/~340');
  expect(await findDrawingFaults(page)).toEqual([]);
  expect(await page.locator('#summary').innerText()).toBe(
    'Товары: +12 новых, ~340 обновлённых\n\nОтправлено 3 оффлайн-продаж на сервер',
  );
  // The page leaves the finished summary on the screen for a while before it moves on.
  await page.clock.runFor(2000);
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'select_cashier']));
});

// The second case reports success although one sale failed, so the page has to look at `errors`
// too.
test.each([
  { success: false, error: 'Request timeout' },
  { success: true, synced: 2, errors: 1 },
])('if some sales could not be sent, the start says so and continues (%o)', async (sales) => {
  const { page, calls } = await openPage('loading', tillHandlers({ 'sync-offline-sales': () => sales }));
  await page.getByText('Отправлены не все продажи').waitFor();
  // After a problem the percentage is empty, so that no "100%" stands beside the warning.
  expect(await page.locator('#percent').textContent()).toBe('');
  await page.clock.runFor(2000);
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'select_cashier']));
});

test('a failed synchronisation is shown, and a till without data waits for the cashier', async () => {
  const failedSync = () => ({ success: false, count: 0, error: 'Ошибка получения товаров' });
  const failing = {
    'smart-sync-products': failedSync,
    'sync-cashiers': failedSync,
    'sync-quick-products': failedSync,
  };
  const used = await openPage('loading', tillHandlers(failing));
  await used.page.getByText('Синхронизация не удалась').waitFor();
  // Products and cashiers fall back to the stored counts. There is no request for a stored count
  // of quick products, so a dash is shown. The customers were downloaded as usual.
  expect(await used.page.locator('dd').allTextContents()).toEqual(['100\u00a0312', '—', '8', '41']);
  await used.page.clock.runFor(2000);
  await waitUntilPasses(() => expect(used.calls.at(-1)).toEqual(['navigate-to', 'select_cashier']));

  // Now the stored counts can't be read either, which leaves dashes for everything except the
  // downloaded customers.
  const failToRead = () => Promise.reject(new Error('База данных не открыта'));
  const { page, calls } = await openPage(
    'loading',
    tillHandlers({
      ...failing,
      'init-database': () => ({ success: false, error: 'База данных не открыта' }),
      'get-db-info': failToRead,
      'get-cashiers-count': failToRead,
    }),
  );
  await page.getByText('касса продавать не сможет. База данных не открыта').waitFor();
  expect(await page.locator('dd').allTextContents()).toEqual(['—', '—', '—', '41']);
  expect(await page.locator('#percent').textContent()).toBe('');
  // Five times the wait after which the other starts move on. Here the page must stay until the
  // cashier presses the button.
  await page.clock.runFor(10_000);
  expect(calls.some(([name]) => name === 'navigate-to')).toBe(false);
  await page.getByRole('button', { name: 'Продолжить' }).click();
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'select_cashier']));
});

test('offline the till opens with its stored data, or says what is missing', async () => {
  const offline = { 'check-connection': () => ({ online: false }) };
  // A cashier is already selected, so the till skips the cashier page and opens `pos`.
  const ready = await openPage(
    'loading',
    tillHandlers({ ...offline, 'get-selected-cashier': () => ({ id: 7 }) }),
  );
  await ready.page.getByText('Готово к работе').waitFor();
  await ready.page.getByText('ОФФЛАЙН РЕЖИМ', { exact: true }).waitFor();
  await ready.page.clock.runFor(2000);
  await waitUntilPasses(() => expect(ready.calls.at(-1)).toEqual(['navigate-to', 'pos']));

  // The first attempt finds no cashiers, which counts as missing data even though there are
  // products. The retry reads the count again and gets 8.
  const counts = vi.fn().mockReturnValueOnce({ count: 0 }).mockReturnValue({ count: 8 });
  const empty = await openPage('loading', tillHandlers({ ...offline, 'get-cashiers-count': counts }));
  await empty.page.getByText('Нет локальных данных').waitFor();
  await empty.page.clock.runFor(10_000);
  expect(empty.calls.some(([name]) => name === 'navigate-to')).toBe(false);
  await empty.page.getByRole('button', { name: 'Повторить' }).click();
  await empty.page.getByText('Готово к работе').waitFor();

  const broken = await openPage(
    'loading',
    tillHandlers({
      'init-database': () => Promise.reject(new Error('database disk image is malformed')),
      'exit-app': () => {},
    }),
  );
  await broken.page.getByText('database disk image is malformed').waitFor();
  await broken.page.getByText('Ошибка инициализации').waitFor();
  await broken.page.getByRole('button', { name: 'Закрыть' }).click();
  await waitUntilPasses(() => expect(broken.calls.at(-1)).toEqual(['exit-app']));
});

test('if new pages can’t be downloaded, the cashier can retry or start without them', async () => {
  // The first download never ends, so only the page's own time limit can bring up the buttons. The
  // second one answers at once with an error.
  const download = vi
    .fn()
    .mockReturnValueOnce(new Promise(() => {}))
    .mockReturnValue({ success: false, error: 'Download Timeout' });
  const { page, calls, push } = await openPage(
    'loading',
    tillHandlers({
      'check-renderer-update': () => ({ hasUpdate: true, url: 'u', size: 1_572_864, latestVersion: '9' }),
      'download-renderer-update': download,
    }),
  );
  // 1,572,864 bytes divided by 1024 × 1024 are 1.5 MB.
  await page.getByText('Обновление интерфейса (1.5 МБ)...').waitFor();
  // Progress of the download is only a part of the whole start: 60 percent of it moves the display
  // to 6%.
  await push('renderer-download-progress', 60);
  expect(await page.locator('#percent').textContent()).toBe('6%');

  await page.clock.runFor(60_000);
  await page.getByRole('button', { name: 'Повторить' }).click();
  await waitUntilPasses(() => expect(download).toHaveBeenCalledTimes(2));
  await page.getByRole('button', { name: 'Запустить на текущей версии' }).click();
  await page.getByText('Синхронизация завершена!').waitFor();
  // A late message from the abandoned download must not pull the finished display back from 100%.
  await push('renderer-download-progress', 80);
  expect(await page.locator('#percent').textContent()).toBe('100%');
  expect(calls.filter(([name]) => name === 'download-renderer-update')).toEqual([
    ['download-renderer-update', 'u', '9'],
    ['download-renderer-update', 'u', '9'],
  ]);
});

test('after new pages are installed, the page loads again', async () => {
  // The second answer is for the page after it has loaded again. If it still reported an update,
  // the page would download and reload without end.
  const check = vi
    .fn()
    .mockReturnValueOnce({ hasUpdate: true, url: 'u' })
    .mockReturnValue({ hasUpdate: false });
  const { page, calls } = await openPage(
    'loading',
    tillHandlers({ 'check-renderer-update': check, 'download-renderer-update': () => ({ success: true }) }),
  );
  await page.getByText('Обновление установлено!').waitFor();
  // The database must not be opened by the old pages; that is left to the new ones.
  expect(calls.some(([name]) => name === 'init-database')).toBe(false);
  await page.clock.runFor(500);
  await page.getByText('Синхронизация завершена!').waitFor();
  // The second check proves that the page really loaded again and did not simply continue.
  expect(check).toHaveBeenCalledTimes(2);
});
