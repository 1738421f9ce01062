/**
 * If the server answers but never books a certain record, the other records must still be sent, and the shift
 * must be able to close.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Asked, createTestTill, page, someSale, type TestTill } from '../test-till.ts';
import { createUploads } from './uploads.ts';

/**
 * The runs stand in for the schedule, so this step and `UPLOADS_PER_MINUTE` must agree: 60,000 /
 * 30,000 = 2.
 */
const UPLOAD_INTERVAL_MS = 30_000;

let till: TestTill;
beforeEach(async () => {
  // Only the clocks are faked, so time stands still until a test advances it, while real timers
  // such as `setTimeout` go on working. This must come before the till is created, or the till
  // would start on the real time.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  till = await createTestTill();
});
afterEach(async () => {
  await till.close();
  vi.useRealTimers();
});

/**
 * Sales and refunds travel as lists under different names. A repayment is sent alone with its
 * fields directly in the body, so this helper does not work for it.
 */
const sentRows = ({ body }: Asked): { local_id: unknown; operation_id: string }[] =>
  body.sales ?? body.refunds;
const bookAll = (asked: Asked) => {
  // The upload marks a record only if the answer names it, so each row of the request gets an
  // entry. The numbers begin at 100 again for each request and are not unique within a test.
  const synced = sentRows(asked).map(({ local_id }, at) => ({ local_id, server_id: 100 + at }));
  return { success: true, synced, synced_count: synced.length };
};
/** Answers with `failure` to each request that contains one of these records, and books all others. */
const failOnRecords =
  (names: unknown[], failure: unknown) =>
  (asked: Asked): unknown =>
    sentRows(asked).some((row) => names.includes(row.operation_id ?? row.local_id))
      ? failure
      : bookAll(asked);

/**
 * Both ends are included: `saveSales(41, 41)` saves one sale.
 */
async function saveSales(from: number, to: number): Promise<void> {
  await till.database.beginSaveBatch();
  for (let number = from; number <= to; number++) await till.database.saveSaleWithStock(someSale(number));
  await till.database.endSaveBatch();
}

/**
 * Runs the upload every 30 seconds, as the schedule does. Returns the largest number of requests in one run.
 */
async function runUploads(
  count: number,
  upload: () => unknown = till.uploads.syncOfflineSales,
): Promise<number> {
  let mostRequests = 0;
  for (let run = 0; run < count; run++) {
    // `till.asked` grows during the whole test, so the requests of one run are the difference
    // before and after it.
    const before = till.asked.length;
    await upload();
    mostRequests = Math.max(mostRequests, till.asked.length - before);
    // The clock moves after each run, the last one included. Ten runs therefore cover five
    // minutes, and the next call starts a full interval after the last upload.
    vi.advanceTimersByTime(UPLOAD_INTERVAL_MS);
  }
  return mostRequests;
}
/**
 * The queue also holds the stuck sales. The counts below leave them out, so a sale can be missing
 * there and still be unsent here.
 */
const unsentOperationIds = async () =>
  (await till.database.getUnsyncedSales()).map((sale) => sale.operation_id);
const unsentCounts = () => till.database.getAllUnsyncedCounts();

