/*
 * Checks how the till's local store handles stock, debts, bonuses, receipt numbers and unsent
 * records. Each test opens its own store, loads lists as the server would send them, saves sales,
 * refunds or repayments through `operations`, and reads the outcome back through `operations` too.
 * Direct SQL appears only where a test must damage a record, provoke a failure or look at the
 * database itself. The order of calls within a test matters, because later expectations build on
 * the rows, ids and balances that earlier calls left. Tests that fake the clock give the real one
 * back as their last step.
 */
import { expect, test, vi } from 'vitest';
import type { StockRow } from '../../records/product.ts';
import type { DebtPayment, LocalSale } from '../../records/sale.ts';
import type { Store } from '../store.ts';
import { product, sale } from '../test-records.ts';
import { testStore } from '../test-store.ts';
import { operations } from './index.ts';

/**
 * Names the first sale of a fresh store: it gets local id 1, and `sale()` gives it the operation
 * id OP-1 unless a test passes another one.
 */
const FIRST_SALE = { local_id: 1, operation_id: 'OP-1' };

/**
 * Reports the change per product id, so the order of the search results does not matter. It
 * assumes a starting stock of 10. A product that begins with another figure shows a wrong change,
 * and one without a stock figure shows -10. Only products whose name matches the query appear.
 */
const stockChanges = (db: Store) =>
  Object.fromEntries(
    operations.searchProducts(db, 'товар').map(({ id, stock_quantity }) => [id, (stock_quantity ?? 0) - 10]),
  );

async function openStoreWithBundle(): Promise<Store> {
  const db = testStore();
  const [A, B, C, D] = [1, 2, 3, 4];
  // The three parts cover different rules: an ordinary part, a gift, which counts only if it was
  // chosen, and a part with quantity 0, which counts as one piece per bundle. Product 4 is
  // deliberately no fixed part, so its stock can move only through `chosen_components`.
  const parts = [
    { product_id: A, quantity: 1, is_bonus: false },
    { product_id: B, quantity: 3, is_bonus: true },
    { product_id: C, quantity: 0, is_bonus: false },
  ];
  const products = [A, B, C, D, 5].map((id) => product(id, { is_bundle: id === 5 }));
  await operations.syncProducts(
    db,
    products,
    parts.map((part) => ({ ...part, bundle_id: 5 })),
    [],
  );
  return db;
}

test('a sale lowers the stock of products and of bundle parts, and of gifts only if they were given', async () => {
  const db = await openStoreWithBundle();
  const items = [
    { product_id: 1, quantity: 0.5, price: 1 },
    { product_id: 2, quantity: 0, price: 1 },
    {
      product_id: 5,
      quantity: 2,
      price: 1,
      is_bundle: true,
      chosen_components: [
        { product_id: 2, quantity: 1 },
        { product_id: 4, quantity: 2 },
      ],
    },
  ];
  expect(operations.saveSaleWithStock(db, sale({ items }))).toMatchObject({ success: true, local_id: 1 });
  // Two bundles are sold. Product 1 loses 0.5 on its own line and 2 × 1 as a part. Product 2 loses
  // 2 × 1 from the choice; neither the gift quantity of 3 nor its own line with quantity 0 adds
  // anything. Product 3 loses 2 × 1 although its part quantity is 0, and product 4 loses 2 × 2.
  // The bundle's own stock does not move.
  expect(stockChanges(db)).toEqual({ 1: -2.5, 2: -2, 3: -2, 4: -4, 5: 0 });
});

test('stock is exact to the gram, and a product without a stock figure gets none', async () => {
  const db = testStore();
  await operations.syncProducts(db, [product(1), product(2, { stock_quantity: null })], [], []);
  // Makes six lines, each quantity once for both products. For product 1 the result is 10 - 0.347
  // - 0.001 - 1.1 = 8.552, then + 0.007 - 0.002 = 8.557. The comparison has no tolerance, so a
  // binary rounding remainder from any step would fail it.
  const items = [0.347, 0.001, 1.1].flatMap((quantity) =>
    [1, 2].map((product_id) => ({ product_id, quantity, price: 1 })),
  );
  operations.saveSaleWithStock(db, sale({ items }));
  for (const delta of [0.007, -0.002]) operations.updateProductStock(db, 1, delta);
  expect(operations.searchProducts(db, 'товар').map((row) => row.stock_quantity)).toEqual([8.557, null]);
});

