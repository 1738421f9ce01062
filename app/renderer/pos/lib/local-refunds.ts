/**
 * Finds out whether a sale was refunded already. The local database keeps the refunds of this till for at
 * least a week, also those that the server has booked.
 */
import type { RefundRecord } from '../../../records/sale.ts';

/**
 * A sale that was made without the server has one number on its paper, and another one on the server. So the
 * number alone does not identify it.
 */
export interface SaleIds {
  serverId?: number | null;
  operationId?: string | null;
  number?: string | null;
}

export const ALREADY_REFUNDED_TEXT = 'По этому чеку уже оформлен возврат';

/** Returns an empty list if the refunds can't be read, because the customer must get the money anyway. */
export async function readLocalRefunds(): Promise<RefundRecord[]> {
  try {
    const answer = await window.DesktopBridge?.getOfflineRefunds?.();
    return (answer?.success && answer.refunds) || [];
  } catch (error) {
    console.warn('[refunds] those of this computer were not read:', error);
    return [];
  }
}

/** Compares the most reliable id that both have. The number comes last, because a server may use it again. */
export function findRefundIn(refunds: RefundRecord[], sale: SaleIds): RefundRecord | undefined {
  return refunds.find((refund) => {
    if (sale.serverId && refund.original_sale_id) return Number(refund.original_sale_id) === sale.serverId;
    if (sale.operationId && refund.original_operation_id) {
      return withoutFiscalSuffix(refund.original_operation_id) === withoutFiscalSuffix(sale.operationId);
    }
    return Boolean(sale.number) && String(refund.original_receipt) === String(sale.number);
  });
}

/** Removes "#ofd". This ending only asks for a fiscal receipt. The operation is the same without it. */
export const withoutFiscalSuffix = (operationId: string) => operationId.replace(/#ofd$/, '');

export const alreadyRefundedText = (refund: RefundRecord) =>
  refund.synced ? ALREADY_REFUNDED_TEXT : `${ALREADY_REFUNDED_TEXT} (оффлайн)`;
