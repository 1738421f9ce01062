/*
 * Checks that sales, refunds and debt payments survive a damaged database file, a damaged
 * write-ahead log or a failing disk. Typically a test builds a till with `createUsedTill` or
 * `filesAfterPowerCut`, changes bytes on disk or makes SQLite throw, and then opens the folder
 * with `testStore`, which must bring the data back. The results are read through `operations`, and
 * the recovery note tells what was found damaged. Bytes are changed in closed files or in copies,
 * so no open connection writes over the damage.
 */
import { copyFileSync, existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, expect, test, vi } from 'vitest';
import { operations } from './operations/index.ts';
import { readRawRows } from './raw-rows.ts';
import { databaseFile } from './shop-file.ts';
import { closeStore, inTransaction, openStore } from './store.ts';
import { product, sale } from './test-records.ts';
import { damagePagesWith, testFolder, testStore } from './test-store.ts';

// Some tests replace methods on `DatabaseSync.prototype`, which all connections share. Without
// this reset, a test that fails halfway would leave its disk error to the tests after it.
afterEach(() => vi.restoreAllMocks());

/** The database of a till that was used for some days: products, 400 sales, a repayment and a refund. */
async function createUsedTill(): Promise<{ folder: string; file: string }> {
  const folder = testFolder();
  const file = databaseFile(folder, '');
  const db = openStore(file);
  const products = Array.from({ length: 2000 }, (_, at) => product(at + 1));
  await operations.syncProducts(db, products, [], [], 'T1');
  operations.saveProductsHash(db, 'H1');
  // The last sale is longer than a page of the file, so its record continues on other pages.
  const items = Array.from({ length: 200 }, () => ({
    product_id: 2,
    name: 'Товар 2',
    quantity: 1,
    price: 1,
  }));
  // The loop ends at OP-399, because OP-400 is saved separately below with its long list of items.
  // One transaction around the loop avoids a commit for each sale.
  inTransaction(db, () => {
    for (let at = 1; at < 400; at++) operations.saveSaleWithStock(db, sale({ operation_id: `OP-${at}` }));
  });
  operations.saveSaleWithStock(db, sale({ operation_id: 'OP-400', items }));
  const payment = { customer_id: 7, amount: 5, payment_method: 'cash', cashier_id: 1, created_at: '' };
  // The repayment and the refund are the two outbox records that the recovery note counts as
  // `outbox: 2`.
  operations.saveOfflineDebtPayment(db, payment);
  operations.saveRefundWithStock(db, { local_id: 'REF-1', items: [] });
  closeStore(db);
  return { folder, file };
}

test('if one page of sales is damaged, all other sales are recovered, and no id is used again', async () => {
  const { folder, file } = await createUsedTill();
  // The quotes matter: they match the id only inside the JSON record, not in the id column or the
  // indexes. So exactly one page is damaged, and it is a page of sales.
  expect(damagePagesWith(file, '"OP-200"')).toBe(1);

  const db = testStore(folder);
  const sales = operations.getUnsyncedSales(db);
  // The damaged page holds several sales, so some must be missing, but at most 19 of the 400.
  expect(sales.length).toBeGreaterThan(380);
  expect(sales.length).toBeLessThan(400);
  expect([sales[0]?.operation_id, sales.at(-1)?.operation_id]).toEqual(['OP-1', 'OP-400']);
  expect(operations.getUnsyncedDebtPaymentsCount(db)).toBe(1);
  // The highest id before the damage was 400. A new sale must get a higher one even if the sales
  // with the last ids were lost, or two different sales could share a local id.
  expect(operations.saveSaleWithStock(db, sale({ operation_id: 'new' })).local_id).toBeGreaterThan(400);

  const note = operations.getAndClearRecovery(db);
  expect(note).toMatchObject({ sales: sales.length, outbox: 2 });
  // The note is handed out once, so the second call returns null.
  expect(operations.getAndClearRecovery(db)).toBeNull();
  expect(readdirSync(folder).filter((name) => /damaged.*\.db$/.test(name))).toHaveLength(1);
});

