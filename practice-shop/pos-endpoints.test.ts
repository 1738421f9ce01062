/*
 * Drives the endpoints of a practice shop as a till would and compares the answers, and at times
 * the rows in the database, with amounts worked out by hand. Every test starts with a new shop and
 * a signed-in client. `milkSale` builds a request that is valid on its own, and a test overrides
 * just the fields it is about. Selling and parking need an open shift, so the tests open one
 * first, either themselves or in a nested `beforeEach`.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { type Client, createClient } from './client.ts';
import { createShop, type Shop } from './server.ts';

let shop: Shop;
let posClient: Client;
// A new shop for each test keeps settings, stock and receipt numbers apart. Two tests rely on this
// when they expect their first sale to be 10001.
beforeEach(async () => {
  shop = await createShop();
  posClient = createClient(shop);
  await posClient.signIn();
});
afterEach(() => shop.close());

/**
 * Runs on through the whole file, so each call of `milkSale` gets a fresh `operation_id`. A test
 * that wants to repeat a sale must send the same object again, not call `milkSale` twice.
 */
let saleCount = 0;
/** A sale of milk at 480 ₸, by default paid in cash. */
function milkSale(quantity = 1, changes: object = {}) {
  const total = 480 * quantity;
  // `changes` comes last and replaces whole fields. Nothing is recalculated from it: a test that
  // changes the items or the kind of payment must also set `received`, `cash_amount` and
  // `card_amount` to fit.
  return {
    operation_id: `OP-${++saleCount}`,
    items: [{ product_id: 1, quantity, price: 480, total, discount: 0 }],
    payment_method: 'cash',
    received: total,
    cash_amount: total,
    card_amount: 0,
    ...changes,
  };
}
const sell = (sale: object) => posClient.post('/api/pos/sale', sale);
const openShift = () => posClient.post('/api/shift/open', { opening_cash: 1000 });

