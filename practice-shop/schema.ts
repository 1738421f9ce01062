/**
 * The shop's tables. Triggers note every change of a product in its `updated_at` and in the catalogue's
 * revision. So the tills notice every change, also a change that a test makes with plain SQL.
 */
const SQL_NOW = `strftime('%Y-%m-%dT%H:%M:%fZ', 'now')`;

/**
 * Needs an empty database, because no statement has IF NOT EXISTS. Some rules of the shop are kept
 * only by constraints: the unique `sale_id` allows one refund per sale, and the partial indexes on
 * `shifts` compare only open shifts. `sale_items.product_id` has no reference, so a sold product
 * can be deleted. In `goods`, parts with a stock of 10 and 4, needed 3 and 2 times, allow min(3,
 * 2) = 2 bundles. Bonus parts don't count, and a bundle without other parts has a NULL stock.
 */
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
/* An id is never used again, because an offline till may still sell a product that was deleted here. */
CREATE TABLE products (
  id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL, name_lower TEXT NOT NULL,
  barcode TEXT NOT NULL UNIQUE, ntin TEXT, price REAL NOT NULL,
  unit TEXT NOT NULL DEFAULT 'шт.', stock_quantity REAL,
  category_id INTEGER REFERENCES categories, promotion_id INTEGER REFERENCES promotions,
  is_universal INTEGER NOT NULL DEFAULT 0, is_bundle INTEGER NOT NULL DEFAULT 0,
  is_quick INTEGER NOT NULL DEFAULT 0, quick_added INTEGER NOT NULL DEFAULT 0,
  service_fee INTEGER NOT NULL DEFAULT 0,
  updated_at TEXT NOT NULL DEFAULT (${SQL_NOW}), stock_updated_at TEXT NOT NULL DEFAULT (${SQL_NOW})
) STRICT;
CREATE INDEX products_changed ON products (updated_at);
CREATE INDEX products_stock_changed ON products (stock_updated_at);
CREATE INDEX products_of_category ON products (category_id);
CREATE INDEX products_of_promotion ON products (promotion_id);
/* More barcodes of a product. The tills don't have them, so only the server finds products by them. */
CREATE TABLE product_codes (
  code TEXT PRIMARY KEY, product_id INTEGER NOT NULL REFERENCES products ON DELETE CASCADE
) STRICT;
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
/* Times of the day at which the goods of a category must not be sold. */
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
CREATE TABLE terminals (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, terminal_type TEXT NOT NULL, ip_address TEXT NOT NULL,
  port INTEGER NOT NULL, account_id INTEGER REFERENCES bank_accounts, is_enabled INTEGER NOT NULL DEFAULT 1,
  access_token TEXT NOT NULL DEFAULT '', refresh_token TEXT NOT NULL DEFAULT '',
  registered_name TEXT NOT NULL DEFAULT '', token_expires TEXT NOT NULL DEFAULT '',
  kaspi_device_terminal_id TEXT NOT NULL DEFAULT ''
) STRICT;

/* The first revision is the time at which the shop was created, so two shops never have the same one. */
CREATE TABLE catalogue (revision INTEGER NOT NULL) STRICT;
INSERT INTO catalogue VALUES (CAST(unixepoch('subsec') * 1000 AS INTEGER));

/* The stock of a bundle is calculated: its components decide how many bundles can be sold. */
CREATE VIEW goods AS
  SELECT products.*, promotions.percent AS promo_percent, promotions.name AS promo_name,
    CASE WHEN is_bundle THEN (
      SELECT min(CAST(part.stock_quantity / item.quantity AS INTEGER)) FROM bundle_items AS item
      JOIN products AS part ON part.id = item.product_id
      WHERE item.bundle_id = products.id AND NOT item.is_bonus
    ) ELSE stock_quantity END AS stock
  FROM products LEFT JOIN promotions ON promotions.id = promotion_id;

CREATE TABLE shifts (
  id INTEGER PRIMARY KEY, cashier_id INTEGER NOT NULL REFERENCES people,
  register_id INTEGER NOT NULL REFERENCES registers, opened_at TEXT NOT NULL,
  opening_cash REAL NOT NULL DEFAULT 0,
  closed_at TEXT, closing_cash REAL, bill_counts TEXT, comment TEXT, summary TEXT
) STRICT;
CREATE UNIQUE INDEX one_open_shift_a_cashier ON shifts (cashier_id) WHERE closed_at IS NULL;
CREATE UNIQUE INDEX one_open_shift_a_register ON shifts (register_id) WHERE closed_at IS NULL;