test('if the catalogue is damaged, the till still sells from it and downloads all of it again', async () => {
  const { folder, file } = await createUsedTill();
  damagePagesWith(file, 'Товар 1000');
  const db = testStore(folder);
  expect(operations.getUnsyncedCount(db)).toBe(400);
  // Each of the 399 short sales took one piece of product 1, while OP-400 sold only product 2. A
  // stock of 10 therefore becomes 10 - 399 = -389, which shows that the recovered catalogue kept
  // the local stock changes.
  expect(operations.getProductByBarcode(db, '4871')?.stock_quantity).toBe(-389);
  // `createUsedTill` stored 'H1' and 'T1' here. If they survived, the catalogue with missing rows
  // would pass for a complete one.
  expect([operations.getProductsHash(db), operations.getLastSyncTimestamp(db)]).toEqual([null, null]);
});

test('if a file is no longer a database, the till reports this and starts with a new one', async () => {
  const { folder, file } = await createUsedTill();
  // `readRawRows` finds nothing in such pages either: their first byte is 120 instead of 13, and
  // their first sector is not zeroed, so `cellOffsets` returns an empty list.
  writeFileSync(file, Buffer.alloc(20_000, 'x'));
  const db = testStore(folder);
  expect(operations.saveSaleWithStock(db, sale())).toMatchObject({ success: true });
  expect(operations.getAndClearRecovery(db)).toMatchObject({ file: 'till.db' });
});

const PAGE_BYTES = 4096;

/**
 * Page numbers start at 1, so page 3 begins at byte 8192. The lookup goes through SQLite and needs
 * a readable schema, so it has to run before the file is damaged.
 */
function topPageOffset(file: string, table: string): number {
  const sql = new DatabaseSync(file);
  const { rootpage } = sql.prepare('SELECT rootpage FROM sqlite_schema WHERE name = ?').get(table)!;
  sql.close();
  return (Number(rootpage) - 1) * PAGE_BYTES;
}

/**
 * Rounds the position down to the start of its 512-byte sector: for 5000, the bytes from 4608 up
 * to 5120 are zeroed.
 */
function zeroSector(file: string, at: number): void {
  const start = at - (at % 512);
  writeFileSync(file, readFileSync(file).fill(0, start, start + 512));
}

// Each place is a function, because the positions are known only once the till's file exists.
test.each<[string, (file: string) => number]>([
  ['header', () => 0],
  ['schema', (file) => readFileSync(file).indexOf('CREATE TABLE sales')],
  ['top page of the sales', (file) => topPageOffset(file, 'sales')],
  ['top page of the catalogue', (file) => topPageOffset(file, 'products_b')],
  ['rows of the catalogue', (file) => readFileSync(file).indexOf('Товар 1000')],
])('a zeroed sector in the %s loses no money record', async (_, place) => {
  const { folder, file } = await createUsedTill();
  zeroSector(file, place(file));
  const db = testStore(folder);
  const sales = operations.getUnsyncedSales(db);
  // The comparison is exact, so it also fails on a sale that comes back twice or out of order.
  // `readRawRows` can return a row more than once, and such copies must not become extra sales.
  expect(sales.map((kept) => kept.operation_id)).toEqual(
    Array.from({ length: 400 }, (_, at) => `OP-${at + 1}`),
  );
  // All 200 items are there only if the record was followed through all of its continuation pages.
  expect(sales.at(-1)?.items).toHaveLength(200);
  expect(operations.getUnsyncedDebtPayments(db)).toMatchObject([{ amount: 5 }]);
  expect(operations.getUnsyncedRefunds(db)).toMatchObject([{ local_id: 'REF-1' }]);
  expect(operations.saveSaleWithStock(db, sale({ operation_id: 'new' }))).toMatchObject({ success: true });
  expect(operations.getAndClearRecovery(db)).toMatchObject({ sales: 400 });
});

