import { expect, test, vi } from 'vitest';
import { operations } from './operations/index.ts';
import { product, sale } from './test-records.ts';
import { testStore } from './test-store.ts';

const disk = vi.hoisted(() => ({ free: 1e12 }));
vi.mock('node:fs', async (original) => ({
  ...(await original<typeof import('node:fs')>()),
  statfsSync: () => ({ bavail: disk.free, bsize: 1 }),
}));

const makeProducts = (count: number) => Array.from({ length: count }, (_, at) => product(at + 1));

test('a catalogue that does not fit on the disk is not stored, and its space is used for sales', async () => {
  const db = testStore();
  // After the second catalogue, the file has free space where the first one was.
  for (const count of [2000, 2000]) await operations.syncProducts(db, makeProducts(count), [], []);
  disk.free = 1e6;
  const tooLarge = await operations.syncProducts(db, makeProducts(20_000), [], []);
  expect(tooLarge).toMatchObject({ success: false, error: 'На диске мало места для каталога товаров' });
  expect(operations.getSyncInfo(db).products_count).toBe(2000);

  // From now on the file can't grow.
  const { page_count } = db.sql.prepare('PRAGMA page_count').get()!;
  db.sql.exec(`PRAGMA max_page_count = ${page_count}`);
  for (let at = 1; at <= 50; at++) operations.saveSaleWithStock(db, sale({ operation_id: `OP-${at}` }));
  expect(operations.getUnsyncedCount(db)).toBe(50);
  // The free space inside the file is enough for a catalogue of this size.
  expect(await operations.syncProducts(db, makeProducts(1500), [], [])).toMatchObject({ success: true });
});
