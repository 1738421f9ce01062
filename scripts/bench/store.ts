/*
 * Times the till's local database against plain SQLite on the same made-up catalogue, and prints
 * ratios and times with their aims. Storing the catalogue comes first, because it fills both
 * databases for the barcode lookups and sales that follow; the searches have no bare counterpart
 * and are held to a fixed time. Inputs are prepared outside the timed calls. Both databases live
 * in one temporary folder, which is removed at the end.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import { Worker } from 'node:worker_threads';
import { defaultConfig } from '../../app/config/schema.ts';
import type { UnparsedList } from '../../app/records/long-list.ts';
import type { Product } from '../../app/records/product.ts';
import type { OfflineSale } from '../../app/records/sale.ts';
import type { LocalDatabase } from '../../app/store/database.ts';
import { insertProductsSql, toColumnValues } from '../../app/store/product-row.ts';
import { createDatabase } from '../../app/store/proxy.ts';
import { migrate } from '../../app/store/schema.ts';
import { makeProducts } from './goods.ts';
import { measureTime, median, reportRatio, reportTime } from './report.ts';

const PRODUCTS = 100_000;

/**
 * Compares the local database with SQLite itself. The two are measured in turns, so that other work of the
 * computer slows both equally.
 */
async function benchStore(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'till-bench-'));
  const products = makeProducts(PRODUCTS);
  const database = createDatabase({
    userDataPath: folder,
    config: { load: () => defaultConfig },
    log: { log() {}, error: console.error },
  });
  const bare = new BareDatabase(join(folder, 'bare.db'));
  try {
    await benchCatalogue(database, bare, products);
    await benchLookup(database, bare, products);
    await benchSale(database, bare, products);
    await benchSearch(database);
  } finally {
    // Both databases are closed before the folder goes, also after a failure, because Windows
    // refuses to delete open files.
    await database.close();
    bare.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function benchCatalogue(
  database: LocalDatabase,
  bare: BareDatabase,
  products: Product[],
): Promise<void> {
  const ours: number[] = [];
  const bares: number[] = [];
  // The bare side gets finished column values, so its time contains only SQLite's work.
  const rows = products.map(toColumnValues);
  const answer = toUnparsedList(products);
  // In the first two rounds the files grow, so these rounds do not count.
  for (let round = 0; round < 9; round++) {
    bares.push(await measureTime(() => bare.storeAll(rows)));
    // Each round hands over its own copy, made before the clock starts. The original stays
    // untouched for the run after the loop, whatever the database does with the buffers.
    const copy = structuredClone(answer);
    ours.push(await measureTime(() => database.syncProducts(copy, [], [])));
  }
  // Of nine rounds seven remain, and the median is the fourth fastest.
  reportRatio('whole catalogue stored / bare inserts', median(ours.slice(2)), median(bares.slice(2)), 1.5);

  const delay = monitorEventLoopDelay({ resolution: 1 });
  const sales: number[] = [];
  delay.enable();
  let isStored = false;
  const storing = database.syncProducts(answer, [], []).then(() => {
    isStored = true;
  });
  // Sales are saved one after another while the catalogue is being stored. Each await lets the
  // callback above run, which ends the loop. At least one sale is always measured, so the maximum
  // below has a value.
  while (!isStored) sales.push(await measureTime(() => database.saveSaleWithStock(makeSale(products))));
  await storing;
  delay.disable();
  reportTime('slowest sale while a catalogue is being stored', Math.max(...sales), 500);
  // The histogram counts in nanoseconds, so 1e6 turns its maximum into milliseconds.
  reportTime("the host's event loop waited meanwhile", delay.max / 1e6, 20);
}

/** The products as parts of JSON text. The client for the server passes a catalogue on in this form. */
function toUnparsedList(products: Product[]): UnparsedList {
  const jsonParts: UnparsedList['jsonParts'] = [];
  // Each part is a complete JSON array of up to 250 products, so 100,000 products give 400 parts.
  for (let at = 0; at < products.length; at += 250) {
    jsonParts.push(new TextEncoder().encode(JSON.stringify(products.slice(at, at + 250))));
  }
  return { jsonParts };
}

async function benchLookup(database: LocalDatabase, bare: BareDatabase, products: Product[]): Promise<void> {
  const worker = new Worker(new URL('./bare-worker.ts', import.meta.url), { workerData: bare.file });
  // The worker's first message is awaited here, so its start is not part of any measured lookup.
  await once(worker, 'message');
  const ours: number[] = [];
  const bares: number[] = [];
  for (let round = 0; round < 5000; round++) {
    // 7919 shares no factor with 100,000, so the 5000 rounds ask for 5000 different products,
    // scattered over the catalogue: 0, 7919, 15838, and in round 13 product 2947.
    const { barcode } = products[(round * 7919) % products.length]!;
    bares.push(
      await measureTime(() => {
        // The answer can't be missed, because messages arrive in a later turn of the event loop,
        // when the listener is already there.
        worker.postMessage(barcode);
        return once(worker, 'message');
      }),
    );
    ours.push(await measureTime(() => database.getProductByBarcode(barcode)));
  }
  await worker.terminate();
  reportRatio('barcode to product / bare read through a bare worker', median(ours), median(bares), 1.5);
}

async function benchSale(database: LocalDatabase, bare: BareDatabase, products: Product[]): Promise<void> {
  const ours: number[] = [];
  const bares: number[] = [];
  for (let round = 0; round < 1000; round++) {
    const sale = makeSale(products);
    // The bare side gets its JSON text ready-made, while the till's time includes whatever it does
    // with the sale object.
    const record = JSON.stringify(sale);
    bares.push(await measureTime(() => bare.sell(sale, record)));
    ours.push(await measureTime(() => database.saveSaleWithStock(sale)));
  }
  reportRatio('offline sale saved with its stock / bare durable commit', median(ours), median(bares), 2);
}

async function benchSearch(database: LocalDatabase): Promise<void> {
  const times: number[] = [];
  // The made-up names contain the first query only with a capital letter, the second with its
  // words reversed (product 9), and the fourth not at all. The last one begins every made-up
  // barcode.
  for (const query of ['молоко', 'золотой хлеб', 'каймак 37 №', 'нет такого', '48700']) {
    times.push(await measureTime(() => database.searchProducts(query)));
  }
  reportTime('slowest of five searches by name', Math.max(...times), 100);
}

/**
 * Shared by all benchmarks of a run, so no two sales get the same operation id or receipt number.
 */
let saleNumber = 0;

function makeSale(products: Product[]): OfflineSale {
  const number = ++saleNumber;
  const items = Array.from({ length: 5 }, (_, line) => {
    // Sale 1 takes the products at 7919, 12648, 17377, 22106 and 26835. With this catalogue the
    // five lines of a sale are always different products.
    const { id, name, price, unit } = products[(number * 7919 + line * 104_729) % products.length]!;
    return { product_id: id, name, quantity: 1, price, unit, total: price, discount: 0, mark_code: null };
  });
  return {
    operation_id: `OP-261226-120000-${number}`,
    receipt_number: `OFF-261226-${number}`,
    items,
    total: items.reduce((sum, item) => sum + item.price, 0),
    payment_method: 'cash',
    cash_received: 20_000,
    change_amount: 0,
    cashier_id: 1,
    cashier_name: 'Айгүл',
    register_id: 1,
  };
}

/** Writes the same rows into the same tables directly with SQLite, without the till's code. */
class BareDatabase {
  readonly file: string;
  readonly #sql: DatabaseSync;
  readonly #insertSale: StatementSync;
  readonly #takeStock: StatementSync;

  constructor(file: string) {
    this.file = file;
    this.#sql = new DatabaseSync(file);
    // With FULL, each commit in WAL mode waits until the log is on the disk, which makes the bare
    // sale durable. A negative cache size is in KiB, here 64 MiB.
    this.#sql.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA cache_size = -65536');
    // The tables must exist before the statements below are prepared, because SQLite checks table
    // names at that point.
    migrate(this.#sql);
    this.#insertSale = this.#sql.prepare(
      `INSERT INTO sales (origin, operation_id, created_ms, synced, record) VALUES ('till', ?, 0, 0, ?)`,
    );
    this.#takeStock = this.#sql.prepare(
      'UPDATE products_a SET stock_quantity = stock_quantity - ? WHERE id = ?',
    );
  }

  storeAll(rows: SQLInputValue[][]): void {
    const insert = this.#sql.prepare(insertProductsSql('products_a', 1));
    // One transaction replaces the whole table. Without it every insert would be a commit of its
    // own and wait for the disk.
    this.#sql.exec('BEGIN; DELETE FROM products_a');
    for (const row of rows) insert.run(...row);
    this.#sql.exec('COMMIT');
  }

  sell(sale: OfflineSale, record: string): void {
    // The sale and its stock changes share one commit, so each sale waits for the disk once.
    this.#sql.exec('BEGIN');
    this.#insertSale.run(sale.operation_id, record);
    for (const item of sale.items) this.#takeStock.run(item.quantity, item.product_id);
    this.#sql.exec('COMMIT');
  }

  close(): void {
    this.#sql.close();
  }
}

if (process.argv[1] === import.meta.filename) await benchStore();
