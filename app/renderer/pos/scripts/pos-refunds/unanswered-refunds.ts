/**
 * The window of a refund may be gone before the answer comes, because the page has ended or the cashier has
 * given up. If the server has booked this refund, the history says "refunded", but the customer has got no
 * money. So the till asks the server until it knows the result, and tells the cashier.
 * It never sends the refund again by itself, because the customer may have left with the goods.
 */
import { formatTenge } from '../../lib/amounts.ts';
import { hasLeaveObstacle } from '../../lib/leave-page.ts';
import { type Answer, LATE_BOOKING_MS } from '../../lib/server.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import {
  endRefundAttempt,
  forgetSentRefund,
  refundKey,
  type SentRefund,
  sentRefundOf,
  sentRefunds,
} from './attempts.ts';
import { noteBookedRefund, printBookedRefund, showRefundedSale } from './booked-refund.ts';
import type { Refund, RefundAnswer } from './records.ts';
import { findRefundOfSale } from './send.ts';
import { saleInWindow } from './window-state.ts';

const LOOK_EVERY_MS = 3000;
/** After this time the customer is no longer at the till, so a refund without an answer is forgotten. */
const REMEMBERED_MS = 12 * 3600_000;
const NOTICE_MS = 20_000;

/** While the cashier counts one customer's money, no notice may name another customer's money. */
const mayInterruptCashier = () => isOnline && !window.isOfflineMode && !saleInWindow() && !hasLeaveObstacle();

export function watchUnansweredRefunds(): void {
  setTimeout(async () => {
    try {
      for (const note of sentRefunds()) if (mayInterruptCashier()) await settleSentRefund(note);
    } finally {
      watchUnansweredRefunds();
    }
  }, LOOK_EVERY_MS);
}

async function settleSentRefund({ refund, at }: SentRefund): Promise<void> {
  const age = Math.abs(Date.now() - at);
  const answer = await findRefundOfSale(refund);
  if (!mayInterruptCashier() || sentRefundOf(refund) !== refund) return;
  if (!answer) return age > REMEMBERED_MS ? forgetSentRefund(refund) : undefined;
  const receipt = `по чеку №${refund.sale.receipt_number || refund.id}`;
  const which = `${receipt} на ${formatTenge(refund.total)}`;
  if (answer === 'none') {
    if (age < LATE_BOOKING_MS) return;
    forgetSentRefund(refund);
    const text = `Возврат ${which} не записан — оформите его заново`;
    return showToast(text, 'warning', NOTICE_MS, refundKey(refund));
  }
  if (!answer.success) {
    endRefundAttempt(refund);
    return showToast(`Возврат ${which} не записан: по этому чеку оформлен другой`, 'warning', NOTICE_MS);
  }
  await noteBookedRefund(refund, answer);
  showToast(
    `Возврат #${answer.refund_id} ${receipt} записан — ${payoutAdvice(refund, answer)}`,
    'warning',
    NOTICE_MS,
  );
  printBookedRefund(refund, answer);
  if (cart.length === 0 && listOpenWindows().every(({ id }) => id === 'historyModal'))
    showRefundedSale(refund);
}

/** Names the money that the cashier must hand out. If there is none, says where the money is. */
function payoutAdvice(
  { terminal, left, total }: Refund,
  { paid_out = 0, from_debt = 0 }: Answer<RefundAnswer>,
): string {
  if (paid_out > 0) return `выдайте ${formatTenge(paid_out)} наличными, если ещё не выдали`;
  if (from_debt > 0) return `${formatTenge(from_debt)} списано с долга, деньги не выдавайте`;
  const byHand = terminal ? left : total;
  return byHand > 0
    ? `верните ${formatTenge(byHand)} картой, если ещё не вернули`
    : `${formatTenge(total)} уже вернулось на карту, деньги не выдавайте`;
}
