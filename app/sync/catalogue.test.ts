/*
 * Tests how the till brings its catalogue up to date: by a whole download, by a delta since the
 * stored time mark, or by no download when the hash is the same. Each test gets a new till, sets
 * `till.answers` by request path, runs one or more syncs and reads the database back. An answer
 * can be a value, a promise or a function of the request, so one path can treat requests with and
 * without `since` differently. The order of the syncs matters, because each one starts from the
 * mark, hash and products that the previous one left.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Asked, createTestTill, page, type TestTill } from './test-till.ts';

let till: TestTill;
beforeEach(async () => {
  till = await createTestTill();
});
afterEach(() => till.close());

/**
 * T1 is the server's time in the first catalogue, T2 the time in later answers. A request that
 * contains one of them shows which mark the till had stored.
 */
const T1 = '2026-12-26T08:00:00.000Z';
const T2 = '2026-12-26T09:00:00.000Z';

/**
 * Price and barcode follow from the id: product 4 costs 400 and has the barcode 4874.
 */
const product = (id: number, more: object = {}) => ({
  id,
  name: `Товар ${id}`,
  barcode: `487${id}`,
  price: 100 * id,
  unit: 'шт.',
  stock_quantity: 10,
  ...more,
});

/** Bread, milk, and a bundle for breakfast that contains both. */
const wholeCatalogue = {
  success: true,
  products: [product(1), product(2), product(3, { is_bundle: true })],
  bundle_items: [
    { bundle_id: 3, product_id: 1, quantity: 1, is_bonus: false },
    { bundle_id: 3, product_id: 2, quantity: 1, is_bonus: false },
  ],
  bundle_choices: [{ bundle_id: 3, name: 'Напиток', choice_count: 1, allowed_product_ids: [2] }],
  server_time: T1,
};

/**
 * The default sort compares the ids as text, which is the order of the numbers only while each has
 * one digit.
 */
const productIds = async () => (await till.database.searchProducts('Товар')).map(({ id }) => id).sort();
const breakfastParts = async () =>
  (await till.database.getBundleItems(3)).map(({ product_id }) => product_id);
/**
 * A missing product would also give an empty list, so the tests that use this check the product
 * ids too.
 */
const breakfastChoices = async () => (await till.database.getProductByBarcode('4873'))?.bundle_choices ?? [];

test('a download of the whole catalogue also stores the shop’s rules and the mark for the next delta', async () => {
  till.answers.products = {
    ...wholeCatalogue,
    timezone: 'UTC+6',
    pos_block_sale_without_stock: true,
    service_fee_enabled: 1,
    service_fee_percent: '12.5',
    category_restrictions: [{ id: 1, time_start: '23:00', time_end: '08:00', product_ids: [1] }],
    promotions_enabled: true,
    promotions: [null, { percent: 5, name: 'Скидка', product_ids: '' }],
    loyalty: { enabled: true },
  };
  const result = await till.handlers['smart-sync-products']();
  // `bundles` counts the rows of bundle parts, not the bundles: one breakfast with two parts gives
  // 2.
  expect(result).toEqual({ success: true, count: 3, bundles: 2, choices: 1 });
  // A till without products downloads the catalogue immediately, without asking for the hash.
  expect(till.asked.map(({ path }) => path)).toEqual(['products']);
  expect(await productIds()).toEqual([1, 2, 3]);
  expect(till.state.shopTimezone).toBe('UTC+6');
  expect(await till.database.getTimezone()).toBe('UTC+6');
  // The fee was sent as 1 and '12.5' without a name. It is read back as a boolean, a number and a
  // default name.
  expect(await till.database.getServiceFee()).toEqual({ enabled: true, percent: 12.5, name: 'Обслуживание' });
  expect(await till.database.getLoyaltySettings()).toMatchObject({ enabled: true });
  expect(await till.database.getCategoryRestrictions()).toHaveLength(1);
  // A shop that forbids sales without stock needs the whole stock on the till. The catalogue has just brought
  // it, so the next stock download brings only changes.
  expect(await till.database.getPosBlockSaleWithoutStock()).toBe(true);
  expect(await till.database.getStockLastSyncedAt()).toBe(T1);
  expect(await till.database.getLastSyncTimestamp()).toBe(T1);
});