/* "operation_id" is stored without "#ofd" at its end. "local_number" is the receipt number from the till. */
CREATE TABLE sales (
  id INTEGER PRIMARY KEY, operation_id TEXT NOT NULL UNIQUE, receipt_number TEXT NOT NULL UNIQUE,
  local_number TEXT, came_by TEXT NOT NULL CHECK (came_by IN ('online', 'upload')),
  shift_id INTEGER NOT NULL REFERENCES shifts, register_id INTEGER NOT NULL REFERENCES registers,
  cashier_id INTEGER NOT NULL REFERENCES people, seller_id INTEGER, created_at TEXT NOT NULL,
  payment_method TEXT NOT NULL, total REAL NOT NULL, discount_amount REAL NOT NULL,
  service_fee_amount REAL NOT NULL, received REAL NOT NULL, change_amount REAL NOT NULL,
  customer_id INTEGER, source_chain_id TEXT, fiscal_number TEXT, loyalty TEXT, sent TEXT NOT NULL
) STRICT;
CREATE INDEX sales_of_shift ON sales (shift_id);
CREATE TABLE sale_items (
  id INTEGER PRIMARY KEY, sale_id INTEGER NOT NULL REFERENCES sales,
  product_id INTEGER NOT NULL, name TEXT NOT NULL, quantity REAL NOT NULL, price REAL NOT NULL,
  unit TEXT NOT NULL, total REAL NOT NULL, discount REAL NOT NULL, mark_code TEXT,
  is_bundle INTEGER NOT NULL, service_fee INTEGER NOT NULL DEFAULT 0, chosen_components TEXT,
  refunded REAL NOT NULL DEFAULT 0
) STRICT;
CREATE INDEX items_of_sale ON sale_items (sale_id);
/* How a sale was paid: cash, card or debt. Money on a bank account has the id of the account. */
CREATE TABLE sale_payments (
  sale_id INTEGER NOT NULL REFERENCES sales, kind TEXT NOT NULL CHECK (kind IN ('cash', 'card', 'debt')),
  amount REAL NOT NULL, bank_account_id INTEGER REFERENCES bank_accounts
) STRICT;
CREATE INDEX payments_of_sale ON sale_payments (sale_id);
/* "local_id" is the number that a till gave. "cash_amount" is the cash that the customer got back. */
CREATE TABLE refunds (
  id INTEGER PRIMARY KEY, local_id TEXT UNIQUE, operation_id TEXT UNIQUE,
  sale_id INTEGER NOT NULL UNIQUE REFERENCES sales,
  shift_id INTEGER NOT NULL REFERENCES shifts, cashier_id INTEGER, created_at TEXT NOT NULL,
  total REAL NOT NULL, service_fee_amount REAL NOT NULL, cash_amount REAL NOT NULL, card_amount REAL NOT NULL,
  from_debt REAL NOT NULL, reason TEXT, items TEXT NOT NULL, sent TEXT NOT NULL
) STRICT;
CREATE INDEX refunds_of_shift ON refunds (shift_id);
/* A correction adds a negative entry, and if only the payment method was wrong, also a correct entry. */
CREATE TABLE debt_payments (
  id INTEGER PRIMARY KEY, local_id TEXT NOT NULL UNIQUE, customer_id INTEGER NOT NULL REFERENCES customers,
  shift_id INTEGER REFERENCES shifts, cashier_id INTEGER, created_at TEXT NOT NULL,
  amount REAL NOT NULL, payment_method TEXT NOT NULL, covered TEXT NOT NULL DEFAULT '[]',
  account_id INTEGER, cancels INTEGER REFERENCES debt_payments, replaces INTEGER REFERENCES debt_payments, reason TEXT
) STRICT;
/* The first answer to each request with a token. A repeated request gets the same answer. */
CREATE TABLE client_tokens (token TEXT PRIMARY KEY, answer TEXT NOT NULL) STRICT;

CREATE TABLE payment_purposes (id INTEGER PRIMARY KEY, name TEXT NOT NULL) STRICT;
CREATE TABLE cash_operations (
  id INTEGER PRIMARY KEY, shift_id INTEGER NOT NULL REFERENCES shifts,
  type TEXT NOT NULL CHECK (type IN ('cash_in', 'cash_out')), amount REAL NOT NULL,
  comment TEXT NOT NULL, purpose_id INTEGER REFERENCES payment_purposes, created_at TEXT NOT NULL
) STRICT;
/* Parked receipts, with "items" as the till sent them. "left_by" says how a receipt left the list. */
CREATE TABLE held_receipts (
  id INTEGER PRIMARY KEY, receipt_number TEXT NOT NULL, shift_id INTEGER NOT NULL REFERENCES shifts,
  chain_id TEXT NOT NULL, client_token TEXT UNIQUE, origin_offline_number TEXT,
  items TEXT NOT NULL, total_amount REAL NOT NULL, note TEXT, created_at TEXT NOT NULL,
  left_by TEXT CHECK (left_by IN ('restore', 'sale', 'delete')), left_at TEXT, admin_id INTEGER
) STRICT;

