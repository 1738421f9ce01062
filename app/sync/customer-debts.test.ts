/**
 * These tests check that the till's lists of customers and members never lose a debt, a repayment or spent
 * bonuses that the server has booked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestTill, page, someSale, type TestTill } from './test-till.ts';

const customer = { id: 5, name: 'Ерлан', phone: null, debt_limit: null, debt_blocked: false };
const customersAnswer = { success: true, customers: [{ ...customer, current_debt: 1000 }] };
const member = { id: 9, card_code: 'K9', name: 'Дана', phone: null, status: 'active' };
const members = (balance: number) => [{ ...member, discount_percent: 0, bonus_percent: 1, balance }];
/**
 * Against the stored debt of 1000, this repayment leaves 1000 - 400 = 600.
 */
const payment = {
  customer_id: 5,
  amount: 400,
  payment_method: 'cash',
  cashier_id: 7,
  created_at: '2026-12-26T10:00:00.000Z',
};
/**
 * The whole total is owed, so the debt becomes 1000 + 9000 = 10,000. The id 8 is also the
 * `server_id` in the answers to uploads, so an uploaded sale and the page's copy name the same
 * sale.
 */
const sale = {
  server_sale_id: 8,
  receipt_number: '8',
  items: [],
  total: 9000,
  customer_id: 5,
  debt_amount: 9000,
};

let till: TestTill;
// Every test starts with a debt of 1000 and a bonus balance of 100, written straight into the
// database without a download.
beforeEach(async () => {
  till = await createTestTill();
  till.state.isOnline = true;
  till.answers['sync-debt-payment'] = { success: true };
  await till.database.syncCustomers(customersAnswer.customers);
  await till.database.syncLoyaltyMembers(members(100));
});
afterEach(() => till.close());

const currentDebt = async () => (await till.database.getCustomerById(5))?.current_debt;
const bonuses = async () => (await till.database.getLoyaltyMemberById(9))?.balance;

async function saveAndUploadRepayment(): Promise<void> {
  await till.handlers['save-offline-debt-payment']!(payment);
  await till.uploads.syncDebtPaymentsToServer();
}
const saveOnlineSale = async () => till.handlers['save-online-sale']!(sale as never);

async function saveAndUploadSale(): Promise<void> {
  await saveOfflineSale();
  till.answers['sync-sales'] = { success: true, synced: [{ local_id: 1, server_id: 8 }] };
  await till.uploads.syncOfflineSales();
}

/** The page has booked a repayment online, and asks for the new list of customers. */
async function repayOnline(): Promise<void> {
  // 300 differs from 1000, so the final debt shows which list was stored. The answer must be
  // replaced before the handler runs: while downloads overlap, the old answer is a function that
  // calls this one again.
  till.answers.customers = { success: true, customers: [{ ...customer, current_debt: 300 }] };
  await till.handlers['sync-customers']!();
}

/**
 * The sale spends 100 of 100 bonuses, so the balance must be 0 afterwards.
 */
async function spendBonusesOffline(): Promise<void> {
  const loyalty = { member_id: 9, bonus_spent: 100 };
  await till.handlers['save-offline-sale']!(someSale(1, { loyalty }) as never);
  till.answers['sync-sales'] = { success: true, synced: [{ local_id: 1, server_id: 8 }] };
  await till.uploads.syncOfflineSales();
}

/** The page stores the member's new balance, which came with the server's answer to an online sale. */
const spendBonusesOnline = async () => till.handlers['set-loyalty-member-balance-offline']!(9, 0);

/** The page has booked a refund online, and asks for the new list of members. */
async function refundOnline(): Promise<void> {
  till.answers['loyalty-members'] = { success: true, members: members(30) };
  await till.handlers['sync-loyalty-members']!();
}

test('a record that the page saves twice counts once, also if it was uploaded in between', async () => {
  for (const step of [saveAndUploadRepayment, saveAndUploadRepayment, saveOnlineSale, saveOnlineSale])
    await step();
  // 1000 - 400 + 9000 = 9600, so the second save of either record changed nothing. A second upload
  // request would mean that the repeated repayment was queued again.
  expect([await currentDebt(), till.askedFor('sync-debt-payment').length]).toEqual([9600, 1]);
});

