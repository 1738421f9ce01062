/*
 * Runs the uploads of a test till against scripted server answers, and checks what stays in its
 * database, what each call returns and what telemetry gets. A test first saves records, then puts
 * an answer, a function or a promise into `till.answers` under the endpoint's name, and then
 * starts an upload. The requests collect in `till.asked` and the telemetry in `till.events()`,
 * both in order, so later checks in a test also count what its earlier uploads did. Tests about
 * waiting replace `performance.now` and must restore it before they rely on real time again.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { type Asked, createTestTill, page, someSale, type TestTill } from '../test-till.ts';

/**
 * Some tests name rows by the literal ids 1 and 2. This works because each test begins with a new
 * till whose database has no earlier sales.
 */
let till: TestTill;
beforeEach(async () => {
  till = await createTestTill();
});
afterEach(() => till.close());

/**
 * Books every row of the request, whether it holds sales or refunds. Server ids follow the
 * position in the request, so the first row gets 100 and the second 101.
 */
const bookAll = ({ body }: Asked) => {
  const rows: { local_id: unknown }[] = body.sales ?? body.refunds;
  const synced = rows.map(({ local_id }, at) => ({ local_id, server_id: 100 + at }));
  return { success: true, synced, synced_count: synced.length };
};

/**
 * Saves one sale after the other, so the returned local ids are in the order of the numbers. A
 * number can be recognised later in the sale: number 3 has the operation id `OP-3` and the receipt
 * `R-3`.
 */
async function saveSales(...numbers: number[]): Promise<number[]> {
  const ids: number[] = [];
  for (const number of numbers) {
    ids.push((await till.database.saveSaleWithStock(someSale(number))).local_id!);
  }
  return ids;
}

