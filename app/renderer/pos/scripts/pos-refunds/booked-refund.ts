/** What follows on this computer once the server has a refund. */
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
  // Should the link go, the same paper must not be paid a second time from this computer's copy of the sale.
  await saveRefundRecord(refund, {
    refund_id: refund_id ?? 0,
    total,
    from_debt: from_debt ?? amountOrZero(refund_data?.from_debt_amount),
  });
  endRefundAttempt(refund);
  renewCustomerLists(refund);
}

/** Nor may a debt that was written off be asked for again, or bonuses that were taken back be spent. */
async function renewCustomerLists({ sale }: Refund): Promise<void> {
  const host = window.DesktopBridge;
  const logFailure = (error: unknown) => console.error('[refund] list not renewed:', error);
  if (sale.loyalty) reloadLoyaltyMember().catch(logFailure);
  // The members come last: the till uploads its sales before it asks for the customers, and each upload may change bonuses.
  if (sale.payment_method === 'debt') await host?.syncCustomers?.().catch(logFailure);
  if (sale.loyalty) await host?.syncLoyaltyMembers?.().catch(logFailure);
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

/** A toast names the whole sum; the sale's card tells how much of it leaves the drawer. */
export async function showRefundedSale({ id, names }: Refund): Promise<void> {
  await showHistoryModal();
  if (isWindowOpen('historyModal') && isOnline && !historySearchQuery)
    await showSaleDetails(id, names.operationId);
}
