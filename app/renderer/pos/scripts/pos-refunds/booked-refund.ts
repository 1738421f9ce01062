/** What the till does after the server has booked a refund. */
import { amountOrZero } from '../../lib/amounts.ts';
import type { Answer } from '../../lib/server.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { showHistoryModal, showSaleDetails } from '../pos-history/index.ts';
import { reloadLoyaltyMember } from '../pos-loyalty/index.ts';
import { printRefundById, printRefundReceipt } from '../pos-print/index.ts';
import { endRefundAttempt } from './attempts.ts';
import { _refundDrawerOpts, type Refund, type RefundAnswer } from './records.ts';
import { forgetReturnedMoney } from './return-card-money.ts';
import { saveRefundRecord } from './save-on-till.ts';

export async function noteBookedRefund(refund: Refund, answer: Answer<RefundAnswer>): Promise<void> {
  const { refund_id, refund_data, total = refund.total, from_debt } = answer;
  forgetReturnedMoney(refund);
  // Store the refund on the till, too. Otherwise the till could refund the same receipt again from its own
  // copy of the sale if the connection breaks.
  await saveRefundRecord(refund, {
    refund_id: refund_id ?? 0,
    total,
    from_debt: from_debt ?? amountOrZero(refund_data?.from_debt_amount),
  });
  endRefundAttempt(refund);
  renewCustomerLists(refund);
}

/**
 * Downloads the lists of customers and members again. Otherwise the till could ask for a debt that was
 * written off, or let a member spend bonuses that were taken back.
 */
function renewCustomerLists({ sale }: Refund): void {
  const host = window.DesktopBridge;
  const logFailure = (error: unknown) => console.error('[refund] list not renewed:', error);
  if (sale.payment_method === 'debt') host?.syncCustomers?.().catch(logFailure);
  if (!sale.loyalty) return;
  host?.syncLoyaltyMembers?.().catch(logFailure);
  reloadLoyaltyMember().catch(logFailure);
}

export function printBookedRefund(refund: Refund, { refund_id, refund_data }: Answer<RefundAnswer>): void {
  if (!window.printerSettings?.auto_print) return;
  try {
    if (refund_data) printRefundReceipt(refund_data, false, _refundDrawerOpts(refund_data, false));
    else if (refund_id && refund.attempt.wasUnanswered) printRefundById(refund_id);
  } catch (error) {
    console.error('Ошибка печати:', error);
  }
}

/** Opens the refunded sale in the history. Its card shows how much of the sum is paid from the drawer. */
export async function showRefundedSale({ id, names }: Refund): Promise<void> {
  await showHistoryModal();
  if (isWindowOpen('historyModal') && isOnline && !historySearchQuery)
    await showSaleDetails(id, names.operationId);
}