test('a stock of 0 is stored as 0, both from the catalogue and from a stock list', async () => {
  const db = testStore();
  await operations.syncProducts(db, [product(1, { stock_quantity: 0 }), product(2)], [], []);
  // Only the first row can be used. A text that is no number and a null row are counted as
  // unusable and must not stop the list. Product 1 therefore keeps the 0 from the catalogue, while
  // product 2 goes from its old stock to 0.
  const rows = [{ id: 2, stock_quantity: 0 }, { id: 1, stock_quantity: 'нет' }, null] as StockRow[];
  expect(await operations.updateStockBatch(db, rows)).toMatchObject({ count: 1, unusable: 2 });
  expect(operations.searchProducts(db, 'товар').map((row) => row.stock_quantity)).toEqual([0, 0]);
});

test('a sold bundle lowers the stock of its parts once, however often the server has sent the parts', async () => {
  const db = testStore();
  const parts = [{ bundle_id: 5, product_id: 1, quantity: 2, is_bonus: false }];
  const bundle = product(5, { is_bundle: true, components: parts });
  // The parts reach the store both as a separate list and inside the bundle's own record, and the
  // first source runs twice. If a repeated or second delivery added parts instead of replacing
  // them, the bundle would take 2 pieces of product 1 several times.
  const catalogueSources = [
    () => operations.syncProducts(db, [product(1), bundle], parts, []),
    () => operations.syncProducts(db, [product(1), bundle], parts, []),
    () => operations.replaceBundleItemsForBundles(db, [5], parts),
    () => operations.upsertProductsFromServer(db, [bundle]),
  ];
  for (const [at, bring] of catalogueSources.entries()) {
    await bring();
    // Puts the stock back to 10, so that each round measures only its own sale: 3 bundles × 2
    // pieces = 6. The operation id must also differ per round, otherwise the store would take the
    // sale for a repetition and leave the stock alone.
    await operations.updateStockBatch(db, [{ id: 1, stock_quantity: 10 }]);
    const items = [{ product_id: 5, quantity: 3, price: 1, is_bundle: true }];
    operations.saveSaleWithStock(db, sale({ operation_id: `OP-${at}`, items }));
    expect(stockChanges(db), `way ${at}`).toEqual({ 1: -6, 5: 0 });
  }
});

// Two bundles come back. In both cases products 1 and 3 gain 2 as fixed parts, and the 5 pieces of
// product 1 on the plain line add nothing. Readable text adds 2 × 2 for product 4. Unreadable text
// counts as no choice, but the fixed parts still return. The gift, product 2, was not chosen and
// stays at 0.
test.each([
  ['as text', JSON.stringify([{ product_id: 4, quantity: 2 }]), { 1: 2, 2: 0, 3: 2, 4: 4, 5: 0 }],
  ['unreadable', '[{', { 1: 2, 2: 0, 3: 2, 4: 0, 5: 0 }],
])(
  'a refund returns the parts of bundles to the stock, but no plain products (chosen parts: %s)',
  async (_, chosen, expected) => {
    const db = await openStoreWithBundle();
    const items = [
      { product_id: 1, quantity: 5 },
      { product_id: 5, quantity: 2, is_bundle: true, chosen_components: chosen },
    ];
    const refund = { local_id: 'REF-1', items };
    expect(operations.saveRefundWithStock(db, refund)).toEqual({ success: true });
    // The refund has no operation id, so the same `local_id` identifies it. The second call must
    // neither add a record nor return the stock again.
    operations.saveRefundWithStock(db, refund);
    expect(stockChanges(db)).toEqual(expected);
    expect(operations.getUnsyncedRefunds(db)).toHaveLength(1);
  },
);

