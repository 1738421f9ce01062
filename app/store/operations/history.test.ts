/*
 * Checks how the sales history is searched, how two sources of the same sale are merged, and how a
 * refund with a server id is stored. The tests fill a store from `testStore` through the public
 * operations and read the result back through them. Only the search test also changes a table
 * directly, to imitate rows without search words.
 */
import { expect, test } from 'vitest';
import type { Store } from '../store.ts';
import { product, sale } from '../test-records.ts';
import { testStore } from '../test-store.ts';
import { operations } from './index.ts';

test('a history search finds sales by product and receipt number, also those of an older program', async () => {
  const db = testStore();
  await operations.syncProducts(db, [product(1), product(11), product(2, { barcode: '' })], [], []);
  const saleItem = (product_id: number, name: string) => ({ product_id, name, quantity: 1, price: 1 });
  const sold = [
    [saleItem(1, 'Қаймақ 20%')],
    [saleItem(11, 'Чай'), saleItem(2, 'Хлеб 20')],
    [saleItem(2, 'Чай 20')],
  ];
  for (const [at, items] of sold.entries()) {
    operations.saveOfflineSale(db, sale({ operation_id: `OP-${at}`, receipt_number: `OFF-9${at}`, items }));
  }
  // The first query shows that case and the difference between Қ and К do not matter. The third
  // finds only OFF-92: OFF-91 also contains both words, but in two different items, and one item
  // has to match them all.
  const findReceiptNumbers = () =>
    ['КАЙМАК', '4871', '20 чай', 'off-91', 'сыр'].map((query) =>
      operations.searchSalesHistory(db, query).map(({ receipt_number }) => receipt_number),
    );
  const expected = [['OFF-90'], ['OFF-90'], ['OFF-92'], ['OFF-91'], []];
  expect(findReceiptNumbers()).toEqual(expected);
  // Without stored words the search must still give the same answers.
  db.sql.exec('UPDATE sales SET words = NULL');
  expect(findReceiptNumbers()).toEqual(expected);
});

test('the server’s list deletes no field that the till knows of an online sale, whichever comes first', () => {
  const listed = { ...sale(), server_sale_id: 5, total: 110, cashier_name: 'Алия' };
  const facts = {
    service_fee_amount: 10,
    service_fee_percent: 10,
    bank_account_id_left: 2,
    terminal_transaction_id: 'T-17',
    terminal_payment_method: 'qr',
    payment_terminal_id: 1,
  };
  // Both lines have the same product, name, quantity and price, and differ only in the extra
  // fields. A merge that mixed them up would put the discount on the wrong line.
  const lines = [
    { ...listed.items[0]!, service_fee: true, barcode: '4871', _loyalty: { name: 'Ержан' } },
    { ...listed.items[0]!, loyalty_discount: 5 },
  ];
  const items = lines.map(({ product_id, name, quantity, price }) => ({
    ...{ product_id, name, quantity, price },
    barcode: null,
  }));
  const storeShiftSales = (db: Store) => operations.syncShiftSales(db, [{ ...listed, items }]);
  const saveOnlineCopy = (db: Store) =>
    operations.saveOnlineSale(db, { ...listed, ...facts, cashier_name: '', items: lines });
  // The first order stores the list twice, because a repeated download must not remove the extra
  // fields either.
  for (const steps of [
    [saveOnlineCopy, storeShiftSales, storeShiftSales],
    [storeShiftSales, saveOnlineCopy],
  ]) {
    const db = testStore();
    for (const step of steps) step(db);
    const [kept, ...more] = operations.getSalesHistory(db);
    // The empty second part proves that both sources ended up in one sale.
    expect([kept, more]).toMatchObject([{ ...facts, cashier_name: 'Алия', items: lines }, []]);
    // The sale stays in the history, so that it can be refunded in the next shift, too.
    operations.syncShiftSales(db, []);
    expect(operations.getSalesHistory(db)).toHaveLength(1);
  }
});

test('a refund that the server has already booked is stored as sent and does not change the stock', async () => {
  const db = testStore();
  await operations.syncProducts(
    db,
    [product(1), product(5, { is_bundle: true })],
    [{ bundle_id: 5, product_id: 1, quantity: 1, is_bonus: false }],
    [],
  );
  // Bundle 5 contains one piece of product 1. If this refund were booked into the stock, product 1
  // would rise from 10 to 11.
  operations.saveRefundWithStock(db, {
    local_id: 'REF-1',
    refund_id: 7,
    items: [{ product_id: 5, quantity: 1, is_bundle: true }],
  });
  expect(operations.getOfflineRefunds(db)).toMatchObject([{ synced: 1 }]);
  expect(operations.getUnsyncedRefunds(db)).toEqual([]);
  expect(operations.searchProducts(db, 'товар 1')).toMatchObject([{ stock_quantity: 10 }]);
});
