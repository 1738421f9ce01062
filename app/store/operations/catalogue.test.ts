/*
 * Tests the catalogue through `operations`, the way a caller uses it: products are synced into a
 * store first, then searched, scanned, changed or sold, and the answers are compared. Each test
 * opens its own store, so none depends on another. The expectations lean on the defaults of
 * `product(id)`: its barcode is 487 followed by the id, and its stock is 10.
 */
import { expect, test } from 'vitest';
import type { Store } from '../store.ts';
import { product, sale } from '../test-records.ts';
import { testFolder, testStore } from '../test-store.ts';
import { operations } from './index.ts';

/**
 * Reads the stock by way of a scan, so it shows what the catalogue in use says at that moment. It
 * is undefined if there is no such product.
 */
const stockOf = (db: Store, id: number) => operations.getProductByBarcode(db, `487${id}`)?.stock_quantity;

test('a search finds words in any order, in any case and in either keyboard layout', async () => {
  const db = testStore();
  const names = [
    'Қаймақ «Ақ бидай» 20%',
    'Молоко ТОПЛЁНОЕ 3,2%',
    'Сыр топленый',
    'Универсальный товар',
    'Напиток Cola',
  ];
  // The ids are the places in `names` counted from 1, so the expected 2 and 3 below are the two
  // names that begin with the same stem.
  await operations.syncProducts(
    db,
    names.map((name, at) => product(at + 1, { name, is_universal: at === 3 })),
    [],
    [],
  );
  const findIds = (query: string) => operations.searchProducts(db, query).map(({ id }) => id);
  expect(findIds('БИДАЙ қаймақ')).toEqual([1]);
  // The Kazakh Қ is found by a plain К, and the number in the name is a search word like any
  // other.
  expect(findIds('каймак 20')).toEqual([1]);
  expect(findIds('топленое')).toEqual([2]);
  expect(findIds('топлен')).toEqual([2, 3]);
  expect(findIds('4873')).toEqual([3]);
  expect(findIds('топленое каймак')).toEqual([]);
  // These are the keys for «каймак бидай» pressed in the Latin layout, where the comma key is Б.
  // The next query is the reverse: «СЩДФ» is what the keys for "cola" give in the Cyrillic layout.
  expect(findIds('Rfqvfr ,blfq')).toEqual([1]);
  expect(findIds('СЩДФ')).toEqual([5]);
  // A query without words finds nothing rather than the whole catalogue.
  expect(findIds('  ')).toEqual([]);
  // The percent sign is matched literally, so only the two names that contain it are found. As a
  // wildcard it would match all five.
  expect(findIds('%')).toEqual([1, 2]);
  expect(operations.searchProducts(db, 'универсальн')[0]?.is_universal).toBe(1);
});

test('a new price from the server leaves the other fields of the product unchanged', async () => {
  const db = testStore();
  const promo = { percent: 10, name: 'Неделя молока' };
  await operations.syncProducts(
    db,
    [product(1, { promo, cost_price: 70, shelf: 'A-4' }), product(2, { is_bundle: true }), product(3)],
    [{ bundle_id: 2, product_id: 3, quantity: 1, is_bonus: 0 }],
    [],
  );
  // Read before the update, so that the comparison below covers all fields, also those that this
  // test does not name.
  const before = [1, 2, 3].map((id) => operations.getProductById(db, id));
  const sent = [1, 2, 3, 4].map((id) => ({ id, price: 500 }));
  // Product 4 is not in the catalogue, and an id with a price is not enough to create it. So the
  // count is 3 of the 4 rows sent, and reading product 4 gives null.
  expect(await operations.upsertProductsFromServer(db, sent)).toEqual({ success: true, count: 3 });
  expect([1, 2, 3, 4].map((id) => operations.getProductById(db, id))).toEqual([
    ...before.map((row) => ({ ...row, price: 500 })),
    null,
  ]);
  // The shop's list of promotions still applies to a product that came without `promo`.
  operations.syncPromotions(db, [{ percent: 5, name: 'Скидка', product_ids: [3] }]);
  expect(operations.getProductByBarcode(db, '4873')?.promo).toEqual({ percent: 5, name: 'Скидка' });
});

