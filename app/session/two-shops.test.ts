/*
 * These tests pair one till with several practice shops in turn and check that products, sales and
 * sign-in data stay with the shop they belong to. `pairWith` changes the shop, `saveSale` stores a
 * sale in the database of the current shop, and `receivedOperations` reads from the practice
 * server what has really arrived. Some tests change the shop in the middle of an upload, so there
 * the order of the awaits is the point of the test.
 */
import { readdirSync } from 'node:fs';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { pause } from '../pause.ts';
import { testFolder } from '../store/test-store.ts';
import { someSale } from '../sync/test-till.ts';
import { createTestHost, type TestHost } from '../test-host.ts';

let bakery: Shop;
let market: Shop;
let till: TestHost;
let folder: string;

beforeEach(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  bakery = await createShop({ settings: { shop_code: 'bakery' } });
  // This code contains dots, a slash and a capital letter, so it also tests how a database file
  // gets its name.
  market = await createShop({ settings: { shop_code: '../Market' } });
  folder = testFolder();
  till = createTestHost({ userDataPath: folder });
});
afterEach(async () => {
  await till.host.database.close();
  await Promise.all([bakery.close(), market.close()]);
  vi.restoreAllMocks();
});

async function pairWith(shop: Shop): Promise<void> {
  const { shop_code, token, store_id } = shop.settings();
  // The last argument agrees to leave unsent records behind. Without it, a change to another shop
  // is refused while such records exist.
  const answer = await till.handlers['save-connection'](shop.url, shop_code, token, store_id, true);
  expect(answer).toEqual({ success: true });
}

const saveSale = (number: number) => till.handlers['save-offline-sale'](someSale(number));
const receivedOperations = ({ db }: Shop) =>
  db
    .prepare('SELECT operation_id FROM sales ORDER BY id')
    .all()
    .map((row) => row.operation_id);

test('each shop keeps its own products and gets only its own sales', async () => {
  const { host, handlers } = till;
  await pairWith(bakery);
  await handlers['save-cash-register'](1, 'Касса 1');
  await host.sync.syncProductsFromServer();
  await handlers.login(1, '1111');
  host.config.setSelectedCashier({ id: 1 });
  await saveSale(1);

  await pairWith(market);
  expect(await handlers['search-products-offline']('хлеб')).toEqual({ success: true, products: [] });
  expect(await handlers['get-unsynced-count']()).toEqual({ count: 0 });
  expect(host.state).toMatchObject({ sessionId: null, currentCashierId: null, shopTimezone: null });
  expect(host.config.getSelectedCashier()).toBeNull();
  expect(await handlers['get-last-online-cashier']()).toEqual({ cashier_id: null, cashier_name: '' });
  expect(host.config.load()).toMatchObject({ cash_register_id: null, cash_register_name: '' });
  await saveSale(2);
  // The first sale is still unsent in the bakery's database, but this upload may only send what
  // the market's database holds.
  await host.uploads.syncOfflineSales();
  expect([receivedOperations(bakery), receivedOperations(market)]).toEqual([[], ['OP-2']]);
  const files = readdirSync(folder).filter((name) => name.endsWith('.db'));
  // The code is in lower case, and its dots and slash are escaped: "../Market" becomes
  // "%2e%2e%2fmarket". The file therefore stays in the till's folder.
  expect(files.sort()).toEqual(['till-%002e%002e%002fmarket.db', 'till-bakery.db']);

  await pairWith(bakery);
  expect(host.state.shopTimezone).toBe('Asia/Almaty');
  // No products have been fetched since the return, so they come from the bakery's database, which
  // was kept.
  expect((await handlers['search-products-offline']('хлеб')).products).not.toEqual([]);
  await host.uploads.syncOfflineSales();
  expect([receivedOperations(bakery), receivedOperations(market)]).toEqual([['OP-1'], ['OP-2']]);

  // Pairing again with the current shop must not count as a change of the database.
  const generation = host.database.getDbGeneration();
  await pairWith(bakery);
  expect(host.database.getDbGeneration()).toBe(generation);
});

