import type { Flag } from './product.ts';

/** A cashier. With the role "admin", a person whose PIN allows protected actions. */
export interface Cashier {
  id: number;
  name: string;
  display_name?: string;
  username?: string;
  role?: 'cashier' | 'admin';
  has_pin?: Flag;
  /** If it is missing, this cashier can't sign in without the server. */
  pin_hash?: string | null;
  /** The server's hash, if the till uses its own hash as `pin_hash`. */
  server_pin_hash?: string | null;
  register_id?: number | null;
  has_open_shift?: Flag;
  shift_opened_at?: string | null;
  allowed_registers?: { id: number; name?: string }[];
  [key: string]: unknown;
}

/** The cashier who was selected on the cashier page. Kept only in the host's memory. */
export interface SelectedCashier {
  id: number;
  name?: string;
  display_name?: string;
  register_id?: number | null;
  has_pin?: boolean;
  can_offline_auth?: boolean;
  has_open_shift?: boolean;
  shift_opened_at?: string | null;
  offline?: boolean;
  [key: string]: unknown;
}

/** The administrator whose PIN has allowed an action. */
export interface AdminAuth {
  admin_id: number;
  admin_name: string;
  authorization_id?: number | string | null;
}

export interface AdminAuthLog {
  local_id: number;
  admin_id: number | null;
  cashier_id: number | null;
  action_type: string;
  details: unknown;
  success: Flag;
  created_at: string;
}

export interface Customer {
  id: number;
  name: string;
  phone: string | null;
  current_debt: number;
  debt_limit: number | null;
  debt_blocked: Flag;
  [key: string]: unknown;
}

export interface LoyaltyMember {
  id: number;
  card_code: string | null;
  name: string;
  phone: string | null;
  status: string;
  blocked_reason?: string | null;
  discount_percent: number;
  bonus_percent: number;
  balance: number;
  [key: string]: unknown;
}

export interface LoyaltyRules {
  enabled: boolean;
  cashier_exact_only?: boolean;
  allow_offline_redeem?: boolean;
  max_bonus_payment_percent?: number;
  accrue_with_discount?: boolean;
  accrue_on_bonus_paid?: boolean;
  [key: string]: unknown;
}

export interface BankAccount {
  id: number;
  name: string;
  /** The registers that use this account. */
  cash_register_ids?: number[];
  [key: string]: unknown;
}

/** A saved session on the server. The till can use it again after a restart. */
export interface SessionRow {
  session_id: string;
  cashier_id: number;
  cashier_name: string;
  created_at: string;
}

/** The local shift. While it is open, only its cashier can sign in without the server. */
export interface LocalShift {
  uid: string;
  status: string;
  server_shift_id: number | null;
  owner_cashier_id: number | null;
  owner_name: string;
  opened_at: string;
  cash_register_id: number | null;
}

/** A shift as the server sends it in its answer to `/api/cashier-app/shift-sales`. */
export interface ServerShift {
  id: number;
  cashier_id: number | null;
  cashier_name: string;
  cash_register_id: number | null;
  opened_at: string | null;
}