test('a sale that is saved again after a lost answer is stored only once', async () => {
  const db = testStore();
  await operations.syncProducts(db, [product(1)], [], []);
  operations.syncCustomers(db, [
    { id: 7, name: 'Ержан', phone: null, current_debt: 500, debt_limit: null, debt_blocked: false },
  ]);
  const first = operations.saveSaleWithStock(
    db,
    sale({ payment_method: 'debt', customer_id: 7, debt_amount: 100 }),
  );
  expect(operations.getCustomerById(db, 7)?.current_debt).toBe(600);
  // Same operation id, so this sale replaces the first version together with its debt: 500 + 60,
  // not 500 + 100 + 60. The next save is a cash sale without a debt, which brings the customer
  // back to 500. The stock falls by 1 once over all three saves, and the answer keeps the first
  // receipt number.
  operations.saveSaleWithStock(db, sale({ payment_method: 'debt', customer_id: 7, debt_amount: 60 }));
  expect(operations.getCustomerById(db, 7)?.current_debt).toBe(560);
  expect(operations.saveSaleWithStock(db, sale({ receipt_number: 'OFF-2' }))).toEqual(first);
  expect(operations.getUnsyncedSales(db)).toMatchObject([
    { receipt_number: 'OFF-1', payment_method: 'cash' },
  ]);
  expect(stockChanges(db)).toEqual({ 1: -1 });
  expect(operations.getCustomerById(db, 7)?.current_debt).toBe(500);

  // The sale may be uploaded before the page saves it again. The server then already has its debt and its
  // receipt number.
  operations.markSaleSynced(db, FIRST_SALE, 77);
  // Once the server has the sale, a repetition may change nothing. If it were stored as unsent
  // again, its 100 would be added to the debt and the sale would be uploaded a second time.
  const again = sale({ receipt_number: 'OFF-3', customer_id: 7, debt_amount: 100 });
  expect(operations.saveSaleWithStock(db, again)).toEqual(first);
  expect(operations.getUnsyncedCount(db)).toBe(0);
  expect(operations.getSalesHistory(db)).toMatchObject([{ receipt_number: 'OFF-1', server_sale_id: 77 }]);
  expect(stockChanges(db)).toEqual({ 1: -1 });
  expect(operations.getCustomerById(db, 7)?.current_debt).toBe(500);
});

test('a sale that is saved again keeps its time and is still sent, also if its first record was damaged', () => {
  // Only `Date` is faked. Real timers keep running, so nothing that waits for one can hang.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-01T10:00:00Z') });
  const db = testStore();
  const unsentSales = () =>
    operations.getUnsyncedSales(db).map((kept) => [kept.created_at, kept.total, kept.receipt_number]);
  operations.saveSaleWithStock(db, sale());
  vi.setSystemTime(new Date('2026-12-01T10:05:00Z'));
  operations.saveSaleWithStock(db, sale({ total: 90, receipt_number: 'OFF-2' }));
  expect(unsentSales()).toEqual([['2026-12-01T10:00:00.000Z', 90, 'OFF-1']]);
  // The search uses the receipt number on the customer's paper.
  for (const words of ['off-1', 'товар 1']) expect(operations.searchSalesHistory(db, words)).toHaveLength(1);

  // Leaves the row in place but makes its JSON unreadable. Such a sale drops out of the unsent
  // list until it is saved again. The clock stands at 10:05 by then, so the 10:00 expected below
  // has to come from outside the `record` column.
  db.sql.exec(`UPDATE sales SET record = '{'`);
  expect(unsentSales()).toEqual([]);
  operations.saveSaleWithStock(db, sale());
  expect(unsentSales()).toEqual([['2026-12-01T10:00:00.000Z', 100, 'OFF-1']]);
  vi.useRealTimers();
});

test('a sale whose receipt number is already used gets the next free number', () => {
  const db = testStore();
  // The operation ids run downwards, from OP-9 to OP-6. The list of unsent sales must follow the
  // order of saving, and sorting by operation id would turn it round.
  const numbers = ['OFF-261226-999998', 'OFF-261226-999999', 'OFF-261226-999998', 'OFF-261226-999998'].map(
    (receipt_number, at) =>
      operations.saveSaleWithStock(db, sale({ operation_id: `OP-${9 - at}`, receipt_number })).receipt_number,
  );
  // The search for a free number counts upwards and goes from 999999 to 000000, with the date part
  // unchanged. The third sale finds 999998 and 999999 taken and gets 000000. The fourth finds that
  // one taken too and gets 000001.
  expect(numbers.slice(2)).toEqual(['OFF-261226-000000', 'OFF-261226-000001']);
  expect(operations.getUnsyncedSales(db).map((kept) => kept.receipt_number)).toEqual(numbers);
  expect(operations.searchSalesHistory(db, numbers[3]!)).toHaveLength(1);
});

test('another refund with a used number gets the next free one, and keeps it if it is saved again', () => {
  const db = testStore();
  const saveRefund = (operation_id: string | undefined, more = {}) =>
    operations.saveRefundWithStock(db, { local_id: 'REF-1798641815999', operation_id, items: [], ...more });
  // Records of older versions have no operation id.
  for (const operation_id of [undefined, undefined])
    expect(saveRefund(operation_id)).toEqual({ success: true });
  // The first A finds …5999 taken and moves on to …6000, with the carry running through the
  // digits. The second A is the same refund, so it gets …6000 again and not …6001. The answer
  // names a `local_id` only when it differs from the one that was passed in.
  for (const operation_id of ['A', 'A']) {
    expect(saveRefund(operation_id)).toEqual({ success: true, local_id: 'REF-1798641816000' });
  }
  // B passes both used numbers and gets …6001. Its `refund_id` shows that the server already has
  // this refund, so it is stored as synced.
  expect(saveRefund('B', { refund_id: 5 })).toEqual({ success: true, local_id: 'REF-1798641816001' });
  expect(operations.getOfflineRefunds(db)).toMatchObject([
    { local_id: 'REF-1798641816001', operation_id: 'B', synced: 1 },
    { local_id: 'REF-1798641816000', operation_id: 'A', synced: 0 },
    { local_id: 'REF-1798641815999', synced: 0 },
  ]);
});

