/*
 * Checks the single request that downloads all reference lists, and above all when the till may
 * send the marks of its stored lists. A fake server answers with "same" for a mark it recognises
 * and with the complete list otherwise. The tests change the till before or during a request and
 * then read from the next request which marks have survived. Marks build up from one request to
 * the next, so the steps within a test can't be reordered.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createReferenceLists } from './lists/lists.ts';
import { createReferenceBundle } from './reference-bundle.ts';
import { type Asked, createTestTill, page, someSale, type TestTill } from './test-till.ts';

/**
 * The order matters: the sent marks are compared with this array, and they keep the order in which
 * the lists were first stored.
 */
const LIST_NAMES = ['cashiers', 'quick', 'articles', 'customers', 'loyalty', 'shift_sales'];
const MONEY_LISTS = ['customers', 'loyalty', 'shift_sales'];

const lists: Record<string, object> = {
  cashiers: { success: true, cashiers: [{ id: 1, name: 'Айгерим', role: 'cashier' }] },
  quick: { success: true, categories: [{ id: 1, name: 'Хлеб' }], products: [] },
  articles: { success: true, articles: [{ id: 1, name: 'Футболка' }] },
  customers: { success: true, customers: [{ id: 1, name: 'Ерлан' }] },
  loyalty: { success: true, enabled: true, members: [{ id: 1, name: 'Дана' }] },
  shift_sales: { success: true, sales: [{ id: 1, receipt_number: 'S-1', items: [] }] },
};

let data: typeof lists;
let till: TestTill;
let bundle: ReturnType<typeof createReferenceBundle>;
/** Runs after the server has read its data and before it answers. */
let duringRequest: () => unknown;

beforeEach(async () => {
  // A shallow copy for each test, so that a test can replace a whole list without changing `lists`
  // for the others.
  data = { ...lists };
  till = await createTestTill();
  bundle = createReferenceBundle(till.host, createReferenceLists(till.host));
  bundle.applySyncParams({ bundle: true });
  duringRequest = () => {};
  till.answers['sync-bundle'] = async ({ body }: Asked) => {
    const refs = LIST_NAMES.map((name) => {
      const mark = `${name}-1`;
      return [name, body.known[name] === mark ? { mark, same: true } : { mark, data: data[name] }];
    });
    // The lists are already chosen here, so whatever the test changes now is newer than the
    // answer.
    await duringRequest();
    return { success: true, refs: { ...Object.fromEntries(refs), products: { mark: 'p1' } } };
  };
});
afterEach(async () => {
  // This also restores the clock if a test fails before it does so itself.
  vi.restoreAllMocks();
  await till.close();
});

/** Makes the next request, and returns the lists whose marks it contained. */
async function syncAndListSentMarks(): Promise<string[]> {
  // The request contains the marks that earlier requests left behind. What this call stores
  // becomes visible only in the next one, so every check below is about the steps before it.
  await bundle.syncRefsBundle();
  return Object.keys(till.askedFor('sync-bundle').at(-1)!.body.known);
}

test('the till sends the marks of the lists that it has stored, and returns the mark of the catalogue', async () => {
  expect(await bundle.syncRefsBundle()).toEqual({ productsMark: 'p1' });
  // Nothing has been stored yet, so there are no marks to send, and no cashier is selected.
  expect(till.asked[0]!.body).toEqual({ known: {}, cashier_id: null, register_id: 2 });
  const { database } = till;
  const kept = [
    await database.getCashiers(),
    (await database.getQuickCategories()).categories,
    (await database.getArticles()).items,
    await database.getCustomers(),
    await database.searchLoyaltyMembers(''),
    await database.getSalesHistory(),
  ];
  expect(kept.map((list) => list.length)).toEqual(LIST_NAMES.map(() => 1));
  expect(await syncAndListSentMarks()).toEqual(LIST_NAMES);
});

test('the till downloads all lists completely if its data may differ from the server’s data', async () => {
  await bundle.syncRefsBundle();
  const monotonic = performance.now();
  // The last complete download is now at least 600,001 ms old, which is beyond the allowed
  // interval, so all lists are requested again.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(monotonic + 600_001);
  expect(await syncAndListSentMarks()).toEqual([]);
  clock.mockRestore();
  // The complete download above was recorded with the shifted time. Back on the real clock its age
  // is negative, about -600,000 ms, which is below the interval, so the marks are sent.
  expect(await syncAndListSentMarks()).toEqual(LIST_NAMES);

  bundle.refMarksReset('связь вернулась');
  expect(await syncAndListSentMarks()).toEqual([]);

  // The cashier is part of the context that the marks belong to, so another cashier makes all of
  // them invalid, but only for one request.
  till.config.setSelectedCashier({ id: 3 });
  expect(await syncAndListSentMarks()).toEqual([]);
  expect(await syncAndListSentMarks()).toEqual(LIST_NAMES);

  bundle.refMarksDropMoney();
  expect(await syncAndListSentMarks()).toEqual(LIST_NAMES.filter((name) => !MONEY_LISTS.includes(name)));

  await till.database.openLocalShift({
    cashier_id: 3,
    cashier_name: 'Дана',
    cash_register_id: 2,
    opened_at: '2026-12-26T08:00:00Z',
  });
  // Opening a shift invalidates only the mark of the shift's sales. The other lists do not depend
  // on it.
  expect(await syncAndListSentMarks()).toEqual(LIST_NAMES.filter((name) => name !== 'shift_sales'));

  const { local_id } = await till.database.saveSaleWithStock(someSale(1));
  // As long as one sale is not uploaded, the server's debts and balances may lack it, so no marks
  // are sent at all. They are only held back, not deleted.
  expect(await syncAndListSentMarks()).toEqual([]);
  await till.database.markSaleSynced({ local_id: local_id!, operation_id: 'OP-1' }, 9);
  expect(await syncAndListSentMarks()).toEqual(LIST_NAMES);
});

