import type { Flag } from './product.ts';

/** A cashier, or with the role "admin" somebody whose PIN allows protected actions. */
export interface Cashier {
  id: number;
  name: string;
  display_name?: string;
  username?: string;
  role?: 'cashier' | 'admin';
  has_pin?: Flag;
  /** Absent: this cashier can't sign in while the server is away. */
  pin_hash?: string | null;
  register_id?: number | null;
  has_open_shift?: Flag;
  shift_opened_at?: string | null;
  allowed_registers?: { id: number; name?: string }[];
  [key: string]: unknown;
}

/** The cashier chosen on the cashier page; lives in the host's memory only. */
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

/** What an administrator's PIN hands to the action that it allows. */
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
  /** The registers that it serves. */
  cash_register_ids?: number[];
  [key: string]: unknown;
}

/** The row that brings a server session back after a restart. */
export interface SessionRow {
  session_id: string;
  cashier_id: number;
  cashier_name: string;
  created_at: string;
}

/** The till's own shift: while it is open, only its owner signs in without the server. */
export interface LocalShift {
  uid: string;
  status: string;
  server_shift_id: number | null;
  owner_cashier_id: number | null;
  owner_name: string;
  opened_at: string;
  cash_register_id: number | null;
}

/** A shift as the server describes it to `shift-sales`. */
export interface ServerShift {
  id: number;
  cashier_id: number | null;
  cashier_name: string;
  cash_register_id: number | null;
  opened_at: string | null;
}
