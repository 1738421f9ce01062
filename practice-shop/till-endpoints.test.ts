/*
 * Plays the part of a till against a practice shop and checks what the shop answers and what it
 * books. The catalogue tests change the shop's database directly with SQL and then ask for the
 * hash, the changes or the stock, as a till does between two syncs. The upload tests send records
 * that were made offline, often twice or late, and then count rows and stock in the same database.
 * Timestamps from one answer are the starting point of the next request, so the order of requests,
 * changes and pauses matters.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { type Client, createClient } from './client.ts';
import { createShop, type Shop } from './server.ts';

let shop: Shop;
let tillClient: Client;
// Each test gets a shop of its own. Several tests rely on this: they expect the first sale and the
// first shift to have id 1, and they count the rows of whole tables.
beforeEach(async () => {
  shop = await createShop();
  tillClient = createClient(shop);
});
afterEach(() => shop.close());

/** Waits 2 ms, because a change in the same millisecond as a sync would be in two incremental answers. */
const waitForNextMoment = () => new Promise((done) => setTimeout(done, 2));
const API_PATH = '/api/cashier-app';
const productId = (name: string) =>
  Number(shop.db.prepare('SELECT id FROM products WHERE name = ?').get(name)!.id);
const productStock = (name: string) =>
  shop.db.prepare('SELECT stock FROM goods WHERE name = ?').get(name)!.stock as number;

describe('catalogue', () => {
  test('the hash changes with everything that a till must download again, and with nothing else', async () => {
    const catalogueHash = async () => (await tillClient.get(`${API_PATH}/products/hash`)).body.hash;
    const catalogueMark = async () =>
      (await tillClient.post(`${API_PATH}/sync-bundle`)).body.refs.products.mark;
    // `last` moves on after each change, so every change has to alter the hash by itself and can't
    // hide behind an earlier one.
    let last = await catalogueHash();
    // The products' mark in the sync bundle is this same hash, so both ways of asking must agree
    // on whether the catalogue is old.
    expect(await catalogueMark()).toBe(last);

    shop.db.exec('UPDATE products SET stock_quantity = 1 WHERE id = 1');
    expect(await catalogueHash(), 'the stock is downloaded separately').toBe(last);
    // The keys serve as messages for a failed check. The statements run in this order on the same
    // shop, and their effects add up.
    const changes = {
      price: 'UPDATE products SET price = 485 WHERE id = 1',
      removal: "DELETE FROM products WHERE name = 'Спички'",
      promotion: 'UPDATE promotions SET percent = 20 WHERE id = 1',
      composition: 'DELETE FROM bundle_items WHERE is_bonus',
      ban: "UPDATE sale_bans SET time_end = '09:00'",
    };
    for (const [what, sql] of Object.entries(changes)) {
      shop.db.exec(sql);
      expect(await catalogueHash(), what).not.toBe(last);
      last = await catalogueHash();
    }
    // The hash depends on the shop's settings too, not just on the tables above.
    shop.change({ service_fee_enabled: true });
    expect(await catalogueHash()).not.toBe(last);
  });

  test('an incremental answer has the changed products and the ids of all products that still exist', async () => {
    const whole = (await tillClient.get(`${API_PATH}/products`)).body;
    expect(whole).toMatchObject({ success: true, timezone: 'Asia/Almaty' });
    expect(whole.bundle_choices[0]).toMatchObject({ choice_count: 1, exact_count: true });
    await waitForNextMoment();
    shop.db.exec("UPDATE products SET price = 485 WHERE id = 1; DELETE FROM products WHERE name = 'Спички'");
    const lunch = productId('Обед «Түскі ас»');
    // This touches no row of `products`, but the bundle must still be sent as changed, because a
    // till would otherwise keep selling it with its old components.
    shop.db.exec(`DELETE FROM bundle_items WHERE bundle_id = ${lunch}`);
    // This second pause separates the changes from the time of the next answer. Without it, the
    // request that starts at `sync_timestamp` could return them once more.
    await waitForNextMoment();
    const since = encodeURIComponent(whole.server_time);
    const delta = (await tillClient.get(`${API_PATH}/products/incremental?since=${since}`)).body;
    expect(delta.is_incremental).toBe(true);
    // The deleted product is not in this list. A till can notice the removal only because its id
    // is missing from `all_product_ids`, which is one shorter than the first catalogue.
    expect(delta.products.map((product: { id: number }) => product.id)).toEqual([1, lunch]);
    expect(delta.products[0].price).toBe(485);
    expect(delta.all_product_ids).toHaveLength(whole.products.length - 1);
    // The fixed components of the lunch are gone, so its list is empty, but its one choice is
    // still sent along with the changed bundle.
    expect([delta.bundle_items, delta.bundle_choices]).toMatchObject([[], [{ bundle_id: lunch }]]);

    const none = (await tillClient.get(`${API_PATH}/products/incremental?since=${delta.sync_timestamp}`))
      .body;
    expect(none.products).toEqual([]);
    expect((await tillClient.get(`${API_PATH}/products/incremental`)).body).toMatchObject({
      is_incremental: false,
    });
  });

  test('an incremental answer has the changed stock, also of bundles with a changed component', async () => {
    const whole = (await tillClient.get(`${API_PATH}/stock`)).body;
    const products = shop.db.prepare('SELECT id FROM products').all();
    expect([whole.incremental, whole.stock.length]).toEqual([false, products.length]);
    await waitForNextMoment();
    shop.db.prepare('UPDATE products SET stock_quantity = 5 WHERE id = ?').run(productId('Самса с мясом'));
    const { stock } = (await tillClient.get(`${API_PATH}/stock?since=${whole.server_time}`)).body;
    // A lunch needs two samsas, so 5 of them are enough for 2 lunches and one is left over. The
    // stock of the lunch itself was never written; it follows from its component.
    expect(stock).toEqual([
      { id: productId('Самса с мясом'), stock_quantity: 5 },
      { id: productId('Обед «Түскі ас»'), stock_quantity: 2 },
    ]);
    const ping = (await tillClient.get(`${API_PATH}/stock?meta_only=true`)).body;
    expect([ping.meta_only, ping.pos_block_sale_without_stock, ping.stock]).toEqual([true, false, undefined]);
  });
});