test('an answer from before an outage is not stored', async () => {
  duringRequest = () => bundle.refMarksReset('связь пропала');
  // The answer did contain the mark `p1`. It is withheld because the whole answer is outdated. The
  // result is still an object, not null, so the caller is not told to download the lists one by
  // one.
  expect(await bundle.syncRefsBundle()).toEqual({ productsMark: null });
  duringRequest = () => {
    till.state.isOnline = false;
  };
  expect(await bundle.syncRefsBundle()).toEqual({ productsMark: null });
  expect(await till.database.getCashiersCount()).toBe(0);
});

test('a change at the till during the request outdates only the lists that contain this change', async () => {
  data.customers = { success: true, customers: [{ id: 5, name: 'Ерлан', current_debt: 1000 }] };
  duringRequest = () => bundle.refMarksDropMoney();
  await bundle.syncRefsBundle();
  expect(await till.database.getCustomersCount()).toBe(0);
  expect(await till.database.getLoyaltyMembersCount()).toBe(0);
  duringRequest = () => {};
  // The sales of the shift were stored by the previous request, unlike the customers and members,
  // but their mark was not kept because a money record was booked meanwhile.
  expect(await syncAndListSentMarks()).toEqual(LIST_NAMES.filter((name) => !MONEY_LISTS.includes(name)));
  expect(await till.database.getLoyaltyMembersCount()).toBe(1);

  // Without this reset the till would send the mark of the shift's sales, the server would answer
  // "same", and the changed list below would never arrive.
  bundle.refMarksReset('связь вернулась');
  // If this answer were applied, its `shift: null` would remove the shift that is opened during
  // the request.
  data.shift_sales = { success: true, shift: null, sales: [] };
  duringRequest = () =>
    till.database.openLocalShift({
      cashier_id: 1,
      cashier_name: 'Айгерим',
      cash_register_id: 2,
      opened_at: '2026-12-26T08:00:00Z',
    });
  await bundle.syncRefsBundle();
  expect(await till.database.getLocalShift()).toMatchObject({ owner_cashier_id: 1 });
  duringRequest = () => {};
  expect(await syncAndListSentMarks()).toEqual(LIST_NAMES.filter((name) => name !== 'shift_sales'));
});

test('a list that is missing in the answer is downloaded separately, and a wrong "same" is ignored', async () => {
  till.answers.customers = { success: true, customers: [{ id: 4, name: 'Ерлан' }] };
  // The first request sends no marks, so "same" for the cashiers matches nothing and is neither
  // stored nor downloaded separately. The articles arrive but can't be stored. The customers have
  // an error, and the last two lists are missing, so these three are requested one by one.
  till.answers['sync-bundle'] = {
    success: true,
    refs: {
      cashiers: { mark: 'c1', same: true },
      quick: { mark: 'q1', data: data.quick },
      articles: { mark: 'a1', data: { success: false } },
      customers: { error: 'занято' },
    },
  };
  expect(await bundle.syncRefsBundle()).toEqual({ productsMark: null });
  expect(till.asked.map(({ path }) => path)).toEqual([
    'sync-bundle',
    'customers',
    'loyalty-members',
    'shift-sales',
  ]);
  expect(await till.database.getCustomersCount()).toBe(1);
  // Only the quick products were stored from the bundle with a mark. The customers were stored
  // too, but by their own request, which sets no mark.
  expect(await syncAndListSentMarks()).toEqual(['quick']);

  till.answers['sync-bundle'] = { success: true, refs: {} };
  till.asked.length = 0;
  await bundle.syncRefsBundle();
  expect(till.asked.map(({ path }) => path)).toEqual([
    'sync-bundle',
    'cashiers-offline',
    'quick-products',
    'articles',
    'customers',
    'loyalty-members',
    'shift-sales',
  ]);
});

test('if the bundle is switched off or its answer is unusable, the lists must be downloaded one by one', async () => {
  // An error page, an array in place of the named lists, and a connection that breaks off must all
  // give null, which tells the caller to download the lists itself.
  for (const answer of [page(404, '<html>'), { success: true, refs: [] }, 'cut']) {
    till.answers['sync-bundle'] = answer;
    expect(await bundle.syncRefsBundle()).toBeNull();
  }
  bundle.applySyncParams(null);
  expect(await bundle.syncRefsBundle()).toBeNull();
  // There was one request for each of the three answers. After the bundle was switched off, the
  // fourth call returned without asking the server.
  expect(till.asked).toHaveLength(3);
});