describe('sales', () => {
  test('booked sales are marked as sent; a refused sale keeps the reason and is sent again after an hour', async () => {
    const [first, second, third] = await saveSales(1, 2, 3);
    // The text has 15 × 30 = 450 characters, longer than both limits. The database must keep the
    // first 300, and telemetry the first 200.
    const reason = 'Касса закрыта. '.repeat(30);
    till.answers['sync-sales'] = {
      success: true,
      synced: [
        { local_id: first, server_id: 11 },
        { local_id: second, server_id: 12 },
      ],
      synced_count: 2,
      errors: [{ local_id: third, error: reason, retry: 'rare' }],
      errors_count: 1,
    };
    expect(await till.uploads.syncOfflineSales()).toMatchObject({
      success: true,
      synced: 2,
      errors: 1,
      deferred: 0,
      errorDetails: [{ local_id: third }],
    });
    const left = await till.database.getUnsyncedSales();
    expect(left).toMatchObject([{ local_id: third, reject_reason: reason.slice(0, 300) }]);
    expect(till.events()).toMatchObject([
      { stage: 'offline_sales_rejected', receipt: 'R-3', error: reason.slice(0, 200), retry: 'rare' },
    ]);

    // The refused sale is still unsent, but its hour has not passed. It is counted as deferred,
    // and no second request goes out.
    expect(await till.uploads.syncOfflineSales()).toEqual({ success: true, synced: 0, deferred: 1 });
    expect(await till.uploads.getSendableUnsyncedSalesCount()).toBe(0);
    expect(till.asked).toHaveLength(1);

    // Waiting times are measured with `performance.now`, so a fixed value one hour ahead ends the
    // wait at once.
    const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 3_600_000);
    expect(await till.uploads.getSendableUnsyncedSalesCount()).toBe(1);
    await till.uploads.syncOfflineSales();
    // With the real clock back, no hour has passed since the second refusal. The next request can
    // therefore only come from the forced upload.
    now.mockRestore();

    // The sale was refused again. If the cashier asks for an upload or closes the shift, it is sent without
    // waiting an hour.
    await till.handlers['force-sync-all']();
    // The three requests are the first upload, the one after an hour, and the forced one.
    expect(till.askedFor('sync-sales')).toHaveLength(3);
    till.answers['sync-sales'] = bookAll;
    await till.handlers['sync-offline-sales']();
    expect(await till.database.getUnsyncedCount()).toBe(0);
    const [sent] = till.asked.at(-1)!.body.sales;
    expect(sent).toMatchObject({ operation_id: 'OP-3', local_id: third });
    // The stored row has a reject reason by now. Such notes belong to the till and must not travel
    // with the record.
    expect(sent).not.toHaveProperty('reject_reason');
    expect(till.asked.at(-1)!.headers).toMatchObject({ 'x-shop-code': 'corner', 'x-store-id': '1' });
  });

  test('an answer counts only for the sales of its request, whether it names them by a number or by a text', async () => {
    await saveSales(1, 2);
    till.answers['sync-sales'] = async () => {
      // Sale 3 is saved while the request is on its way, so it was not part of the request.
      await saveSales(3);
      // `null` matches no row, and the text '1' matches the numeric id 1. The entry for id 3 must
      // be ignored: if it were accepted, a sale that was never sent would be marked as booked.
      const synced = [null, { local_id: '1', server_id: 11 }, { local_id: 3, server_id: 13 }];
      return { success: true, synced, errors: [{ local_id: '2', error: 'Нет кассы', retry: 'rare' }] };
    };
    await till.uploads.syncOfflineSales();
    expect(await till.database.getUnsyncedSales()).toMatchObject([
      { operation_id: 'OP-2', reject_reason: 'Нет кассы' },
      { operation_id: 'OP-3' },
    ]);
    // Sale 2 was refused and waits for its hour, so only sale 3 can be sent now.
    expect(await till.uploads.getSendableUnsyncedSalesCount()).toBe(1);
    expect(till.events()).toMatchObject([{ receipt: 'R-2' }]);
  });

  test('a late answer does not change sales with the same ids in the database of another shop', async () => {
    await saveSales(1, 2);
    till.answers['sync-sales'] = async () => {
      // The shop changes while the upload still waits for its answer. In the other shop's
      // database, sales 8 and 9 get the ids 1 and 2 again, so the ids alone cannot show which shop
      // an answer belongs to.
      await till.database.close();
      till.config.save({ ...till.config.load(), shop_code: 'market' });
      await saveSales(8, 9);
      return {
        success: true,
        synced: [{ local_id: 1, server_id: 11 }],
        errors: [{ local_id: 2, retry: 'rare' }],
      };
    };
    await till.uploads.syncOfflineSales();
    expect(await till.database.getUnsyncedSales()).toMatchObject([
      { local_id: 1 },
      { local_id: 2, reject_reason: null },
    ]);
    // Both sales can be sent at once, so the refusal of id 2 has not started a waiting time for
    // the other shop's sale either.
    expect(await till.uploads.getSendableUnsyncedSalesCount()).toBe(2);
  });

  test('an unreadable sale is not sent, and is reported as soon as a page can pass the report on', async () => {
    // `JSON.stringify` uses the result of `toJSON`, so a plain text is stored in place of the
    // sale.
    await till.database.saveSaleWithStock(someSale(1, { toJSON: () => 'no record' }));
    await saveSales(2);
    till.answers['sync-sales'] = bookAll;
    expect(await till.uploads.syncOfflineSales()).toMatchObject({ success: true, synced: 1 });
    expect(await till.database.getUnsyncedCount()).toBe(0);
    // No page can pass the report on yet. The note about the unreadable sale must stay in the
    // database, because reading it also clears it.
    expect(till.events()).toEqual([]);
    till.shown.url = 'https://shop.test/pos';
    await till.uploads.syncOfflineSales();
    // The second upload finds the note already cleared, so the sale is reported once and not with
    // every upload.
    await till.uploads.syncOfflineSales();
    expect(till.events()).toMatchObject([{ stage: 'unreadable_records', sales: [1] }]);
  });

  test('a sale that got an error but was not refused can be sent again immediately', async () => {
    const [only] = await saveSales(1);
    // Without `retry: 'rare'`, the error is not a refusal, and `retryDelayOf` gives a delay of 0.
    till.answers['sync-sales'] = { success: true, errors: [{ local_id: only, error: 'занято' }] };
    await till.uploads.syncOfflineSales();
    expect(await till.uploads.getSendableUnsyncedSalesCount()).toBe(1);
  });

  // The last case names the sale as booked, but `success: 1` is not accepted as a success, so its
  // list must not be used. It has neither `error` nor `detail`, which leaves only the status as
  // the error text.
  test.each([
    ['an error page', page(502, '<html>Bad Gateway</html>'), 'HTTP 502 (ответ не JSON)'],
    ['a refusal', { success: false, error: 'База занята' }, 'HTTP 200: База занята'],
    ['a framework error', { status: 422, detail: [{ loc: 'sales' }] }, 'HTTP 422: [{"loc":"sales"}]'],
    ['a success of another kind', { success: 1, synced: [{ local_id: 1, server_id: 9 }] }, 'HTTP 200'],
  ])('after %s, no sale is marked as sent and the upload has failed', async (_name, answer, error) => {
    await saveSales(1);
    till.answers['sync-sales'] = answer;
    expect(await till.uploads.syncOfflineSales()).toEqual({ success: false, error });
    // `uploadQueue` sends no telemetry of its own for an `UnbookedError`. A second event for the
    // same failure would break this exact comparison.
    expect(till.events()).toEqual([
      { stage: 'offline_sales_bad_response', endpoint: '/api/cashier-app/sync-sales', error, sales: 1 },
    ]);
    expect(await till.database.getUnsyncedCount()).toBe(1);
  });

  test('after a lost answer or a failed mark, the same sales are sent again with the same operation ids', async () => {
    await saveSales(1, 2);
    till.answers['sync-sales'] = 'cut';
    expect((await till.uploads.syncOfflineSales()).success).toBe(false);
    expect(till.events()).toMatchObject([{ stage: 'offline_sales' }]);

    till.answers['sync-sales'] = bookAll;
    // The server has booked both sales, but the till fails to mark them. It cannot tell this from
    // a lost answer, so it must send them again.
    till.breakOnce('markSaleSynced');
    expect(await till.uploads.syncOfflineSales()).toMatchObject({ success: false });

    expect(await till.uploads.syncOfflineSales()).toMatchObject({ success: true, synced: 2 });
    expect(await till.database.getUnsyncedCount()).toBe(0);
    const sent = till.asked.map(({ body }) =>
      body.sales.map((sale: { operation_id: string }) => sale.operation_id),
    );
    // The operation ids must not change between attempts, because they are what identifies a sale
    // that the server may already have booked.
    expect(sent).toEqual([
      ['OP-1', 'OP-2'],
      ['OP-1', 'OP-2'],
      ['OP-1', 'OP-2'],
    ]);
  });

  test('many sales are sent in portions, and after a lost connection only the rest is sent again', async () => {
    await till.database.beginSaveBatch();
    for (let number = 1; number <= 600; number++) await till.database.saveOfflineSale(someSale(number));
    await till.database.endSaveBatch();
    // The request is already in `till.asked` when its answer is made, so the second portion is the
    // one that is cut. The first 250 sales are booked, and 600 − 250 = 350 remain.
    till.answers['sync-sales'] = (question: Asked) => (till.asked.length === 2 ? 'cut' : bookAll(question));
    expect(await till.uploads.syncOfflineSales()).toMatchObject({ success: false });
    expect(await till.database.getUnsyncedCount()).toBe(350);

    // On a slow connection, an upload leaves the rest of the queue to the next one, so that nobody waits too
    // long.
    let now = performance.now();
    vi.spyOn(performance, 'now').mockImplementation(() => now);
    till.answers['sync-sales'] = (question: Asked) => {
      // Time moves only here, so one answer takes 31 seconds. That is enough to end the upload
      // after a single portion: 250 of the 350 sales go now, and 100 with the next call.
      now += 31_000;
      return bookAll(question);
    };
    expect(await till.uploads.syncOfflineSales()).toMatchObject({ success: true, synced: 250, errors: 0 });
    expect(await till.uploads.syncOfflineSales()).toMatchObject({ success: true, synced: 100 });
    vi.restoreAllMocks();
    expect(await till.database.getUnsyncedCount()).toBe(0);
    // The second and third requests have the same size because the cut portion was not booked and
    // is sent again.
    expect(till.asked.map(({ body }) => body.sales.length)).toEqual([250, 250, 250, 100]);
  });

  test.each([
    ['the connection ends', 'cut'],
    ['a gateway answers', page(504, '<html>Gateway Time-out')],
  ])(
    'if the server is too slow for all sales, and %s, the next uploads send fewer at a time',
    async (_, slowAnswer) => {
      await till.database.beginSaveBatch();
      for (let number = 1; number <= 100; number++) await till.database.saveOfflineSale(someSale(number));
      await till.database.endSaveBatch();
      let now = performance.now();
      vi.spyOn(performance, 'now').mockImplementation(() => now);
      till.answers['sync-sales'] = (question: Asked) => {
        // A request with more than 20 sales costs a minute and books nothing. Smaller ones take no
        // time on this clock. 100 sales need at least five requests of 20, but there are only four
        // runs, so a run must also go on with further portions once they are small enough.
        if (question.body.sales.length <= 20) return bookAll(question);
        now += 60_000;
        return slowAnswer;
      };
      for (let run = 1; run <= 4; run++) await till.uploads.syncOfflineSales();
      vi.restoreAllMocks();
      expect(await till.database.getUnsyncedCount()).toBe(0);
    },
  );

  test('only one upload runs at a time, and an upload that is aborted by going offline reports no error', async () => {
    await saveSales(1);
    // This promise never settles, so the first upload stays open until it is aborted.
    till.answers['sync-sales'] = new Promise(() => {});
    const first = till.uploads.syncOfflineSales();
    const second = await till.uploads.syncOfflineSales();
    // A second call for sales fails at once. It does not share the result of the running upload,
    // as the repayments do.
    expect(second).toEqual({ success: false, error: 'Синхронизация уже выполняется' });
    // The abort reaches only requests that are under way, so the test waits until the request has
    // gone out.
    await expect.poll(() => till.asked).toHaveLength(1);
    till.http.abortInflightRequests('переход в оффлайн');
    expect(await first).toMatchObject({ success: false });
    expect(till.events()).toEqual([]);
    // The flag must be released after an abort too, or later uploads would be turned away as
    // already running.
    expect(till.state.syncInProgress).toBe(false);
  });
});

