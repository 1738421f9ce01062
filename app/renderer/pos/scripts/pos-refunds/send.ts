/** Sends a refund to the server. If there is no answer, finds out whether the refund was booked. */
import { amountOrZero } from '../../lib/amounts.ts';
import { ALREADY_REFUNDED_TEXT } from '../../lib/local-refunds.ts';
import { isInconclusiveReply } from '../../lib/reply.ts';
import { type Answer, askServer, replyError } from '../../lib/server.ts';
import { posConnDoubt } from '../pos-core/index.ts';
import type { HistorySale } from '../pos-history/records.ts';
import { forgetSentRefund, noteSentRefund } from './attempts.ts';
import { type Refund, type RefundAnswer, type RefundData, refundRequest } from './records.ts';
import { paidOutInCash } from './sums.ts';

/** Before the server answers, it asks the fiscal operator, which can take long. */
const REFUND_TIMEOUT_MS = 30_000;
const ASK_TIMEOUT_MS = 5000;

/** Returns null if nobody knows whether the refund was booked. */
export async function sendRefund(refund: Refund): Promise<Answer<RefundAnswer> | null> {
  noteSentRefund(refund);
  // The browser may send the request twice by itself. Then the server refuses the second one because it has
  // booked the first one. But if the sale already had a refund before, the refusal is right.
  const hadNoRefund = !refund.attempt.wasUnanswered && (await findRefundOfSale(refund)) === 'none';
  const reply = await askServer<RefundAnswer>('/api/pos/refund', {
    body: refundRequest(refund),
    timeoutMs: REFUND_TIMEOUT_MS,
  });
  const { answer } = reply;
  const failure = isInconclusiveReply(reply) && replyError(reply);
  if (failure) {
    console.error('[refund]', failure);
    posConnDoubt(failure, 'refund');
    refund.attempt.wasUnanswered = true;
  }
  if (answer.success) return answer;
  // If the request was sent twice and the server doesn't know operation ids, it may refuse the second request
  // because it has booked the first one. So look for a booked refund.
  const mayBeBooked = hadNoRefund || refund.attempt.wasUnanswered;
  // If the sale had no refund before, and no answer came, a booked refund is this one. So don't compare the
  // registers: in the data of a refund, some servers may name the register that has sold the goods.
  const isOwn = hadNoRefund && Boolean(failure);
  const bookedRefund = mayBeBooked ? await findRefundOfSale(refund, isOwn) : 'none';
  if (bookedRefund && bookedRefund !== 'none') {
    if (!bookedRefund.success) forgetSentRefund(refund);
    return bookedRefund;
  }
  if (bookedRefund && !failure) forgetSentRefund(refund);
  return failure ? null : answer;
}

/**
 * Returns what the server would have answered to the refund. 'none' means that the sale has no refund, and
 * null that the till can't find out. Without `isOwn`, a refund of another register counts as a refusal.
 */
export async function findRefundOfSale(
  { id, total }: Refund,
  isOwn = false,
): Promise<Answer<RefundAnswer> | 'none' | null> {
  const { sale } = (
    await askServer<{ sale: HistorySale }>(`/api/pos/sale/${id}`, { timeoutMs: ASK_TIMEOUT_MS })
  ).answer;
  if (!sale) return null;
  if (!sale.has_refund) return 'none';
  if (Math.abs(amountOrZero(sale.refund_amount) - total) >= 1)
    return { success: false, error: ALREADY_REFUNDED_TEXT };
  const paper = await askServer<{ refund_data: RefundData }>(`/api/pos/refund/${sale.refund_id}`, {
    timeoutMs: ASK_TIMEOUT_MS,
  });
  const { refund_data } = paper.answer;
  if (!isOwn && isOtherRegister(refund_data?.register_name))
    return { success: false, error: ALREADY_REFUNDED_TEXT };
  return {
    success: true,
    refund_id: sale.refund_id,
    total: amountOrZero(sale.refund_amount),
    refund_data,
    paid_out: paidOutInCash(sale),
    from_debt: amountOrZero(sale.refund_from_debt),
  };
}

/** True if the sale was refunded at another register. Then the customer has got the money there. */
function isOtherRegister(register?: string | null): boolean {
  const own = typeof POS_REGISTER_NAME === 'string' && POS_REGISTER_NAME;
  return Boolean(own && register) && own !== register;
}
