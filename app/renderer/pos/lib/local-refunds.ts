/** Whether a sale has had its one refund, as far as this computer knows. */
import type { RefundRecord } from '../../../records/sale.ts';

/** A sale made without the server has one number on its paper and gets another one there. */
export interface SaleIds {
  serverId?: number | null;
  operationId?: string | null;
  number?: string | null;
}

export const ALREADY_REFUNDED_TEXT = 'По этому чеку уже оформлен возврат';

/** A read that fails keeps nobody from his money: it answers none. */
export async function readLocalRefunds(): Promise<RefundRecord[]> {
  try {
    const answer = await window.DesktopBridge?.getOfflineRefunds?.();
    return (answer?.success && answer.refunds) || [];
  } catch (error) {
    console.warn('[refunds] those of this computer were not read:', error);
    return [];
  }
}

/** By the surest name that both have: a server may give a receipt's number again. */
export function findRefundIn(refunds: RefundRecord[], sale: SaleIds): RefundRecord | undefined {
  return refunds.find((refund) => {
    if (sale.serverId && refund.original_sale_id) return Number(refund.original_sale_id) === sale.serverId;
    if (sale.operationId && refund.original_operation_id) {
      return withoutFiscalSuffix(refund.original_operation_id) === withoutFiscalSuffix(sale.operationId);
    }
    return Boolean(sale.number) && String(refund.original_receipt) === String(sale.number);
  });
}

/** "#ofd" only asks for fiscalisation. */
export const withoutFiscalSuffix = (operationId: string) => operationId.replace(/#ofd$/, '');

export const alreadyRefundedText = (refund: RefundRecord) =>
  refund.synced ? ALREADY_REFUNDED_TEXT : `${ALREADY_REFUNDED_TEXT} (оффлайн)`;
