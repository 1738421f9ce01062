/**
 * A sale is fixed once, when its payment starts; the four records in which it leaves the page are all made from
 * that, however the receipt on the screen has changed by then.
 */
import type { OfflineSale, OnlineSaleMirror, SaleItem } from '../../../../records/sale.ts';
import { type SaleTerminalFields, saleTerminalFields } from '../../../../records/terminal.ts';
import type { CartLine, PaymentMethod } from '../../globals.ts';
import type { Charge } from './unrecorded-charge.ts';

/** The card terminal's part; null where no terminal took money. */
const terminalFields = [
  'terminal_transaction_id',
  'terminal_process_id',
  'terminal_payment_method',
  'terminal_cheque_data',
  'payment_terminal_id',
] as const;

/** How the receipt is paid. `received` is what the customer handed over, `change` what goes back. */
export interface Payment {
  payment_method: PaymentMethod;
  received: number;
  cash_amount: number;
  card_amount: number;
  change: number;
}

export interface Sale extends Payment {
  operation_id: string;
  /** How much of which line of the receipt is sold. */
  sold: Map<CartLine, number>;
  items: SaleItem[];
  printed: PrintedLine[];
  total: number;
  discount_amount: number;
  fee: { service_fee_amount: number; service_fee_percent: number; service_fee_name: string };
  cashier: { cashier_id: number; cashier_name: string };
  customer: { id: number; name: string } | null;
  seller: { seller_id: number; seller_name: string | null } | null;
  /** The held receipt that was put back and is sold now. */
  held: { source_pending_receipt: string | null; source_chain_id: string | null };
  banks: { bank_account_id?: number; bank_account_id_left?: number };
  /** A cash customer has asked for a fiscal receipt. */
  force_ofd?: true;
  /** What a card terminal has taken for it. */
  charge?: Charge;
  loyalty?: unknown;
  /** The customer's block on the paper, as far as the page can tell without the server. */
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

/** How a recorded sale is called from now on; `_local` is one that only this computer has. */
export interface RecordedSale {
  receipt_number: string;
  change: number;
  sale_id?: number;
  _local?: true;
  fiscal?: object | null;
  fiscal_number?: string | null;
  loyalty: object | null;
}

/** What the receipt is printed from. Date, cashier, register and shift are the page's own. */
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
    // The server knows its products by their id.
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
    // An upload has no other place for that wish; with the mark or without, the server knows one sale.
    operation_id: sale.operation_id + (sale.force_ofd ? '#ofd' : ''),
    receipt_number,
    items: sale.items,
    discount_amount: sale.discount_amount,
    ...sale.fee,
    payment_method: sale.payment_method,
    cash_received: sale.received,
    change_amount: sale.change,
    ...saleOwnerFields(sale, register_id),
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
    // A refund without the server needs what the paper does not show: the product, and whether it is a bundle.
    items: sale.items.map((item, at) => ({ ...item, ...sale.printed[at] })),
    payment_method: sale.payment_method,
    cash_received: sale.received,
    change_amount: recorded.change,
    ...sale.fee,
    ...sale.banks,
    ...cardTerminalFields(sale),
    ...saleOwnerFields(sale, register_id),
  };
}

/** What the receipt came to, who sold it and who owes it. */
function saleOwnerFields({ total, cashier, customer, payment_method }: Sale, register_id: number) {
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
    // The drawer stays shut for it; by the time of printing the window may show the next choice.
    bank_account_id_left: sale.banks.bank_account_id_left,
  };
}
