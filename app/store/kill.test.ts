import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, onTestFinished, test } from 'vitest';
import { operations } from './operations/index.ts';
import { databaseFile } from './shop-file.ts';
import { closeStore, openStore } from './store.ts';
import { product } from './test-records.ts';
import { testFolder, testStore } from './test-store.ts';

const ROUNDS = 6;

/**
 * Starts a till that makes sales, kills its process, and returns the operation ids of all sales that the till
 * has reported as saved.
 */
async function sellUntilKilled(folder: string, round: number): Promise<string[]> {
  const seller = join(import.meta.dirname, 'test-seller.ts');
  const till = spawn(process.execPath, [seller, folder, String(round)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const saved: string[] = [];
  // The test waits for a number of sales, not for a time. So a slow computer makes as many sales as a fast
  // one.
  const salesBeforeKill = 2 + Math.floor(Math.random() * 12);
  createInterface(till.stdout).on('line', (operationId) => {
    if (saved.push(operationId) === salesBeforeKill)
      setTimeout(() => till.kill('SIGKILL'), Math.random() * 20);
  });
  onTestFinished(() => void till.kill('SIGKILL'));
  await once(till, 'close');
  return saved;
}

test('after a kill at any moment, the database has every sale that was reported as saved, with its stock', async () => {
  const folder = testFolder();
  const before = openStore(databaseFile(folder, ''));
  await operations.syncProducts(before, [product(1, { stock_quantity: 0 })], [], []);
  closeStore(before);

  const saved: string[] = [];
  for (let round = 1; round <= ROUNDS; round++) saved.push(...(await sellUntilKilled(folder, round)));

  const db = testStore(folder);
  const kept = operations.getUnsyncedSales(db).map((sale) => sale.operation_id);
  expect(saved.length).toBeGreaterThan(ROUNDS);
  expect(saved.filter((operationId) => !kept.includes(operationId))).toEqual([]);
  // Each kill can leave one more sale, which was saved but not yet reported.
  expect(kept.length - saved.length).toBeLessThanOrEqual(ROUNDS);
  expect(operations.getProductByBarcode(db, '4871')?.stock_quantity).toBe(-kept.length);
  expect(operations.getAndClearRecovery(db)).toBeNull();
}, 180_000);
