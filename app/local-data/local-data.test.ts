import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hashPin } from '../../practice-shop/pins.ts';
import type { SyncResult } from '../records/result.ts';
import type { OfflineSale, RefundRecord } from '../records/sale.ts';
import { createTestTill } from '../session/test-till.ts';
import type { LocalDatabase } from '../store/database.ts';

let till: Awaited<ReturnType<typeof createTestTill>>;
const syncCashiersFromServer = vi.fn<() => Promise<SyncResult>>();
const admit = vi.fn();

beforeEach(async () => {
  till = await createTestTill();
  till.host.sync = { syncCashiersFromServer } as Partial<typeof till.host.sync> as typeof till.host.sync;
  till.host.session = { admit } as Partial<typeof till.host.session> as typeof till.host.session;
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await till.close();
});

function replaceOperation<Name extends keyof LocalDatabase>(name: Name, operation: LocalDatabase[Name]) {
  const realDatabase = till.host.database;
  till.host.database = new Proxy(realDatabase, {
    get: (_, asked) => (asked === name ? operation : realDatabase[asked as keyof LocalDatabase]),
  });
}

/** Stores the record but loses the first answer, as if the database's thread had crashed in between. */
function loseFirstAnswer<Args extends unknown[], Answer>(save: (...args: Args) => Promise<Answer>) {
  let isLost = false;
  return async (...args: Args) => {
    const answer = await save(...args);
    if (isLost) return answer;
    isLost = true;
    throw new Error('db-worker завершился (code=1)');
  };
}

const product = (id: number, more = {}) => ({
  id,
  name: `Товар ${id}`,
  barcode: `${id}`,
  price: 100,
  unit: 'шт',
  stock_quantity: 10,
  ...more,
});
const stockOf = async (id: number) =>
  (await till.ask('get-product-by-barcode-offline', `${id}`)).product?.stock_quantity;

const saleOf = (items: OfflineSale['items']): OfflineSale => ({
  operation_id: 'op-1',
  receipt_number: 'OFF-1',
  items,
  total: 200,
  payment_method: 'cash',
  cash_received: 200,
  change_amount: 0,
  cashier_id: 7,
  cashier_name: 'Айгерим',
  register_id: 3,
});

test('a sale and its refund change the stock only once, even if an answer of the database is lost', async () => {
  await till.host.database.syncProducts(
    [product(1), product(2), product(3), product(4), product(9, { is_bundle: true })],
    [
      { bundle_id: 9, product_id: 2, quantity: 2, is_bonus: false },
      { bundle_id: 9, product_id: 3, quantity: 1, is_bonus: true },
    ],
    [],
  );
  const { saveSaleWithStock, saveRefundWithStock } = till.host.database;
  replaceOperation('saveSaleWithStock', loseFirstAnswer(saveSaleWithStock));
  replaceOperation('saveRefundWithStock', loseFirstAnswer(saveRefundWithStock));

  const bundle = { product_id: 9, is_bundle: true, chosen_components: [{ product_id: 4, quantity: 1 }] };
  const sold = saleOf([
    { product_id: 1, quantity: 0.5, price: 100 },
    { ...bundle, quantity: 2, price: 50 },
  ]);
  const saved = await till.ask('save-offline-sale', sold);
  const unsent = await till.ask('get-unsynced-sales');
  expect(unsent).toMatchObject({ success: true, count: 1, sales: [{ ...sold, local_id: saved.local_id }] });
  expect([await stockOf(1), await stockOf(2), await stockOf(3), await stockOf(4)]).toEqual([9.5, 6, 10, 8]);

  const refund: RefundRecord = { local_id: 'REF-1', items: [{ ...bundle, quantity: 1 }] };
  expect(await till.ask('save-offline-refund', refund)).toEqual({ success: true });
  expect((await till.ask('get-offline-refunds')).refunds).toHaveLength(1);
  // For ordinary products, the page itself corrects the stock.
  await till.ask('update-product-stock', 1, 0.5);
  expect([await stockOf(1), await stockOf(2), await stockOf(4)]).toEqual([10, 8, 9]);
});

test('a repayment lowers the debt only once, even if the answer of the database is lost', async () => {
  const customer = { id: 5, name: 'Ерлан', phone: null, debt_limit: null, debt_blocked: false };
  await till.host.database.syncCustomers([{ ...customer, current_debt: 1000 }]);
  replaceOperation('saveOfflineDebtPayment', loseFirstAnswer(till.host.database.saveOfflineDebtPayment));
  const payment = { customer_id: 5, amount: 400, payment_method: 'cash', cashier_id: 7 };
  const saveRepayment = (created_at: string) =>
    till.ask('save-offline-debt-payment', { ...payment, created_at });

  const answer = await saveRepayment('2026-12-26T10:00:00.000Z');
  const { payments } = await till.ask('get-unsynced-debt-payments');
  expect(payments).toHaveLength(1);
  expect(answer).toMatchObject({ success: true, local_id: payments[0]!.local_id });
  expect((await till.ask('get-customer-by-id-offline', 5)).customer?.current_debt).toBe(600);
  await saveRepayment('2026-12-26T10:05:00.000Z');
  expect(await till.ask('get-unsynced-debt-payments-count')).toEqual({ count: 2 });
});

