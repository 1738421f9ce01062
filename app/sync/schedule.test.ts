/*
 * Checks when the till's scheduled, background and fast syncs run and in which order they call the
 * other modules. Each till is built from mocks that append their names to one shared list, and the
 * tests compare this list after moving a fake clock. The tests steer a sync through the same
 * `state`, `queue` and mocks that it reads, so these objects are changed in place and not
 * replaced. A sync pauses between its steps, so a test that awaited it before advancing the clock
 * would hang.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initialHostState } from '../host.ts';
import { createFastSalesSync } from './fast-sales.ts';
import { createSchedule, type Pulls, type ScheduleHost } from './schedule.ts';

const MINUTE = 60_000;
const UPLOAD_CALLS = ['uploads'];
const LIST_CALLS = ['cashiers', 'quick', 'articles', 'customers', 'loyalty'];

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A till whose other modules only record the order in which they are called. */
function createRecordingTill() {
  // The tests empty this array with `calls.length = 0`, because the mocks hold a reference to it.
  // A newly assigned array would receive no entries.
  const calls: string[] = [];
  // `sales` can be sent now, while `heldBack` counts refused sales. The getters below read the
  // fields at each call, so a test may change them in the middle of a run. The recorded uploads do
  // not empty the queue.
  const queue = { sales: 0, heldBack: 0, refunds: [] as object[], repayments: [] as object[] };
  const recordCall = (name: string, answer: object = { success: true }) =>
    vi.fn(async (reason?: unknown): Promise<never> => {
      // A text or number argument becomes part of the entry, as in `stock periodic` or `cleanup
      // 7`. Other arguments are left out: the background sync passes a function to `uploadAll`,
      // and the entry must still be `uploads`.
      calls.push(['string', 'number'].includes(typeof reason) ? `${name} ${reason}` : name);
      return answer as never;
    });
  // With null, the periodic sync falls back to the separate downloads. This mock leaves no entry
  // in `calls`.
  const syncRefsBundle = vi.fn(async (): Promise<{ productsMark: string | null } | null> => null);
  const pulls = {
    syncRefsBundle,
    smartSyncProducts: recordCall('catalogue'),
    syncStockIfNeeded: recordCall('stock'),
    syncCashiersFromServer: recordCall('cashiers'),
    syncQuickProductsFromServer: recordCall('quick'),
    syncArticlesFromServer: recordCall('articles'),
    syncCustomersFromServer: recordCall('customers'),
    syncLoyaltyMembersFromServer: recordCall('loyalty'),
    syncBankAccountsFromServer: recordCall('bank accounts'),
    syncShiftSalesFromServer: recordCall('shift sales'),
  } satisfies Pulls;
  const state = initialHostState();
  const push = vi.fn();
  // The cast hides members that are not mocked. If the schedule starts to use another one, the
  // tests fail when they run, not in the type check.
  const host = {
    state,
    window: { push },
    time: { formatDateWithTimezone: () => '26.12.2026, 12:00:00' },
    uploads: {
      syncOfflineSales: recordCall('sales'),
      syncOfflineRefunds: recordCall('refunds'),
      syncDebtPaymentsToServer: recordCall('repayments'),
      uploadAll: recordCall('uploads'),
      getSendableUnsyncedSalesCount: async () => queue.sales,
    },
    database: {
      getUnsyncedRefunds: async () => queue.refunds,
      getUnsyncedDebtPayments: async () => queue.repayments,
      getUnsyncedCount: async () => queue.sales + queue.heldBack,
      getAllUnsyncedCounts: async () => ({ unsent: queue.sales }),
      beginSaveBatch: recordCall('['),
      endSaveBatch: recordCall(']'),
      cleanupOldSales: recordCall('cleanup'),
      // The generation stays the same, so after one successful download the periodic sync does not
      // request the bank accounts again.
      getDbGeneration: () => 1,
    },
  } as unknown as ScheduleHost;
  return { host, state, pulls, calls, queue, push, schedule: createSchedule(host, pulls) };
}