test('an upload that runs while the shop changes marks no sale of the other shop as sent', async () => {
  await pairWith(market);
  await saveSale(1);
  await pairWith(bakery);
  await saveSale(2);

  bakery.misbehave({ path: '/api/cashier-app/sync-sales', fault: 'slow', delay: 300 });
  const upload = till.host.uploads.syncOfflineSales();
  // The bakery has stored the sale by now but holds back its answer for 300 ms. The change of shop
  // below falls into this gap.
  await expect.poll(() => receivedOperations(bakery)).toEqual(['OP-2']);
  await pairWith(market);
  await upload;
  // Gives the late answer time to do harm. A check made at once could pass before the answer has
  // been handled.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await till.host.database.getUnsyncedSales()).toMatchObject([{ operation_id: 'OP-1' }]);
});

test('sales that were read before the till changed its shop are not sent to the new shop', async () => {
  await pairWith(bakery);
  await saveSale(1);
  const { database } = till.host;
  const read = Promise.withResolvers<void>();
  // Only `getUnsyncedSales` is replaced; everything else goes to the real database. The
  // replacement reports that the sales have been read and then holds them for 200 ms, so that the
  // shop changes between reading and sending.
  till.host.database = new Proxy(database, {
    get(_, name: keyof typeof database) {
      if (name !== 'getUnsyncedSales') return database[name];
      return async () => {
        const sales = await database.getUnsyncedSales();
        read.resolve();
        await pause(200);
        return sales;
      };
    },
  });
  const upload = till.host.uploads.syncOfflineSales();
  await read.promise;
  await pairWith(market);
  await upload;
  expect(receivedOperations(market)).toEqual([]);
});

test('uploads, syncs and probes count as work for the shop until they end', async () => {
  const { uploads, sync, link, state } = till.host;
  await pairWith(bakery);
  for (const work of [uploads.syncOfflineSales, sync.syncCustomersFromServer, link.checkConnection]) {
    // The work is not awaited yet, so it has to be counted before its first pause. If it were
    // counted later, a change of shop could overlook it.
    const done = work();
    expect(state.shopWork, work.name).toBe(1);
    await done;
    expect(state.shopWork, work.name).toBe(0);
  }
});

test('a second server with the same shop code gets no sales of the first one', async () => {
  // `databaseFor` can't use the name "bakery" twice. With an unknown token, the second server gets
  // a name made of the code and its server key.
  const twin = await createShop({ settings: { shop_code: 'bakery' } });
  // `afterEach` closes only the two shared shops, so a shop made inside a test needs its own
  // clean-up.
  onTestFinished(() => twin.close());
  await pairWith(bakery);
  await saveSale(1);
  await pairWith(twin);
  await saveSale(2);
  await till.host.uploads.syncOfflineSales();
  expect([receivedOperations(bakery), receivedOperations(twin)]).toEqual([[], ['OP-2']]);

  await pairWith(bakery);
  await till.host.uploads.syncOfflineSales();
  expect([receivedOperations(bakery), receivedOperations(twin)]).toEqual([['OP-1'], ['OP-2']]);
});

test('a server that has moved to another port gets its unsent sales', async () => {
  await pairWith(bakery);
  await saveSale(1);
  // The new server takes over the settings, including the token, and by the token the till
  // recognises the shop at its new address.
  const moved = await createShop({ settings: bakery.settings() });
  onTestFinished(() => moved.close());
  await bakery.unplug();
  const { shop_code, token, store_id } = moved.settings();
  // The agreement to leave records is omitted on purpose. A sale is unsent, but it stays with its
  // shop, so the till must not ask.
  expect(await till.handlers['save-connection'](moved.url, shop_code, token, store_id)).toEqual({
    success: true,
  });
  await till.host.uploads.syncOfflineSales();
  expect(receivedOperations(moved)).toEqual(['OP-1']);
});

test('before a change to another shop, the till names the records that would stay behind', async () => {
  await pairWith(bakery);
  const { shop_code, token, store_id } = market.settings();
  const pairWithMarket = (leaves?: boolean) =>
    till.handlers['save-connection'](market.url, shop_code, token, store_id, leaves);
  await saveSale(1);
  const error = expect.stringContaining('продажи — 1.');
  expect(await pairWithMarket()).toEqual({ success: false, error, leaves_records: true });
  // A refused change must leave everything as it was: the till still belongs to the bakery, and
  // its unsent sale is still counted.
  expect(till.host.config.load().shop_code).toBe('bakery');
  expect(await till.handlers['get-unsynced-count']()).toEqual({ count: 1 });
  expect(await pairWithMarket(true)).toEqual({ success: true });
});
