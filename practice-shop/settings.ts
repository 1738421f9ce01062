import type { DatabaseSync } from 'node:sqlite';

/** The settings that the shop's administrator can change, with the names that the tills know. */
export const defaultSettings = {
  shop_name: 'Магазин «Достық»',
  shop_code: 'dostyk',
  token: '',
  store_id: 1,
  timezone: 'Asia/Almaty',

  ofd_provider: 'none',
  webkassa_enabled: false,
  rekassa_enabled: false,
  ofd_fiscal_mode: 'all',
  pos_rounding_mode: 'none',
  debt_sales_enabled: true,
  pos_quick_weighted_separate_lines: false,
  pos_ask_weight_on_add: true,
  pos_liter_quick_qty: 0,
  multi_cashier_enabled: false,
  pos_require_admin_for_actions: false,
  universal_product_enabled: true,
  universal_product_id: null as number | null,

  /** Only the online POS page gets the settings of this block. */
  quick_add_product_enabled: true,
  pos_allow_price_edit: false,
  pos_allow_discount: true,
  pos_max_discount_percent: 50,
  pos_allow_cash_operations: true,
  pos_allow_x_report: true,
  pos_allow_cashier_supply_requests: true,
  pos_auto_closing_cash: false,
  pos_skip_salary_step: false,
  pos_print_webkassa_receipt: false,

  pos_block_sale_without_stock: false,
  pos_vorlan_legacy_scan: false,
  promotions_enabled: true,
  service_fee_enabled: false,
  service_fee_percent: 10,
  service_fee_name: 'Обслуживание',
  split_bank_accounts: false,
  loyalty: {
    enabled: true,
    cashier_exact_only: false,
    allow_offline_redeem: true,
    max_bonus_payment_percent: 30,
    accrue_with_discount: true,
    accrue_on_bonus_paid: false,
    default_discount_percent: 0,
    default_bonus_percent: 3,
  },

  /** The texts on receipts, and the printer settings with which a new till starts. */
  paper: {
    shop_address: 'г. Алматы, ул. Абая, 52',
    shop_bin: '820714300518',
    footer_text: 'Спасибо за покупку!',
    vat_rate: 16,
    vat_rate_by_register: {} as Record<string, number>,
    printer_name: '',
    paper_width: 58,
    auto_print: true,
    left_padding: 0,
    right_padding: 2,
  },

  /**
   * How the tills check the connection (`conn`) and synchronise (`sync`). With null they use
   * their own values.
   */
  conn: {
    fail_step_ms: 2000,
    online_hold_ms: 0,
    base_step_ms: 10_000,
    upload_on_first_ok: true,
    doubt_probe: true,
  } as Record<string, unknown> | null,
  sync: { bundle: true, full_every_ms: 600_000 } as Record<string, unknown> | null,
  /** Switches for newer functions of the POS page. Only functions that are false here are off. */
  flags: {} as Record<string, unknown>,
  /** Tills with an older version are told to update. If it is empty, no till is told so. */
  min_cashier_version: '',
  /** Counts the new pages that were released on the practice counter. The pages show this number in a corner. */
  page_release: 0,
  /** If false, the shop ignores the extras of `contract.ts`, like a server that does not know them. */
  extras: true,
  /** Whether the fiscal operator answers. */
  ofd_reachable: true,
  /** A new server address, which the tills are told to use. */
  server_url: null as string | null,
};

export type Settings = typeof defaultSettings;

export function readSettings(db: DatabaseSync): Settings {
  const rows = db.prepare('SELECT name, value FROM settings').all() as { name: string; value: string }[];
  const changed = Object.fromEntries(rows.map((row) => [row.name, JSON.parse(row.value)]));
  return { ...defaultSettings, ...changed };
}

export function saveSettings(db: DatabaseSync, changes: Partial<Settings>): void {
  const insertSetting = db.prepare('INSERT OR REPLACE INTO settings (name, value) VALUES (?, ?)');
  for (const [name, value] of Object.entries(changes)) {
    if (!(name in defaultSettings)) throw new Error(`The shop has no setting "${name}"`);
    insertSetting.run(name, JSON.stringify(value));
  }
}