test('a failed stock update does not undo a sale or a refund; on a full disk nothing of a sale is stored', async () => {
  const db = testStore();
  await operations.syncProducts(db, [product(1)], [], []);
  // Makes each stock update fail while inserts of sales and refunds still work. After the single
  // `syncProducts` above, `products_b` is the table that holds the catalogue. With another number
  // of syncs the trigger could sit on a table that is not in use.
  db.sql.exec(`CREATE TEMP TRIGGER jam BEFORE UPDATE ON products_b BEGIN SELECT raise(FAIL, 'jammed'); END`);
  expect(operations.saveSaleWithStock(db, sale())).toMatchObject({
    success: true,
    local_id: 1,
    stock_error: 'jammed',
  });
  // The refund needs a bundle with a chosen part, because plain products on a refund do not move
  // the stock and would never reach the trigger.
  const bundle = {
    product_id: 5,
    quantity: 1,
    is_bundle: true,
    chosen_components: [{ product_id: 1, quantity: 1 }],
  };
  const refund = { local_id: 'REF-1', items: [bundle] };
  expect(operations.saveRefundWithStock(db, refund)).toEqual({ success: true, stock_error: 'jammed' });
  expect(operations.getUnsyncedRefunds(db)).toHaveLength(1);
  // SQLite does not lower this limit below the present size of the database, so from here the file
  // simply cannot grow. The trigger goes first, so that the full disk is the only possible cause
  // of the next failure.
  db.sql.exec('DROP TRIGGER jam; PRAGMA max_page_count = 1');
  // The note has to be this long because a short record might still fit into free space on
  // existing pages.
  const long = sale({ operation_id: 'OP-2', note: 'x'.repeat(1_000_000) });
  expect(() => operations.saveSaleWithStock(db, long)).toThrow('На диске кончилось место');
  // The one unsent sale is the first one, whose stock update was jammed. The failed sale left
  // neither a row nor a stock change, so product 1 still has its 10.
  expect(operations.getUnsyncedCount(db)).toBe(1);
  expect(stockChanges(db)).toEqual({ 1: 0 });
});

test('outside a save batch, every answer comes only after the data are on the disk', async () => {
  const db = testStore();
  const products = Array.from({ length: 2500 }, (_, at) => product(at + 1));
  await operations.syncProducts(db, products, [], []);
  expect(db.hasUnflushedCommits).toBe(false);
  await operations.upsertProductsFromServer(db, products);
  expect(db.hasUnflushedCommits).toBe(false);
  await operations.updateStockBatch(
    db,
    products.map(({ id }) => ({ id, stock_quantity: 1 })),
  );
  expect(db.hasUnflushedCommits).toBe(false);
});

test('money records reach the disk immediately, also while a sync has a save batch open', () => {
  const db = testStore();
  operations.beginSaveBatch(db);
  const payment = {
    customer_id: 7,
    amount: 5,
    payment_method: 'cash',
    cashier_id: 1,
    created_at: '2026-12-01',
  };
  const writes = {
    sale: () => operations.saveSaleWithStock(db, sale()),
    refund: () => operations.saveRefundWithStock(db, { local_id: 'REF-1', items: [] }),
    repayment: () => operations.saveOfflineDebtPayment(db, payment),
    heldReceipt: () => operations.savePendingReceipt(db, { receipt_number: 'OFF-1', items: [] }),
    shift: () => operations.applyServerShift(db, { id: 3 }, 1),
    saleUnderWay: () => operations.keepSaleUnderWay(db, { sale: sale() }),
    terminalNotes: () => operations.keepTerminalNotes(db, 'charges', [{ amount: 5 }]),
    // Runs last, because it marks the sale that the `sale` entry has stored. `Object.entries`
    // keeps the order in which the entries are written here.
    forcedEnd() {
      operations.beginSaveBatch(db);
      operations.markSaleSynced(db, FIRST_SALE, 70);
      operations.endSaveBatch(db, { force: true });
    },
  };
  for (const [name, write] of Object.entries(writes)) {
    // Inside the batch this setting is committed without a flush. That makes the check after
    // `write()` meaningful: without it, the flag could still be false from the previous entry.
    operations.saveTimezone(db, name);
    expect(db.hasUnflushedCommits, `before: ${name}`).toBe(true);
    write();
    expect(db.hasUnflushedCommits, name).toBe(false);
    // 2 means "FULL": SQLite has flushed its log before the answer.
    expect(db.sql.prepare('PRAGMA synchronous').get(), name).toEqual({ synchronous: 2 });
  }
  operations.saveTimezone(db, 'UTC+5');
  operations.endSaveBatch(db);
  expect(db.hasUnflushedCommits).toBe(false);
  // This end belongs to a save batch from before the worker thread was replaced. It must not end the next
  // batch.
  operations.endSaveBatch(db);
  // If the surplus end above were remembered, this batch would count as ended at once, and the
  // time zone would be flushed immediately.
  operations.beginSaveBatch(db);
  operations.saveTimezone(db, 'UTC+6');
  expect(db.hasUnflushedCommits).toBe(true);
});

