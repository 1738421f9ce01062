/** Types of the data that the history reads. The server may leave out any field. */

import type { LoyaltyReceiptInfo } from '../../../../receipts/loyalty.ts';
import type { PaperSale } from '../../../../receipts/sale.ts';
import type { ChosenComponent } from '../../../../records/product.ts';
import type { SaleItem } from '../../../../records/sale.ts';
import type { SaleTerminalFields } from '../../../../records/terminal.ts';

/** A sale in the local database. It was made on this till, or it is a copy of a sale from the server. */
export interface LocalSaleRow extends SaleTerminalFields {
  id: number;
  receipt_number: string;
  /** ISO, in UTC or with an offset. */
  created_at: string;
  total: number;
  payment_method: string;
  items?: SaleItem[];
  cash_received?: number;
  change_amount?: number;
  discount_amount?: number;
  service_fee_amount?: number;
  service_fee_percent?: number;
  service_fee_name?: string;
  bank_account_id?: number;
  bank_account_id_left?: number;
  customer_name?: string | null;
  synced?: number | boolean;
  server_sale_id?: number | null;
  operation_id?: string;
  _hasLocalRefund?: boolean;
}

/** A row of the list: a sale from the server, a repayment, or a sale from the local database (`_offline`). */
export interface HistoryRow {
  type?: string;
  id: number;
  receipt_number?: string;
  /** A text that the server has already formatted. */
  created_at?: string;
  created_at_ts?: number;
  created_at_display?: string;
  cashier_name?: string;
  total?: number;
  discount_amount?: number;
  service_fee_amount?: number;
  payment_method?: string;
  fiscal_number?: string | null;
  has_refund?: boolean;
  operation_id?: string | null;
  customer_name?: string | null;
  is_cancel?: boolean;
  cancelled?: boolean;
  is_fix?: boolean;
  _offline?: boolean;
  _ts?: number;
  /** The index in `offlineSalesCache`. */
  _cacheIndex?: number;
}

export interface HistoryLine {
  id?: number;
  product_id: number;
  name?: string;
  quantity: number;
  price: number;
  /** After the line's discount. */
  total?: number;
  discount?: number;
  unit?: string;
  is_bundle?: boolean | number;
  service_fee?: boolean;
  chosen_components?: ChosenComponent[] | string | null;
}

export interface HistoryLoyalty extends LoyaltyReceiptInfo {
  discount_percent?: number;
  bonus_returned?: number;
  bonus_reversed?: number;
  /** The server has not counted the sale's bonuses yet. */
  estimated?: boolean;
}

/** The sale in the details. A sale from the local database has no `sale_id` and no fiscal data. */
export interface HistorySale extends PaperSale {
  receipt_number?: string;
  items?: HistoryLine[];
  loyalty?: HistoryLoyalty | null;
  bank_name?: string | null;
  /** Only in sales from the local database. */
  bank_account_id?: number;
  customer_name?: string | null;
  debt_amount?: number;
  debt_paid?: number;
  has_refund?: boolean;
  refund_id?: number;
  refund_date?: string;
  refund_amount?: number;
  refund_from_debt?: number;
  refund_cash_amount?: number;
  refund_card_amount?: number;
  refund_method?: string;
  terminal_transaction_id?: string | null;
  terminal_payment_method?: string | null;
  terminal_cheque_data?: string | null;
  payment_terminal_id?: number | null;
}

export interface HistoryDebtPayment {
  id: number;
  created_at?: string;
  payment_method?: string;
  total_amount?: number;
  customer_name?: string;
  cashier_name?: string;
  /** The receipts that were paid with this money. An entry without a receipt has a free text. */
  payments?: { receipt_number?: string | null; comment?: string | null; amount?: number }[];
  can_cancel?: boolean;
  /** Cancelled, or replaced by a repayment with another payment method. */
  cancelled?: boolean;
  /** This entry cancels another repayment. */
  is_cancel?: boolean;
  /** This entry replaces another repayment. */
  is_fix?: boolean;
  cancel_info?: { kind?: string; new_method?: string; comment?: string } | null;
  original_info?: { created_at?: string; payment_method?: string } | null;
  customer_current_debt?: number;
  shift?: {
    id: number;
    closed?: boolean;
    is_mine?: boolean;
    opened_at?: string;
    cashier_name?: string;
    register_name?: string;
  } | null;
}
