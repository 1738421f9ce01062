/** A server that answers, but never takes a certain record, holds up neither the others nor the shift. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Asked, createTestTill, page, someSale, type TestTill } from '../test-till.ts';

const UPLOAD_INTERVAL_MS = 30_000;

let till: TestTill;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  till = await createTestTill();
});
afterEach(async () => {
  await till.close();
  vi.useRealTimers();
});

const sentRows = ({ body }: Asked): { local_id: unknown; operation_id: string }[] =>
  body.sales ?? body.refunds;
const bookAll = (asked: Asked) => {
  const synced = sentRows(asked).map(({ local_id }, at) => ({ local_id, server_id: 100 + at }));
  return { success: true, synced, synced_count: synced.length };
};
/** Fails over every request that holds one of these. */
const failOnRecords =
  (names: unknown[], failure: unknown) =>
  (asked: Asked): unknown =>
    sentRows(asked).some((row) => names.includes(row.operation_id ?? row.local_id))
      ? failure
      : bookAll(asked);

async function saveSales(from: number, to: number): Promise<void> {
  await till.database.beginSaveBatch();
  for (let number = from; number <= to; number++) await till.database.saveSaleWithStock(someSale(number));
  await till.database.endSaveBatch();
}

/** As the half-minute run does it; answers how often the server was asked. */
async function runUploads(
  count: number,
  upload: () => unknown = till.uploads.syncOfflineSales,
): Promise<number> {
  let mostRequests = 0;
  for (let run = 0; run < count; run++) {
    const before = till.asked.length;
    await upload();
    mostRequests = Math.max(mostRequests, till.asked.length - before);
    vi.advanceTimersByTime(UPLOAD_INTERVAL_MS);
  }
  return mostRequests;
}
const unsentOperationIds = async () =>
  (await till.database.getUnsyncedSales()).map((sale) => sale.operation_id);
const unsentCounts = () => till.database.getAllUnsyncedCounts();

test.each([
  ['a filter', page(403, '<html><script>'), 'HTTP 403 (ответ не JSON)'],
  ['a limit of size', page(413, ''), 'HTTP 413 (ответ не JSON)'],
  [
    'a crash',
    { success: false, status: 500, error: `KeyError ${'x'.repeat(900)}` },
    /^HTTP 500: KeyError x{181}$/,
  ],
])(
  '%s stops one sale of forty: the others arrive at once, and it stands in nobody’s way',
  async (_, no, reason) => {
    await saveSales(1, 40);
    till.answers['sync-sales'] = failOnRecords(['OP-7'], no);
    expect(await till.uploads.syncOfflineSales()).toMatchObject({ success: true, synced: 39, errors: 1 });
    expect(till.asked.length).toBeLessThan(20);
    expect(await unsentOperationIds()).toEqual(['OP-7']);
    // The next try may bring it up: the shift still waits.
    expect(await unsentCounts()).toMatchObject({ sales: 1 });

    vi.advanceTimersByTime(UPLOAD_INTERVAL_MS);
    // Whoever takes the next ones has nothing against them all.
    for (const next of [41, 42, 43]) {
      await saveSales(next, next);
      await runUploads(1);
    }
    expect(await unsentCounts()).toMatchObject({ sales: 0, total: 0 });
    const reject_reason = typeof reason === 'string' ? reason : expect.stringMatching(reason);
    expect(await till.database.getUnsyncedSales()).toMatchObject([
      { reject_reason, rejected_for_good: true },
    ]);
    expect(await till.uploads.getSendableUnsyncedSalesCount()).toBe(0);

    // It is offered again now and then, without this till's notes.
    till.answers['sync-sales'] = bookAll;
    await runUploads(11);
    expect(await unsentOperationIds()).toEqual([]);
    expect(Object.keys(till.asked.at(-1)!.body.sales[0])).toEqual(Object.keys(till.asked[0]!.body.sales[0]));
  },
);

const UPLOADS_PER_MINUTE = 2;
/** As a shop does whose database fails: it names each sale, and has objections to none. */
const failEachSale = (asked: Asked) => ({
  success: true,
  errors: sentRows(asked).map(({ local_id }) => ({ local_id, error: 'Ошибка сервера' })),
});

