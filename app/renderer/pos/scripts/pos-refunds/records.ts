/**
 * `captureRefund` notes a refund when the cashier presses the button. All its records are made from this
 * note: the request, the stored refund and the paper.
 */
import type { PaperRefund } from '../../../../receipts/refund.ts';
import type { RefundRecord } from '../../../../records/sale.ts';
import type { SaleTerminalFields } from '../../../../records/terminal.ts';
import { amountOrZero } from '../../lib/amounts.ts';
import { currentCashier } from '../../lib/context.ts';
import type { DrawerOpts } from '../../lib/papers.ts';
import { calcRefundItemSum, type RefundSums, refundMethodOf, refundSums } from './sums.ts';
import type { RefundedSale } from './window-state.ts';

export interface RefundAttempt {
  operation_id: string;
  local_id: string;
  wasUnanswered?: boolean;
}

/** `rows` contains only the chosen rows. */
export interface Refund extends RefundedSale, RefundSums {
  attempt: RefundAttempt;
  reason: string;
  sellerId: number | null;
  /** Missing until the card part was returned. An empty object if the cashier has returned it by hand. */
  terminal?: SaleTerminalFields;
}

export type RefundData = PaperRefund & { bank_name?: string | null };

export interface RefundAnswer {
  refund_id: number;
  total: number;
  refund_data: RefundData;
  /**
   * `findRefundOfSale` adds these two fields: the cash from the drawer, and the sum that was written off the
   * debt.
   */
  paid_out: number;
  from_debt: number;
}

export function captureRefund(opened: RefundedSale, reason: string, attempt: RefundAttempt): Refund {
  return {
    ...opened,
    ...refundSums(opened.rows, opened.sale),
    rows: opened.rows.filter((row) => row.selected).map((row) => ({ ...row })),
    attempt,
    reason,
    sellerId: currentSellerId,
  };
}

/** The body of POST /api/pos/refund. The server calculates the sums itself. */
export function refundRequest(refund: Refund): object {
  return {
    operation_id: refund.attempt.operation_id,
    sale_id: Number(refund.id),
    items: refund.rows.map(({ product_id, sale_item_id, refundQuantity, price }) => ({
      product_id,
      sale_item_id,
      quantity: refundQuantity,
      price,
    })),
    refund_method: refundMethodOf(refund.sale),
    reason: refund.reason,
    seller_id: refund.sellerId || undefined,
    ...refund.terminal,
  };
}

export function refundRecord(refund: Refund): RefundRecord {
  const { names, attempt } = refund;
  return {
    local_id: attempt.local_id,
    operation_id: attempt.operation_id,
    original_sale_id: names.serverId ?? null,
    original_operation_id: names.operationId ?? null,
    original_receipt: String(refund.sale.receipt_number || refund.id),
    items: refund.rows.map((row) => ({
      product_id: row.product_id,
      name: row.name,
      quantity: row.refundQuantity,
      price: row.price,
      total: calcRefundItemSum(row),
      is_bundle: row.is_bundle,
      chosen_components: row.chosen_components,
      original_quantity: row.quantity,
    })),
    total: refund.total,
    service_fee_amount: refund.fee,
    refund_method: refundMethodOf(refund.sale),
    cash_amount: refund.left,
    card_amount: refund.right,
    bank_name_left: refund.sale.bank_name_left ?? undefined,
    reason: refund.reason,
    cashier_id: refund.sellerId || currentCashier()?.id || 0,
    created_at: new Date().toISOString(),
    ...refund.terminal,
  };
}

/** The data for the paper of a refund that the server doesn't have yet. */
export function localRefundData({ sale, ...refund }: Refund): RefundData {
  const user = currentCashier();
  return {
    refund_id: refund.attempt.local_id,
    original_receipt: sale.receipt_number || refund.id,
    created_at: new Date().toLocaleString('ru-RU'),
    total: refund.total,
    items: refund.rows.map((row) => ({
      ...row,
      quantity: row.refundQuantity,
      total: calcRefundItemSum(row),
    })),
    cash_amount: refund.left,
    card_amount: refund.right,
    refund_method: refundMethodOf(sale),
    service_fee_amount: refund.fee,
    service_fee_name: sale.service_fee_name || 'Обслуживание',
    reason: refund.reason,
    cashier_name: user?.display_name || user?.name || user?.username || 'Кассир',
    bank_name: sale.bank_name ?? null,
    bank_name_left: sale.bank_name_left ?? null,
  };
}

/** The drawer opens only for cash. The left part is not cash if it was paid through a bank. */
export function _refundDrawerOpts(data: RefundData, isNoCash: boolean): DrawerOpts {
  return { cashDrawer: !isNoCash && amountOrZero(data.cash_amount) > 0 && !data.bank_name_left };
}