test('debts and bonuses include the unsent records, before and after the server sends its lists', async () => {
  const db = testStore();
  const syncCustomerAndMember = (current_debt: number, balance: number) => {
    operations.syncCustomers(db, [
      { id: 7, name: 'Ержан', phone: null, current_debt, debt_limit: 0, debt_blocked: true },
    ]);
    const member = { id: 9, card_code: 'K1', name: 'Дана', phone: '+7 701 123-45-67', status: 'active' };
    return operations.syncLoyaltyMembers(db, [{ ...member, discount_percent: 0, bonus_percent: 1, balance }]);
  };
  const debtAndBonuses = () => [
    operations.getCustomerById(db, 7)?.current_debt,
    operations.getLoyaltyMemberById(db, 9)?.balance,
  ];

  // The customers are stored when the call returns, but the members only when its promise
  // resolves, so each call needs the `await`.
  await syncCustomerAndMember(1000, 300);
  const loyalty = { member_id: 9, bonus_spent: 200, bonus_accrued: 1.5 };
  const onDebt = { payment_method: 'debt', customer_id: 7, debt_amount: 400, loyalty };
  operations.saveSaleWithStock(db, sale(onDebt));
  const payment: DebtPayment = {
    customer_id: 7,
    amount: 900,
    payment_method: 'cash',
    cashier_id: 1,
    created_at: '',
  };
  const repayment = operations.saveOfflineDebtPayment(db, payment);
  // The debt is 1000 + 400 - 900 = 500, and the balance is 300 - 200 = 100. The 1.5 accrued
  // bonuses are not counted yet; they appear only with the server's own balance. Sending the same
  // lists again must give the same figures, not apply the records twice.
  expect(debtAndBonuses()).toEqual([500, 100]);
  await syncCustomerAndMember(1000, 300);
  expect(debtAndBonuses()).toEqual([500, 100]);

  // Marking the records as synced removes them from the unsent ones, but the server's new figures
  // are not here yet. Their effect must stay in the stored figures, or the debt would jump back to
  // 1000. The next lists, 500 and 101.5, already contain it and are taken as they are.
  operations.markSaleSynced(db, FIRST_SALE, 70);
  operations.markDebtPaymentSynced(db, repayment.local_id!);
  expect(debtAndBonuses()).toEqual([500, 100]);
  await syncCustomerAndMember(500, 101.5);
  expect(debtAndBonuses()).toEqual([500, 101.5]);
  expect(operations.getCustomersWithDebt(db)).toMatchObject([{ debt_blocked: 1, debt_limit: 0 }]);
  expect(operations.getLoyaltyMemberByCode(db, '7011234567')).toMatchObject({ id: 9 });
  // The queries cover the number with 8 instead of +7, its beginning, its end and a piece from the
  // middle, with spaces and brackets ignored. The sixth differs from the stored number, and the
  // last is not a phone number that fits it.
  const phoneQueries = [
    '8 701 123 45 67',
    '+7 (701) 123',
    '87011',
    '4567',
    '23 45',
    '701 234 56 70',
    '8 (дом)',
  ];
  expect(phoneQueries.map((text) => operations.searchLoyaltyMembers(db, text).length)).toEqual([
    1, 1, 1, 1, 1, 0, 0,
  ]);
});