test.each([
  ['an error page', 2, page(502, '<html>'), 'HTTP 502 (ответ не JSON)'],
  ['an error page', 200, page(502, '<html>'), 'HTTP 502 (ответ не JSON)'],
  ['an error for each', 40, failEachSale, 'Ошибка сервера'],
])(
  'a server that has nothing but %s for %i sales keeps the shift open for half an hour, and not for ever',
  async (_, count, answer, reject_reason) => {
    await saveSales(1, count);
    till.answers['sync-sales'] = answer;
    expect(await runUploads(5 * UPLOADS_PER_MINUTE)).toBeLessThan(5);
    // The line is away, and the trouble there again.
    vi.advanceTimersByTime(5 * 3_600_000);
    await runUploads(20 * UPLOADS_PER_MINUTE);
    expect(await unsentCounts()).toMatchObject({ sales: count });
    expect(await till.database.getUnsyncedSales()).toContainEqual(expect.objectContaining({ reject_reason }));
    // One made just now has no longer to wait than the others.
    await saveSales(count + 1, count + 1);
    await runUploads(7 * UPLOADS_PER_MINUTE);
    expect(await unsentCounts()).toMatchObject({ sales: 0 });
    till.answers['sync-sales'] = bookAll;
    await till.handlers['force-sync-all']!();
    expect(await unsentOperationIds()).toEqual([]);
  },
);

test('a sale that is stuck takes the half hour from no later one', async () => {
  await saveSales(1, 1);
  till.answers['sync-sales'] = page(500, '');
  await runUploads(35 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 0 });
  // It goes on failing for hours, while the server takes all that is sold online.
  await runUploads(4 * 60 * UPLOADS_PER_MINUTE);
  await saveSales(2, 5);
  await runUploads(10 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 4 });
});

test('a server that fails in the middle of an upload has its half hour, too', async () => {
  await saveSales(1, 40);
  till.answers['sync-sales'] = (asked: Asked) => {
    till.answers['sync-sales'] = failEachSale;
    const { synced } = bookAll(asked);
    return { success: true, synced: synced.slice(0, 5) };
  };
  await runUploads(25 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 35 });
  await runUploads(10 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 0 });
});

test('a gateway that is slow to give up keeps the shift open for no longer', async () => {
  await saveSales(1, 5);
  till.answers['sync-sales'] = () => {
    vi.advanceTimersByTime(35_000);
    return page(504, '<html>');
  };
  await runUploads(25);
  expect(await unsentCounts()).toMatchObject({ sales: 5 });
  await runUploads(10);
  expect(await unsentCounts()).toMatchObject({ sales: 0 });
});

test.each([
  ['an error', { success: false, status: 500 }, 0],
  ['a success that names it nowhere', { success: true, synced: [] }, 0],
  ['a refusal of this time', { success: true, errors: [{ local_id: 1, error: 'занято' }] }, 0],
  ['an ended session', { success: false, status: 401 }, 1],
  ['too many requests', page(429, ''), 1],
  ['a lost line', 'cut', 1],
])('a single sale that always meets %s', async (_, answer, waits) => {
  await saveSales(1, 1);
  till.answers['sync-sales'] = answer;
  // The cashier wants to close her shift, and presses again and again: that is one trouble, and not three.
  for (const _press of [1, 2, 3, 4]) await till.handlers['force-sync-all']!();
  expect(await unsentCounts()).toMatchObject({ sales: 1 });
  await runUploads(25 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 1 });
  await runUploads(10 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: waits });
  // Whoever takes the till to another shop hears of it all the same.
  const left = await till.handlers['save-connection']!('https://market.test', 'market', 'token', 1);
  expect(left).toMatchObject({ success: false, error: expect.stringContaining('продажи — 1.') });
  expect(await unsentOperationIds()).toEqual(['OP-1']);
});