test('the periodic sync first uploads all queues, then downloads everything inside one save batch', async () => {
  const { schedule, calls, pulls, state } = createRecordingTill();
  // This single answer bypasses the recorder, so the failed download does not show up in `calls`.
  pulls.syncBankAccountsFromServer.mockResolvedValueOnce({ success: false } as never);
  schedule.start();
  // The first periodic run is due after 5 s plus a period of 2 minutes, at 125,000 ms. One
  // millisecond earlier, only the 30-second runs at 45, 75 and 105 s have happened, and the filter
  // removes their entries.
  await vi.advanceTimersByTimeAsync(124_999);
  expect(calls.filter((name) => name !== 'stock fast')).toEqual([]);

  await vi.advanceTimersByTimeAsync(10_000);
  const lists = [...LIST_CALLS, 'shift sales'];
  const first = calls.filter((name) => name !== 'stock fast');
  expect(first).toEqual([...UPLOAD_CALLS, '[', 'catalogue', 'stock periodic', ...lists, ']', 'cleanup 7']);
  expect(state.lastSyncTime).toBeInstanceOf(Date);

  // The reference bundle replaces the separate downloads of all lists except the bank accounts. These are
  // downloaded until one download succeeds.
  pulls.syncRefsBundle.mockResolvedValue({ productsMark: 'm1' });
  // The clock stands at 134,999 ms, so the two rounds cover the periodic runs at 245 s and 365 s.
  // The bundle's mark `m1` must reach the catalogue download.
  for (const missing of [['bank accounts'], []]) {
    calls.length = 0;
    await vi.advanceTimersByTimeAsync(2 * MINUTE);
    const later = calls.filter((name) => name !== 'stock fast');
    expect(later).toEqual([
      ...UPLOAD_CALLS,
      '[',
      'catalogue m1',
      'stock periodic',
      ...missing,
      ']',
      'cleanup 7',
    ]);
  }
});

test.each([
  [{ sales: 1 }, ['sales', 'stock fast']],
  [{ refunds: [{}] }, ['refunds', 'stock fast']],
  [{ repayments: [{}] }, ['repayments', 'stock fast']],
  [{ repayments: [{ rejected_for_good: true }] }, ['stock fast']],
])('with the unsent records %j, the run every 30 seconds does %j', async (waiting, steps) => {
  const { schedule, calls, queue } = createRecordingTill();
  Object.assign(queue, waiting);
  schedule.start();
  // The first run comes after the offset of 15 s and one period of 30 s, the next one not before
  // 75 s.
  await vi.advanceTimersByTimeAsync(45_000);
  expect(calls).toEqual(steps);
});

test('scheduled runs are skipped while the till is offline, or while an upload or another sync is running', async () => {
  const { schedule, calls, state, pulls } = createRecordingTill();
  schedule.start();
  const idle = [{ isOnline: false }, { syncInProgress: true }] as const;
  for (const busy of idle) {
    const before = { ...state };
    Object.assign(state, busy);
    await vi.advanceTimersByTimeAsync(2 * MINUTE + 10_000);
    expect(calls).toEqual([]);
    Object.assign(state, before);
  }
  // This flag does not stop the 30-second run. It leaves no entry here because the queues are
  // empty and it skips the stock during a background sync.
  state.backgroundSyncInProgress = true;
  await vi.advanceTimersByTimeAsync(4 * MINUTE);
  expect(calls).toEqual([]);

  state.backgroundSyncInProgress = false;
  // The first of the five periodic runs that now fall due hangs in the catalogue download. The
  // other four get its promise, so just one save batch is opened.
  pulls.smartSyncProducts.mockReturnValue(new Promise<never>(() => {}));
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(calls.filter((name) => name === '[')).toHaveLength(1);
});

test('the background sync first uploads, then informs the page, then downloads everything', async () => {
  const { schedule, calls, push, state } = createRecordingTill();
  const run = schedule.backgroundSyncOnReconnect();
  // The flag is set before the first `await`, so this second call returns at once and adds no
  // entries.
  await schedule.backgroundSyncOnReconnect();
  expect(state.backgroundSyncInProgress).toBe(true);
  await vi.advanceTimersByTimeAsync(MINUTE);
  await run;
  const lists = [...LIST_CALLS, 'bank accounts', 'shift sales'];
  expect(calls).toEqual([...UPLOAD_CALLS, '[', 'catalogue', 'stock reconnect', ...lists, ']']);
  expect(push.mock.calls.map(([name, payload]) => [name, payload.stage, payload.lastSync])).toEqual([
    ['sync-progress', 'critical_sent', undefined],
    ['sync-progress', 'complete', '26.12.2026, 12:00:00'],
  ]);
  expect(state).toMatchObject({ lastSyncTime: expect.any(Date), backgroundSyncInProgress: false });
});