describe('a shift', () => {
  test('the report and the closing of a shift include all sales, refunds, repayments and cash operations', async () => {
    expect((await posClient.get('/api/shift/current')).body).toEqual({ shift: null });
    expect((await openShift()).body.shift).toMatchObject({
      register_id: 1,
      expected_cash: 1000,
      is_empty: true,
    });

    await sell(milkSale(2, { received: 1000 }));
    await sell(
      milkSale(1, {
        payment_method: 'card',
        received: 0,
        cash_amount: 0,
        card_amount: 480,
        bank_account_id: 1,
      }),
    );
    // `received` is what the customer hands over and `cash_amount` what stays in the till: 500 −
    // 460 gives 40 change, and 460 + 500 by card make up the price of 960.
    await sell(milkSale(2, { payment_method: 'mixed', received: 500, cash_amount: 460, card_amount: 500 }));
    await sell(milkSale(1, { payment_method: 'debt', received: 0, cash_amount: 0, customer_id: 2 }));
    const [first] = shop.db.prepare('SELECT receipt_number, change_amount FROM sales').all();
    // 1000 received for two packs at 480 ₸ leaves 1000 − 960 = 40.
    expect(first!.change_amount).toBe(40);
    const refund = {
      local_id: 'REF-1',
      original_receipt: first!.receipt_number,
      items: [{ product_id: 1, quantity: 1 }],
      total: 480,
      cash_amount: 480,
      cashier_id: 1,
      created_at: new Date().toISOString(),
    };
    await posClient.post('/api/cashier-app/sync-refunds', { refunds: [refund] });
    const payment = { local_id: 'D1', customer_id: 2, amount: 300, payment_method: 'cash', cashier_id: 1 };
    await posClient.post('/api/cashier-app/sync-debt-payment', {
      ...payment,
      created_at: new Date().toISOString(),
    });
    await posClient.post('/api/shift/cash-in', { amount: 500, comment: 'Размен', purpose_id: 1 });
    await posClient.post('/api/shift/cash-out', { amount: 200, comment: 'Инкассация', purpose_id: 2 });

    // Opening cash, the cash of the first and third sale, minus the refund, plus the repaid debt
    // and the cash put in, minus the cash taken out: 2540. The card and debt sales add nothing
    // here.
    const cash = 1000 + 960 + 460 - 480 + 300 + 500 - 200;
    const { report } = (await posClient.get('/api/shift/x-report')).body;
    // The card total of 980 is 480 + 500, but `by_bank` has only 480, because the mixed sale names
    // no bank account. The total of 2880 stays gross: the refund is reported beside it, not
    // subtracted.
    expect(report).toMatchObject({
      sales: {
        count: 4,
        total: 2880,
        cash: 1420,
        card: 980,
        debt: 480,
        by_bank: [{ name: 'Алатау Банк', total: 480 }],
      },
      refunds: { count: 1, total: 480, cash: 480 },
      cash: { opening_cash: 1000, debt_payments_cash: 300, cash_in: 500, cash_out: 200, expected_cash: cash },
    });

    // The cashier counts 40 less than expected, 2500, which is also what five notes of 500 come
    // to. The shortage must come back as a negative `cash_difference`.
    const closed = await posClient.post('/api/shift/close', {
      closing_cash: cash - 40,
      bill_counts: { 500: 5 },
    });
    expect(closed.body.shift_summary).toMatchObject({
      sales_count: 4,
      total_sales: 2880,
      sales_debt: 480,
      sales_by_bank: { 'Алатау Банк': { count: 1, total: 480 } },
      expected_cash: cash,
      cash_difference: -40,
    });
    const after = (await posClient.get('/api/shift/current')).body;
    // There is no current shift any more, yet the answer still tells of the one that was just
    // closed.
    expect(after).toMatchObject({ shift: null, recent_close: { minutes_ago: 0 } });
  });

  test('fractions of a tenge are booked exactly', async () => {
    await openShift();
    const mixed = { payment_method: 'mixed', card_amount: 160.2 };
    // The payment is 0.01 ₸ less than the price. The till treats such amounts as equal.
    await sell(milkSale(5, { ...mixed, received: 2239.79, cash_amount: 2239.79 }));
    // The change is 500.3 − 319.8 = 180.5. `toBe` allows no tolerance, so an unrounded
    // floating-point remainder would fail here.
    const answer = await sell(milkSale(1, { ...mixed, received: 500.3, cash_amount: 319.8 }));
    expect(answer.body.change).toBe(180.5);
    const booked = shop.db.prepare('SELECT kind, amount FROM sale_payments ORDER BY rowid').all();
    // In the first sale, 2239.79 + 160.2 makes 2399.99 for a price of 2400. The missing 0.01 is
    // booked on the card part, as 160.21, so that the payments add up to the price. The second
    // sale fits exactly and stays as sent.
    expect(booked).toEqual([
      { kind: 'cash', amount: 2239.79 },
      { kind: 'card', amount: 160.21 },
      { kind: 'cash', amount: 319.8 },
      { kind: 'card', amount: 160.2 },
    ]);
    const { report } = (await posClient.get('/api/shift/x-report')).body;
    // 1000 + 2239.79 + 319.8; the change that was handed back does not count.
    expect(report.cash.expected_cash).toBe(3559.59);
  });

  test('a cashier can have only one open shift, and a register too', async () => {
    await openShift();
    expect((await openShift()).body).toMatchObject({ success: false, code: 'SHIFT_ALREADY_OPEN' });
    // Another cashier on the same register. The refusal names the cashier whose shift is open
    // there.
    const neighbour = createClient(shop, 1);
    await neighbour.signIn(2);
    expect((await neighbour.post('/api/shift/open')).body.error).toBe(
      'На этой кассе уже открыта смена: Айгерим Сулейменова',
    );
    // The same cashier on another register. Even reading the current shift is a conflict here, not
    // an answer with `shift: null`.
    const elsewhere = createClient(shop, 2);
    await elsewhere.signIn(1);
    expect(await elsewhere.get('/api/shift/current')).toMatchObject({ status: 409 });
  });

  test('a shift does not close while receipts are parked, or if the till is wrong about whether the shift is empty', async () => {
    await openShift();
    const closeShift = async (sent: object) => (await posClient.post('/api/shift/close', sent)).body.code;
    // Each refusal must leave the shift open, since the following steps go on working in it.
    expect(await closeShift({ closing_cash: 500 })).toBe('SHIFT_EMPTY');
    await sell(milkSale());
    // `expect_empty` is what the till believes. After the sale this belief is wrong, so the shift
    // must not be closed as an empty one.
    expect(await closeShift({ closing_cash: 0, expect_empty: true })).toBe('SHIFT_NOT_EMPTY');
    const { pending } = (await posClient.post('/api/pos/hold-receipt', { items: milkSale().items })).body;
    // 1480 is the opening cash of 1000 plus the sale of 480. The cash is right, so the parked
    // receipt is the reason for the refusal.
    const refused = await posClient.post('/api/shift/close', { closing_cash: 1480 });
    expect(refused.body).toMatchObject({
      code: 'PENDING_RECEIPTS',
      pending: [{ id: pending.id, items_count: 1 }],
    });
  });

  test('a salary is paid once per shift, and the same amount and comment count as a repeated request', async () => {
    await openShift();
    const salary = { amount: 900, comment: 'Заработная плата: ЗП Айгерим', salary_step: true };
    const takeSalary = async (more = {}) =>
      (await posClient.post('/api/shift/cash-out', { ...salary, ...more })).body;
    expect((await takeSalary()).payment_number).toBeTruthy();
    // The request carries no token or operation id, so a repeat can be known only by its content.
    // The answer has no `payment_number`, because nothing was paid a second time.
    expect(await takeSalary()).toEqual({ success: true, duplicate: true });
    // Another amount is no repeat but a second salary, and the answer shows what was already
    // taken.
    expect(await takeSalary({ amount: 800 })).toMatchObject({
      salary_already_taken: true,
      existing_amount: 900,
    });
  });
});

