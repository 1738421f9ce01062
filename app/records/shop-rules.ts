import type { LoyaltyRules } from './people.ts';

const textOr = (byDefault: string) => (sent: unknown) => (sent || byDefault) as string;
const toNumber = (sent: unknown) => Number(sent) || 0;
const offByDefault = (sent: unknown) => Boolean(sent);
const onByDefault = (sent: unknown) => sent !== false;

/** The rules that every connect answer carries and `config.json` keeps. A new one needs its line here, no more. */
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
  /** Litres that one press of a quick draught product sells. */
  pos_liter_quick_qty: toNumber,
  multi_cashier_enabled: offByDefault,
  pos_require_admin_for_actions: (sent: unknown) => sent === true,
  /** Null tells the page to look for the universal product in the catalogue by itself. */
  universal_product_enabled: (sent: unknown) => (typeof sent === 'boolean' ? sent : null),
  universal_product_id: (sent: unknown) => (sent || null) as number | null,
};

/** Every rule of a shop, with what a sent or a missing value means. */
const ruleReaders = {
  ...connectRuleReaders,
  // Comes with the bank accounts.
  split_bank_accounts: offByDefault,
  // These lie in the local database.
  pos_block_sale_without_stock: offByDefault,
  service_fee_enabled: offByDefault,
  service_fee_percent: toNumber,
  service_fee_name: textOr('Обслуживание'),
  loyalty: (sent: unknown) => (sent || null) as LoyaltyRules | null,
};

export type ShopRules = { [Name in keyof typeof ruleReaders]: ReturnType<(typeof ruleReaders)[Name]> };
export type ConnectRules = Pick<ShopRules, keyof typeof connectRuleReaders>;

export const CONNECT_RULE_NAMES = Object.keys(connectRuleReaders) as (keyof ConnectRules)[];

/** All rules and nothing else, each with its default where the record has none. */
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
