/** What the header of every page asks for. */
import type { Call } from '../http.ts';
import { readSettings } from '../settings.ts';
import { count } from './list.ts';
import { GOODS_STATES, unfiscalizedSales } from './states.ts';

/**
 * The keys of `counts` are the keys of `GOODS_STATES`, the same names that the page header writes
 * into its `data-count` attributes. A new state therefore gets its number here without another
 * change.
 */
export function bootstrap({ db }: Call): object {
  const { store_id, shop_name, pos_allow_x_report } = readSettings(db);
  const counts = Object.entries(GOODS_STATES).map(
    ([state, { where }]) => [state, count(db, `products WHERE ${where}`)] as const,
  );
  return {
    success: true,
    settings: { delivery_enabled: true, pos_allow_x_report },
    stores: [{ id: store_id, name: shop_name }],
    summary_access: { has_access: true },
    notifications: {
      counts: Object.fromEntries(counts),
      total: counts.reduce((sum, [, one]) => sum + one, 0),
    },
  };
}

/**
 * The settings are read on each call, so a changed setting affects the next count.
 */
export function unfiscalized({ db }: Call): object {
  return { count: count(db, `sales WHERE ${unfiscalizedSales(readSettings(db))}`) };
}