describe('a sale', () => {
  // Runs after the outer `beforeEach`, which it needs: `openShift` uses the client that was signed
  // in there.
  beforeEach(openShift);

  test('a sale is booked once, although it is repeated after a lost answer and then uploaded', async () => {
    const sale = milkSale(2);
    // `times: 1` limits the fault to the first request, so the repeat with the same `operation_id`
    // gets its answer.
    shop.misbehave({ path: '/api/pos/sale', fault: 'lost-answer', times: 1 });
    await expect(sell(sale)).rejects.toThrow();
    const again = (await sell(sale)).body;
    expect(again).toMatchObject({ success: true, receipt_number: '10001' });
    const { operation_id, items, payment_method } = sale;
    const upload = {
      items,
      payment_method,
      local_id: 5,
      total: 960,
      cash_received: 960,
      cashier_id: 1,
      register_id: 1,
    };
    // The upload adds `#ofd` to the operation id. It must still be matched to the sale that is
    // already booked, and its `local_id` is answered with the id of that sale.
    const sent = await posClient.post('/api/cashier-app/sync-sales', {
      sales: [{ ...upload, operation_id: `${operation_id}#ofd`, created_at: new Date().toISOString() }],
    });
    expect(sent.body.synced).toEqual([{ local_id: 5, server_id: again.sale_id }]);
    expect(shop.db.prepare('SELECT count(*) AS count FROM sales').get()!.count).toBe(1);
  });

  test('a refused sale gets the reason, and nothing is stored', async () => {
    shop.change({ pos_block_sale_without_stock: true });
    // One pack is left, enough for the cases that sell a single pack, so these fail for their own
    // reason. A ban from 00:00 to 00:00 has to hold all day, or the result would depend on the
    // time of the test run.
    shop.db.exec(`UPDATE products SET stock_quantity = 1 WHERE id = 1;
      INSERT INTO sale_bans (name, category_id, time_start, time_end) VALUES ('Табак', 10, '00:00', '00:00')`);
    const cigarettes = shop.db
      .prepare("SELECT id FROM products WHERE name LIKE 'Сигареты «Алатау»%'")
      .get()!.id;
    // Pairs of a request and the part of the answer that matters. In the fourth, 400 in cash does
    // not cover the price of 480; in the last, a member with a balance of −20 wants to spend 10.
    const cases: [object, object][] = [
      [
        milkSale(2),
        { status: 409, body: { code: 'INSUFFICIENT_STOCK', items: [{ available: 1, requested: 2 }] } },
      ],
      [
        milkSale(1, { items: [{ product_id: cigarettes, quantity: 1, price: 480, total: 480 }] }),
        { status: 403, body: { code: 'TIME_RESTRICTED', items: [{ reason: 'Табак' }] } },
      ],
      [
        milkSale(1, {
          items: [...milkSale(1).items, { product_id: 9999, quantity: 1, price: 480, total: 480 }],
        }),
        { status: 400, body: { error: expect.stringContaining('Товар в строке 2 удалён') } },
      ],
      [milkSale(1, { cash_amount: 400 }), { status: 400 }],
      [milkSale(1, { payment_method: 'debt', customer_id: 4 }), { status: 409 }],
      [
        milkSale(1, { loyalty: { member_id: 5, bonus_spent: 10 } }),
        { status: 409, body: { code: 'LOYALTY_BALANCE', member: { balance: -20 } } },
      ],
    ];
    // All cases share one shop and run in order, so a refused sale that still took stock would
    // spoil the ones after it.
    for (const [sale, refusal] of cases) expect(await sell(sale)).toMatchObject(refusal);
    expect(shop.db.prepare('SELECT count(*) AS count FROM sales').get()!.count).toBe(0);
    // The check before payment sees just the items, and must refuse two packs as the sale itself
    // does.
    expect((await posClient.post('/api/pos/sale/precheck', { items: milkSale(2).items })).status).toBe(409);
  });

  test('a member spends and earns bonuses by the rules of the shop', async () => {
    // Read before the sale, because the sale changes it.
    const { balance } = shop.db.prepare('SELECT balance FROM loyalty_members WHERE id = 2').get()!;
    const items = [
      { product_id: 1, quantity: 2, price: 480, total: 860, discount: 100, bonus_discount: 100 },
    ];
    const paid = { items, received: 860, cash_amount: 860, loyalty: { member_id: 2, bonus_spent: 100 } };
    const { loyalty } = (await sell(milkSale(2, paid))).body;
    // Bonuses are earned on what is paid, not on the full price: 3% of 860 is 25.8, while 960
    // would give 28.8. The spent 100 is reported as `bonus_spent` and not again in
    // `discount_amount`.
    expect(loyalty).toEqual({
      member_id: 2,
      balance: Number(balance) - 100 + 25.8,
      bonus_spent: 100,
      bonus_accrued: 25.8,
      discount_amount: 0,
    });
  });

  test('the fiscal operator accepts sales for one day, then the sale gets an error instead', async () => {
    shop.change({ ofd_provider: 'webkassa', webkassa_enabled: true, ofd_fiscal_mode: 'card' });
    // With the fiscal mode `card`, a cash sale gets no fiscal number unless the request asks for
    // it with `force_ofd`.
    const cash = (await sell(milkSale())).body;
    expect(cash.fiscal_number).toBeUndefined();
    const wanted = (await sell(milkSale(1, { force_ofd: true }))).body;
    expect(wanted).toMatchObject({ fiscal: { check_number: wanted.fiscal_number } });
    expect((await posClient.get('/api/shift/ofd-timer')).body.timer).toMatchObject({ expired: false });

    // Moving the sales back in time stands in for waiting a day, which works because the timer
    // depends on their `created_at`.
    shop.db.exec("UPDATE sales SET created_at = '2026-01-01T00:00:00.000Z'");
    expect((await posClient.get('/api/shift/ofd-timer')).body.timer).toMatchObject({
      expired: true,
      seconds_left: 0,
    });
    const late = (await sell(milkSale(1, { force_ofd: true }))).body;
    // The sale itself succeeds, so a caller has to look at `fiscal_error` to notice that the
    // fiscal part failed.
    expect(late).toMatchObject({ success: true, fiscal_error: expect.any(String) });
  });
});

