/*
 * Runs the database through its proxy on real files, in a temporary folder whose name has spaces
 * and non-Latin letters. The one test stores a product and a sale, closes and goes on, then
 * overwrites the file and expects a new, empty database beside the damaged one.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { defaultConfig } from '../config/schema.ts';
import { createDatabase } from './proxy.ts';
import { product, sale } from './test-records.ts';

test('the worker thread finds its files, saves sales, and replaces a damaged file by a new one', async () => {
  const userDataPath = mkdtempSync(join(tmpdir(), 'Касса 1 Қазына '));
  const log = { log() {}, error: console.error };
  const database = createDatabase({ userDataPath, config: { load: () => defaultConfig }, log });
  assert.deepEqual(await database.syncProducts([product(1)], [], []), {
    success: true,
    count: 1,
    bundles: 0,
    choices: 0,
  });
  assert.partialDeepStrictEqual(await database.saveSaleWithStock(sale()), { success: true, local_id: 1 });
  await database.close();
  // The proxy is used again after `close`, so this answer comes from the file: 10 in stock less 1
  // sold leaves 9.
  assert.equal((await database.getProductByBarcode('4871'))?.stock_quantity, 9);
  assert.equal(await database.getDbMode(), 'worker');
  await database.close();

  writeFileSync(join(userDataPath, 'till.db'), 'x'.repeat(20_000));
  assert.equal(await database.getUnsyncedCount(), 0);
  assert.equal((await database.getAndClearRecovery())?.file, 'till.db');
  await database.close();
  assert.equal(readdirSync(userDataPath).filter((name) => /damaged.*\.db$/.test(name)).length, 1);
  rmSync(userDataPath, { recursive: true });
});