test('the page gets its notes about money, even if the database fails at the first try', async () => {
  await till.ask('keep-terminal-notes', 'charges', [{ amount: 640 }]);
  replaceOperation('getTerminalNotes', loseFirstAnswer(till.host.database.getTerminalNotes));
  expect(await till.ask('get-terminal-notes', 'charges')).toMatchObject({ notes: [{ amount: 640 }] });
});

test('a stored sale is a success, even if the stock could not be changed', async () => {
  const answer = { success: true, local_id: 5, stock_error: 'нет таблицы' };
  replaceOperation('saveSaleWithStock', async () => answer);
  expect(await till.ask('save-offline-sale', saleOf([]))).toEqual({ success: true, local_id: 5 });
  expect(console.error).toHaveBeenCalledWith(expect.any(String), 'нет таблицы');
});

test('if the database fails, the page gets an answer in its usual form', async () => {
  const failWithFullDisk = async () => {
    throw new Error('диск полон');
  };
  till.host.database = new Proxy({} as LocalDatabase, { get: () => failWithFullDisk });
  const failedAnswer = { success: false, error: 'диск полон' };

  expect(await till.ask('save-offline-sale', saleOf([]))).toEqual(failedAnswer);
  expect(await till.ask('search-products-offline', 'чай')).toEqual({ ...failedAnswer, products: [] });
  expect(await till.ask('get-customer-by-id-offline', 1)).toEqual({ ...failedAnswer, customer: null });
  expect(await till.ask('get-articles-offline')).toEqual({
    ...failedAnswer,
    items: [],
    page: 1,
    pages: 1,
    total: 0,
  });
  expect(await till.ask('get-unsynced-sales')).toEqual({ ...failedAnswer, sales: [], count: 0 });
  expect(await till.ask('get-bank-accounts')).toEqual([]);
  expect(await till.ask('get-loyalty-member-by-code-offline', 'A1')).toBeNull();
  // A count of 0 would let the cashier close a shift with sales that were never sent.
  await expect(till.ask('get-all-unsynced-counts')).rejects.toThrow('диск полон');

  expect(await till.ask('get-store-settings')).toMatchObject({
    pos_block_sale_without_stock: false,
    service_fee_enabled: false,
    service_fee_name: 'Обслуживание',
    loyalty: null,
  });
});

test('the shop’s rules come from the settings, and missing rules have defaults', async () => {
  expect(await till.ask('get-store-settings')).toMatchObject({
    debt_sales_enabled: true,
    pos_require_admin_for_actions: false,
    pos_liter_quick_qty: 0,
    universal_product_enabled: null,
  });
  const sent: object = {
    debt_sales_enabled: false,
    pos_require_admin_for_actions: 'true',
    pos_liter_quick_qty: '1.5',
    universal_product_enabled: false,
  };
  till.host.config.save({ ...till.host.config.load(), ...sent });
  expect(await till.ask('get-store-settings')).toMatchObject({
    debt_sales_enabled: false,
    pos_require_admin_for_actions: false,
    pos_liter_quick_qty: 1.5,
    universal_product_enabled: false,
  });
});

test('without the server only the shift’s cashier can sign in, or else the last online one', async () => {
  const { host } = till;
  await host.database.syncCashiers([
    { id: 7, name: 'Айгерим', pin_hash: hashPin('1234') },
    { id: 8, name: 'Данияр', pin_hash: hashPin('5678') },
  ]);
  const signIn = async (id: number, pin: string) => {
    const { obstacle, success } = await till.ask('verify-cashier-pin-offline', id, pin);
    return obstacle ?? success;
  };

  expect(await signIn(7, '5678')).toBe(false);
  expect(admit).not.toHaveBeenCalled();
  expect(await signIn(8, '5678')).toBe(true);
  expect(admit).toHaveBeenCalledExactlyOnceWith(8, '5678');

  host.config.save({ ...host.config.load(), last_online_cashier_id: 7 });
  expect([await signIn(7, '1234'), await signIn(8, '5678')]).toEqual([
    true,
    'В оффлайн-режиме работать может только последний активный кассир',
  ]);

  const shift = { cashier_id: 8, cashier_name: 'Данияр', cash_register_id: 3, opened_at: null };
  await host.database.openLocalShift(shift);
  expect([await signIn(7, '1234'), await signIn(8, '5678')]).toEqual([
    'На этой кассе открыта смена другого кассира',
    true,
  ]);

  // After the end of the shift any cashier can sign in.
  await till.ask('clear-last-online-cashier');
  await till.ask('close-local-shift');
  expect([await signIn(7, '1234'), await signIn(8, '5678')]).toEqual([true, true]);
});

test('a page can download a list even if a tester has switched the till offline', async () => {
  syncCashiersFromServer.mockResolvedValue({ success: true, count: 2 });
  till.host.state.isOnline = false;
  expect(await till.ask('sync-cashiers')).toMatchObject({
    success: false,
    error: 'Нет соединения с сервером',
  });
  expect(syncCashiersFromServer).not.toHaveBeenCalled();
  till.host.state.isOnline = true;
  till.host.state.forceOffline = true;
  expect(await till.ask('sync-cashiers')).toEqual({ success: true, count: 2 });
});