test('a customer and a member with the same id are two people, and a paid debt is exactly 0', async () => {
  const db = testStore();
  // The first line of a sale may hold the bonuses of the whole sale.
  const items = [{ product_id: 1, quantity: 1, price: 100, _loyalty: { member_id: 7, bonus_spent: 30 } }];
  // The sale and the repayment are saved before the store knows the customer or the member. Their
  // effect must still appear once the lists arrive: 1000.1 + 70.7 - 1070.8 = 0 and 50 - 30 = 20. A
  // rounding remainder would keep the customer among the debtors.
  operations.saveSaleWithStock(db, sale({ items, customer_id: 7, debt_amount: 70.7 }));
  const payment = { customer_id: 7, amount: 1070.8, payment_method: 'cash', cashier_id: 1, created_at: '' };
  operations.saveOfflineDebtPayment(db, payment);
  const person = { id: 7, name: 'Дана', phone: null };
  operations.syncCustomers(db, [{ ...person, current_debt: 1000.1, debt_limit: null, debt_blocked: 0 }]);
  await operations.syncLoyaltyMembers(db, [
    { ...person, card_code: 'K7', status: 'active', discount_percent: 0, bonus_percent: 1, balance: 50 },
  ]);
  expect(operations.getCustomerById(db, 7)?.current_debt).toBe(0);
  expect(operations.getCustomersWithDebt(db)).toEqual([]);
  expect(operations.getLoyaltyMemberById(db, 7)?.balance).toBe(20);
});

test('a sale made while a list of members is being stored lowers the bonuses in the old and the new list', async () => {
  const db = testStore();
  const makeMembers = (length: number, balance: number) =>
    Array.from({ length }, (_, at) => {
      const card = { id: at + 1, card_code: `K${at + 1}`, name: 'Дана', phone: null, status: 'active' };
      return { ...card, discount_percent: 0, bonus_percent: 1, balance };
    });
  const memberCountAndBalance = () => [
    operations.getLoyaltyMembersCount(db),
    operations.getLoyaltyMemberByCode(db, 'K9')?.balance,
  ];
  await operations.syncLoyaltyMembers(db, makeMembers(2500, 300));
  const storing = operations.syncLoyaltyMembers(db, makeMembers(5000, 700));
  // Gives the event loop one turn, so that the sale arrives while the new list is only partly
  // stored. Until the list is complete, readers see the old one: 2500 members and 300 - 200 = 100.
  // Afterwards they see 5000 and 700 - 200 = 500, and the old rows are gone.
  await new Promise(setImmediate);
  operations.saveSaleWithStock(db, sale({ loyalty: { member_id: 9, bonus_spent: 200 } }));
  expect(memberCountAndBalance()).toEqual([2500, 100]);
  await storing;
  expect(memberCountAndBalance()).toEqual([5000, 500]);
  expect(db.sql.prepare('SELECT count(*) AS count FROM lists').get()?.count).toBe(5000);
  // The server's balance does not include the 200 bonuses that the unsent sale has spent.
  operations.setLoyaltyMemberBalanceLocal(db, 9, 240);
  // K90 and other codes also contain K9. With a limit of 1, the exact code has to come first.
  expect(operations.searchLoyaltyMembers(db, 'K9', 1)).toMatchObject([{ id: 9, balance: 40 }]);
});

test('if the server books a sale while members are being stored, the old list stays with its spent bonuses', async () => {
  const db = testStore();
  const member = { id: 9, card_code: 'K9', name: 'Дана', phone: null, status: 'active' };
  const members = [{ ...member, discount_percent: 0, bonus_percent: 1, balance: 300 }];
  const balance = () => operations.getLoyaltyMemberById(db, 9)?.balance;
  await operations.syncLoyaltyMembers(db, members);
  operations.saveSaleWithStock(db, sale({ loyalty: { member_id: 9, bonus_spent: 200 } }));
  // Each event changes a balance while a list is on its way, so the list may be older than the
  // event. It is refused as a whole, and the balance stays at 100, then at 50. An undisturbed sync
  // afterwards is accepted with its 300, because no unsent sale is left to subtract.
  for (const [happen, left] of [
    [() => operations.markSaleSynced(db, FIRST_SALE, 70), 100],
    [() => operations.setLoyaltyMemberBalanceLocal(db, 9, 50), 50],
  ] as const) {
    const storing = operations.syncLoyaltyMembers(db, members);
    happen();
    expect(await storing).toMatchObject({ success: false });
    expect(balance()).toBe(left);
  }
  expect(await operations.syncLoyaltyMembers(db, members)).toMatchObject({ success: true });
  expect(balance()).toBe(300);
});