test('if a page of sales has lost its first sector, the sales in its other sectors are recovered', async () => {
  const { folder, file } = await createUsedTill();
  // Rounds down to the start of the page, where the page type and the list of cell positions are.
  // Without them, `cellOffsets` has to try every position that is not zero.
  zeroSector(file, Math.floor(readFileSync(file).indexOf('"OP-200"') / PAGE_BYTES) * PAGE_BYTES);
  expect(operations.getUnsyncedSales(testStore(folder)).length).toBeGreaterThanOrEqual(398);
});

test('damaged sales that cannot be stored in the new file are left out and counted', async () => {
  const { folder, file } = await createUsedTill();
  // This time the sector is zeroed in the middle of a record, so the rows can still be located but
  // their contents are broken.
  zeroSector(file, readFileSync(file).indexOf('"OP-200"'));
  const db = testStore(folder);
  expect(operations.getUnsyncedSales(db).length).toBeGreaterThan(395);
  expect(operations.getAndClearRecovery(db)?.left_out).toBeGreaterThan(0);
});

test('a wrong bit in any copy of an operation id does not stop a sale from being sent', async () => {
  const { file } = await createUsedTill();
  const whole = readFileSync(file);
  let places = 0;
  for (let at = whole.indexOf('OP-200'); at >= 0; at = whole.indexOf('OP-200', at + 1)) {
    const folder = testFolder();
    const bytes = Buffer.from(whole);
    // Flips one bit, so the 'O' (79) becomes a 'K' (75) and this copy reads KP-200. The other
    // copies stay correct, because each round starts again from `whole` in a new folder.
    bytes[at]! ^= 4;
    writeFileSync(databaseFile(folder, ''), bytes);
    const db = testStore(folder);
    const sales = operations.getUnsyncedSales(db);
    expect(sales).toHaveLength(400);
    // Marking must reach the row even where its column, record and indexes disagree about the
    // operation id. Otherwise the count below would stay at 1 and the sale would be sent again and
    // again.
    for (const one of sales) operations.markSaleSynced(db, one, 1000 + one.local_id);
    expect([operations.getUnsyncedCount(db), db.isDamaged]).toEqual([0, false]);
    places++;
  }
  // The operation id is stored in the row, in its record and in two indexes, so there are at least four
  // copies.
  expect(places).toBeGreaterThanOrEqual(4);
});

test('if the end of the file is missing, the sales before it are recovered', async () => {
  const { folder, file } = await createUsedTill();
  const bytes = readFileSync(file);
  writeFileSync(file, bytes.subarray(0, bytes.indexOf('"OP-300"')));
  const db = testStore(folder);
  expect(operations.getUnsyncedSales(db).length).toBeGreaterThan(280);
  expect(operations.getProductByBarcode(db, '4875')).toMatchObject({ price: 100 });
});

test('if the file has lost its header, sales that are only in the write-ahead log are recovered', async () => {
  const running = await createUsedTill();
  // This store stays open while the files are copied. When the last connection closes, SQLite
  // normally moves the log into the database file and deletes it, and then the sale would no
  // longer be only in the log.
  const db = testStore(running.folder);
  operations.saveSaleWithStock(db, sale({ operation_id: 'last' }));
  const folder = testFolder();
  const file = databaseFile(folder, '');
  for (const part of ['', '-wal']) copyFileSync(running.file + part, file + part);
  zeroSector(file, 0);
  // SQLite may fail before it has read the log. So `readRawRows` must find the sale in the log itself.
  expect([...readRawRows(file)].some(({ values }) => values.includes('last'))).toBe(true);
  expect(operations.getUnsyncedSales(testStore(folder)).at(-1)?.operation_id).toBe('last');
});

/**
 * In the log, each page follows a frame header of 24 bytes.
 */
const FRAME_BYTES = 24 + PAGE_BYTES;

/**
 * The files that a till finds after a power cut. SQLite has begun to write its log again from the start: the
 * log has 40 new sales, and old frames after them.
 */
