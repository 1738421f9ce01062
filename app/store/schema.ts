import type { DatabaseSync } from 'node:sqlite';

/**
 * There are two tables for the catalogue. The till sells from one of them, while a new catalogue is written
 * into the other in small steps.
 */
const catalogueTableSql = (name: string) => `
  CREATE TABLE ${name} (
    id INTEGER PRIMARY KEY,
    name_lower TEXT NOT NULL,
    barcode TEXT,
    name TEXT NOT NULL,
    quick_name TEXT,
    ntin TEXT,
    price REAL,
    cost_price REAL,
    unit TEXT,
    stock_quantity REAL,
    is_universal INTEGER NOT NULL,
    quick_added INTEGER NOT NULL,
    service_fee INTEGER NOT NULL,
    is_bundle INTEGER NOT NULL,
    is_weight_product INTEGER NOT NULL,
    promo TEXT,
    stock_updated_at TEXT,
    updated_at TEXT,
    more TEXT
  );
  CREATE INDEX ${name}_barcode ON ${name} (barcode);`;

/**
 * Each entry is one version of the schema and runs once. Only add entries at the end, and only add to the
 * schema. Then an older program can still open the file and sell, if a till has to return to it. For the same
 * reason every INSERT names its columns.
 */
const migrations = [
  `${catalogueTableSql('products_a')}
  ${catalogueTableSql('products_b')}

  /* Single values as JSON, for example the shop's rules, the session and the local shift. */
  CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT NOT NULL);

  /* The components ("item") and the choices ("choice") of the bundles, in the server's order. */
  CREATE TABLE bundle_parts (
    id INTEGER PRIMARY KEY,
    bundle_id INTEGER NOT NULL,
    kind TEXT NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX bundle_parts_of ON bundle_parts (bundle_id, kind);

  /* Lists from the server, for example people and quick products. A new list replaces the whole old one. */
  CREATE TABLE lists (
    position INTEGER PRIMARY KEY,
    kind TEXT NOT NULL,
    id INTEGER,
    code TEXT,
    phone TEXT,
    words TEXT,
    record TEXT NOT NULL
  );
  CREATE INDEX lists_id ON lists (kind, id);
  CREATE INDEX lists_code ON lists (kind, code) WHERE code IS NOT NULL;
  CREATE INDEX lists_phone ON lists (kind, phone) WHERE phone IS NOT NULL;

  /* An id is never used again. Otherwise a late answer to an upload could mark another sale as sent. */
  CREATE TABLE sales (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    origin TEXT NOT NULL,
    operation_id TEXT,
    server_sale_id INTEGER,
    created_ms INTEGER NOT NULL,
    synced INTEGER NOT NULL,
    /* The till no longer writes these two columns, but an older program reads them. */
    reject_reason TEXT,
    rejected_at TEXT,
    record TEXT NOT NULL
  );
  CREATE INDEX sales_unsent ON sales (operation_id) WHERE synced = 0;
  CREATE UNIQUE INDEX sales_on_server ON sales (server_sale_id) WHERE server_sale_id IS NOT NULL;

  /* All other records for the server: refunds, repayments and log entries. */
  CREATE TABLE outbox (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    key TEXT,
    server_id INTEGER,
    created_ms INTEGER NOT NULL,
    synced INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX outbox_unsent ON outbox (kind) WHERE synced = 0;
  CREATE UNIQUE INDEX outbox_key ON outbox (kind, key) WHERE key IS NOT NULL;

  CREATE TABLE held_receipts (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    receipt_number TEXT,
    client_token TEXT,
    record TEXT NOT NULL
  );`,

  /* If a sale is saved again, the first one is found by its operation id, whether it was sent or not. */
  'CREATE INDEX sales_operation ON sales (operation_id) WHERE operation_id IS NOT NULL;',

  /* The receipt numbers that this till has given. No two sales may have the same. */
  `ALTER TABLE sales ADD COLUMN local_number TEXT;
  CREATE INDEX sales_local_number ON sales (local_number) WHERE local_number IS NOT NULL;`,

  /*
   * For the history, newest first. The index contains `words`, so a search reads only the index and the
   * records that it finds.
   */
  `ALTER TABLE sales ADD COLUMN words TEXT;
  CREATE INDEX sales_newest ON sales (created_ms, id, words);`,
];

/**
 * With these settings the till asks the server only for changes. If they are deleted, it downloads
 * everything.
 */
export const CATALOGUE_MARKS = ['products_hash', 'products_mark', 'stock_mark'];

export function migrate(sql: DatabaseSync): void {
  const { user_version } = sql.prepare('PRAGMA user_version').get() as { user_version: number };
  for (let version = user_version; version < migrations.length; version++) {
    sql.exec(`BEGIN IMMEDIATE; ${migrations[version]} PRAGMA user_version = ${version + 1}; COMMIT`);
  }
}
