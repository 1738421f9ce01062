/**
 * The shop's data. Who changes a product changes the catalogue's revision and the product's time by that
 * alone: triggers see to it, so that no writer, a test with plain SQL included, can leave the tills with an
 * old catalogue.
 */
const now = `strftime('%Y-%m-%dT%H:%M:%fZ', 'now')`;

export const schema = `
CREATE TABLE settings (name TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT;

CREATE TABLE registers (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, app_version TEXT, seen_at TEXT
) STRICT;
CREATE TABLE pairing_codes (
  code TEXT PRIMARY KEY, register_id INTEGER NOT NULL REFERENCES registers, used_at TEXT
) STRICT;
CREATE TABLE people (
  id INTEGER PRIMARY KEY, username TEXT NOT NULL, name TEXT NOT NULL,
  role TEXT NOT NULL CHECK (role IN ('cashier', 'admin')),
  pin_hash TEXT, locked INTEGER NOT NULL DEFAULT 0
) STRICT;
CREATE TABLE sessions (
  id TEXT PRIMARY KEY, cashier_id INTEGER NOT NULL REFERENCES people,
  register_id INTEGER, created_at TEXT NOT NULL, ended_at TEXT
) STRICT;

CREATE TABLE categories (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, icon TEXT NOT NULL, color TEXT NOT NULL
) STRICT;
CREATE TABLE promotions (id INTEGER PRIMARY KEY, name TEXT NOT NULL, percent REAL NOT NULL) STRICT;
CREATE TABLE products (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, name_lower TEXT NOT NULL,
  barcode TEXT NOT NULL UNIQUE, ntin TEXT, price REAL NOT NULL, cost_price REAL,
  unit TEXT NOT NULL DEFAULT 'шт.', stock_quantity REAL,
  category_id INTEGER REFERENCES categories, promotion_id INTEGER REFERENCES promotions,
  is_universal INTEGER NOT NULL DEFAULT 0, is_bundle INTEGER NOT NULL DEFAULT 0,
  is_quick INTEGER NOT NULL DEFAULT 0, quick_added INTEGER NOT NULL DEFAULT 0,
  service_fee INTEGER NOT NULL DEFAULT 0,
  updated_at TEXT NOT NULL DEFAULT (${now}), stock_updated_at TEXT NOT NULL DEFAULT (${now})
) STRICT;
CREATE INDEX products_changed ON products (updated_at);
CREATE INDEX products_stock_changed ON products (stock_updated_at);
CREATE INDEX products_quick ON products (category_id) WHERE is_quick;
CREATE TABLE bundle_items (
  bundle_id INTEGER NOT NULL REFERENCES products, product_id INTEGER NOT NULL REFERENCES products,
  quantity REAL NOT NULL, is_bonus INTEGER NOT NULL DEFAULT 0
) STRICT;
CREATE TABLE bundle_choices (
  id INTEGER PRIMARY KEY, bundle_id INTEGER NOT NULL REFERENCES products, name TEXT NOT NULL,
  choice_count INTEGER NOT NULL, exact_count INTEGER NOT NULL DEFAULT 1,
  allow_duplicates INTEGER NOT NULL DEFAULT 0, allowed_product_ids TEXT NOT NULL
) STRICT;
CREATE TABLE articles (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, name_lower TEXT NOT NULL, attributes TEXT NOT NULL
) STRICT;
CREATE TABLE article_variants (
  article_id INTEGER NOT NULL REFERENCES articles, product_id INTEGER NOT NULL REFERENCES products,
  choice TEXT NOT NULL
) STRICT;
/* Goods of a category that must not be sold at a time of day. */
CREATE TABLE sale_bans (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, category_id INTEGER NOT NULL REFERENCES categories,
  time_start TEXT NOT NULL, time_end TEXT NOT NULL
) STRICT;

CREATE TABLE customers (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, phone TEXT, current_debt REAL NOT NULL DEFAULT 0,
  debt_limit REAL, debt_blocked INTEGER NOT NULL DEFAULT 0
) STRICT;
CREATE TABLE loyalty_members (
  id INTEGER PRIMARY KEY, card_code TEXT NOT NULL UNIQUE, name TEXT NOT NULL, phone TEXT NOT NULL UNIQUE,
  status TEXT NOT NULL DEFAULT 'active', blocked_reason TEXT,
  discount_percent REAL NOT NULL, bonus_percent REAL NOT NULL, balance REAL NOT NULL DEFAULT 0
) STRICT;
CREATE TABLE bank_accounts (id INTEGER PRIMARY KEY, name TEXT NOT NULL) STRICT;

CREATE TABLE catalogue (revision INTEGER NOT NULL) STRICT;
INSERT INTO catalogue VALUES (1);
`;

/** Made after the first filling, which would only wake them for each of its rows. */
export const triggers = `
CREATE TRIGGER product_changed AFTER UPDATE OF
  name, barcode, ntin, price, cost_price, unit, category_id, promotion_id,
  is_universal, is_bundle, is_quick, quick_added, service_fee ON products
BEGIN UPDATE products SET updated_at = ${now} WHERE id = new.id; END;
CREATE TRIGGER product_touched AFTER UPDATE OF updated_at ON products
BEGIN UPDATE catalogue SET revision = revision + 1; END;
CREATE TRIGGER product_added AFTER INSERT ON products
BEGIN UPDATE catalogue SET revision = revision + 1; END;
CREATE TRIGGER product_removed AFTER DELETE ON products
BEGIN UPDATE catalogue SET revision = revision + 1; END;
CREATE TRIGGER stock_changed AFTER UPDATE OF stock_quantity ON products
BEGIN UPDATE products SET stock_updated_at = ${now} WHERE id = new.id; END;
CREATE TRIGGER promotion_changed AFTER UPDATE ON promotions
BEGIN UPDATE products SET updated_at = ${now} WHERE promotion_id = new.id; END;
${['bundle_items', 'bundle_choices']
  .flatMap((table) => [
    `CREATE TRIGGER ${table}_added AFTER INSERT ON ${table}
     BEGIN UPDATE products SET updated_at = ${now} WHERE id = new.bundle_id; END;`,
    `CREATE TRIGGER ${table}_changed AFTER UPDATE ON ${table}
     BEGIN UPDATE products SET updated_at = ${now} WHERE id = new.bundle_id; END;`,
    `CREATE TRIGGER ${table}_removed AFTER DELETE ON ${table}
     BEGIN UPDATE products SET updated_at = ${now} WHERE id = old.bundle_id; END;`,
  ])
  .join('\n')}
`;