function filesAfterPowerCut(): { main: Buffer; log: Buffer; commits: number[] } {
  const folder = testFolder();
  const db = testStore(folder);
  const saveSales = (from: number, to: number) => {
    for (let at = from; at <= to; at++) operations.saveSaleWithStock(db, sale({ operation_id: `OP-${at}` }));
  };
  saveSales(1, 60);
  // Copies the first 60 sales into the database file and lets the next write start at the
  // beginning of the log. Sales 61 to 100 then overwrite only its first part, and the old frames
  // stay behind them.
  db.sql.exec('PRAGMA wal_checkpoint(RESTART)');
  saveSales(61, 100);
  const file = databaseFile(folder, '');
  const log = readFileSync(`${file}-wal`);
  const commits: number[] = [];
  // The log header takes 32 bytes, and its bytes 16 to 23 are repeated in every frame of the
  // current round. The first frame with other values is an old one and ends the loop, as does the
  // end of the file. A number above 0 at byte 4 of a frame marks the end of a transaction.
  for (let at = 32; log.subarray(16, 24).equals(log.subarray(at + 8, at + 16)); at += FRAME_BYTES) {
    if (log.readUInt32BE(at + 4) > 0) commits.push(at);
  }
  return { main: readFileSync(file), log, commits };
}

/**
 * A null `note` means that the store opened without reporting damage.
 */
function recoverFromFiles(main: Buffer, log: Buffer) {
  const folder = testFolder();
  const file = databaseFile(folder, '');
  writeFileSync(file, main);
  writeFileSync(`${file}-wal`, log);
  const db = testStore(folder);
  return { sales: operations.getUnsyncedCount(db), note: operations.getAndClearRecovery(db) };
}

test('a bad sector in the write-ahead log loses at most one sale, and is reported', () => {
  const { main, log, commits } = filesAfterPowerCut();
  // The step of 15,872 bytes is not a multiple of the 4120 bytes of a frame, so the bad sector
  // falls on a different part of a frame each time. The first round hits the log header itself.
  for (let sector = 0; sector < commits.at(-1)!; sector += 512 * 31) {
    const { sales, note } = recoverFromFiles(main, Buffer.from(log).fill(0xa5, sector, sector + 512));
    expect(sales, `sector at ${sector}`).toBeGreaterThanOrEqual(99);
    // Close to the end of the log a note is not required, because damage there can look like a
    // last transaction that was never completed.
    if (sector < commits.at(-5)!) expect(note).toMatchObject({ damage: 'write-ahead log' });
  }
  // If the database file is empty, the 40 new sales in the log are still recovered.
  expect(recoverFromFiles(Buffer.alloc(0), log).sales).toBeGreaterThanOrEqual(40);
});

test('if a recovery fails because the disk is full, the next start still finds the sales', () => {
  const { main, log, commits } = filesAfterPowerCut();
  // One damaged transaction may cost one sale. With the database file, 60 + 40 - 1 = 99 sales must
  // remain; with an empty one, 40 - 1 = 39.
  const bad = Buffer.from(log).fill(0xa5, commits[1]!, commits[1]! + 512);
  for (const [file, atLeast] of [[main, 99] as const, [Buffer.alloc(0), 39] as const]) {
    // The real method is taken before the spy replaces it, because the mock still needs it for
    // every statement except COMMIT.
    const { exec } = DatabaseSync.prototype;
    vi.spyOn(DatabaseSync.prototype, 'exec').mockImplementation(function (this: DatabaseSync, sql) {
      if (sql === 'COMMIT') throw Object.assign(new Error('database or disk is full'), { errcode: 13 });
      exec.call(this, sql);
    });
    const folder = testFolder();
    writeFileSync(databaseFile(folder, ''), file);
    writeFileSync(`${databaseFile(folder, '')}-wal`, bad);
    // The error must reach the caller, and the failed attempt must leave both files usable for the
    // next start.
    expect(() => closeStore(openStore(databaseFile(folder, '')))).toThrow('full');
    vi.restoreAllMocks();
    expect(operations.getUnsyncedCount(testStore(folder))).toBeGreaterThanOrEqual(atLeast);
  }
});