// The long error shows that a reason is cut to 200 characters: "HTTP 500: " has 10, "KeyError "
// has 9, and 181 of the 900 x remain.
test.each([
  ['a filter', page(403, '<html><script>'), 'HTTP 403 (ответ не JSON)'],
  ['a limit of size', page(413, ''), 'HTTP 413 (ответ не JSON)'],
  [
    'a crash',
    { success: false, status: 500, error: `KeyError ${'x'.repeat(900)}` },
    /^HTTP 500: KeyError x{181}$/,
  ],
])(
  '%s stops one sale of forty: the others are sent immediately, and the shift can close without this one',
  async (_, no, reason) => {
    await saveSales(1, 40);
    till.answers['sync-sales'] = failOnRecords(['OP-7'], no);
    expect(await till.uploads.syncOfflineSales()).toMatchObject({ success: true, synced: 39, errors: 1 });
    // Asking for each sale alone would take 40 requests. Halving 40 down to 20, 10, 5, 3, 2 and 1
    // takes about two requests a step, which stays well below 20.
    expect(till.asked.length).toBeLessThan(20);
    expect(await unsentOperationIds()).toEqual(['OP-7']);
    // The next try may succeed, so the shift still waits for this sale.
    expect(await unsentCounts()).toMatchObject({ sales: 1 });

    vi.advanceTimersByTime(UPLOAD_INTERVAL_MS);
    // The server books the next sales. So the failures are caused by this one sale.
    for (const next of [41, 42, 43]) {
      // Each run needs a fresh sale. With OP-7 alone in the queue, nothing would be booked beside
      // it, and its failures could as well be trouble of the server.
      await saveSales(next, next);
      await runUploads(1);
    }
    expect(await unsentCounts()).toMatchObject({ sales: 0, total: 0 });
    const reject_reason = typeof reason === 'string' ? reason : expect.stringMatching(reason);
    expect(await till.database.getUnsyncedSales()).toMatchObject([
      { reject_reason, rejected_for_good: true },
    ]);
    // The sale is still in the queue, but its next try lies ahead, so an upload would have nothing
    // to send now.
    expect(await till.uploads.getSendableUnsyncedSalesCount()).toBe(0);

    // The sale is still sent from time to time, without the till's notes about it.
    till.answers['sync-sales'] = bookAll;
    // The last of these eleven runs starts five minutes after the first, so the retry delay of a
    // stuck sale must be over by then.
    await runUploads(11);
    expect(await unsentOperationIds()).toEqual([]);
    // The first request left before any failure was noted, so it shows the plain fields. Comparing
    // the key lists also compares their order.
    expect(Object.keys(till.asked.at(-1)!.body.sales[0])).toEqual(Object.keys(till.asked[0]!.body.sales[0]));
  },
);

const UPLOADS_PER_MINUTE = 2;
/** The answer of a server whose database fails. It has an error for each sale, but refuses none. */
const failEachSale = (asked: Asked) => ({
  success: true,
  errors: sentRows(asked).map(({ local_id }) => ({ local_id, error: 'Ошибка сервера' })),
});

test.each([
  ['an error page', 2, page(502, '<html>'), 'HTTP 502 (ответ не JSON)'],
  ['an error page', 200, page(502, '<html>'), 'HTTP 502 (ответ не JSON)'],
  ['an error for each', 40, failEachSale, 'Ошибка сервера'],
])(
  'if the server answers only %s for %i sales, the shift waits for them for half an hour, but not for ever',
  async (_, count, answer, reject_reason) => {
    await saveSales(1, count);
    till.answers['sync-sales'] = answer;
    // At most four requests a run, for 200 sales as for 2: a server that books nothing is not
    // asked about each sale.
    expect(await runUploads(5 * UPLOADS_PER_MINUTE)).toBeLessThan(5);
    // The till is offline for five hours. After that, the server still fails.
    vi.advanceTimersByTime(5 * 3_600_000);
    // With the five minutes before, uploads have now failed for 25 minutes. If the five offline
    // hours counted, the sales would already be given up.
    await runUploads(20 * UPLOADS_PER_MINUTE);
    expect(await unsentCounts()).toMatchObject({ sales: count });
    expect(await till.database.getUnsyncedSales()).toContainEqual(expect.objectContaining({ reject_reason }));
    // The half hour is over for all sales together, so the shift does not wait longer for a later sale.
    await saveSales(count + 1, count + 1);
    // This makes 32 minutes in all, but only 7 for the sale saved last. It is released with the
    // others.
    await runUploads(7 * UPLOADS_PER_MINUTE);
    expect(await unsentCounts()).toMatchObject({ sales: 0 });
    till.answers['sync-sales'] = bookAll;
    await till.handlers['force-sync-all']!();
    expect(await unsentOperationIds()).toEqual([]);
  },
);