test('booked refunds are marked as sent by their `local_id`, and the others stay unsent', async () => {
  const refund = { items: [{ product_id: 1, quantity: 1 }], total: 200, original_receipt: 'R-1' };
  for (const local_id of ['REF-1', 'REF-2']) {
    await till.database.saveRefundWithStock({ ...refund, local_id, created_at: '2026-12-26T10:00:00Z' });
  }
  till.answers['sync-refunds'] = page(502, '<html>');
  expect(await till.uploads.syncOfflineRefunds()).toEqual({
    success: false,
    error: 'HTTP 502 (ответ не JSON)',
  });

  till.answers['sync-refunds'] = {
    success: true,
    synced: [{ local_id: 'REF-1', server_id: 7 }],
    synced_count: 1,
    errors: [{ local_id: 'REF-2', error: 'Чек ещё не получен' }],
    errors_count: 1,
  };
  // The spy is set after the failed upload, so the call it sees belongs to the upload that booked
  // `REF-1`.
  const dropMarks = vi.spyOn(till.sync, 'refMarksDropMoney');
  expect(await till.uploads.syncOfflineRefunds()).toMatchObject({ success: true, synced: 1, errors: 1 });
  // The refund may have changed debts and bonuses on the server, so the till must download these lists again.
  expect(dropMarks).toHaveBeenCalled();
  expect(await till.database.getUnsyncedRefunds()).toMatchObject([{ local_id: 'REF-2' }]);
});