test('a delta changes only what it contains, and nothing is downloaded while the hash is the same', async () => {
  till.answers.products = wholeCatalogue;
  await till.sync.syncProductsFromServer();
  till.answers['products/hash'] = { success: true, hash: 'h2' };
  till.answers['products/incremental'] = {
    success: true,
    is_incremental: true,
    products: [product(3, { is_bundle: true, price: 350 }), product(4)],
    all_product_ids: [1, 3, 4],
    bundle_items: [],
    sync_timestamp: T2,
  };
  const result = await till.handlers['smart-sync-products']();
  // Product 4 is new, product 3 has a new price, and product 2 is deleted because
  // `all_product_ids` doesn't contain it.
  expect(result).toEqual({ success: true, inserted: 1, updated: 1, deleted: 1 });
  expect(till.asked.at(-1)!.query).toBe(`?since=${encodeURIComponent(T1)}`);
  expect(await productIds()).toEqual([1, 3, 4]);
  // The server has sent the bundle without any parts, so the bundle has none any more.
  expect([await breakfastParts(), await breakfastChoices()]).toEqual([[], []]);
  expect(await till.database.getLastSyncTimestamp()).toBe(T2);

  // Forget the earlier requests. Of the two syncs that follow, the first has to ask for the hash
  // and the second is given it, so one request is expected in all.
  till.asked.length = 0;
  expect(await till.sync.smartSyncProducts()).toEqual({ success: true, skipped: true, reason: 'hash_match' });
  expect(await till.sync.smartSyncProducts('h2')).toMatchObject({ skipped: true });
  expect(till.asked.map(({ path }) => path)).toEqual(['products/hash']);
  expect(till.asked[0]!.headers).not.toHaveProperty('x-store-id');
});

test('if a delta has no list of bundle parts and no list of ids, no parts and no products are deleted', async () => {
  till.answers.products = wholeCatalogue;
  await till.sync.syncProductsFromServer();
  till.answers['products/incremental'] = {
    success: true,
    is_incremental: true,
    products: [product(3, { is_bundle: true, price: 350 })],
    sync_timestamp: T2,
  };
  expect(await till.sync.smartSyncProducts('h2')).toMatchObject({ updated: 1, deleted: 0 });
  expect(await productIds()).toEqual([1, 2, 3]);
  // The parts stay because the delta has no `bundle_items`; an empty list would have removed them.
  // The choices are different: product 3 came without any, so its old ones are gone.
  expect([await breakfastParts(), await breakfastChoices()]).toEqual([[1, 2], []]);
});

test('if the request for the hash fails, the till asks for the changes and stores no hash', async () => {
  till.answers.products = wholeCatalogue;
  await till.sync.syncProductsFromServer();
  till.answers['products/hash'] = page(502, '<html>');
  // Without `is_incremental` the answer counts as a whole catalogue, even on this path. So product
  // 5 replaces products 1 to 3 instead of joining them.
  till.answers['products/incremental'] = { ...wholeCatalogue, products: [product(5)], server_time: T2 };
  expect(await till.sync.smartSyncProducts()).toMatchObject({ success: true, count: 1 });
  expect(await productIds()).toEqual([5]);
  expect(await till.database.getProductsHash()).toBeFalsy();
  expect(await till.database.getLastSyncTimestamp()).toBe(T2);
});

test.each([
  ['a refusal', { success: false, error: 'Неверное время' }],
  ['a framework error', { status: 422, detail: [{ loc: ['query', 'since'] }] }],
  ['a crash', page(500, 'Internal Server Error')],
])(
  'if the server answers the time of the catalogue with %s, the till asks for all products',
  async (_, answer) => {
    till.answers.products = wholeCatalogue;
    await till.sync.syncProductsFromServer();
    // Only a request with `since` gets the bad answer. Product 5 can therefore reach the till only
    // by a second request without it.
    till.answers['products/incremental'] = ({ query }: Asked) =>
      query ? answer : { ...wholeCatalogue, products: [product(5)] };
    expect(await till.sync.smartSyncProducts('h2')).toMatchObject({ success: true, count: 1 });
    expect(await productIds()).toEqual([5]);
  },
);