test('an incomplete last transaction in the log, with old frames after it, does not count as damage', () => {
  const { main, log, commits } = filesAfterPowerCut();
  // A commit position is the start of its frame, so one frame length is added to get behind it.
  // The range from `start` to `end` is exactly the last transaction, which contains sale 100.
  const [start, end] = [commits.at(-2)! + FRAME_BYTES, commits.at(-1)! + FRAME_BYTES];
  expect(end).toBeLessThan(log.length);
  expect(recoverFromFiles(main, log)).toEqual({ sales: 100, note: null });
  // The transaction is broken in two ways at each position: the log ends there, or 700 bytes are
  // overwritten and the old frames still follow. A power cut can cause both, so sale 100 is
  // missing without a note.
  for (let torn = start; torn < end; torn += 1500) {
    const cut = { sales: 99, note: null };
    expect(recoverFromFiles(main, log.subarray(0, torn))).toEqual(cut);
    expect(recoverFromFiles(main, Buffer.from(log).fill(0x5a, torn, torn + 700))).toEqual(cut);
  }
});

test.each([
  ['the catalogue', /integrity_check|rowid.* FROM products_b|FROM products_b WHERE/],
  ['every table', /integrity_check|\* FROM/],
])('if the disk cannot read %s, the sales are still recovered', async (_, unreadable) => {
  const { folder, file } = await createUsedTill();
  const { prepare } = DatabaseSync.prototype;
  vi.spyOn(DatabaseSync.prototype, 'prepare').mockImplementation(function (this: DatabaseSync, sql) {
    // Only the till's own file fails. The database that the recovery writes has another path and
    // must stay readable.
    if (this.location() !== file || !unreadable.test(sql)) return prepare.call(this, sql);
    throw Object.assign(new Error('disk I/O error'), { errcode: 266 });
  });
  const db = testStore(folder);
  expect(operations.getUnsyncedCount(db)).toBe(400);
  expect(operations.getAndClearRecovery(db)).toMatchObject({ damage: 'disk I/O error', products_b: 0 });
});

test('products and members are still found after the settings are lost', async () => {
  const { folder, file } = await createUsedTill();
  const before = openStore(file);
  await operations.syncLoyaltyMembers(before, [{ id: 3, name: 'Дана', card_code: '777' } as never]);
  closeStore(before);
  zeroSector(file, topPageOffset(file, 'settings'));
  const db = testStore(folder);
  expect(operations.searchLoyaltyMembers(db, 'дана')).toMatchObject([{ id: 3 }]);
  expect(operations.getProductByBarcode(db, '4871')).toMatchObject({ id: 1 });
});