describe('a parked receipt', () => {
  beforeEach(openShift);
  // The token is `T1` unless a test gives another, so a second plain call is a repeat of the
  // first.
  const parkReceipt = async (more: object = {}) =>
    (await posClient.post('/api/pos/hold-receipt', { items: milkSale().items, client_token: 'T1', ...more }))
      .body;
  const listParked = async () => (await posClient.get('/api/pos/pending-receipts')).body.pending_receipts;

  test('a receipt is parked once for each token, restored once, and keeps its chain id when it is parked again', async () => {
    const { pending } = await parkReceipt({ origin_offline_number: 'OFF-1' });
    // The repeat leaves out the offline number, but the list below still shows `OFF-1`: the first
    // request counts.
    expect(await parkReceipt()).toMatchObject({ duplicate: true, pending: { id: pending.id } });
    expect(await listParked()).toMatchObject([
      { origin_offline_number: 'OFF-1', items_count: 1, total_amount: 480 },
    ]);

    const restored = await posClient.post(`/api/pos/restore-receipt/${pending.id}`);
    expect(restored.body).toMatchObject({
      success: true,
      items: [{ product_id: 1 }],
      chain_id: pending.chain_id,
    });
    expect(await posClient.post(`/api/pos/restore-receipt/${pending.id}`)).toMatchObject({ status: 404 });
    // This needs a new token, since `T1` already belongs to the restored receipt. The chain id is
    // what links the two.
    const again = await parkReceipt({ client_token: 'T2', source_chain_id: pending.chain_id });
    expect(again.pending.chain_id).toBe(pending.chain_id);
  });

  test('a sold receipt is no longer parked, and a copy with the same chain id gets a warning', async () => {
    const { pending } = await parkReceipt();
    const link = { source_pending_receipt: pending.receipt_number, source_chain_id: pending.chain_id };
    const twin = await parkReceipt({ client_token: 'T2', source_chain_id: pending.chain_id });
    // ISO timestamps end at milliseconds. Without the pause, the copy and the sale could get the
    // same time, and nothing would show that the sale came later.
    await new Promise((done) => setTimeout(done, 2));
    await sell(milkSale(1, link));
    expect(await listParked()).toMatchObject([
      { id: twin.pending.id, probably_sold: { receipt_number: '10001' } },
    ]);
    const path = `/api/pos/restore-receipt/${twin.pending.id}`;
    // The refusal must leave the copy parked, because the forced request after it still has to
    // find it.
    expect(await posClient.post(path)).toMatchObject({ status: 409, body: { code: 'PENDING_LIKELY_SOLD' } });
    expect((await posClient.post(`${path}?force=1`)).body.success).toBe(true);
  });

  test('deleting needs an administrator, but not if the till has already removed the receipt offline', async () => {
    shop.change({ pos_require_admin_for_actions: true });
    const { pending } = await parkReceipt();
    const path = `/api/pos/pending-receipt/${pending.id}`;
    expect(await posClient.delete(path)).toMatchObject({ status: 403 });
    expect(await posClient.delete(`${path}?admin_id=9`)).toMatchObject({ status: 200 });
    await parkReceipt({ client_token: 'T2' });
    // No `admin_id` is sent, although the setting still asks for one: the tombstone reports a
    // removal that has already happened. The second attempt finds nothing parked and gets 404.
    const tombstone = '/api/pos/pending-receipt/by-token/T2?tombstone=1&reason=restore&at=1798252000000';
    expect([(await posClient.delete(tombstone)).status, (await posClient.delete(tombstone)).status]).toEqual([
      200, 404,
    ]);
  });
});

