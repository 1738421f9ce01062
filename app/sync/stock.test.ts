/*
 * Checks when the till asks for the stock, which query it sends and when it stores the mark for
 * incremental downloads. Each test puts the server's answer into `till.answers.stock`, runs the
 * sync against a real database, and then looks at the result, the stored stock and the recorded
 * requests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Asked, createTestTill, type TestTill } from './test-till.ts';

let till: TestTill;
beforeEach(async () => {
  till = await createTestTill();
  await till.database.syncProducts(
    [{ id: 1, name: 'Хлеб', barcode: '4871', price: 200, unit: 'шт.', stock_quantity: 10 }],
    [],
    [],
  );
});
// The clock spy is removed even after a failed test, so that it cannot reach the next one.
afterEach(async () => {
  vi.restoreAllMocks();
  await till.close();
});

const breadStock = async () => (await till.database.getProductByBarcode('4871'))?.stock_quantity;

test('while sales without stock are allowed, the till only asks every five minutes whether this has changed', async () => {
  // Time moves only when the test changes `now`, so the five minutes pass without waiting.
  let now = performance.now();
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  till.answers.stock = {
    success: true,
    meta_only: true,
    server_time: 't1',
    pos_block_sale_without_stock: false,
  };
  expect(await till.sync.syncStockIfNeeded('fast')).toMatchObject({ success: true, meta_only: true });
  expect(await till.sync.syncStockIfNeeded('periodic')).toEqual({
    success: true,
    skipped: true,
    reason: 'block_off_periodic',
  });
  now += 300_000;
  // Now the shop forbids sales without stock. The till first needs the whole list, then only the changes.
  till.answers.stock = ({ query }: Asked) => ({
    success: true,
    pos_block_sale_without_stock: true,
    server_time: query ? 't3' : 't2',
    ...(query !== '?meta_only=true' && { stock: [{ id: 1, stock_quantity: query ? 0 : 8 }] }),
  });
  // The first call is still a meta request and only turns the ban on. The second finds no mark, so
  // it sends an empty query, stores 8 and keeps the mark t2.
  await till.sync.syncStockIfNeeded('fast');
  await till.sync.syncStockIfNeeded('fast');
  expect(await breadStock()).toBe(8);
  // Sends `?since=t2`. The quantity 0 in the answer must be stored and not be taken for a missing
  // value.
  await till.sync.syncStockIfNeeded('fast');
  expect(await breadStock()).toBe(0);
  expect(till.asked.map(({ query }) => query)).toEqual([
    '?meta_only=true',
    '?meta_only=true',
    '',
    '?since=t2',
  ]);

  // Before a shift closes, the till downloads the whole stock list and not only the changes.
  await till.handlers['force-sync-all']();
  // The mark t3 was stored by now, so an empty query shows that it was not used.
  expect(till.asked.at(-1)!.query).toBe('');
});

// Each row meets one of the two conditions that hold the mark back, although the answer has a
// `server_time`.
test.each([
  ['to a request without the stock list', { metaOnly: true }, false],
  ['that begins to forbid sales without stock', {}, true],
])('after an answer %s, the till stores no stock mark', async (_, options, pos_block_sale_without_stock) => {
  till.answers.stock = { success: true, server_time: 't1', pos_block_sale_without_stock };
  expect(await till.sync.syncStock(options)).toMatchObject({ success: true });
  expect(await till.database.getStockLastSyncedAt()).toBeNull();
});

test('a stock list that could not be stored is downloaded again', async () => {
  await till.database.setPosBlockSaleWithoutStock(true);
  till.answers.stock = { success: true, server_time: 't1', stock: [{ id: 1, stock_quantity: 5 }] };
  // The failed write jumps to the `catch` in `syncStock`, past the line that stores the mark.
  till.breakOnce('updateStockBatch');
  expect(await till.handlers['sync-stock']()).toMatchObject({ success: false });
  // This refusal raises no telemetry event, so the only one expected below comes from the failed
  // write.
  till.answers.stock = { success: false };
  expect(await till.handlers['sync-stock']()).toEqual({ success: false, error: 'invalid response' });
  expect(await till.database.getStockLastSyncedAt()).toBeFalsy();
  expect(till.events()).toMatchObject([{ stage: 'stock' }]);

  till.state.isOnline = false;
  expect(await till.handlers['sync-stock']()).toEqual({ success: false, error: 'offline' });
  expect(till.asked).toHaveLength(2);
});
