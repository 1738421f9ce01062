/**
 * `Sale` holds everything about a sale, and is made once, when the payment starts. The request to the server,
 * the records in the till's database and the printed receipt are all made from it. So later changes of the
 * receipt on the screen don't matter.
 */
import type { OfflineSale, OnlineSaleMirror, SaleItem } from '../../../../records/sale.ts';
import { type SaleTerminalFields, saleTerminalFields } from '../../../../records/terminal.ts';
import type { CartLine, PaymentMethod } from '../../globals.ts';
import type { Charge } from './unrecorded-charge.ts';

/** What a stored sale says about the card terminal. Null if no terminal has taken money. */
const terminalFields = [
  'terminal_transaction_id',
  'terminal_process_id',
  'terminal_payment_method',
  'terminal_cheque_data',
  'payment_terminal_id',
] as const;

/** How the receipt is paid. `received` comes from the customer, and `change` goes back. */
export interface Payment {
  payment_method: PaymentMethod;
  received: number;
  cash_amount: number;
  card_amount: number;
  change: number;
}

export interface Sale extends Payment {
  operation_id: string;
  /** The lines of the receipt that are sold, each with its sold quantity. */
  sold: Map<CartLine, number>;
  items: SaleItem[];
  printed: PrintedLine[];
  total: number;
  discount_amount: number;
  fee: { service_fee_amount: number; service_fee_percent: number; service_fee_name: string };
  cashier: { cashier_id: number; cashier_name: string };
  customer: { id: number; name: string } | null;
  seller: { seller_id: number; seller_name: string | null } | null;
  /** The parked receipt that was restored and is sold now. */
  held: { source_pending_receipt: string | null; source_chain_id: string | null };
  banks: { bank_account_id?: number; bank_account_id_left?: number };
  /** The customer pays in cash and has asked for a fiscal receipt. */
  force_ofd?: true;
  /** The money that a card terminal has taken for this sale. */
  charge?: Charge;
  loyalty?: unknown;
  /** The member's block on the printed receipt, as far as the page can fill it without the server. */
  loyaltyInfo: object | null;
}

/** The body of POST /api/pos/sale. Fields without a value are not sent. */
export interface SalePayload extends SaleTerminalFields {
  operation_id: string;
  items: SaleItem[];
  discount_amount: number;
  payment_method: PaymentMethod;
  received: number;
  cash_amount: number;
  card_amount: number;
  [key: string]: unknown;
}

export interface SaleAnswer {
  success?: boolean;
  sale_id?: number;
  receipt_number?: string;
  change?: number;
  next_receipt_number?: string;
  fiscal?: object | null;
  fiscal_number?: string | null;
  /** The sale is recorded, but the fiscal operator did not answer. */
  fiscal_error?: unknown;
  debt?: { customer_name?: string } | null;
  loyalty?: unknown;
  error?: string;
  code?: string;
  items?: { name?: string; available?: number; requested?: number; unit?: string; reason?: string }[];
  [key: string]: unknown;
}

interface PrintedLine {
  name: string;
  product_name: string;
  barcode: string;
  ntin: string | null;
  quantity: number;
  price: number;
  unit: string;
  total: number;
  discount: number;
  chosen_components: CartLine['chosen_components'] | null;
}

/** The data that a sale gets when it is recorded. `_local` marks a sale that only this till has. */
export interface RecordedSale {
  receipt_number: string;
  change: number;
  sale_id?: number;
  _local?: true;
  fiscal?: object | null;
  fiscal_number?: string | null;
  loyalty: object | null;
}

/** The data for the printed receipt. Date, cashier, register and shift come from the page. */
export interface SaleData {
  sale_id?: number;
  _local?: true;
  receipt_number: string;
  items: PrintedLine[];
  discount_amount: number;
  service_fee_amount: number;
  service_fee_percent: number;
  service_fee_name: string;
  total_amount: number;
  payment_method: PaymentMethod;
  received_amount: number;
  change_amount: number;
  cash_amount: number;
  card_amount: number;
  bank_account_id_left?: number;
  fiscal?: object | null;
  fiscal_number?: string | null;
  loyalty: object | null;
}

export function salePayload(sale: Sale): SalePayload {
  return {
    operation_id: sale.operation_id,
    // `name`, `is_bundle` and `service_fee` are not sent, because the server knows its products by their id.
    items: sale.items.map(({ name, is_bundle, service_fee, ...item }) => item),
    discount_amount: sale.discount_amount,
    ...sale.fee,
    payment_method: sale.payment_method,
    received: sale.received,
    cash_amount: sale.cash_amount,
    card_amount: sale.card_amount,
    loyalty: sale.loyalty,
    source_pending_receipt: sale.held.source_pending_receipt ?? undefined,
    source_chain_id: sale.held.source_chain_id ?? undefined,
    seller_id: sale.seller?.seller_id,
    ...sale.banks,
    customer_id: sale.customer?.id,
    force_ofd: sale.force_ofd,
    ...cardTerminalFields(sale),
  };
}

const cardTerminalFields = ({ charge }: Sale) =>
  charge && saleTerminalFields(charge.result, charge.terminalId);

export function offlineSale(
  sale: Sale,
  receipt_number: string,
  register_id: number,
  terminal?: SaleTerminalFields,
): OfflineSale {
  return {
    // "#ofd" asks for a fiscal receipt, because an upload has no other field for that. With or without it,
    // the id means the same sale to the server.
    operation_id: sale.operation_id + (sale.force_ofd ? '#ofd' : ''),
    receipt_number,
    items: sale.items,
    discount_amount: sale.discount_amount,
    ...sale.fee,
    payment_method: sale.payment_method,
    cash_received: sale.received,
    change_amount: sale.change,
    ...commonSaleFields(sale, register_id),
    ...sale.held,
    ...sale.seller,
    ...sale.banks,
    loyalty: sale.loyalty,
    ...(terminal && Object.fromEntries(terminalFields.map((field) => [field, terminal[field] ?? null]))),
  };
}

export function onlineSaleMirror(sale: Sale, recorded: RecordedSale, register_id: number): OnlineSaleMirror {
  return {
    server_sale_id: recorded.sale_id!,
    receipt_number: recorded.receipt_number,
    // A refund without the server needs data that the printed receipt does not have: the product's id, and
    // whether it is a bundle.
    items: sale.items.map((item, at) => ({ ...item, ...sale.printed[at] })),
    payment_method: sale.payment_method,
    cash_received: sale.received,
    change_amount: recorded.change,
    ...sale.fee,
    ...sale.banks,
    ...cardTerminalFields(sale),
    ...commonSaleFields(sale, register_id),
  };
}

function commonSaleFields({ total, cashier, customer, payment_method }: Sale, register_id: number) {
  return {
    total,
    ...cashier,
    register_id,
    customer_id: customer?.id ?? null,
    debt_amount: payment_method === 'debt' ? total : 0,
  };
}

export function saleData(sale: Sale, { change, ...recorded }: RecordedSale): SaleData {
  return {
    ...recorded,
    items: sale.printed,
    discount_amount: sale.discount_amount,
    ...sale.fee,
    total_amount: sale.total,
    payment_method: sale.payment_method,
    received_amount: sale.received,
    change_amount: change,
    cash_amount: sale.cash_amount,
    card_amount: sale.card_amount,
    // With a second bank account there is no cash, so the cash drawer stays shut. The account is copied here,
    // because the window may already show the next choice when the receipt is printed.
    bank_account_id_left: sale.banks.bank_account_id_left,
  };
}