test('a refund is sent only after its sale, and then contains the server’s id of this sale', async () => {
  await saveSales(1);
  await till.database.saveRefundWithStock({
    local_id: 'REF-1',
    items: [],
    original_receipt: someSale(1).receipt_number,
  });
  const sent: unknown[] = [];
  till.answers['sync-sales'] = page(502, '<html>');
  till.answers['sync-refunds'] = (asked: Asked) => {
    sent.push(...asked.body.refunds);
    return bookAll(asked);
  };
  await till.uploads.uploadAll();
  // A failed sales queue does not stop `uploadAll`, so the refunds queue has run as well. It held
  // the refund back itself, because the sale has no server id yet.
  expect(sent).toEqual([]);

  till.answers['sync-sales'] = bookAll;
  await till.uploads.uploadAll();
  // 100 is the id that `bookAll` gave to the sale a moment earlier in the same round.
  expect(sent).toMatchObject([{ original_sale_id: 100 }]);
  expect(await till.database.getOfflineRefunds()).toMatchObject([{ original_sale_id: 100, synced: 1 }]);
});

test('a refused refund keeps the reason, is sent again after an hour, and does not keep the shift open', async () => {
  await till.database.saveRefundWithStock({ local_id: 'REF-1', items: [] });
  const refuseRefund = vi.fn((_: Asked) => ({
    success: true,
    errors: [{ local_id: 'REF-1', error: 'Уже был', retry: 'rare' }],
  }));
  till.answers['sync-refunds'] = refuseRefund;
  // The second upload falls within the hour after the refusal and sends nothing.
  for (const _ of [1, 2]) await till.uploads.syncOfflineRefunds();
  expect(refuseRefund).toHaveBeenCalledOnce();
  expect(await till.database.getOfflineRefunds()).toMatchObject([{ synced: 0, reject_reason: 'Уже был' }]);
  // The refund is still unsent, but a refused one is left out of these counts.
  expect(await till.database.getAllUnsyncedCounts()).toMatchObject({ refunds: 0, total: 0 });

  const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 3_600_000);
  await till.uploads.syncOfflineRefunds();
  now.mockRestore();
  expect(refuseRefund).toHaveBeenCalledTimes(2);

  // Forgetting the rejections ends the wait, so the third request goes out without another hour.
  till.uploads.forgetRejections();
  await till.uploads.syncOfflineRefunds();
  expect(refuseRefund.mock.lastCall![0].body.refunds).toEqual([{ local_id: 'REF-1', items: [] }]);
  expect(refuseRefund).toHaveBeenCalledTimes(3);
});