test('a product keeps its exact barcode, its promotion and fields that the till does not know', async () => {
  const db = testStore();
  const promo = { percent: 10, name: 'Неделя молока' };
  await operations.syncProducts(
    db,
    [product(1, { barcode: '0012', promo, shelf: 'A-4' }), product(2, { barcode: '12' }), product(3)],
    [],
    [],
  );
  expect(operations.getProductByBarcode(db, '0012')).toMatchObject({
    id: 1,
    promo,
    shelf: 'A-4',
    is_bundle: 0,
  });
  // Barcodes are compared as text. As numbers, 0012, 012 and 12 would all be the same product.
  expect(operations.getProductByBarcode(db, '012')).toBeNull();

  // A product that came without `promo` gets its promotion from the shop's list.
  operations.syncPromotions(db, [{ percent: 5, name: 'Скидка', product_ids: [1, 3] }]);
  expect(operations.getProductByBarcode(db, '4873')?.promo).toEqual({ percent: 5, name: 'Скидка' });
  // The product's own promotion of 10 percent wins over the 5 percent that the shop's list gives
  // to the same product.
  expect(operations.getProductByBarcode(db, '0012')?.promo).toEqual(promo);
});

test.each(['is_universal', 'quick_added', 'service_fee', 'is_bundle', 'is_weight_product'])(
  'a product keeps its flag %s, and no other flag is set',
  async (flag) => {
    const db = testStore();
    await operations.syncProducts(db, [product(1, { [flag]: true, price: 99.95 })], [], []);
    const none = { is_universal: 0, quick_added: 0, service_fee: 0, is_bundle: 0, is_weight_product: 0 };
    // The flag is sent as true and comes back as 1. The computed key stands after `...none` and
    // overrides its 0, so the other four flags must still be 0. The price checks that the fraction
    // survives.
    expect(operations.getProductByBarcode(db, '4871')).toMatchObject({ ...none, [flag]: 1, price: 99.95 });
  },
);

test('old weight stickers are read only after the shop has allowed them', async () => {
  const db = testStore();
  await operations.syncProducts(db, [product(1, { barcode: '2760357' })], [], []);
  expect(operations.getProductByBarcode(db, '2960357012505')).toBeNull();
  operations.setPosVorlanLegacyScan(db, true);
  // The sticker and the stored barcode share the digits 60357 after different first two digits.
  // The five digits that follow, 01250, are the weight: 1.25.
  expect(operations.getProductByBarcode(db, '2960357012505')).toMatchObject({
    id: 1,
    weight_from_barcode: 1.25,
  });
  // Here the weight digits are 00000, and a sticker with no weight finds no product.
  expect(operations.getProductByBarcode(db, '2960357000005')).toBeNull();
});

test('if a new catalogue cannot be stored completely, the old one stays in use, also after a restart', async () => {
  const folder = testFolder();
  const db = testStore(folder);
  await operations.syncProducts(
    db,
    [product(1)],
    [{ bundle_id: 1, product_id: 2, quantity: 1, is_bonus: 0 }],
    [],
  );
  // The failure comes at row 2500 of 3000, when many new rows are already written. FAIL stops the
  // insert but does not take back what was written before it, so the old catalogue must be
  // protected by other means. A temporary trigger belongs to its connection and is gone after the
  // store is reopened.
  db.sql.exec(`CREATE TEMP TRIGGER jam BEFORE INSERT ON products_a WHEN new.id = 2500
    BEGIN SELECT raise(FAIL, 'jammed'); END`);
  const many = Array.from({ length: 3000 }, (_, at) => product(at + 1, { name: 'Новый' }));
  expect(await operations.syncProducts(db, many, [], [])).toMatchObject({ success: false });
  // No row of the half-written catalogue may show up in a search, and the bundle's parts must
  // still be the old ones.
  expect(operations.searchProducts(db, 'новый')).toEqual([]);
  expect(operations.getBundleItems(db, 1)).toHaveLength(1);
  db.sql.close();

  const reopened = testStore(folder);
  expect(operations.getSyncInfo(reopened).products_count).toBe(1);
  // The second try must also cope with what the failed one left behind: the count below is exactly
  // 3000.
  expect(await operations.syncProducts(reopened, many, [], [], 'T1')).toMatchObject({
    success: true,
    count: 3000,
  });
  expect(operations.getLastSyncTimestamp(reopened)).toBe('T1');
  expect(operations.getSyncInfo(reopened).products_count).toBe(3000);
});

