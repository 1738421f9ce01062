import type { ChosenComponent, Flag } from './product.ts';

export interface SaleItem {
  product_id: number;
  name?: string;
  quantity: number;
  price: number;
  unit?: string;
  total?: number;
  discount?: number;
  discount_percent?: number;
  mark_code?: string | null;
  chosen_components?: ChosenComponent[] | null;
  is_bundle?: Flag;
  service_fee?: boolean;
  [key: string]: unknown;
}

/**
 * The fields that every stored sale has. A sale may have other fields, which are stored and sent unchanged.
 */
interface StoredSale {
  receipt_number: string;
  items: SaleItem[];
  total: number;
  payment_method: string;
  cash_received: number;
  change_amount: number;
  cashier_id: number;
  cashier_name: string;
  register_id: number;
  customer_id?: number | null;
  debt_amount?: number;
  [key: string]: unknown;
}

/** A sale that is stored on the till until the server has it. */
export interface OfflineSale extends StoredSale {
  operation_id: string;
}

/** The till's notes on a record that the server has not booked. They are not sent to the server. */
export interface UploadNotes {
  reject_reason?: string | null;
  /** When the server first answered without booking the record. */
  rejected_at?: string | null;
  /** How many answers have counted as an error of this record. After three errors the record is stuck. */
  errors?: number;
  /** The server's last answer was a refusal, so the record is not booked. */
  refused?: boolean;
  /** The record is stuck: the shift can close without it. */
  rejected_for_good?: boolean;
}

export interface UnsyncedSale extends OfflineSale, UploadNotes {
  local_id: number;
  created_at: string;
}

/** The till's copy of a booked sale. The history and refunds use it without the server. */
export interface OnlineSaleMirror extends StoredSale {
  server_sale_id: number;
}

/** A sale in the till's own history. It was stored on the till, or it is the copy of a booked sale. */
export interface LocalSale extends Omit<OfflineSale, 'operation_id'> {
  id: number;
  operation_id?: string;
  server_sale_id: number | null;
  created_at: string;
  synced: Flag;
}

/** The fields that the history needs to list a sale and to find it again. */
export type ListedSale = Pick<LocalSale, (typeof LISTED_FIELDS)[number]>;

export const LISTED_FIELDS = [
  'id',
  'server_sale_id',
  'operation_id',
  'synced',
  'receipt_number',
  'created_at',
  'total',
  'discount_amount',
  'service_fee_amount',
  'payment_method',
] as const;

export interface RefundItem {
  product_id: number;
  quantity: number;
  is_bundle?: Flag;
  chosen_components?: ChosenComponent[] | string | null;
  [key: string]: unknown;
}

/** A refund that is stored on the till. `local_id` ("REF-…") is its operation id. */
export interface RefundRecord extends UploadNotes {
  local_id: string;
  items: RefundItem[];
  /**
   * The refunded sale, as far as it is known: its id on the server, its operation id and its receipt number.
   */
  original_sale_id?: number | null;
  original_operation_id?: string | null;
  original_receipt?: string;
  /**
   * The server has already booked this refund under this number. The till keeps the record only so that the
   * sale is not refunded again.
   */
  refund_id?: number;
  synced?: Flag;
  [key: string]: unknown;
}

export interface DebtPayment {
  customer_id: number;
  amount: number;
  payment_method: string;
  cashier_id: number;
  cashier_name?: string;
  created_at: string;
  [key: string]: unknown;
}

export interface UnsyncedDebtPayment extends DebtPayment, UploadNotes {
  local_id: string;
}

/** Whether three answers of the server have counted as errors of this record. */
export const isStuck = ({ errors = 0 }: { errors?: number }): boolean => errors >= 3;

export interface CancelledItem {
  product_id: number;
  product_name: string;
  quantity: number;
  price: number;
  reason: string;
  cashier_id: number;
  register_id: number | null;
  admin_id?: number | null;
  pending_receipt_number?: string | null;
  pending_chain_id?: string | null;
  created_at: string;
  [key: string]: unknown;
}

export interface PriceCheck {
  product_id: number;
  product_name: string;
  price: number;
  cashier_id: number;
  register_id: number | null;
  created_at: string;
  [key: string]: unknown;
}

export interface UnsyncedCancelledItem extends CancelledItem {
  local_id: number;
}

export interface UnsyncedPriceCheck extends PriceCheck {
  local_id: number;
}

/**
 * `unsent` counts all unsent sales, refunds and repayments. The other numbers leave out the stuck ones,
 * because the shift can close without them.
 */
export interface UnsyncedCounts {
  sales: number;
  refunds: number;
  total: number;
  [key: string]: number;
}

/**
 * A parked receipt. `synced`: 0 if it is only on this till, 1 if it is a copy from the server, 2 if the
 * cashier has restored or deleted it on the till, but the server may still have it.
 */
export interface HeldReceipt {
  id?: number;
  receipt_number: string;
  items: unknown[];
  synced?: 0 | 1 | 2;
  server_id?: number | null;
  chain_id?: string | null;
  client_token?: string | null;
  tomb_reason?: string | null;
  created_at?: string;
  [key: string]: unknown;
}

/** The member who paid with bonuses, and how many. Older records have this only in their first line. */
export function spentBonuses(sale: OfflineSale): { member_id?: number; bonus_spent: number } {
  const loyalty = (sale.loyalty ?? sale.items?.[0]?._loyalty) as Record<string, number> | null | undefined;
  return { member_id: loyalty?.member_id, bonus_spent: Number(loyalty?.bonus_spent) || 0 };
}
