import type { PrintSettings } from '../printing/records.ts';
import { type ConnectRules, defaultConnectRules } from '../records/shop-rules.ts';

/**
 * The content of `config.json`: what binds this till to its shop and register, the shop's rules as the
 * server last sent them, and the settings of this machine. Keys marked optional have no default: they are
 * absent until somebody writes them, and their readers know what absence means.
 */
export interface AppConfig extends ConnectRules {
  server_url: string;
  shop_code: string;
  token: string;
  store_id: number;
  cash_register_id: number | null;
  cash_register_name: string;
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
  /** Names the paired shop's database; absent, its code does. */
  database_name?: string;
  /** That name for every shop that this till was paired with, by its code with the server, and with a mark of the token. */
  shop_databases?: Record<string, string>;
  db_worker_enabled?: boolean;
}

export const defaultConfig: Readonly<AppConfig> = {
  server_url: '',
  shop_code: '',
  token: '',
  store_id: 1,
  cash_register_id: null,
  cash_register_name: '',
  ...defaultConnectRules(),
  fullscreen: true,
  last_online_cashier_id: null,
  last_online_cashier_name: '',
  scanner_mode: 'trap',
  scanner_port: '',
  scanner_baud: 9600,
  print_settings: null,
};