test('a failed repayment does not stop the next ones, but going offline does', async () => {
  const payment = { customer_id: 1, payment_method: 'cash', cashier_id: 1, cashier_name: 'Айгерим' };
  for (const amount of [100, 200, 300]) {
    const created_at = '2026-12-26T10:00:00Z';
    await till.database.saveOfflineDebtPayment({ ...payment, amount, created_at });
  }
  till.answers['sync-debt-payment'] = ({ body }: Asked) => (body.amount === 100 ? 'cut' : { success: true });
  const [one, two] = await Promise.all([
    till.uploads.syncDebtPaymentsToServer(),
    till.uploads.syncDebtPaymentsToServer(),
  ]);
  // One lost connection does not make the whole run a failure. The difference between `total` and
  // `synced` shows that one repayment is left.
  expect(one).toEqual({ success: true, synced: 2, total: 3 });
  // Both calls get the very same result object, and the three requests below show that the
  // repayments were sent once.
  expect(two).toBe(one);
  expect(till.asked.map(({ body }) => body.amount)).toEqual([100, 200, 300]);
  const [left] = await till.database.getUnsyncedDebtPayments();
  // `toEqual` treats `undefined` like a missing property, so this checks that the cashier's name
  // is not sent.
  expect(till.asked[0]!.body).toEqual({
    ...payment,
    amount: 100,
    local_id: left!.local_id,
    created_at: left!.created_at,
    cashier_name: undefined,
  });

  await till.database.saveOfflineDebtPayment({ ...payment, amount: 400, created_at: '2026-12-26T11:00:00Z' });
  till.answers['sync-debt-payment'] = new Promise(() => {});
  const cut = till.uploads.syncDebtPaymentsToServer();
  await expect.poll(() => till.asked).toHaveLength(4);
  till.http.abortInflightRequests('переход в оффлайн');
  // The unsent repayments are those of 100 and 400. The abort ends the run at the first of them,
  // so no fifth request follows.
  expect(await cut).toMatchObject({ success: false, synced: 0, total: 2 });
  expect(till.asked).toHaveLength(4);
});