test.each([
  ['a repayment', saveAndUploadRepayment, 600],
  ['a sale on debt', saveOnlineSale, 10_000],
  ['the upload of a sale on debt', saveAndUploadSale, 10_000],
  ['a repayment with the server', repayOnline, 300],
])(
  'a list of customers that was being downloaded during %s is not stored, but the next one is',
  async (_, happen, owed) => {
    // The answer is a function, so the event runs while this request is still open. Only then does
    // the request get the list with 1000, which knows nothing of the event. Storing it would undo
    // the event, for example turn 600 back into 1000.
    till.answers.customers = () => happen().then(() => customersAnswer);
    await till.sync.syncCustomersFromServer();
    expect(await currentDebt()).toBe(owed);
    till.answers.customers = customersAnswer;
    await till.sync.syncCustomersFromServer();
    expect(await currentDebt()).toBe(1000);
  },
);

test.each([
  ['the upload of a sale that spends bonuses', spendBonusesOffline, 0],
  ['a sale with the server that spends bonuses', spendBonusesOnline, 0],
  ['a refund with the server', refundOnline, 30],
])(
  'a list of members that was being downloaded during %s is not stored, but the next one is',
  async (_, happen, left) => {
    // Both downloads get this balance of 100. The first must leave 0 or 30, but the second has no
    // event during its request, so its list is stored.
    const answer = { success: true, members: members(100) };
    till.answers['loyalty-members'] = () => happen().then(() => answer);
    await till.sync.syncLoyaltyMembersFromServer();
    expect(await bonuses()).toBe(left);
    till.answers['loyalty-members'] = answer;
    await till.sync.syncLoyaltyMembersFromServer();
    expect(await bonuses()).toBe(100);
  },
);

// The second column says how long the repayment counts among the unsent records: not even at
// first, until half an hour of failed attempts has passed, or for as long as no upload succeeds.
test.each([
  [{ success: false, error: 'Клиент не найден' }, 'for nobody'],
  [{ success: false, status: 401 }, 'always'],
  [{ success: false, status: 429 }, 'always'],
  [{ success: false, status: 500 }, 'half an hour'],
  [page(502, '<html>'), 'half an hour'],
  // This page may come from a filter between the till and the server, so it does not count as a refusal.
  [page(403, '<html>'), 'half an hour'],
  [page(413, '<html>'), 'half an hour'],
  ['cut', 'always'],
])('after the answer %j a repayment stays unsent, and the shift waits %s', async (answer, waits) => {
  till.answers['sync-debt-payment'] = answer;
  const unsentRepayments = async () => (await till.database.getAllUnsyncedCounts()).debt_payments;
  await saveAndUploadRepayment();
  expect(await unsentRepayments()).toBe(waits === 'for nobody' ? 0 : 1);
  // Only the clocks are faked. Real timers keep running, so the awaited uploads in the loop can
  // finish, while 35 steps of one minute pass the limit of half an hour.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  for (let minute = 0; minute < 35; minute++) {
    vi.advanceTimersByTime(60_000);
    await till.uploads.syncDebtPaymentsToServer();
  }
  vi.useRealTimers();
  expect(await unsentRepayments()).toBe(waits === 'always' ? 1 : 0);
  till.answers['sync-debt-payment'] = { success: true };
  await till.uploads.syncDebtPaymentsToServer();
  expect(await till.database.getUnsyncedDebtPayments()).toEqual([]);
});

const offlineSale = {
  ...sale,
  operation_id: 'OP-1',
  server_sale_id: undefined,
  payment_method: 'debt',
} as never;
const saveOfflineSale = async () => till.handlers['save-offline-sale']!(offlineSale);
const saleUnderWay = { sale: { operation_id: 'OP-1', total: 9000, customer: { id: 5, name: 'Ерлан' } } };

