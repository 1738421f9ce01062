import type { LoyaltyRules } from './people.ts';

const textOr = (byDefault: string) => (sent: unknown) => (sent || byDefault) as string;
const toNumber = (sent: unknown) => Number(sent) || 0;
const offByDefault = (sent: unknown) => Boolean(sent);
const onByDefault = (sent: unknown) => sent !== false;

/**
 * Rules that the server sends with each good probe. `config.json` keeps them. A new rule needs only a line
 * here.
 */
const connectRuleReaders = {
  ofd_provider: textOr('none'),
  webkassa_enabled: offByDefault,
  rekassa_enabled: offByDefault,
  ofd_fiscal_mode: textOr('all'),
  /** "none", or a step and a direction: "1up", "5down", "10up" … */
  pos_rounding_mode: textOr('none'),
  debt_sales_enabled: onByDefault,
  pos_quick_weighted_separate_lines: offByDefault,
  pos_ask_weight_on_add: offByDefault,
  /** How many litres the cashier sells with one touch of a draught product's tile. */
  pos_liter_quick_qty: toNumber,
  multi_cashier_enabled: offByDefault,
  pos_require_admin_for_actions: (sent: unknown) => sent === true,
  /** Null: the page itself looks for the universal product in the catalogue. */
  universal_product_enabled: (sent: unknown) => (typeof sent === 'boolean' ? sent : null),
  universal_product_id: (sent: unknown) => (sent || null) as number | null,
};

/**
 * All rules of a shop. Each function reads one rule from the server's answer or from stored settings. If the
 * value is missing, the function returns the default.
 */
const ruleReaders = {
  ...connectRuleReaders,
  // The server sends this rule with the bank accounts.
  split_bank_accounts: offByDefault,
  // These rules are stored in the local database. All others are in `config.json`.
  pos_block_sale_without_stock: offByDefault,
  service_fee_enabled: offByDefault,
  service_fee_percent: toNumber,
  service_fee_name: textOr('Обслуживание'),
  loyalty: (sent: unknown) => (sent || null) as LoyaltyRules | null,
};

export type ShopRules = { [Name in keyof typeof ruleReaders]: ReturnType<(typeof ruleReaders)[Name]> };
export type ConnectRules = Pick<ShopRules, keyof typeof connectRuleReaders>;

export const CONNECT_RULE_NAMES = Object.keys(connectRuleReaders) as (keyof ConnectRules)[];

/** Returns all rules and no other fields. Missing rules get their defaults. */
export function completeRules(sent: { [Name in keyof ShopRules]?: unknown } = {}): ShopRules {
  const entries = Object.entries(ruleReaders).map(([name, read]) => [
    name,
    read(sent[name as keyof ShopRules]),
  ]);
  return Object.fromEntries(entries);
}

export function defaultConnectRules(): ConnectRules {
  const allRules = completeRules();
  return Object.fromEntries(CONNECT_RULE_NAMES.map((name) => [name, allRules[name]])) as ConnectRules;
}
