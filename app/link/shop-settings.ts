import type { AppConfig } from '../config/schema.ts';
import type { ServerAnswer } from '../host.ts';

/** Shop rules that every connect answer carries and `config.json` keeps. */
const SETTINGS_KEYS = [
  'store_id',
  'ofd_provider',
  'webkassa_enabled',
  'rekassa_enabled',
  'ofd_fiscal_mode',
  'pos_rounding_mode',
  'debt_sales_enabled',
  'pos_quick_weighted_separate_lines',
  'pos_ask_weight_on_add',
  'pos_liter_quick_qty',
  'multi_cashier_enabled',
  'pos_require_admin_for_actions',
  'universal_product_enabled',
  'universal_product_id',
] as const satisfies (keyof AppConfig)[];

/** The settings that the answer carries, by their names. */
export function sentSettings(answer: ServerAnswer): string[] {
  return SETTINGS_KEYS.filter((key) => answer[key] !== undefined);
}

/** What the answer changes in the configuration, each value exactly as the server sent it. */
export function changedSettings(config: AppConfig, answer: ServerAnswer): Partial<AppConfig> {
  const changed = SETTINGS_KEYS.filter((key) => answer[key] !== undefined && answer[key] !== config[key]);
  return Object.fromEntries(changed.map((key) => [key, answer[key]]));
}
