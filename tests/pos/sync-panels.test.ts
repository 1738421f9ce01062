/**
 * Two panels show the unsent sales and the age of the product list. They never claim more than the till
 * knows.
 */
import { expect, test } from 'vitest';
import { replaceNbsp } from './till.ts';
import { useTills } from './use-tills.ts';

/**
 * Gives the page invented answers of the host and checks what the two panels say about them. The
 * answers lie in `hostAnswers`, which a test can change while the page is open, before it reloads
 * a panel or presses its button. Times depend on the page's clock, which `till.pass` moves
 * forward. `replaceNbsp` is applied to texts with grouped numbers, so that they can be compared
 * with ordinary spaces.
 */
const tills = useTills();

const sale = { id: 57, created_at: '2026-12-21T13:02:00', total: 12450, payment_method: 'cash' };
/**
 * The reason is longer than the panel may show and contains a tag. Of its 303 characters the first
 * 200 are expected, the three of `<i>` and 197 letters, and the tag must appear as plain text.
 */
const refusedSale = { ...sale, reject_reason: `<i>${'я'.repeat(300)}`, rejected_at: '2026-12-21T12:30:00' };

test('the panel shows each unsent sale, why the server refused one, and that some records could not be read', async () => {
  const sales = [refusedSale, { ...sale, receipt_number: '10045', payment_method: 'card' }];
  const host = { getUnsyncedCount: { count: 2 }, getUnsyncedSales: { sales, count: 2, set_aside: 1 } };
  const till = await tills.open('offline', { host });
  await till.run('openExtraFunctionsModal()');
  expect(await till.text('syncSalesBadge')).toBe('2');
  await till.page.locator('#syncSalesBtn').click();
  // Without a receipt number the sale is named after its id, OFFLINE-57, and the date follows
  // directly because the texts of the cells are joined.
  expect(replaceNbsp(await till.page.locator('.sync-sale').allTextContents())).toEqual([
    `OFFLINE-5721.12, 13:02Наличные12 450 ₸Сервер не принял: <i>${'я'.repeat(197)} · 2 ч`,
    '1004521.12, 13:02Карта12 450 ₸',
  ]);
  expect(await till.isShown('syncSetAside')).toBe(true);

  // The failed answer also carries a count of 0. The panel must not believe it and keeps showing
  // 2, because a failure does not prove that the queue is empty.
  await till.run(
    `hostAnswers.getUnsyncedSales = { success: false, sales: [], count: 0 }; loadSyncSalesData()`,
  );
  expect(await till.text('syncSalesCount')).toBe('2');
  // The host's answer is changed together with the event, so the page hears the same state whether
  // it listens or asks.
  await till.run('hostAnswers.getOnlineStatus = { online: false }');
  await till.push('online-status-changed', { online: false });
  expect(await till.run('forceSyncSalesBtn.disabled')).toBe(true);
  await till.run('hostAnswers.getUnsyncedSales = { sales: [], count: 0 }; loadSyncSalesData()');
  expect([await till.text('syncSalesList'), await till.isShown('syncSalesHint')]).toEqual([
    'Нет продаж в очереди',
    false,
  ]);
});

test('each button tells whether the upload or the sync has succeeded', async () => {
  const till = await tills.open('offline', { host: { syncProducts: { success: true, count: 5 } } });
  // Answers stay in force from one case to the next, so the order matters: the cases for the stock
  // rely on the successful download of 5 products that was set on opening, and the case that
  // replaces it comes last. An answer with `success: true` can still contain errors and must then
  // be reported as an error.
  const cases: [press: string, method: string, answer: unknown, told: string][] = [
    ['forceSyncSales', 'syncOfflineSales', { success: true, synced: 2 }, 'Синхронизировано продаж: 2'],
    [
      'forceSyncSales',
      'syncOfflineSales',
      { success: true, errors: 1, errorDetails: [{ error: 'Нет' }] },
      'Ошибка: Нет',
    ],
    ['forceSyncSales', 'syncOfflineSales', { success: true }, 'Нет продаж для синхронизации'],
    ['forceSyncSales', 'syncOfflineSales', 'fails', 'Ошибка синхронизации'],
    ['forceSyncProducts', 'syncStock', { success: true }, 'Товары обновлены: 5\nОстатки актуализированы'],
    [
      'forceSyncProducts',
      'syncStock',
      { success: false },
      'Товары обновлены: 5\nОстатки обновить не удалось',
    ],
    ['forceSyncProducts', 'syncStock', 'fails', 'Товары обновлены: 5\nОстатки обновить не удалось'],
    ['forceSyncProducts', 'syncProducts', { success: false, error: 'Нет связи' }, 'Нет связи'],
  ];
  for (const [press, method, answer, told] of cases) {
    await till.run(`hostAnswers.${method} = ${JSON.stringify(answer)}; ${press}()`);
    expect((await till.toasts()).at(-1)).toBe(told);
    // The button must be usable again after a failure, too, or the cashier could not try a second
    // time.
    expect(await till.run(`${press}Btn.disabled`)).toBe(false);
  }
  expect(await till.text('forceSyncProductsBtn')).toBe('Перекачать все товары');
});

test('the products tile updates its age while it is visible, and a browser has neither tile', async () => {
  const getDbInfo = { isOnline: true, productsCount: 12480, lastSyncTime: '21.12.2026, 13:55:30' };
  const till = await tills.open('offline', { host: { getDbInfo } });
  const productsTile = async () =>
    replaceNbsp(await till.run<string[]>('[syncProductsTime.textContent, syncProductsDot.dataset.color]'));
  await till.run('openExtraFunctionsModal()');
  expect(await productsTile()).toEqual(['9 мин назад · 12 480 тов.', 'green']);
  // The age is rounded down: 9 minutes and some seconds are shown as 9. Half a minute later the
  // tile reaches 10 minutes and turns yellow without being opened again.
  await till.pass(30_000);
  expect(await productsTile()).toEqual(['10 мин назад · 12 480 тов.', 'yellow']);
  // A lost connection outweighs the age: the tile turns red, while the panel still tells when the
  // products were last synced.
  await till.run('hostAnswers.getDbInfo.isOnline = false; openSyncProductsModal()');
  expect(await productsTile()).toEqual(['Оффлайн · 12 480 тов.', 'red']);
  expect(await till.text('syncProductsChecked')).toBe('Сегодня 13:55 (10 мин назад)');
  await till.press('Escape');
  // The list of calls is emptied after the panel is closed, so that any request found below must
  // come from a timer that is still running.
  await till.run('calls.length = 0');
  await till.pass(30_000);
  expect(await till.hostCalls('getDbInfo')).toEqual([]);

  const browser = await tills.open('browser');
  await browser.run('openExtraFunctionsModal()');
  expect([await browser.isShown('syncSalesBtn'), await browser.isShown('syncProductsBtn')]).toEqual([
    false,
    false,
  ]);
});