test('an unreadable record is taken out of the upload queue and does not stop the other records', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const db = testStore();
  const customer = {
    id: 7,
    name: 'Ержан',
    phone: null,
    current_debt: 0,
    debt_limit: null,
    debt_blocked: false,
  };
  const payment = { customer_id: 7, payment_method: 'cash', cashier_id: 1, created_at: '' };
  // The outbox gets its rows in this order: REF-1, payment of 1, REF-2, payment of 2. So `id <= 2`
  // below breaks the first refund and the first payment.
  for (const at of [1, 2]) {
    operations.saveSaleWithStock(db, sale({ operation_id: `OP-${at}` }));
    operations.saveRefundWithStock(db, { local_id: `REF-${at}`, items: [] });
    operations.saveOfflineDebtPayment(db, { ...payment, amount: at });
    operations.savePendingReceipt(db, { receipt_number: `H-${at}`, items: [] });
  }
  operations.syncCustomers(db, [customer]);
  operations.saveTimezone(db, 'UTC+5');
  // The records are broken in different ways: cut off, empty, incomplete JSON, and 'null', which
  // parses without an error but is not a record.
  db.sql.exec(`UPDATE sales SET record = substr(record, 1, 40) WHERE id = 1;
    UPDATE outbox SET record = 'null' WHERE id <= 2;
    UPDATE held_receipts SET record = '' WHERE id = 1;
    UPDATE lists SET record = '{';
    UPDATE settings SET value = '"' WHERE key = 'timezone'`);

  expect(operations.getSalesHistory(db)).toMatchObject([{ operation_id: 'OP-2' }]);
  expect(operations.getOfflineRefunds(db)).toMatchObject([{ local_id: 'REF-2' }]);
  expect(operations.getPendingReceipts(db)).toMatchObject([{ receipt_number: 'H-2' }]);
  expect(operations.getTimezone(db)).toBeNull();
  operations.saveSaleWithStock(db, sale({ operation_id: 'OP-3', customer_id: 7, debt_amount: 100 }));
  operations.syncCustomers(db, [customer]);
  // OP-3 adds a debt of 100, and the readable payment takes off 2. The unreadable payment of 1
  // cannot be counted, so the result is 98.
  expect(operations.getCustomerById(db, 7)?.current_debt).toBe(98);

  expect(operations.getUnsyncedSales(db)).toMatchObject([{ local_id: 2 }, { local_id: 3 }]);
  expect(operations.getUnsyncedRefunds(db)).toMatchObject([{ local_id: 'REF-2' }]);
  expect(operations.getUnsyncedDebtPayments(db)).toMatchObject([{ amount: 2 }]);
  expect(operations.getAllUnsyncedCounts(db)).toMatchObject({ sales: 2, refunds: 1, debt_payments: 1 });
  expect(operations.getAndClearSetAside(db)).toEqual({ sales: [1], outbox: [2, 1] });
  expect(operations.getAndClearSetAside(db)).toBeNull();
  // One sale and two outbox records are still set aside. Reading the list clears only the message
  // about them, not this count.
  expect(operations.countSetAside(db)).toBe(3);

  // The unreadable sale stays in the file for the support. If the page saves this sale again, the record is
  // complete again.
  operations.clearSyncedSales(db);
  expect(operations.saveSaleWithStock(db, sale())).toMatchObject({ local_id: 1 });
  expect(operations.getUnsyncedSales(db)).toHaveLength(3);
});

test('a recovery that was interrupted is finished at the next start', async () => {
  const { folder, file } = await createUsedTill();
  const aside = join(folder, 'copy.db');
  // The copy is made before the damage, so it stands for a finished recovery that had not yet
  // replaced `till.db`.
  copyFileSync(file, aside);
  damagePagesWith(file, '"OP-200"');
  // This log belongs to the damaged file and must not be applied to the recovered one that takes
  // its place.
  writeFileSync(`${file}-wal`, 'of the damaged file');
  renameSync(aside, join(folder, 'till.recovered.db'));
  const db = testStore(folder);
  expect(operations.getUnsyncedCount(db)).toBe(400);
  expect(existsSync(join(folder, 'till.recovered.db'))).toBe(false);
});

test('after a return to an older program, the till can still sell and store a catalogue', async () => {
  const { folder, file } = await createUsedTill();
  const newer = openStore(file);
  for (const table of ['products_a', 'products_b', 'settings', 'sales', 'outbox', 'lists']) {
    // With an extra column, an INSERT that does not name its columns fails, because the number of
    // values no longer fits the table.
    newer.sql.exec(`ALTER TABLE ${table} ADD COLUMN of_tomorrow TEXT`);
  }
  newer.sql.exec('PRAGMA user_version = 1000');
  closeStore(newer);

  const db = testStore(folder);
  expect(await operations.syncProducts(db, [product(1), product(2)], [], [], 'T2')).toMatchObject({
    count: 2,
  });
  expect(operations.saveSaleWithStock(db, sale({ operation_id: 'new' }))).toMatchObject({ success: true });
  // The new catalogue sets the stock back to 10, and the sale above takes one.
  expect(operations.getProductByBarcode(db, '4871')?.stock_quantity).toBe(9);
  expect(operations.getUnsyncedCount(db)).toBe(401);
});