describe('goods and customers for the POS page', () => {
  test('products are found by code and by words, and an unknown code makes a new product', async () => {
    expect((await posClient.get('/api/pos/product/4870004110250')).body).toMatchObject({
      id: 1,
      price: 480,
      promo: null,
    });
    expect(await posClient.get('/api/pos/product/12345678')).toMatchObject({ status: 404 });
    // Both words must match, in upper or lower case, and a part of a word is enough.
    const { products } = (await posClient.get(`/api/pos/search?q=${encodeURIComponent('молоко СГУЩ')}`)).body;
    expect(products).toMatchObject([{ name: 'Молоко сгущённое, 380 г' }]);
    const kazakh = (await posClient.get(`/api/pos/search?q=${encodeURIComponent('курт')}`)).body;
    // The search has to treat the Kazakh letters қ and ұ like the Russian к and у.
    expect(kazakh.products, 'typed on a Russian keyboard').toMatchObject([{ name: 'Құрт солёный, 100 г' }]);

    const created = (await posClient.post('/api/pos/quick-add/12345678')).body;
    expect(created).toMatchObject({ quick_added: true, price: 0 });
    expect((await posClient.post(`/api/pos/update-price/${created.id}`, { sale_price: 300 })).status).toBe(
      200,
    );
    expect((await posClient.get('/api/pos/product/12345678')).body.price).toBe(300);
    // The till could set a price for the product it had just added, but not for this one from the
    // regular goods.
    expect((await posClient.post('/api/pos/update-price/1', { sale_price: 1 })).status).toBe(403);
  });

  test('quick products and articles come in pages', async () => {
    // Without a category the answer lists categories; with `category_id` it lists the products in
    // it.
    const groups = (await posClient.get('/api/pos/quick-products?page=1')).body;
    expect(groups).toMatchObject({ type: 'categories', page: 1 });
    const fruit = groups.items.find(({ name }: { name: string }) => name === 'Овощи и фрукты');
    const second = (await posClient.get(`/api/pos/quick-products?category_id=${fruit.id}&page=2`)).body;
    // The practice goods fill one page of this category and put a single product on the second, so
    // a change to them can break this line.
    expect([second.type, second.page, second.pages, second.items.length]).toEqual(['products', 2, 2, 1]);
    const { items } = (await posClient.get('/api/pos/articles?page=1&q=кружка')).body;
    expect(items[0]).toMatchObject({ name: 'Кружка керамическая', price_min: 1490 });
    const socks = (await posClient.get('/api/pos/articles/1')).body;
    expect(socks.variants[0]).toMatchObject({ values: ['чёрный', '36–38'], product: { price: 450 } });
  });

  test('members are found by phone, and with `cashier_exact_only` no longer by a part of their name', async () => {
    const findMembers = async (q: string) =>
      (await posClient.get(`/api/pos/loyalty/search?q=${encodeURIComponent(q)}&page=1`)).body;
    expect((await findMembers('')).pages).toBe(2);
    // The other loyalty settings are copied along, so that only this one changes.
    shop.change({ loyalty: { ...shop.settings().loyalty, cashier_exact_only: true } });
    // A part of a name now finds nobody, while a complete phone number still finds its member.
    expect([(await findMembers('Айнур')).members, (await findMembers('87014442010')).members.length]).toEqual(
      [[], 1],
    );
    // The same digits as above, written with brackets, spaces and dashes, must count as the same
    // phone number.
    const twin = await posClient.post('/api/pos/loyalty/members', {
      name: 'Новый',
      phone: '8 (701) 444-20-10',
    });
    expect(twin.body).toMatchObject({ code: 'PHONE_DUPLICATE', existing: { name: 'Айнур Байжанова' } });
  });
});