test('a failed download leaves the catalogue and its marks unchanged', async () => {
  till.answers.products = wholeCatalogue;
  await till.sync.syncProductsFromServer();
  // An answer that claims success but has no list of products must count as a failure, not as an
  // empty catalogue.
  till.answers.products = { success: true };
  expect(await till.sync.syncProductsFromServer()).toEqual({
    success: false,
    error: 'Ошибка получения товаров',
  });
  till.answers['products/incremental'] = { success: true };
  expect(await till.sync.smartSyncProducts('h2')).toMatchObject({ success: false });
  till.answers['products/incremental'] = 'cut';
  expect(await till.sync.smartSyncProducts('h2')).toMatchObject({ success: false });
  // `toMatchObject` also compares the length of an array, so exactly one event is expected,
  // although three downloads have failed by now.
  expect(till.events()).toMatchObject([{ stage: 'products_incremental' }]);

  // The database can't store these products. So the old ones stay, and so does their stock mark.
  till.answers.products = {
    ...wholeCatalogue,
    products: [null],
    server_time: T2,
    pos_block_sale_without_stock: true,
  };
  expect(await till.sync.syncProductsFromServer()).toMatchObject({ success: false });
  expect(await productIds()).toEqual([1, 2, 3]);
  expect(await till.database.getStockLastSyncedAt()).toBe(T1);
  // The failed answer said `true`, but its rule is not taken over without its products.
  expect(await till.database.getPosBlockSaleWithoutStock()).toBe(false);

  till.state.isOnline = false;
  expect(await till.handlers['sync-products']()).toEqual({
    success: false,
    error: 'Нет соединения с сервером',
  });
});

test('if the bundles of a delta could not be stored, the till asks for this delta again', async () => {
  till.answers.products = wholeCatalogue;
  await till.sync.syncProductsFromServer();
  till.answers['products/incremental'] = ({ query }: Asked) => ({
    success: true,
    is_incremental: true,
    products: query.includes(encodeURIComponent(T1)) ? [product(3, { is_bundle: true })] : [],
    all_product_ids: [1, 2, 3],
    bundle_items: query.includes(encodeURIComponent(T1)) ? [wholeCatalogue.bundle_items[0]] : [],
    sync_timestamp: T2,
  });
  till.breakOnce('replaceBundleItemsForBundles');
  await till.sync.smartSyncProducts('h2');
  // This corrects the parts only if the first sync stored neither T2 nor h2. With T2 the answer
  // would be empty and breakfast would keep parts 1 and 2; with h2 there would be no request.
  await till.sync.smartSyncProducts('h2');
  expect(await breakfastParts()).toEqual([1]);
});

const deltaAnswer = (products: unknown[]) => ({
  success: true,
  is_incremental: true,
  products,
  sync_timestamp: T2,
});
const priceOf = async (barcode: string) => (await till.database.getProductByBarcode(barcode))?.price;

test.each([
  ['a whole catalogue', (products: unknown[]) => ({ ...wholeCatalogue, products })],
  ['a delta', deltaAnswer],
])('unusable rows in %s are left out and reported once, and the other rows are stored', async (_, answer) => {
  till.answers.products = wholeCatalogue;
  await till.sync.syncProductsFromServer();
  // Each row fails in its own way: no record at all, no id, a name that is a number, an id that is
  // null, and a price that is an array.
  const odd = [null, {}, product(7, { name: 777 }), product(8, { id: null }), product(9, { price: [1] })];
  till.answers['products/incremental'] = {
    ...answer([...odd, product(1, { price: 150 }), product(4, { barcode: 4870204391510 })]),
    bundle_items: [null],
  };
  expect(await till.sync.smartSyncProducts('h2')).toMatchObject({ success: true, unusable: 5 });
  // Product 4's barcode came as a number and must be found as a text with the same digits. Its
  // price is the default for its id, 400.
  expect([await priceOf('4871'), await priceOf('4870204391510')]).toEqual([150, 400]);
  expect(till.events()).toMatchObject([{ stage: 'products_rows', rows: 5 }]);
  // The hash is stored although rows were left out. Otherwise the till would download the same
  // list at each sync, only to drop the same rows again.
  expect(await till.database.getProductsHash()).toBe('h2');
});

test('a catalogue that could not be stored is downloaded again, although its hash is the same', async () => {
  till.answers['products/incremental'] = { ...wholeCatalogue, products: [null] };
  expect(await till.sync.smartSyncProducts('h2')).toMatchObject({ success: false });
  till.answers['products/incremental'] = wholeCatalogue;
  // If the failed sync had stored h2, this one would be skipped and the till would stay without
  // products.
  expect(await till.sync.smartSyncProducts('h2')).toMatchObject({ count: 3 });
});