test('an unbooked sale keeps the latest reason and the time of the first one; no id is ever used twice', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-01T10:00:00Z') });
  const db = testStore();
  operations.saveSaleWithStock(db, sale());
  operations.markNotTaken(db, 'sales', [{ row: FIRST_SALE, reason: 'Нет кассира' }]);
  vi.setSystemTime(new Date('2026-12-01T11:00:00Z'));
  operations.markNotTaken(db, 'sales', [{ row: FIRST_SALE, reason: 'Нет кассы' }]);
  expect(operations.getUnsyncedSales(db)).toMatchObject([
    {
      local_id: 1,
      operation_id: 'OP-1',
      created_at: '2026-12-01T10:00:00.000Z',
      reject_reason: 'Нет кассы',
      rejected_at: '2026-12-01T10:00:00.000Z',
    },
  ]);
  // The table is empty after this. A plain SQLite row id would start at 1 again, and a late answer
  // for the first sale could then meet another sale with the same local id.
  operations.markSaleSynced(db, FIRST_SALE, 70);
  expect(operations.clearSyncedSales(db)).toMatchObject({ deleted: 1 });
  expect(operations.saveSaleWithStock(db, sale({ operation_id: 'OP-2' })).local_id).toBe(2);
  vi.useRealTimers();
});

test('the history shows each sale once, the newest first, also with times from different time zones', () => {
  const db = testStore();
  const onlineSale = (server_sale_id: number, created_at: string, name: string) => ({
    ...sale({ receipt_number: `S-${server_sale_id}` }),
    server_sale_id,
    created_at,
    items: [{ product_id: server_sale_id, name, quantity: 1, price: 1, barcode: `487${server_sale_id}` }],
  });
  operations.saveOnlineSale(db, onlineSale(50, '2026-12-01T09:30:00Z', 'Қант'));
  operations.syncCustomers(db, [
    { id: 7, name: 'Ержан', phone: null, current_debt: 0, debt_limit: null, debt_blocked: 0 },
  ]);
  operations.saveSaleWithStock(db, sale({ customer_id: 7, debt_amount: 100 }));
  // Sale 49 was made at 14:00 in the shop (UTC+5), which is 09:00 UTC. So it is older than sale 50 from 09:30
  // UTC.
  const ofShift = [
    // The server's list may name a sale by `id` instead of `server_sale_id`.
    { ...onlineSale(49, '2026-12-01T14:00:00+05:00', 'Чай'), server_sale_id: undefined, id: 49 },
    onlineSale(50, '2026-12-01T14:30:00+05:00', 'Қант'),
  ];
  // The list brings sale 51 before the till learns that its own sale has this number.
  // `markSaleSynced` then joins the two, so the history shows OFF-1 and no separate S-51.
  operations.syncShiftSales(db, [...ofShift, onlineSale(51, '2026-12-01T15:00:00+05:00', 'Товар 1')]);
  operations.markSaleSynced(db, FIRST_SALE, 51);

  const receiptNumbersOf = (sales: LocalSale[]) => sales.map((row) => row.receipt_number);
  // Compared as text, 14:00+05:00 would come after 09:30Z and put sale 49 before sale 50. The
  // order must follow the moment itself.
  expect(receiptNumbersOf(operations.getSalesHistory(db))).toEqual(['OFF-1', 'S-50', 'S-49']);
  // The server has given this sale another receipt number. The till keeps its own, because it is on the
  // customer's paper.
  operations.syncShiftSales(db, [...ofShift, onlineSale(51, '2026-12-01T15:00:00+05:00', 'Товар 1')]);
  operations.saveOnlineSale(db, onlineSale(51, '2026-12-01T15:00:00+05:00', 'Товар 1'));
  expect(receiptNumbersOf(operations.getSalesHistory(db))).toEqual(['OFF-1', 'S-50', 'S-49']);
  expect(operations.getSalesHistory(db, 1)).toMatchObject([
    { id: 2, server_sale_id: 51, synced: 1, customer_name: 'Ержан', source_pending_receipt: null },
  ]);
  // The search treats the Kazakh Қ like К and ignores case, so "кант" finds "Қант". The next query
  // finds a sale by the barcode of its product.
  expect(receiptNumbersOf(operations.getSalesHistoryByProduct(db, 'кант'))).toEqual(['S-50']);
  expect(receiptNumbersOf(operations.getSalesHistoryByProduct(db, '48749'))).toEqual(['S-49']);

  // The next shift's list removes the sales that only the previous list had brought.
  operations.syncShiftSales(db, []);
  // Sale 50 stays, because `saveOnlineSale` had stored it as well. Only sale 49 was known from the
  // list alone.
  expect(receiptNumbersOf(operations.getSalesHistory(db))).toEqual(['OFF-1', 'S-50']);
});