test('the half hour goes on after a restart, and the hours between do not count', async () => {
  await saveSales(1, 2);
  till.answers['sync-sales'] = page(502, '<html>');
  const restartAndUpload = async () => {
    // Each start builds new uploads on the same till, so what was kept only in memory is gone and
    // the stored notes must carry the time on.
    vi.advanceTimersByTime(5 * 3_600_000);
    await runUploads(8 * UPLOADS_PER_MINUTE, createUploads(till.host).syncOfflineSales);
  };
  // Three starts of 8 minutes make 24, still under the half hour. The fourth makes 32.
  for (const _start of [1, 2, 3]) await restartAndUpload();
  expect(await unsentCounts()).toMatchObject({ sales: 2 });
  await restartAndUpload();
  expect(await unsentCounts()).toMatchObject({ sales: 0 });

  // After the server has booked a sale, it has half an hour again.
  till.answers['sync-sales'] = bookAll;
  await restartAndUpload();
  await saveSales(3, 4);
  till.answers['sync-sales'] = page(502, '<html>');
  // Only 8 minutes of failures for the new sales. If the earlier 32 still counted, the shift would
  // no longer wait for them.
  await restartAndUpload();
  expect(await unsentCounts()).toMatchObject({ sales: 2 });
});

test('after one sale has been stuck for hours, the shift still waits for later sales', async () => {
  await saveSales(1, 1);
  till.answers['sync-sales'] = page(500, '');
  await runUploads(35 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 0 });
  // The stuck sale fails for hours. This does not count as trouble of the server, so the shift waits half an
  // hour for later sales, too.
  await runUploads(4 * 60 * UPLOADS_PER_MINUTE);
  await saveSales(2, 5);
  // The new sales have failed for only 10 minutes. The expected 4 are these alone, as the stuck
  // sale is no longer counted.
  await runUploads(10 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 4 });
});