test('the page does not say that everything is sent if the server has not booked a sale', async () => {
  const { schedule, queue, push } = createRecordingTill();
  queue.sales = 1;
  const run = schedule.backgroundSyncOnReconnect();
  await vi.advanceTimersByTimeAsync(MINUTE);
  await run;
  expect(push.mock.calls.map(([, { stage }]) => stage)).toEqual(['complete']);
});

test('a background sync that loses the connection stops and leaves no save batch open', async () => {
  const { schedule, calls, push, state, pulls } = createRecordingTill();
  // This replaces the recorder, so `catalogue` is missing below. The connection is checked before
  // the next step, which therefore never starts, but the batch is still closed.
  pulls.smartSyncProducts.mockImplementation(async () => {
    state.isOnline = false;
    return undefined as never;
  });
  const run = schedule.backgroundSyncOnReconnect();
  await vi.advanceTimersByTimeAsync(MINUTE);
  await run;
  expect(calls).toEqual([...UPLOAD_CALLS, '[', ']']);
  expect(push).toHaveBeenCalledTimes(1);
  expect(state).toMatchObject({ lastSyncTime: null, backgroundSyncInProgress: false });
});

test('a background sync that hangs is given up after 15 minutes and does not disturb the next one', async () => {
  const { schedule, calls, state, pulls } = createRecordingTill();
  const hung = Promise.withResolvers<never>();
  pulls.smartSyncProducts.mockReturnValueOnce(hung.promise);
  void schedule.backgroundSyncOnReconnect();
  await vi.advanceTimersByTimeAsync(15 * MINUTE);
  expect(state.backgroundSyncInProgress).toBe(false);

  pulls.smartSyncProducts.mockReturnValueOnce(new Promise<never>(() => {}));
  void schedule.backgroundSyncOnReconnect();
  await vi.advanceTimersByTimeAsync(MINUTE);
  calls.length = 0;
  // The first sync wakes up, finds that it is no longer the current run and only closes its batch.
  // The flag now belongs to the second sync and must stay set.
  hung.resolve(undefined as never);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(calls).toEqual([']']);
  expect(state.backgroundSyncInProgress).toBe(true);
});

test('the fast upload sends sales every two seconds until none can be sent', async () => {
  const { host, calls, queue, push, state } = createRecordingTill();
  const fast = createFastSalesSync(host);
  queue.sales = 2;
  // Unlike the recorder, this mock takes a sale off the queue, so that the fast upload can come to
  // an end.
  vi.mocked(host.uploads.syncOfflineSales).mockImplementation(async () => {
    calls.push('sales');
    queue.sales--;
    return { success: true, synced: 1 };
  });
  void fast.startFastSalesSync();
  void fast.startFastSalesSync();
  await vi.advanceTimersByTimeAsync(MINUTE + 1_999);
  expect(calls).toEqual([]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(calls).toEqual(['sales', 'sales']);
  expect(push.mock.calls).toEqual([['sync-complete', { message: 'Все оффлайн-продажи синхронизированы' }]]);
  expect(vi.getTimerCount()).toBe(0);

  // A refused sale is still unsent. It can't be sent now, and the page must not report that all sales were
  // sent.
  queue.heldBack = 1;
  // No sale can be sent now, but `getUnsyncedCount` still returns 1.
  void fast.startFastSalesSync();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(push).toHaveBeenCalledTimes(1);

  queue.sales = 1;
  void fast.startFastSalesSync();
  state.isOnline = false;
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(calls).toHaveLength(2);

  // After a failed upload, the server is not asked again every two seconds.
  state.isOnline = true;
  // `mockClear` drops the two earlier calls from the count. The new answer leaves `queue.sales` at
  // 1, so there would be something to send again.
  vi.mocked(host.uploads.syncOfflineSales).mockClear().mockResolvedValue({ success: false });
  void fast.startFastSalesSync();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(host.uploads.syncOfflineSales).toHaveBeenCalledOnce();
});
