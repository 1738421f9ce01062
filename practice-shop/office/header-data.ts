/** The data for the header of every back-office page. */
import type { Call } from '../http.ts';
import { readSettings } from '../settings.ts';
import { countRows } from './list-markup.ts';
import { GOODS_STATES, unfiscalizedSalesSql } from './states.ts';

/**
 * Each state is counted by its own query, and `total` adds the counts up. A product that is in two
 * states is therefore counted twice: with stock 0 and price 0, and not universal, it adds 2.
 */
export function headerData({ db }: Call): object {
  const { store_id, shop_name, pos_allow_x_report } = readSettings(db);
  const counts = Object.entries(GOODS_STATES).map(
    ([state, { where }]) => [state, countRows(db, `products WHERE ${where}`)] as const,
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
 * When the fiscal service is off, the condition is `false` and the count is 0.
 */
export function unfiscalizedCount({ db }: Call): object {
  return { count: countRows(db, `sales WHERE ${unfiscalizedSalesSql(readSettings(db))}`) };
}