test('sales refused for good keep the shift open while the cause may still be removed, but not for ever', async () => {
  await saveSales(1, 5);
  till.answers['sync-sales'] = (asked: Asked) => {
    const errors = sentRows(asked).map(({ local_id }) => ({
      local_id,
      error: 'Кассир удалён',
      retry: 'rare',
    }));
    return { success: true, errors };
  };
  const forceSyncAll = till.handlers['force-sync-all']!;
  await runUploads(2, forceSyncAll);
  expect(await unsentCounts()).toMatchObject({ sales: 5 });
  await runUploads(1, forceSyncAll);
  expect(await unsentCounts()).toMatchObject({ sales: 0 });
  expect(await till.database.getUnsyncedSales()).toMatchObject(
    Array(5).fill({ reject_reason: 'Кассир удалён' }),
  );
});

test.each([
  ['first sixteen', 1, 16],
  ['last four', 37, 40],
])(
  'the %s of forty sales that the server never takes hide no other one for long, nor keep the shift open',
  async (_, from, to) => {
    await saveSales(1, 40);
    const odd = Array.from({ length: to - from + 1 }, (_, at) => `OP-${from + at}`);
    till.answers['sync-sales'] = failOnRecords(odd, page(500, ''));
    expect(await runUploads(20)).toBeLessThan(45);
    expect(await unsentOperationIds()).toEqual(odd);
    await runUploads(60);
    expect(await unsentCounts()).toMatchObject({ sales: 0 });
  },
);

test('a refund that the server never takes holds up neither the others nor the shift', async () => {
  for (const local_id of ['REF-1', 'REF-2', 'REF-3'])
    await till.database.saveRefundWithStock({ local_id, items: [] });
  till.answers['sync-refunds'] = failOnRecords(['REF-2'], page(500, ''));
  await runUploads(25 * UPLOADS_PER_MINUTE, till.uploads.syncOfflineRefunds);
  expect(await unsentCounts()).toMatchObject({ refunds: 1 });
  await runUploads(10 * UPLOADS_PER_MINUTE, till.uploads.syncOfflineRefunds);
  expect(await unsentCounts()).toMatchObject({ refunds: 0 });
  expect(await till.database.getUnsyncedRefunds()).toMatchObject([
    { local_id: 'REF-2', reject_reason: 'HTTP 500 (ответ не JSON)' },
  ]);
  till.answers['sync-refunds'] = bookAll;
  await runUploads(11, till.uploads.syncOfflineRefunds);
  expect(await till.database.getUnsyncedRefunds()).toEqual([]);
});

test('a repayment that the shop refuses keeps no shift open for another one, over which it always fails', async () => {
  const payment = { amount: 400, payment_method: 'cash', cashier_id: 7, created_at: '2026-12-26T10:00:00Z' };
  for (const customer_id of [1, 2]) await till.database.saveOfflineDebtPayment({ ...payment, customer_id });
  till.answers['sync-debt-payment'] = ({ body }: Asked) =>
    body.customer_id === 1 ? { success: false, error: 'Клиент не найден' } : page(500, '');
  await runUploads(25 * UPLOADS_PER_MINUTE, till.uploads.syncDebtPaymentsToServer);
  expect(await unsentCounts()).toMatchObject({ debt_payments: 1 });
  await runUploads(10 * UPLOADS_PER_MINUTE, till.uploads.syncDebtPaymentsToServer);
  expect(await unsentCounts()).toMatchObject({ debt_payments: 0 });
});

test('the notes on many sales leave the database to whoever sells, and are made once', async () => {
  await saveSales(1, 500);
  till.answers['sync-sales'] = failEachSale;
  const sizes: number[] = [];
  const { markNotTaken } = till.database;
  till.database.markNotTaken = (queue, answers) => {
    sizes.push(answers.length);
    return markNotTaken(queue, answers);
  };
  await runUploads(3);
  expect(sizes).toEqual([200, 200, 100]);
});

test('the refund of a sale that the server never takes keeps no shift open either', async () => {
  await saveSales(1, 1);
  const original_receipt = someSale(1).receipt_number;
  await till.database.saveRefundWithStock({ local_id: 'REF-1', items: [], original_receipt });
  till.answers['sync-sales'] = page(500, '');
  await runUploads(25 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 1, refunds: 1 });
  await runUploads(10 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 0, refunds: 0 });
  // Who closes the shift is told of both.
  expect(await till.database.getOfflineRefunds()).toMatchObject([{ rejected_for_good: true }]);
});
