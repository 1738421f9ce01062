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

/** What this computer keeps of every sale. Fields not named here travel unchanged. */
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

/** A sale kept on this computer until the server has it. */
export interface OfflineSale extends StoredSale {
  operation_id: string;
}

/** What this till notes of a record that the server has answered without taking it. The server never gets it. */
export interface UploadNotes {
  reject_reason?: string | null;
  /** Since when. */
  rejected_at?: string | null;
  /** How many of those answers count. */
  errors?: number;
  /** The latest was the shop's last word: nothing is booked. */
  refused?: boolean;
  /** It stands in nobody's way any more: waiting longer would not bring it up. */
  rejected_for_good?: boolean;
}

export interface UnsyncedSale extends OfflineSale, UploadNotes {
  local_id: number;
  created_at: string;
}

/** The local copy of a sale that the server accepted: offline history and refunds read it. */
export interface OnlineSaleMirror extends StoredSale {
  server_sale_id: number;
}

/** A row of the local sales history: a sale made here or the mirror of an online one. */
export interface LocalSale extends Omit<OfflineSale, 'operation_id'> {
  id: number;
  operation_id?: string;
  server_sale_id: number | null;
  created_at: string;
  synced: Flag;
}

/** What the history's list shows of a sale, and knows it by. */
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

/** A refund made without the server; `local_id` ("REF-…") is the server's key against doubles. */
export interface RefundRecord extends UploadNotes {
  local_id: string;
  items: RefundItem[];
  /** The sale, by each name that was known of it: the server's id, its operation, its paper's number. */
  original_sale_id?: number | null;
  original_operation_id?: string | null;
  original_receipt?: string;
  /** The server has recorded it under this number: it is kept here only so that nobody refunds the sale again. */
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

/** After so many errors of the server over one and the same record, waiting longer helps nobody. */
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

/** Records made on this computer that the server does not have yet. */
export interface UnsyncedCounts {
  sales: number;
  refunds: number;
  total: number;
  [key: string]: number;
}

/** A receipt put aside. `synced`: 0 held here, 1 mirror of a server entry, 2 used up offline. */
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

/** Whose bonuses a saved sale has spent. An older record has its member in the first line alone. */
export function spentBonuses(sale: OfflineSale): { member_id?: number; bonus_spent: number } {
  const loyalty = (sale.loyalty ?? sale.items?.[0]?._loyalty) as Record<string, number> | null | undefined;
  return { member_id: loyalty?.member_id, bonus_spent: Number(loyalty?.bonus_spent) || 0 };
}