test('if a slow catalogue download brings old prices after a newer delta, the next sync corrects them', async () => {
  till.answers.products = wholeCatalogue;
  await till.sync.syncProductsFromServer();
  const slow = Promise.withResolvers();
  till.answers.products = slow.promise;
  // Not awaited yet: this request stays open while the delta below is stored, so its older prices
  // arrive last.
  const reload = till.sync.syncProductsFromServer();
  till.answers['products/incremental'] = ({ query }: Asked) =>
    deltaAnswer(query.includes(encodeURIComponent(T2)) ? [] : [product(1, { price: 150 })]);
  await till.sync.smartSyncProducts('h2');
  slow.resolve({ ...wholeCatalogue, server_time: undefined });
  await reload;
  expect(await priceOf('4871')).toBe(100);
  // The price is corrected only if the late catalogue has made both h2 and the mark T2 invalid.
  // With h2 this sync would be skipped, and with T2 the delta would be empty; either way the price
  // would stay 100.
  await till.sync.smartSyncProducts('h2');
  expect(await priceOf('4871')).toBe(150);

  // A delta that came without a hash can also bring old prices. So the till deletes its stored hash, and the
  // next sync does not skip the download.
  till.answers['products/incremental'] = deltaAnswer([product(1)]);
  await till.sync.smartSyncProducts();
  expect(await till.database.getProductsHash()).toBeNull();
});

test('a till that moves to another store downloads the whole catalogue, although the hash is the same', async () => {
  // The price tells which store was asked for: 100 for store 1, 200 for store 2. A request with
  // `since` gets an empty delta, so 200 can come only from a whole download.
  till.answers['products/incremental'] = ({ query, headers }: Asked) =>
    query
      ? deltaAnswer([])
      : { ...wholeCatalogue, products: [product(1, { price: Number(headers['x-store-id']) * 100 })] };
  await till.sync.smartSyncProducts('h1');
  expect(await priceOf('4871')).toBe(100);
  till.config.save({ ...till.config.load(), store_id: 2 });
  await till.sync.smartSyncProducts('h1');
  expect(await priceOf('4871')).toBe(200);
  // The products of store 2 are now stored together with h1, so the same hash may skip the
  // download again.
  expect(await till.sync.smartSyncProducts('h1')).toMatchObject({ skipped: true });
});

test('if the till moves to another store during a refused request, it does not store the prices of the new store', async () => {
  till.answers.products = wholeCatalogue;
  await till.sync.syncProductsFromServer();
  till.answers['products/incremental'] = ({ query, headers }: Asked) => {
    if (!query)
      return { ...wholeCatalogue, products: [product(1, { price: Number(headers['x-store-id']) * 100 })] };
    // The store changes while the request with `since` is being answered. A second request for all
    // products would now carry store 2 and bring the price 200, so this sync has to fail instead.
    till.config.save({ ...till.config.load(), store_id: 2 });
    return { success: false, error: 'Неверное время' };
  };
  expect(await till.sync.smartSyncProducts('h1')).toMatchObject({ success: false });
  expect(await priceOf('4871')).toBe(100);
});

test('promotions that the shop has switched off lower no price until they are switched on again', async () => {
  const own = { percent: 10, name: 'Неделя хлеба' };
  // The till returns a listed promotion without its `product_ids`, so this is the form to compare
  // with.
  const listed = { percent: 5, name: 'Скидка' };
  const promotions = [{ ...listed, product_ids: [2] }];
  const shownPromotions = async () => (await till.database.searchProducts('Товар')).map(({ promo }) => promo);
  const products = [product(1, { promo: own }), product(2)];
  till.answers.products = { ...wholeCatalogue, products, promotions_enabled: true, promotions };
  await till.sync.syncProductsFromServer();
  // The rounds share one till, and each builds on the one before. A delta that doesn't mention
  // promotions leaves the switch as it was: on in the first round, off in the third. In the last
  // round product 1 gets its own promotion back although no delta has sent the product again, so
  // switching off must hide that promotion, not erase it.
  for (const [rules, expected] of [
    [{}, [own, listed]],
    [{ promotions_enabled: false }, [null, null]],
    [{}, [null, null]],
    [{ promotions_enabled: true, promotions }, [own, listed]],
  ]) {
    till.answers['products/incremental'] = { ...deltaAnswer([]), ...rules };
    // No hash is passed, because a repeated one would skip the round and its rules would never
    // arrive.
    await till.sync.smartSyncProducts();
    expect(await shownPromotions()).toEqual(expected);
  }
});
