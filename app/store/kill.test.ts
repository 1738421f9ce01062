import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, test } from 'vitest';
import { operations } from './operations/index.ts';
import { databaseFile } from './shop-file.ts';
import { closeStore, openStore } from './store.ts';
import { product } from './test-records.ts';
import { testFolder, testStore } from './test-store.ts';

const ROUNDS = 6;

/** Lets a till sell for a moment, kills the whole process, and answers the sales that it called saved. */
async function sellAndDie(folder: string, round: number): Promise<string[]> {
  const seller = join(import.meta.dirname, 'test-seller.ts');
  const till = spawn(process.execPath, [seller, folder, String(round)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const saved: string[] = [];
  const lines = createInterface(till.stdout);
  lines.on('line', (operationId) => saved.push(operationId));
  await once(lines, 'line');
  setTimeout(() => till.kill('SIGKILL'), Math.random() * 300);
  await once(till, 'close');
  return saved;
}

test('a till killed at any moment has every sale that it called saved, with its stock', async () => {
  const folder = testFolder();
  const before = openStore(databaseFile(folder, ''));
  await operations.syncProducts(before, [product(1, { stock_quantity: 0 })], [], []);
  closeStore(before);

  const saved: string[] = [];
  for (let round = 1; round <= ROUNDS; round++) saved.push(...(await sellAndDie(folder, round)));

  const db = testStore(folder);
  const kept = operations.getUnsyncedSales(db).map((sale) => sale.operation_id);
  expect(saved.length).toBeGreaterThan(ROUNDS);
  expect(saved.filter((operationId) => !kept.includes(operationId))).toEqual([]);
  // At most the one sale that each kill left unanswered.
  expect(kept.length - saved.length).toBeLessThanOrEqual(ROUNDS);
  expect(operations.getProductByBarcode(db, '4871')?.stock_quantity).toBe(-kept.length);
  expect(operations.getAndClearRecovery(db)).toBeNull();
});
