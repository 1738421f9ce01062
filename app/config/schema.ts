import type { PrintSettings } from '../printing/records.ts';
import { type ConnectRules, defaultConnectRules } from '../records/shop-rules.ts';

/**
 * The content of `config.json`: the shop and the register of this till, the shop's rules as the server last
 * sent them, and the settings of this machine. Optional keys have no default. Code that reads such a key
 * decides what a missing value means.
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
  /** The name of the paired shop's database. If it is missing, the name is the shop's code. */
  database_name?: string;
  /**
   * The database names of all shops that this till was paired with. Each name is stored twice: under the
   * shop's code with the server's address, and under the code with a hash of the token.
   */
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
