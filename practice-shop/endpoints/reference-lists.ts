/*
 * Builds the lists a till keeps for working offline: people, quick products, articles, customers,
 * loyalty members and the open shift's sales. One table of readers serves both the single
 * downloads and the joint one, and a reader gets everything it needs through a ListRequest. The
 * joint download hashes each result and leaves out the data the till already has. Readers turn
 * SQLite's 0 and 1 into booleans and its JSON text into objects where the till's records need
 * them.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { Cashier, Customer, LoyaltyMember, ServerShift } from '../../app/records/people.ts';
import type {
  Article,
  ArticleAttribute,
  Product,
  QuickCategory,
  QuickProduct,
} from '../../app/records/product.ts';
import type { SaleItem } from '../../app/records/sale.ts';
import { routesForTills, type TillCall } from '../guards.ts';
import type { Routes } from '../http.ts';
import { findProducts } from '../products.ts';
import { jsonDigest } from '../reports.ts';
import type { Settings } from '../settings.ts';
import { findOpenShift } from '../shifts.ts';
import { catalogueHash } from './catalogue.ts';

/** What the lists depend on. Cashier and register are null if the till does not know them. */
interface ListRequest {
  db: DatabaseSync;
  settings: Settings;
  cashier: number | null;
  register: number | null;
}

/** The PIN hashes are included, so that the till can check PINs while it is offline. */
function peopleWithRole(db: DatabaseSync, role: 'cashier' | 'admin'): Cashier[] {
  // Locked people are left out, so they disappear from the till's copy at its next download. The
  // hash is sent along with the derived `has_pin` flag.
  return db
    .prepare(
      'SELECT id, username, name, role, pin_hash FROM people WHERE role = ? AND NOT locked ORDER BY id',
    )
    .all(role)
    .map((row) => ({
      ...(row as unknown as Cashier),
      display_name: String(row.name),
      has_pin: Boolean(row.pin_hash),
      register_id: null,
    }));
}

function quickProductList({ db }: ListRequest): object {
  const categories = db
    .prepare(
      'SELECT * FROM categories WHERE id IN (SELECT category_id FROM products WHERE is_quick) ORDER BY id',
    )
    .all() as unknown as QuickCategory[];
  // Only ids are sent, so the till has to find names and prices in its product catalogue.
  const products = db
    .prepare('SELECT id, category_id FROM products WHERE is_quick ORDER BY id')
    .all() as unknown as QuickProduct[];
  return { success: true, categories, products };
}

export function readArticle(db: DatabaseSync, id: number): Article | null {
  const article = db.prepare('SELECT id, name, attributes FROM articles WHERE id = ?').get(id);
  if (!article) return null;
  const variantRows = db
    .prepare('SELECT product_id, choice FROM article_variants WHERE article_id = ?')
    .all(id);
  // All products of the article are fetched in one query and indexed by id, so that the variant
  // rows can be matched without a query each.
  const products = new Map<unknown, Product>(
    findProducts(db, 'WHERE id IN (SELECT product_id FROM article_variants WHERE article_id = ?)', id).map(
      (product) => [product.id, product],
    ),
  );
  const attributes: ArticleAttribute[] = JSON.parse(String(article.attributes));
  // If `values` is null, the attributes do not describe the product. It is then listed in `others`.
  const variantProducts = variantRows.map(({ product_id, choice }) => ({
    values: JSON.parse(String(choice)) as string[] | null,
    product: products.get(product_id)!,
  }));
  // Values and attributes correspond by position. For ['Red', 'M'] the photo of Red in the first
  // attribute is tried, then that of M in the second. The first one found is used, or null if
  // there is none.
  const photoOf = (values: string[]) =>
    values.map((value, at) => attributes[at]?.photos?.[value]).find(Boolean) ?? null;
  // Returning an empty array from flatMap drops the product from the variants. Those dropped here
  // are the ones that `others` collects below.
  const variants = variantProducts.flatMap(({ values, product }) =>
    values ? { values, product, photo: photoOf(values) } : [],
  );
  // The article's photo is that of its first variant. If that variant has none, the article has
  // none either, even when a later variant does.
  return {
    id: Number(article.id),
    name: String(article.name),
    photo: variants[0]?.photo ?? null,
    attributes,
    variants,
    others: variantProducts.filter(({ values }) => !values).map(({ product }) => product),
  };
}

function customerList({ db }: ListRequest): object {
  const rows = db
    .prepare('SELECT id, name, phone, current_debt, debt_limit, debt_blocked FROM customers ORDER BY name')
    .all() as unknown as Customer[];
  const list = rows.map((row) => ({ ...row, debt_blocked: Boolean(row.debt_blocked) }));
  return { success: true, customers: list, count: list.length };
}

function memberList({ db, settings }: ListRequest): object {
  const { enabled } = settings.loyalty;
  const members = db
    .prepare('SELECT * FROM loyalty_members ORDER BY name')
    .all() as unknown as LoyaltyMember[];
  // With the programme off, the till still gets the settings but an empty list, which replaces any
  // members it had stored.
  return { success: true, settings: settings.loyalty, enabled, members: enabled ? members : [] };
}

/**
 * The sales of the register's open shift, no matter who opened it. Without a register, the shift of the
 * till's cashier.
 */
