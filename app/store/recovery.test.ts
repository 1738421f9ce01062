import { copyFileSync, existsSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { operations } from './operations/index.ts';
import { databaseFile } from './shop-file.ts';
import { closeStore, openStore } from './store.ts';
import { product, sale } from './test-records.ts';
import { damagePagesWith, testFolder, testStore } from './test-store.ts';

/** A till after some days: products, 400 sales and a repayment. */
async function usedFolder(): Promise<{ folder: string; file: string }> {
  const folder = testFolder();
  const file = databaseFile(folder, '');
  const db = openStore(file);
  const products = Array.from({ length: 2000 }, (_, at) => product(at + 1));
  await operations.syncProducts(db, products, [], [], 'T1');
  operations.saveProductsHash(db, 'H1');
  for (let at = 1; at <= 400; at++) operations.saveSaleWithStock(db, sale({ operation_id: `OP-${at}` }));
  const payment = { customer_id: 7, amount: 5, payment_method: 'cash', cashier_id: 1, created_at: '' };
  operations.saveOfflineDebtPayment(db, payment);
  closeStore(db);
  return { folder, file };
}

test('of a file with a damaged page of sales, all others are saved, and no number comes back', async () => {
  const { folder, file } = await usedFolder();
  expect(damagePagesWith(file, '"OP-200"')).toBe(1);

  const db = testStore(folder);
  const sales = operations.getUnsyncedSales(db);
  expect(sales.length).toBeGreaterThan(380);
  expect(sales.length).toBeLessThan(400);
  expect([sales[0]?.operation_id, sales.at(-1)?.operation_id]).toEqual(['OP-1', 'OP-400']);
  expect(operations.getUnsyncedDebtPaymentsCount(db)).toBe(1);
  expect(operations.saveSaleWithStock(db, sale({ operation_id: 'new' })).local_id).toBeGreaterThan(400);

  const note = operations.getAndClearRecovery(db);
  expect(note).toMatchObject({ sales: sales.length, outbox: 1 });
  expect(operations.getAndClearRecovery(db)).toBeNull();
  expect(readdirSync(folder).filter((name) => name.includes('damaged'))).toHaveLength(1);
});

test('a damaged catalogue is asked for anew, and sells on meanwhile', async () => {
  const { folder, file } = await usedFolder();
  damagePagesWith(file, 'Товар 1000');
  const db = testStore(folder);
  expect(operations.getUnsyncedCount(db)).toBe(400);
  expect(operations.getProductByBarcode(db, '4871')?.stock_quantity).toBe(-390);
  expect([operations.getProductsHash(db), operations.getLastSyncTimestamp(db)]).toEqual([null, null]);
});

test('a file that is no database any more is set aside', async () => {
  const { folder, file } = await usedFolder();
  writeFileSync(file, Buffer.alloc(20_000, 'x'));
  const db = testStore(folder);
  expect(operations.saveSaleWithStock(db, sale())).toMatchObject({ success: true });
  expect(operations.getAndClearRecovery(db)).toMatchObject({ file: 'till.db' });
});

test('a recovery that was cut short is finished at the next start', async () => {
  const { folder, file } = await usedFolder();
  const aside = join(folder, 'copy.db');
  copyFileSync(file, aside);
  damagePagesWith(file, '"OP-200"');
  writeFileSync(`${file}-wal`, 'of the damaged file');
  renameSync(aside, join(folder, 'till.recovered.db'));
  const db = testStore(folder);
  expect(operations.getUnsyncedCount(db)).toBe(400);
  expect(existsSync(join(folder, 'till.recovered.db'))).toBe(false);
});

test('a till that goes back to an older program still sells and takes in its catalogue', async () => {
  const { folder, file } = await usedFolder();
  const newer = openStore(file);
  for (const table of ['products_a', 'products_b', 'settings', 'sales', 'outbox', 'lists']) {
    newer.sql.exec(`ALTER TABLE ${table} ADD COLUMN of_tomorrow TEXT`);
  }
  newer.sql.exec('PRAGMA user_version = 1000');
  closeStore(newer);

  const db = testStore(folder);
  expect(await operations.syncProducts(db, [product(1), product(2)], [], [], 'T2')).toMatchObject({
    count: 2,
  });
  expect(operations.saveSaleWithStock(db, sale({ operation_id: 'new' }))).toMatchObject({ success: true });
  expect(operations.getProductByBarcode(db, '4871')?.stock_quantity).toBe(9);
  expect(operations.getUnsyncedCount(db)).toBe(401);
});
