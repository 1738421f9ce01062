import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Worker } from 'node:worker_threads';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { AppConfig } from '../config/schema.ts';
import { defaultConfig } from '../config/schema.ts';
import type { LocalDatabase } from './database.ts';
import { createDatabase } from './proxy.ts';
import { product, sale } from './test-records.ts';
import { damagePagesWith, testFolder } from './test-store.ts';

/** The threads that the database started, so that a test can kill them. */
const threads: Worker[] = vi.hoisted(() => []);

vi.mock('node:worker_threads', async (original) => {
  const module = await original<typeof import('node:worker_threads')>();
  class WatchedWorker extends module.Worker {
    constructor(...args: ConstructorParameters<typeof Worker>) {
      super(...args);
      threads.push(this);
    }
  }
  return { ...module, Worker: WatchedWorker };
});

// A test starts up to twelve threads. On a busy computer, one start takes seconds.
vi.setConfig({ testTimeout: 180_000 });

afterEach(() => {
  threads.length = 0;
  vi.useRealTimers();
});

function openDatabase(
  config: Partial<Record<keyof AppConfig, unknown>> = {},
  userDataPath = testFolder(),
): LocalDatabase {
  const database = createDatabase({
    userDataPath,
    config: { load: () => ({ ...defaultConfig, ...config }) as AppConfig },
    log: { log() {}, error() {} },
  });
  onTestFinished(async () => {
    await database.close();
  });
  return database;
}

const killThread = () => threads.at(-1)!.terminate();

test('if the worker thread ends, its unfinished calls fail, but the next thread has all saved records', async () => {
  const database = openDatabase();
  expect(database.getDbGeneration()).toBe(0);
  expect(await database.saveSaleWithStock(sale())).toMatchObject({ success: true, local_id: 1 });
  const products = Array.from({ length: 20_000 }, (_, at) => product(at + 1));
  const inFlight = expect(database.syncProducts(products, [], [])).rejects.toThrow(
    'db-worker завершился (code=1)',
  );
  await new Promise((resolve) => setTimeout(resolve, 20));
  await killThread();
  await inFlight;
  expect(await database.getUnsyncedCount()).toBe(1);
  expect(await database.getSyncInfo()).toEqual({ products_count: 0 });
  expect(database.getDbGeneration()).toBe(2);
});

test.each([
  ['throws', (till: LocalDatabase) => expect(till.searchProducts('товар')).rejects.toThrow('malformed')],
  [
    'answers',
    async (till: LocalDatabase) => {
      const changed = Array.from({ length: 2000 }, (_, at) => product(at + 1));
      expect(await till.syncProductsIncremental(changed, null, 'T')).toMatchObject({ success: false });
    },
  ],
])(
  'if an operation %s with a damage error, its worker thread ends and the next one repairs the file',
  async (_, meetDamage) => {
    const folder = testFolder();
    const database = openDatabase({}, folder);
    await database.saveSaleWithStock(sale());
    await database.syncProducts(
      Array.from({ length: 2000 }, (_, at) => product(at + 1)),
      [],
      [],
    );
    const file = join(folder, 'till.db');
    const other = new DatabaseSync(file);
    other.exec(`INSERT INTO settings VALUES ('other', '1'); PRAGMA wal_checkpoint(TRUNCATE)`);
    expect(damagePagesWith(file, 'Товар 1500')).toBeGreaterThan(0);
    other.close();

    await meetDamage(database);
    await expect.poll(() => database.getUnsyncedCount().catch(() => null), { timeout: 60_000 }).toBe(1);
    expect(await database.getAndClearRecovery()).toMatchObject({ sales: 1 });
    expect(database.getDbGeneration()).toBe(2);
  },
);

test('the sixth crash in a row switches to direct mode, but after a long run the count starts anew', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const database = openDatabase();
  for (let crash = 1; crash <= 5; crash++) {
    await database.init();
    await killThread();
  }
  expect(await database.getDbMode()).toBe('worker');
  await database.init();
  vi.setSystemTime(Date.now() + 61_000);
  await killThread();
  for (let crash = 2; crash <= 6; crash++) {
    expect(await database.getDbMode()).toBe('worker');
    await database.saveTimezone(`UTC+${crash}`);
    await killThread();
  }
  expect(await database.getDbMode()).toBe('direct');
  expect(await database.getTimezone()).toBe('UTC+6');
  expect(database.getDbGeneration()).toBe(12);
});

test.each([
  [false, 'direct', 1],
  ['false', 'worker', 1],
  [0, 'worker', 1],
])('db_worker_enabled %j means the mode %s', async (db_worker_enabled, mode, generation) => {
  const database = openDatabase({ db_worker_enabled });
  expect(await database.getDbMode()).toBe(mode);
  expect(await database.saveSaleWithStock(sale())).toMatchObject({ success: true });
  expect(database.getDbGeneration()).toBe(generation);
  await expect((database as unknown as Record<string, () => unknown>).toString!()).rejects.toThrow(
    'Неизвестный метод БД: toString',
  );
});

test('if the database cannot be opened, direct mode reports this and tries again at the next call', async () => {
  const folder = join(testFolder(), 'file');
  writeFileSync(folder, '');
  const database = openDatabase({}, folder);
  const calls = [database.getUnsyncedCount(), database.getTimezone()];
  for (const call of calls) await expect(call).rejects.toThrow('База данных не открыта');
  expect(await database.getDbMode()).toBe('direct');
  expect(database.getDbGeneration()).toBe(2);
  rmSync(folder);
  mkdirSync(folder);
  expect(await database.getUnsyncedCount()).toBe(0);
});

test('closing an unused database starts no thread, and the next call opens the database again', async () => {
  const database = openDatabase();
  expect(await database.close()).toEqual({ success: true });
  expect(threads).toHaveLength(0);
  await database.saveTimezone('UTC+5');
  await database.close();
  expect(await database.getTimezone()).toBe('UTC+5');
  expect(threads).toHaveLength(2);
});

test.each([true, false])(
  'after closing, the next call opens the database of the current shop (worker: %s)',
  async (isWorker) => {
    const config = { db_worker_enabled: isWorker, shop_code: 'bakery' };
    const database = openDatabase(config);
    await database.saveSaleWithStock(sale());
    await database.close();
    config.shop_code = 'market';
    expect(await database.getUnsyncedCount()).toBe(0);
    await database.close();
    config.shop_code = 'bakery';
    expect(await database.getUnsyncedCount()).toBe(1);
    expect(database.getDbGeneration()).toBe(3);
  },
);

test('`await` returns the database object itself, and long lists arrive complete and in order', async () => {
  const database = await openDatabase();
  const customers = Array.from({ length: 1234 }, (_, id) => ({
    id,
    name: `Клиент ${id}`,
    phone: null,
    current_debt: id,
    debt_limit: null,
    debt_blocked: 0 as const,
    ...(id % 100 === 0 && { note: { since: 2020 } }),
  }));
  expect(await database.syncCustomers(customers)).toMatchObject({ count: 1234 });
  expect(await database.getCustomers()).toEqual(customers);
  // The host receives a catalogue from the server as several pieces of JSON text.
  const jsonParts = [0, 1000].map((first) => {
    const rows = Array.from({ length: first ? 1 : 1000 }, (_, at) => product(first + at));
    return new TextEncoder().encode(JSON.stringify(rows));
  });
  expect(await database.syncProducts({ jsonParts }, [], [])).toMatchObject({ success: true, count: 1001 });
  const ids = Array.from({ length: 1000 }, (_, id) => id);
  expect(await database.syncProductsIncremental([], ids, 'T')).toMatchObject({ deleted: 1 });
});