function openShiftSales({ db, cashier, register }: ListRequest): object {
  // A known register decides alone: if it has no open shift, the cashier's shift isn't tried. With
  // neither known, the answer has a null shift and no sales.
  const shift = register ? findOpenShift(db, { register }) : cashier ? findOpenShift(db, { cashier }) : null;
  const sales = shift ? salesOfShift(db, shift.id) : [];
  return { success: true, shift: shift && toServerShift(shift), sales, count: sales.length };
}

function toServerShift(shift: NonNullable<ReturnType<typeof findOpenShift>>): ServerShift {
  const { id, cashier_id, cashier_name, register_id, opened_at } = shift;
  // The till's record calls the register `cash_register_id`, so the column is renamed here.
  return { id, cashier_id, cashier_name, cash_register_id: register_id, opened_at };
}

function salesOfShift(db: DatabaseSync, shiftId: number): object[] {
  // Prepared once and run again for each sale below.
  const items = db.prepare('SELECT * FROM sale_items WHERE sale_id = ? ORDER BY id');
  // The aliases give the columns the names the till uses. The service fee percent is taken from
  // the JSON in `sent` and is null if absent there. A debt sale of 500 has debt_amount 500, and
  // any other payment method has 0.
  return db
    .prepare(
      `SELECT sales.id AS server_sale_id, operation_id, receipt_number, created_at, total, discount_amount,
         service_fee_amount, sent ->> 'service_fee_percent' AS service_fee_percent,
         payment_method, received AS cash_received, change_amount, cashier_id,
         people.name AS cashier_name, register_id, customer_id,
         iif(payment_method = 'debt', total, 0) AS debt_amount
       FROM sales JOIN people ON people.id = cashier_id WHERE shift_id = ? ORDER BY sales.id`,
    )
    .all(shiftId)
    .map((sale) => ({
      ...sale,
      items: items.all(sale.server_sale_id!).map(
        (item): SaleItem => ({
          ...(item as unknown as SaleItem),
          is_bundle: Boolean(item.is_bundle),
          service_fee: Boolean(item.service_fee),
          chosen_components: item.chosen_components ? JSON.parse(String(item.chosen_components)) : null,
        }),
      ),
    }));
}

/**
 * The lists that a till downloads, either one by one or all together. The names are those of the joint
 * download.
 */
const listReaders: Record<string, (request: ListRequest) => object> = {
  // Both roles travel in one list, so a change to an administrator also changes the mark of
  // `cashiers`.
  cashiers: ({ db }) => ({
    success: true,
    cashiers: peopleWithRole(db, 'cashier'),
    admin_authorizers: peopleWithRole(db, 'admin'),
  }),
  quick: quickProductList,
  articles: ({ db }) => ({
    success: true,
    articles: db
      .prepare('SELECT id FROM articles ORDER BY name_lower')
      .all()
      .map((row) => readArticle(db, Number(row.id))),
  }),
  customers: customerList,
  loyalty: memberList,
  shift_sales: openShiftSales,
};

/**
 * Ids arrive as text from a query or as values from a JSON body. "7" becomes 7, while null,
 * undefined, 0 and non-numeric text all become null.
 */
function toListRequest({ db, settings }: TillCall, cashier: unknown, register: unknown): ListRequest {
  return { db, settings, cashier: Number(cashier) || null, register: Number(register) || null };
}

/** `mark` is a hash of a list. A list whose mark the till already knows is not sent. */
function changedLists(call: TillCall): object {
  const { body, db, settings } = call;
  const request = toListRequest(call, body.cashier_id, body.register_id);
  // Each list is read in full even if it turns out unchanged, because its mark is computed from
  // the data. This saves transfer, not database work. Row order affects the hash, so a reader
  // whose order varied would cause needless downloads.
  const refs = Object.entries(listReaders).map(([name, read]) => {
    const data = read(request);
    const mark = jsonDigest(data);
    // A till that sends no `known` marks gets all these lists with their data.
    return [name, body.known?.[name] === mark ? { mark, same: true } : { mark, data }];
  });
  // For products only the catalogue's mark is sent, so the till can tell that its catalogue is
  // outdated but must fetch it separately.
  return {
    success: true,
    refs: { ...Object.fromEntries(refs), products: { mark: catalogueHash(db, settings) } },
  };
}

/**
 * The name must be a key of listReaders, which the `!` takes for granted. The result is the same
 * object that the joint download would put under `data`.
 */
const singleListHandler = (name: string) => (call: TillCall) =>
  listReaders[name]!(toListRequest(call, call.query.get('cashier_id'), call.query.get('register_id')));

/**
 * Bank accounts are answered directly and are not among the readers, so the joint download doesn't
 * include them.
 */
export const referenceListRoutes: Routes = routesForTills({
  'GET /api/cashier-app/cashiers-offline': singleListHandler('cashiers'),
  'GET /api/cashier-app/quick-products': singleListHandler('quick'),
  'GET /api/cashier-app/articles': singleListHandler('articles'),
  'GET /api/cashier-app/customers': singleListHandler('customers'),
  'GET /api/cashier-app/loyalty-members': singleListHandler('loyalty'),
  'GET /api/cashier-app/shift-sales': singleListHandler('shift_sales'),
  'GET /api/cashier-app/bank-accounts': ({ db, settings }) => ({
    success: true,
    split_enabled: settings.split_bank_accounts,
    accounts: db.prepare('SELECT id, name FROM bank_accounts ORDER BY id').all(),
  }),
  'POST /api/cashier-app/sync-bundle': changedLists,
});