test('old records are deleted only if the server has them', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-01T10:00:00Z') });
  const db = testStore();
  for (const operation_id of ['OP-1', 'OP-2']) operations.saveSaleWithStock(db, sale({ operation_id }));
  operations.markSaleSynced(db, FIRST_SALE, 70);
  // The page saves the copy of an online sale without a time. It then gets the current time.
  operations.saveOnlineSale(db, { ...sale(), server_sale_id: 71 });
  for (const local_id of ['REF-1', 'REF-2', 'REF-2'])
    operations.saveOfflineRefund(db, { local_id, items: [] });
  operations.markRefundSynced(db, 'REF-2', 5);
  const payment = { customer_id: 7, amount: 5, payment_method: 'cash', cashier_id: 1, created_at: '' };
  operations.saveOfflineDebtPayment(db, payment);
  const refundIds = () => operations.getOfflineRefunds(db).map(({ local_id }) => local_id);
  const waiting = { sales: 1, refunds: 1, debt_payments: 1, total: 3, unsent: 3 };

  expect(operations.getAllUnsyncedCounts(db)).toEqual(waiting);
  // One minute before the seven days are over, nothing may go. Two minutes later both synced sales
  // go, the uploaded one and the online copy. The synced refund goes too but is not part of
  // `deleted`. The unsent sale, refund and repayment stay, whatever their age.
  vi.setSystemTime(new Date('2026-12-08T09:59:00Z'));
  expect(operations.cleanupOldSales(db, 7).deleted).toBe(0);
  expect(refundIds()).toEqual(['REF-2', 'REF-1']);
  vi.setSystemTime(new Date('2026-12-08T10:01:00Z'));
  expect(operations.cleanupOldSales(db, 7).deleted).toBe(2);
  expect(refundIds()).toEqual(['REF-1']);
  expect(operations.getAllUnsyncedCounts(db)).toEqual(waiting);
  expect(operations.clearSyncedSales(db).deleted).toBe(0);
  expect(operations.getAllUnsyncedCounts(db)).toEqual(waiting);
  vi.useRealTimers();
});

test.each<[string, (db: Store) => unknown]>([
  ['the closing of the shift', operations.clearSyncedSales],
  ['its age', (db) => operations.cleanupOldSales(db, -1)],
])('an unsent refund keeps the id of its sale when the sale is deleted because of %s', (_, cleanUp) => {
  const db = testStore();
  for (const at of [1, 2]) {
    const operation_id = `OP-${at}`;
    const { local_id } = operations.saveSaleWithStock(
      db,
      sale({ operation_id, receipt_number: `OFF-${at}` }),
    );
    // The refund is saved while its sale has no server id, so only the receipt number links them.
    // The id, 76 + 1 = 77 for the first, has to reach the refund before the sale's row disappears.
    // Two pairs show that each refund gets the id of its own sale.
    operations.saveRefundWithStock(db, { local_id: `REF-${at}`, original_receipt: `OFF-${at}`, items: [] });
    operations.markSaleSynced(db, { local_id: local_id!, operation_id }, 76 + at);
  }
  expect(cleanUp(db)).toMatchObject({ deleted: 2 });
  expect(operations.getSendableRefunds(db)).toMatchObject([
    { local_id: 'REF-1', original_sale_id: 77 },
    { local_id: 'REF-2', original_sale_id: 78 },
  ]);
});

test('log entries are sent once and do not count as unsent money records', () => {
  const db = testStore();
  const entry = {
    product_id: 1,
    product_name: 'Чай',
    price: 5,
    cashier_id: 1,
    register_id: null,
    created_at: '',
  };
  operations.savePriceCheck(db, entry);
  // Log entries have no operation id, so two equal ones are two entries. Marking the first by its
  // `local_id` must leave the second waiting.
  operations.savePriceCheck(db, entry);
  operations.saveCancelledItem(db, { ...entry, quantity: 1, reason: '' });
  const checks = operations.getUnsyncedPriceChecks(db);
  operations.markPriceChecksSynced(db, [checks[0]!.local_id]);
  expect(operations.getUnsyncedPriceChecks(db)).toEqual([checks[1]]);
  expect(operations.getUnsyncedCancelledItems(db)).toHaveLength(1);
  expect(operations.getAllUnsyncedCounts(db).total).toBe(0);
});
