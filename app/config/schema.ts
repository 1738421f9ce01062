import type { PrintSettings } from '../printing/records.ts';

/**
 * The content of `config.json`: what binds this till to its shop and register, the shop's rules as the
 * server last sent them, and the settings of this machine. Keys marked optional have no default: they are
 * absent until somebody writes them, and their readers know what absence means.
 */
export interface AppConfig {
  server_url: string;
  shop_code: string;
  token: string;
  store_id: number;
  cash_register_id: number | null;
  cash_register_name: string;
  ofd_provider: string;
  webkassa_enabled: boolean;
  rekassa_enabled: boolean;
  ofd_fiscal_mode: string;
  pos_rounding_mode: string;
  debt_sales_enabled: boolean;
  fullscreen: boolean;
  last_online_cashier_id: number | null;
  last_online_cashier_name: string;
  scanner_mode: string;
  scanner_port: string;
  scanner_baud: number;
  print_settings: PrintSettings | null;

  escpos_settings?: Record<string, unknown>;
  customer_display_enabled?: boolean;
  customer_display_port?: string;
  split_bank_accounts?: boolean;
  pos_quick_weighted_separate_lines?: unknown;
  pos_ask_weight_on_add?: unknown;
  pos_liter_quick_qty?: unknown;
  multi_cashier_enabled?: unknown;
  pos_require_admin_for_actions?: unknown;
  universal_product_enabled?: unknown;
  universal_product_id?: unknown;
  db_worker_enabled?: boolean;
}

export const defaultConfig: Readonly<AppConfig> = {
  server_url: '',
  shop_code: '',
  token: '',
  store_id: 1,
  cash_register_id: null,
  cash_register_name: '',
  ofd_provider: 'none',
  webkassa_enabled: false,
  rekassa_enabled: false,
  ofd_fiscal_mode: 'all',
  pos_rounding_mode: 'none',
  debt_sales_enabled: true,
  fullscreen: true,
  last_online_cashier_id: null,
  last_online_cashier_name: '',
  scanner_mode: 'trap',
  scanner_port: '',
  scanner_baud: 9600,
  print_settings: null,
};