/* Customers of deliveries. They are not the customers who buy on debt. */
CREATE TABLE delivery_customers (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, phone TEXT NOT NULL, address TEXT NOT NULL
) STRICT;
/* A new order immediately lowers the stock. An order with a sale is paid. */
CREATE TABLE delivery_orders (
  id INTEGER PRIMARY KEY, client_token TEXT UNIQUE, created_at TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'new' CHECK (status IN ('new', 'preparing', 'shipped', 'delivered', 'cancelled')),
  customer_id INTEGER REFERENCES delivery_customers, recipient_name TEXT NOT NULL, recipient_phone TEXT NOT NULL,
  delivery_address TEXT NOT NULL, courier_name TEXT NOT NULL, delivery_time TEXT NOT NULL, notes TEXT NOT NULL,
  items TEXT NOT NULL, delivery_cost REAL NOT NULL, total_amount REAL NOT NULL,
  sale_id INTEGER REFERENCES sales, cancel_reason TEXT
) STRICT;

CREATE TABLE suppliers (id INTEGER PRIMARY KEY, name TEXT NOT NULL, last_supply_at TEXT) STRICT;
CREATE TABLE supplier_goods (
  supplier_id INTEGER NOT NULL REFERENCES suppliers,
  product_id INTEGER NOT NULL REFERENCES products ON DELETE CASCADE, purchase_price REAL NOT NULL
) STRICT;
/* The id is the request's number and is never reused. Cashiers can't change requests with "has_payments". */
CREATE TABLE supply_requests (
  id INTEGER PRIMARY KEY AUTOINCREMENT, cashier_id INTEGER NOT NULL REFERENCES people,
  supplier_id INTEGER NOT NULL REFERENCES suppliers, date TEXT NOT NULL, has_payments INTEGER NOT NULL DEFAULT 0
) STRICT;
CREATE TABLE supply_request_items (
  request_id INTEGER NOT NULL REFERENCES supply_requests ON DELETE CASCADE,
  product_id INTEGER NOT NULL, quantity REAL NOT NULL, purchase_price REAL NOT NULL
) STRICT;

/* Log entries of the tills: "admin_authorization", "cancelled_item", "price_check" and others. */
CREATE TABLE reports (
  id INTEGER PRIMARY KEY, kind TEXT NOT NULL, key TEXT NOT NULL, body TEXT NOT NULL,
  received_at TEXT NOT NULL DEFAULT (${SQL_NOW}), UNIQUE (kind, key)
) STRICT;
`;

/** Created after the first data are in the tables. Otherwise they would run for each of these rows. */
export const triggers = `
CREATE TRIGGER product_changed AFTER UPDATE OF
  name, barcode, ntin, price, unit, category_id, promotion_id,
  is_universal, is_bundle, is_quick, quick_added, service_fee ON products
BEGIN UPDATE products SET updated_at = ${SQL_NOW} WHERE id = new.id; END;
CREATE TRIGGER product_touched AFTER UPDATE OF updated_at ON products
BEGIN UPDATE catalogue SET revision = revision + 1; END;
CREATE TRIGGER product_added AFTER INSERT ON products
BEGIN UPDATE catalogue SET revision = revision + 1; END;
CREATE TRIGGER product_removed AFTER DELETE ON products
BEGIN UPDATE catalogue SET revision = revision + 1; END;
CREATE TRIGGER stock_changed AFTER UPDATE OF stock_quantity ON products
BEGIN UPDATE products SET stock_updated_at = ${SQL_NOW} WHERE id = new.id; END;
CREATE TRIGGER promotion_changed AFTER UPDATE ON promotions
BEGIN UPDATE products SET updated_at = ${SQL_NOW} WHERE promotion_id = new.id; END;
${['bundle_items', 'bundle_choices']
  .flatMap((table) => [
    `CREATE TRIGGER ${table}_added AFTER INSERT ON ${table}
     BEGIN UPDATE products SET updated_at = ${SQL_NOW} WHERE id = new.bundle_id; END;`,
    `CREATE TRIGGER ${table}_changed AFTER UPDATE ON ${table}
     BEGIN UPDATE products SET updated_at = ${SQL_NOW} WHERE id = new.bundle_id; END;`,
    `CREATE TRIGGER ${table}_removed AFTER DELETE ON ${table}
     BEGIN UPDATE products SET updated_at = ${SQL_NOW} WHERE id = old.bundle_id; END;`,
  ])
  .join('\n')}
`;