test('log entries are uploaded, and those that the server names are marked as sent', async () => {
  const item = { product_id: 1, product_name: 'Хлеб', price: 200, cashier_id: 1, register_id: 2 };
  const created_at = '2026-12-26T10:00:00Z';
  for (const reason of ['ошибка', 'возврат на полку']) {
    await till.database.saveCancelledItem({ ...item, quantity: 1, reason, created_at });
  }
  await till.database.savePriceCheck({ ...item, created_at });
  // The PIN check fails, and the failed attempt is itself a log entry that must be uploaded.
  await till.database.verifyAdminPinOffline('0000', 'discount', { percent: 10 }, 1);

  till.answers['sync-cancelled-items'] = ({ body }: Asked) => ({
    success: true,
    synced_ids: [body.items[0].local_id],
    synced_count: 1,
    errors_count: 1,
  });
  expect(await till.uploads.syncCancelledItems()).toEqual({ success: true, synced: 1, errors: 1 });
  expect(await till.database.getUnsyncedCancelledItems()).toMatchObject([{ reason: 'возврат на полку' }]);

  // No answer is set for price checks, so the test server replies with a 404 page, and the entry
  // stays in the queue.
  expect(await till.uploads.syncPriceChecks()).toEqual({ success: false, error: 'HTTP 404 (ответ не JSON)' });
  expect(await till.database.getUnsyncedPriceChecks()).toHaveLength(1);

  till.answers['sync-admin-authorizations'] = ({ body }: Asked) => ({
    success: true,
    synced: [null, body.authorizations[0].local_id],
    count: 1,
  });
  till.state.isOnline = false;
  expect(await till.uploads.syncAdminAuthorizations()).toEqual({ success: false, error: 'offline' });
  till.state.isOnline = true;
  expect(await till.uploads.syncAdminAuthorizations()).toEqual({ success: true, synced: 1 });
  const [log] = till.askedFor('sync-admin-authorizations')[0]!.body.authorizations;
  expect(log).toMatchObject({ success: false, action_type: 'discount', cashier_id: 1 });
  // The queue is empty now, which counts as a success with 0 records.
  expect(await till.uploads.syncAdminAuthorizations()).toEqual({ success: true, synced: 0 });
});

test('`uploadAll` sends all queues, sales first, and stops if its check throws an error', async () => {
  const read: string[] = [];
  // Any database method now notes its name when called and returns an empty list. Every queue
  // looks empty, so the notes show just the order in which the queues are read.
  till.host.database = new Proxy(till.database, {
    get: (_, name: string) => async () => {
      read.push(name);
      return [];
    },
  });
  await till.uploads.uploadAll();
  const queues = ['Sales', 'Refunds', 'CancelledItems', 'PriceChecks', 'DebtPayments', 'AdminAuthorizations'];
  expect(read.map((name) => name.replace(/^get(Unsynced|Sendable)/, ''))).toEqual(queues);

  // The array is emptied in place because the proxy keeps writing to this same array.
  read.length = 0;
  const round = till.uploads.uploadAll(() => {
    // `before` runs ahead of each queue. It lets the sales pass while nothing has been read, and
    // throws before the refunds.
    if (read.length > 0) throw new Error('offline');
  });
  await expect(round).rejects.toThrow('offline');
  expect(read).toEqual(['getUnsyncedSales']);
});