test('a sale made while a new catalogue is being stored lowers the stock in the old and in the new one', async () => {
  const db = testStore();
  const products = Array.from({ length: 5000 }, (_, at) => product(at + 1));
  await operations.syncProducts(db, products, [], []);
  // Not awaited on purpose: the sale and the stock update must arrive while this sync is still
  // running.
  const storing = operations.syncProducts(db, products, [], []);
  // Gives the sync a turn of the event loop, so that it is under way before the sale is saved.
  await new Promise(setImmediate);
  operations.saveSaleWithStock(db, sale());
  expect(stockOf(db, 1)).toBe(9);
  const later = operations.updateStockBatch(db, [{ id: 2, stock_quantity: 3 }]);
  await storing;
  await later;
  // The list being stored says 10 for both products. So 9 and 3 prove that the sale and the stock
  // update were carried over into the new catalogue.
  expect(stockOf(db, 1)).toBe(9);
  expect(stockOf(db, 2)).toBe(3);
});

test('a delta deletes products only if it contains the ids of all products', async () => {
  const db = testStore();
  await operations.syncProducts(db, [product(1), product(2), product(3)], [], [], 'T1');
  const changed = [product(2, { price: 250 }), product(4)];
  // Without the list of all ids, products 1 and 3 are merely unchanged, not gone: product 2 is
  // updated, product 4 is inserted and nothing is deleted.
  expect(await operations.syncProductsIncremental(db, changed, undefined, 'T2')).toEqual({
    success: true,
    inserted: 1,
    updated: 1,
    deleted: 0,
  });
  expect(operations.getProductByBarcode(db, '4872')?.price).toBe(250);
  // Now the ids are given. Of the products 1 to 4, those missing from the list, 2 and 3, are
  // deleted, although no changed product was sent.
  expect(await operations.syncProductsIncremental(db, [], [1, 4], 'T3')).toMatchObject({ deleted: 2 });
  expect(operations.getSyncInfo(db).products_count).toBe(2);
  expect(operations.getLastSyncTimestamp(db)).toBe('T3');
});

test('a bundle comes with its parts, and new parts replace only those of the same bundle', async () => {
  const db = testStore();
  const bundleItem = (bundle_id: number, product_id: number, is_bonus = false) => ({
    bundle_id,
    product_id,
    quantity: 1,
    is_bonus,
  });
  const slot = { bundle_id: 1, name: 'Вкус', choice_count: 2, allowed_product_ids: [5, 6] };
  const bundles = [product(1, { is_bundle: true }), product(2, { is_bundle: true })];
  await operations.syncProducts(
    db,
    bundles,
    [bundleItem(1, 3), bundleItem(1, 4, true), bundleItem(2, 3)],
    [slot],
  );
  // A bonus part is listed twice, among all components and again among the bonus ones.
  expect(operations.getProductByBarcode(db, '4871')).toMatchObject({
    components: [{ product_id: 3 }, { product_id: 4 }],
    bonus_components: [{ product_id: 4 }],
    bundle_choices: [slot],
  });
  // The only new part belongs to bundle 2, which is not among the bundles to replace. So it is
  // ignored: bundle 1 ends up empty, and bundle 2 keeps product 3 and does not get product 9.
  await operations.replaceBundleItemsForBundles(db, [1], [bundleItem(2, 9)]);
  expect(operations.getBundleItems(db, 1)).toEqual([]);
  expect(operations.getBundleItems(db, 2)).toMatchObject([{ product_id: 3 }]);

  const scanned = product(7, {
    is_bundle: true,
    components: [{ product_id: 3, quantity: 2, is_bonus: false }],
    bundle_choices: [slot],
  });
  await operations.upsertProductsFromServer(db, [scanned]);
  expect(operations.getBundleItems(db, 7)).toMatchObject([{ product_id: 3, quantity: 2 }]);
  // The slot was sent with `bundle_id` 1 but is stored under the product that brought it, here 7.
  expect(operations.getProductByBarcode(db, '4877')?.bundle_choices).toEqual([{ ...slot, bundle_id: 7 }]);
});

