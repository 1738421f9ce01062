/*
 * Answers the till's questions about goods, sale rules and stock. A till can take the whole
 * catalogue, or only the products changed since a given time, and can compare a hash to learn
 * whether it needs either. Stock levels travel by a separate route, so frequent sales need no new
 * catalogue. Both catalogue answers and the hash take their rules from `shopRules`, which keeps
 * them in agreement.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { Promotion, StockRow, TimeRestriction } from '../../app/records/product.ts';
import { routesForTills, type TillCall } from '../guards.ts';
import type { Routes } from '../http.ts';
import { bundleChoices, bundleItems, findProducts } from '../products.ts';
import { jsonDigest } from '../reports.ts';
import type { Settings } from '../settings.ts';

/**
 * The till compares this hash to see whether the catalogue or its rules have changed. The stock does
 * not change it.
 */
export function catalogueHash(db: DatabaseSync, settings: Settings): string {
  // The `catalogue` table must hold a row, because destructuring an empty result would throw. The
  // rules are hashed beside the revision, so a new service fee changes the hash even when the
  // revision stays the same.
  const { revision } = db.prepare('SELECT revision FROM catalogue').get() as { revision: number };
  return jsonDigest([revision, shopRules(db, settings)]);
}

/**
 * A ban is stored for a category, but the till receives product ids. They are looked up at each
 * call, so a product moved to another category changes the bans, and through `shopRules` the hash
 * as well.
 */
export function saleBans(db: DatabaseSync): TimeRestriction[] {
  const bans = db.prepare('SELECT * FROM sale_bans ORDER BY id').all();
  const productsOfCategory = db.prepare('SELECT id FROM products WHERE category_id = ?');
  return bans.map(({ id, name, time_start, time_end, category_id }) => ({
    id: Number(id),
    name: String(name),
    time_start: String(time_start),
    time_end: String(time_end),
    product_ids: productsOfCategory.all(category_id!).map((row) => Number(row.id)),
  }));
}

/**
 * The fixed order by id matters for the hash: the same promotions in another order would give
 * different JSON.
 */
function readPromotions(db: DatabaseSync): Promotion[] {
  const productsOfPromotion = db.prepare('SELECT id FROM products WHERE promotion_id = ?');
  return db
    .prepare('SELECT id, name, percent FROM promotions ORDER BY id')
    .all()
    .map(({ id, name, percent }) => ({
      id: Number(id),
      name: String(name),
      percent: Number(percent),
      product_ids: productsOfPromotion.all(id!).map((row) => Number(row.id)),
    }));
}

/**
 * A field added here reaches both catalogue answers and also changes the hash.
 * `pos_block_sale_without_stock` is outside it and travels with the whole catalogue and the stock
 * answer.
 */
function shopRules(db: DatabaseSync, settings: Settings): object {
  return {
    promotions_enabled: settings.promotions_enabled,
    promotions: readPromotions(db),
    category_restrictions: saleBans(db),
    service_fee_enabled: settings.service_fee_enabled,
    service_fee_percent: settings.service_fee_percent,
    service_fee_name: settings.service_fee_name,
    loyalty: settings.loyalty,
    pos_vorlan_legacy_scan: settings.pos_vorlan_legacy_scan,
  };
}

/**
 * `server_time` is taken before reading. So a change during the reading also comes with the next
 * incremental answer.
 */
function wholeCatalogue({ db, settings }: TillCall): object {
  const server_time = new Date().toISOString();
  return {
    success: true,
    products: findProducts(db),
    bundle_items: bundleItems(db),
    bundle_choices: bundleChoices(db),
    ...shopRules(db, settings),
    pos_block_sale_without_stock: settings.pos_block_sale_without_stock,
    server_time,
  };
}

/**
 * Without a valid `since` the till gets everything, marked as not incremental. Otherwise it gets
 * the changed products, the bundle parts of changed bundles, and the rules in full. A deleted
 * product has no row left to report, so the till can notice its absence only from
 * `all_product_ids`.
 */
function catalogueChanges(call: TillCall): object {
  const { db, settings, query } = call;
  const since = toIsoTime(query.get('since'));
  if (!since) return { ...wholeCatalogue(call), is_incremental: false };
  const sync_timestamp = new Date().toISOString();
  // `>=` may send a product twice, but does not miss one changed in the same millisecond as
  // `since`.
  const products = findProducts(db, 'WHERE updated_at >= ?', since);
  const bundles = products.filter((product) => product.is_bundle).map((product) => product.id);
  return {
    success: true,
    is_incremental: true,
    products,
    all_product_ids: db
      .prepare('SELECT id FROM products')
      .all()
      .map((row) => row.id),
    bundle_items: bundleItems(db, bundles),
    bundle_choices: bundleChoices(db, bundles),
    ...shopRules(db, settings),
    sync_timestamp,
  };
}

function stockLevels({ db, settings, query }: TillCall): object {
  const answer = {
    success: true,
    pos_block_sale_without_stock: settings.pos_block_sale_without_stock,
    server_time: new Date().toISOString(),
  };
  // This early return spares the stock query when the till wants only the setting and the server's
  // time.
  if (query.get('meta_only') === 'true') return { ...answer, meta_only: true, incremental: false };
  const since = toIsoTime(query.get('since'));
  // A bundle is also listed when the stock of one of its parts has changed, even if its own time
  // has not.
  const rows = db
    .prepare(
      `SELECT id, stock AS stock_quantity FROM goods WHERE stock_updated_at >= :since OR id IN (
         SELECT bundle_id FROM bundle_items JOIN products ON products.id = product_id
         WHERE stock_updated_at >= :since)`,
    )
    .all({ since: since ?? '' }) as unknown as StockRow[];
  return { ...answer, stock: rows, incremental: Boolean(since), meta_only: false };
}

/** The time in the form in which the shop stores times, or null if the text is not a time. */
function toIsoTime(text: string | null): string | null {
  // The queries compare times as text, so both sides need one format. A time of 12:00 at +05:00
  // becomes 07:00 in UTC, ending in "Z".
  const time = new Date(text ?? '');
  return Number.isNaN(time.getTime()) ? null : time.toISOString();
}

export const catalogueRoutes: Routes = {
  ...routesForTills({
    'GET /api/cashier-app/products': (call) => ({
      ...wholeCatalogue(call),
      timezone: call.settings.timezone,
    }),
    'GET /api/cashier-app/products/incremental': catalogueChanges,
  }),
  ...routesForTills(
    {
      'GET /api/cashier-app/products/hash': ({ db, settings }) => ({
        success: true,
        hash: catalogueHash(db, settings),
      }),
      'GET /api/cashier-app/stock': stockLevels,
    },
    { store: false },
  ),
};