test('if the server begins to fail in the middle of an upload, it also has half an hour to recover', async () => {
  await saveSales(1, 40);
  // The first request replaces this answer, so it alone books anything, and only its first five
  // sales. The other 35 are named nowhere in it and fail from then on.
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

test('if a gateway needs long for each error, the shift does not wait longer', async () => {
  await saveSales(1, 5);
  till.answers['sync-sales'] = () => {
    // A run with one slow request takes 35 + 30 = 65 seconds, so 25 runs last about 27 minutes and
    // 35 runs about 38. Counting only the intervals, 35 runs would be 17.5 minutes, and the shift
    // would wait on.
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
])(
  'a single sale always gets %s: the shift waits half an hour, and longer only if no answer was about the sale',
  async (_, answer, waits) => {
    await saveSales(1, 1);
    till.answers['sync-sales'] = answer;
    // The cashier tries to close the shift four times in a row. These failures count as one, so the sale is
    // not stuck yet.
    for (const _press of [1, 2, 3, 4]) await till.handlers['force-sync-all']!();
    expect(await unsentCounts()).toMatchObject({ sales: 1 });
    await runUploads(25 * UPLOADS_PER_MINUTE);
    expect(await unsentCounts()).toMatchObject({ sales: 1 });
    await runUploads(10 * UPLOADS_PER_MINUTE);
    // After 35 minutes the sale is given up if the answers were about it. An ended session, a
    // limit on requests or a lost line says nothing about the sale, so these leave it counted.
    expect(await unsentCounts()).toMatchObject({ sales: waits });
    // In any case, the till warns about this unsent sale before it is paired with another shop.
    const left = await till.handlers['save-connection']!('https://market.test', 'market', 'token', 1);
    expect(left).toMatchObject({ success: false, error: expect.stringContaining('продажи — 1.') });
    expect(await unsentOperationIds()).toEqual(['OP-1']);
  },
);

test('the shift waits for refused sales until the third refusal, because the cause may still be removed', async () => {
  await saveSales(1, 5);
  till.answers['sync-sales'] = (asked: Asked) => {
    // `retry: 'rare'` makes this a refusal. The same entry without it is an ordinary failure, for
    // which the shift waits half an hour.
    const errors = sentRows(asked).map(({ local_id }) => ({
      local_id,
      error: 'Кассир удалён',
      retry: 'rare',
    }));
    return { success: true, errors };
  };
  // A scheduled upload leaves out sales whose next try lies ahead. The forced one asks again in
  // each run, so three runs bring three refusals.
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
  'if the server never books the %s of forty sales, the others are soon sent and the shift can close',
  async (_, from, to) => {
    await saveSales(1, 40);
    // From 37 to 40 this gives 40 - 37 + 1 = 4 names, OP-37 to OP-40, in the order of the queue,
    // which the comparison below also checks.
    const odd = Array.from({ length: to - from + 1 }, (_, at) => `OP-${from + at}`);
    till.answers['sync-sales'] = failOnRecords(odd, page(500, ''));
    expect(await runUploads(20)).toBeLessThan(45);
    expect(await unsentOperationIds()).toEqual(odd);
    await runUploads(60);
    expect(await unsentCounts()).toMatchObject({ sales: 0 });
  },
);

test('if the server never books a refund, the other refunds are still sent and the shift can close', async () => {
  for (const local_id of ['REF-1', 'REF-2', 'REF-3'])
    await till.database.saveRefundWithStock({ local_id, items: [] });
  // Refunds have no `operation_id`, so the helper finds them by `local_id`.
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

test('the shift waits for a refund only until the server has named an error for it three times', async () => {
  await till.database.saveRefundWithStock({ local_id: 'REF-1', items: [] });
  const errors = [{ local_id: 'REF-1', error: 'По этому чеку уже оформлен возврат' }];
  till.answers['sync-refunds'] = { success: true, synced: [], errors };
  await runUploads(2, till.uploads.syncOfflineRefunds);
  expect(await unsentCounts()).toMatchObject({ refunds: 1 });
  // The third run comes after only one minute, so it is the number of named errors that ends the
  // wait here, not the half hour. The refund itself stays unsent.
  await runUploads(1, till.uploads.syncOfflineRefunds);
  expect(await unsentCounts()).toMatchObject({ refunds: 0, unsent: 1 });
});

test('the shift waits half an hour for a failing repayment, also if the server has refused another one', async () => {
  const payment = { amount: 400, payment_method: 'cash', cashier_id: 7, created_at: '2026-12-26T10:00:00Z' };
  for (const customer_id of [1, 2]) await till.database.saveOfflineDebtPayment({ ...payment, customer_id });
  // The first customer gets a refusal without an HTTP error, the second a crash of the server.
  // After 25 minutes only the second repayment is still counted.
  till.answers['sync-debt-payment'] = ({ body }: Asked) =>
    body.customer_id === 1 ? { success: false, error: 'Клиент не найден' } : page(500, '');
  await runUploads(25 * UPLOADS_PER_MINUTE, till.uploads.syncDebtPaymentsToServer);
  expect(await unsentCounts()).toMatchObject({ debt_payments: 1 });
  await runUploads(10 * UPLOADS_PER_MINUTE, till.uploads.syncDebtPaymentsToServer);
  expect(await unsentCounts()).toMatchObject({ debt_payments: 0 });
});

test('the notes about many unbooked sales are written in portions and only once', async () => {
  await saveSales(1, 500);
  till.answers['sync-sales'] = failEachSale;
  const sizes: number[] = [];
  // The original function is called without its object, so the wrapper works only while
  // `markNotTaken` does not use `this`.
  const { markNotTaken } = till.database;
  till.database.markNotTaken = (queue, answers) => {
    sizes.push(answers.length);
    return markNotTaken(queue, answers);
  };
  await runUploads(3);
  // These three portions make up the 500 sales of the first run. The two later runs bring the same
  // reasons and write nothing, otherwise the list would be longer.
  expect(sizes).toEqual([200, 200, 100]);
});

test('the shift can also close without the refund of a stuck sale', async () => {
  await saveSales(1, 1);
  // The receipt number ties the refund to its sale, so `someSale(1)` must give the same number at
  // each call.
  const original_receipt = someSale(1).receipt_number;
  await till.database.saveRefundWithStock({ local_id: 'REF-1', items: [], original_receipt });
  till.answers['sync-sales'] = page(500, '');
  await runUploads(25 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 1, refunds: 1 });
  // Only sales are uploaded here and the refund is never sent. It stops holding the shift because
  // its sale is stuck, not through failures of its own.
  await runUploads(10 * UPLOADS_PER_MINUTE);
  expect(await unsentCounts()).toMatchObject({ sales: 0, refunds: 0 });
  // The refund is marked as stuck, too. So the cashier who closes the shift is told about it.
  expect(await till.database.getOfflineRefunds()).toMatchObject([{ rejected_for_good: true }]);
});