test('after the shop forbids sales without stock, the next stock download is a complete one', () => {
  const db = testStore();
  operations.setStockLastSyncedAt(db, 'T1');
  // Only the change from off to on clears the time of the last stock download. Setting it to on
  // again, or turning it off, leaves T2 in place.
  expect(operations.setPosBlockSaleWithoutStock(db, true).transitionToTrue).toBe(true);
  expect(operations.getStockLastSyncedAt(db)).toBeNull();
  operations.setStockLastSyncedAt(db, 'T2');
  expect(operations.setPosBlockSaleWithoutStock(db, true).transitionToTrue).toBe(false);
  operations.setPosBlockSaleWithoutStock(db, false);
  expect(operations.getStockLastSyncedAt(db)).toBe('T2');
});

test('the weight of one scanned bag is not kept for the next bags', async () => {
  const db = testStore();
  // The weight belongs to one scan. If it were stored with the product, each later scan of this
  // barcode would repeat 0.85.
  const cheese = product(1, { barcode: '2900125', unit: 'кг', weight_from_barcode: 0.85 });
  await operations.upsertProductsFromServer(db, [cheese]);
  expect(operations.getProductByBarcode(db, '2900125')?.weight_from_barcode).toBeUndefined();
});

test('quick products and article variants show the price and stock of the catalogue', async () => {
  const db = testStore();
  await operations.syncProducts(
    db,
    [product(1, { price: 300 }), product(2, { price: 500, stock_quantity: 4 })],
    [],
    [],
  );
  const groups = Array.from({ length: 25 }, (_, at) => ({ id: at + 1, name: `Группа ${at}` }));
  // Product 99 is not in the catalogue, so its entry must be missing from category 5 below.
  operations.syncQuickProducts(db, groups, [
    { id: 1, category_id: 5 },
    { id: 99, category_id: 5 },
    { id: 2, category_id: 6 },
  ]);
  // `toMatchObject` also compares the length of arrays, so page 2 holds group 25 alone: a page has
  // 24 groups.
  expect(operations.getQuickCategories(db, 2)).toMatchObject({ categories: [{ id: 25 }], page: 2, pages: 2 });
  expect(operations.getQuickProductsByCategory(db, 5)).toMatchObject({
    items: [{ id: 1, price: 300 }],
    pages: 1,
  });

  // The copies inside the article say price 1 and stock 0. If one of these shows up below, the
  // catalogue's data were not used.
  const variants = [1, 2].map((id) => ({
    values: [`${id}`],
    product: product(id, { price: 1, stock_quantity: 0 }),
  }));
  operations.syncArticles(db, [{ id: 8, name: 'Көйлек', attributes: [], variants }]);
  // The prices 300 and 500 and the stock of 10 + 4 = 14 come from the catalogue. The query with a
  // plain «о» also finds the Kazakh «ө».
  expect(operations.getArticles(db, 1, 20, 'койлек').items).toEqual([
    { id: 8, name: 'Көйлек', price_min: 300, price_max: 500, stock: 14, photo: null },
  ]);
  expect(operations.getArticleVariants(db, 8)?.variants[1]?.product.price).toBe(500);
  expect(operations.getArticleVariants(db, 9)).toBeNull();
});