// The first function runs while the server's answers get lost, the second once the new list is
// stored. That list already contains the record, so the debt must stay at `owed`. Counting twice
// would give 19,000 for the sale or 200 for the repayment.
test.each<[string, number, (() => unknown)[]]>([
  ['a sale on debt', 10_000, [saveOfflineSale, () => {}]],
  ['a sale on debt, saved here only later,', 10_000, [keepSaleUnderWay, saveOfflineSale]],
  [
    'a sale on debt, sent up and then answered,',
    10_000,
    [saveOfflineSale, () => saveAndUploadSale().then(saveOnlineSale)],
  ],
  ['a sale on debt, finished by the next start,', 10_000, [keepSaleUnderWay, saveSaleAfterRestart]],
  ['a repayment', 600, [saveAndUploadRepayment, () => {}]],
])('%s counts once if the server has booked it but its answer was lost', async (_, owed, [before, after]) => {
  till.answers['sync-debt-payment'] = 'cut';
  till.answers['sync-sales'] = 'cut';
  await before!();
  till.answers.customers = { success: true, customers: [{ ...customer, current_debt: owed }] };
  expect(await till.handlers['sync-customers']!()).toMatchObject({ success: true, count: 1 });
  await after!();
  expect(await currentDebt()).toBe(owed);

  // Now the server has answered for all records, so the till takes the debt from the server's list.
  till.answers['sync-debt-payment'] = { success: true };
  till.answers['sync-sales'] = { success: true, synced: [{ local_id: 1, server_id: 8 }] };
  // Null clears the sale under way that some rows have kept, so that no record is left without an
  // answer when the list with 50 arrives.
  await till.handlers['keep-sale-under-way']!(null);
  till.answers.customers = { success: true, customers: [{ ...customer, current_debt: 50 }] };
  await till.handlers['sync-customers']!();
  expect(await currentDebt()).toBe(50);
});

test('a repayment is sent after the offline sales, because the first sale opens the shift on the server', async () => {
  await till.handlers['save-offline-sale']!(someSale(1) as never);
  await till.handlers['save-offline-debt-payment']!(payment);
  const { promise, resolve } = Promise.withResolvers<object>();
  till.answers['sync-sales'] = promise;
  till.answers.customers = customersAnswer;
  const asked = till.handlers['sync-customers']!();
  // The answer to the sales is still held back here. Wait until their request has gone out, or the
  // extra upload below might run before there is anything to overtake.
  await expect.poll(() => till.asked).toHaveLength(1);
  // Another upload of repayments must not overtake the sales either.
  await till.uploads.syncDebtPaymentsToServer();
  resolve({ success: true, synced: [{ local_id: 1, server_id: 8 }] });
  await asked;
  expect(till.asked.map(({ path }) => path)).toEqual(['sync-sales', 'sync-debt-payment', 'customers']);
});

test('a sale on debt without an answer does not hide how the debt changes at other tills', async () => {
  till.answers['sync-sales'] = 'cut';
  await saveOfflineSale();
  for (const [listed, known] of [
    [1000, 10_000],
    // The customer buys on debt at another till, and later repays everything there. Then only the sale
    // without an answer is still a debt.
    [15_000, 15_000],
    [0, 9000],
  ] as const) {
    // Simply adding 9000 to the listed debt would give 24,000 in the second step. There the debt
    // has grown by more than the sale, so the sale may already be in it.
    till.answers.customers = { success: true, customers: [{ ...customer, current_debt: listed }] };
    await till.handlers['sync-customers']!();
    expect(await currentDebt()).toBe(known);
  }
});

/** After a restart, the till has downloaded this sale with the shift's sales before the page saves it. */
async function saveSaleAfterRestart(): Promise<void> {
  await till.database.syncShiftSales([sale]);
  // The page saves the server's sale 8 twice. Neither save may add 9000 to a debt that already
  // contains it.
  for (const step of [saveOnlineSale, saveOnlineSale]) await step();
}

/**
 * This must stay a function declaration, because the table of a test above reads the name while
 * the module loads. A `const` down here would not be initialised yet, and reading it would throw.
 */
async function keepSaleUnderWay(): Promise<void> {
  await till.handlers['keep-sale-under-way']!(saleUnderWay);
}