test('a reference list is sent again only after it has changed', async () => {
  const requestLists = async (known = {}) =>
    (await tillClient.post(`${API_PATH}/sync-bundle`, { known, cashier_id: 1, register_id: 1 })).body.refs;
  // With no known marks, every list comes with its data. The check below also fixes the order of
  // the lists, because it compares the keys as an array.
  const first = await requestLists();
  expect(Object.keys(first)).toEqual([
    'cashiers',
    'quick',
    'articles',
    'customers',
    'loyalty',
    'shift_sales',
    'products',
  ]);
  // The bundle must carry exactly what the separate address of each list answers, so that a till
  // gets the same data both ways.
  for (const [name, path] of Object.entries({
    customers: 'customers',
    quick: 'quick-products',
    loyalty: 'loyalty-members',
  })) {
    expect(first[name].data, name).toEqual((await tillClient.get(`${API_PATH}/${path}`)).body);
  }
  expect(first.shift_sales.data.shift).toBeNull();
  // Checks just the form of the hash: six parts between dollar signs, of which the last two may be
  // anything but empty.
  expect(first.cashiers.data.admin_authorizers[0].pin_hash).toMatch(/^scrypt\$16384\$8\$1\$[^$]+\$[^$]+$/);

  // Turns the answer into the name-to-mark pairs that a till sends back as `known`.
  const known = Object.fromEntries(
    Object.entries<{ mark: string }>(first).map(([name, { mark }]) => [name, mark]),
  );
  shop.db.exec('UPDATE customers SET current_debt = 5 WHERE id = 1');
  const second = await requestLists(known);
  // An unchanged list comes back without `data`; toEqual would fail if it were there.
  expect(second.cashiers).toEqual({ mark: known.cashiers, same: true });
  expect(second.customers.data.customers).toContainEqual(expect.objectContaining({ id: 1, current_debt: 5 }));
});

describe('uploads', () => {
  // A sale that is valid as it stands: 2 × 480 = 960, and 1000 in cash leaves 40 change. Two calls
  // without a new `operation_id` give the same sale to the shop, so tests that need a second sale
  // must change it.
  const offlineSale = (changes: object = {}) => ({
    local_id: 1,
    operation_id: 'OP-261226-101500-abc123',
    receipt_number: 'OFF-261226-000123',
    created_at: '2026-12-26T05:15:00.000Z',
    items: [{ product_id: 1, name: 'Молоко', quantity: 2, price: 480, total: 960 }],
    total: 960,
    payment_method: 'cash',
    cash_received: 1000,
    change_amount: 40,
    cashier_id: 1,
    register_id: 2,
    ...changes,
  });
  const uploadSales = async (...sales: object[]) =>
    (await tillClient.post(`${API_PATH}/sync-sales`, { sales })).body;
  const countRows = (table: string) => shop.db.prepare(`SELECT count(*) AS count FROM ${table}`).get()!.count;

  test('a sale that is uploaded twice is booked once, also with "#ofd" in its id, and opens a shift that began offline', async () => {
    const before = productStock('Молоко 2,5%, 1 л');
    const first = await uploadSales(offlineSale());
    expect(first).toMatchObject({ success: true, synced: [{ local_id: 1, server_id: 1 }], errors: [] });
    // The till's own number is different this time, and the answer must use the new one, but it
    // points to the sale that is already booked. The `operation_id` decides, without its suffix.
    const again = await uploadSales(
      offlineSale({ local_id: 7, operation_id: `${offlineSale().operation_id}#ofd` }),
    );
    expect(again.synced).toEqual([{ local_id: 7, server_id: 1 }]);
    expect([countRows('sales'), productStock('Молоко 2,5%, 1 л')]).toEqual([1, before - 2]);

    // Nobody has opened a shift in this test. The upload did so, and the shift begins at the time
    // of the sale, not at the time of the upload.
    const { shift, sales } = (await tillClient.get(`${API_PATH}/shift-sales?cashier_id=1&register_id=2`))
      .body;
    expect(shift).toMatchObject({ cashier_id: 1, cash_register_id: 2, opened_at: offlineSale().created_at });
    expect(sales).toMatchObject([
      { server_sale_id: 1, operation_id: offlineSale().operation_id, cash_received: 1000 },
    ]);
  });

  test('records that arrive late belong to the shift in which they were made', async () => {
    const shifts = shop.db.prepare(
      'INSERT INTO shifts (cashier_id, register_id, opened_at, opening_cash, closed_at) VALUES (?, 2, ?, 0, ?)',
    );
    // This shift is already closed when the records arrive, but it was open at 05:15, when they
    // were made.
    shifts.run(1, '2026-12-26T04:00:00.000Z', '2026-12-26T15:00:00.000Z');
    const late = { cashier_id: 1, created_at: offlineSale().created_at };
    await uploadSales(offlineSale());
    // Now another cashier has an open shift on the same register. findOpenShift matches both
    // shifts for 05:15, and its order by `opened_at` picks the earlier one.
    shifts.run(2, '2026-12-27T04:00:00.000Z', null);
    await uploadSales(offlineSale({ operation_id: 'OP-2' }));
    // Neither the refund nor the debt payment below names a register, so their cashier and time
    // must be enough to find the shift.
    const refund = { ...late, local_id: 'REF-1', original_sale_id: 1, total: 480 };
    await tillClient.post(`${API_PATH}/sync-refunds`, {
      refunds: [{ ...refund, cash_amount: 480, items: [{ product_id: 1, quantity: 1 }] }],
    });
    const payment = { ...late, local_id: 'D1', customer_id: 2, amount: 300, payment_method: 'cash' };
    await tillClient.post(`${API_PATH}/sync-debt-payment`, payment);
    const shiftIds = (table: string) => shop.db.prepare(`SELECT shift_id FROM ${table}`).all();
    const first = { shift_id: 1 };
    expect(['sales', 'refunds', 'debt_payments'].map(shiftIds)).toEqual([[first, first], [first], [first]]);
  });

  test('a sale that can never be booked is refused for good and does not stop the others', async () => {
    // The good sale stands between two bad ones, which shows that neither an earlier nor a later
    // failure affects it.
    const answer = await uploadSales(
      offlineSale({ local_id: 1, cashier_id: 99 }),
      offlineSale({ local_id: 2, operation_id: 'OP-2' }),
      offlineSale({ local_id: 3, operation_id: 'OP-3', payment_method: 'debt', customer_id: 99 }),
    );
    expect(answer.synced).toEqual([{ local_id: 2, server_id: expect.any(Number) }]);
    expect(answer.errors).toMatchObject([
      { local_id: 1, error: 'Кассир не найден', retry: 'rare' },
      { local_id: 3, error: 'Клиент не найден', retry: 'rare' },
    ]);
    // One row in each table belongs to the good sale. The refused ones must leave nothing behind,
    // not even a sale without its items.
    expect([countRows('sales'), countRows('sale_items')]).toEqual([1, 1]);
  });

  test('a sold bundle takes its components from the stock, and its refund puts them back once', async () => {
    const parts = ['Самса с мясом', 'Айран 2,5%, 0,5 л', 'Булочка с маком'];
    const before = parts.map(productStock);
    const lunch = {
      product_id: productId('Обед «Түскі ас»'),
      quantity: 2,
      price: 1290,
      total: 2580,
      is_bundle: true,
      chosen_components: [{ product_id: productId('Айран 2,5%, 0,5 л'), quantity: 1 }],
    };
    // Without a sale id, the refund finds its sale by the receipt number. Its chosen components
    // are JSON text here, while the sale sends them as an array, so the shop has to read both
    // forms.
    const refund = {
      local_id: 'REF-1',
      original_sale_id: null,
      original_receipt: offlineSale().receipt_number,
      items: [{ ...lunch, quantity: 1, chosen_components: JSON.stringify(lunch.chosen_components) }],
      total: 1290,
      cash_amount: 1290,
      card_amount: 0,
      cashier_id: 1,
      created_at: '2026-12-26T06:00:00.000Z',
    };
    const uploadRefund = async () =>
      (await tillClient.post(`${API_PATH}/sync-refunds`, { refunds: [refund] })).body;
    // The refund arrives before its sale. Its error has no `retry: 'rare'`, unlike the sales that
    // can never be booked, and the same refund succeeds further down.
    const early = await uploadRefund();
    expect(early.errors[0].retry, 'its sale may still come').toBeUndefined();

    await uploadSales(offlineSale({ items: [lunch], total: 2580 }));
    // Two lunches take 2 × 2 samsas and 2 × 1 ayrans. The bun stays as it was, because it was not
    // chosen.
    expect(parts.map(productStock)).toEqual([before[0]! - 4, before[1]! - 2, before[2]]);
    const first = await uploadRefund();
    expect((await uploadRefund()).synced).toEqual(first.synced);
    // One of two lunches is back, so the samsas go from -4 to -2 and the ayrans from -2 to -1. A
    // refund booked twice would bring both back to the start.
    expect(parts.map(productStock)).toEqual([before[0]! - 2, before[1]! - 1, before[2]]);
    expect(shop.db.prepare('SELECT refunded FROM sale_items').all()).toEqual([{ refunded: 1 }]);
  });

  test('each log entry is stored once, although two tills use the same row numbers', async () => {
    const item = { local_id: 1, product_id: 1, created_at: '2026-12-26T06:00:00.000Z', register_id: 1 };
    // The first entry, the same one again, and one with the same row number from another register.
    // The repeated entry is also reported as synced, but only the first and the third are stored.
    for (const items of [[item], [item], [{ ...item, register_id: 2 }]]) {
      const answer = (await tillClient.post(`${API_PATH}/sync-cancelled-items`, { items })).body;
      expect(answer).toMatchObject({ success: true, synced_ids: [1], synced_count: 1 });
    }
    expect(countRows('reports')).toBe(2);
  });
});
