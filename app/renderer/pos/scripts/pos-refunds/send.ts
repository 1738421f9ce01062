/** Brings a refund to the server, and finds out what became of one that got no answer. */
import { amountOf } from '../../lib/amounts.ts';
import { REFUNDED } from '../../lib/refunded.ts';
import { isWithoutWord } from '../../lib/reply.ts';
import { type Answer, askServer, troubleOf } from '../../lib/server.ts';
import { posConnDoubt } from '../pos-core/index.ts';
import type { HistorySale } from '../pos-history/records.ts';
import { forgetSent, noteSent } from './attempts.ts';
import { type Refund, type RefundAnswer, type RefundData, refundRequest } from './records.ts';
import { paidOutInCash } from './sums.ts';

/** The fiscal operator is asked meanwhile, and takes its time. */
const REFUND_TIMEOUT_MS = 30_000;
const ASK_TIMEOUT_MS = 5000;

/** Null: nobody knows whether it is recorded. */
export async function sendRefund(refund: Refund): Promise<Answer<RefundAnswer> | null> {
  noteSent(refund);
  // The browser may send it twice by itself: then a refusal is only the second answer. An earlier refund stays refused.
  const wasOpen = refund.attempt.wasUnanswered || (await askAboutSale(refund)) === 'none';
  const reply = await askServer<RefundAnswer>('/api/pos/refund', {
    body: refundRequest(refund),
    timeoutMs: REFUND_TIMEOUT_MS,
  });
  const { answer } = reply;
  const failure = isWithoutWord(reply) && troubleOf(reply);
  if (failure) {
    console.error('[refund]', failure);
    posConnDoubt(failure, 'refund');
    refund.attempt.wasUnanswered = true;
  }
  if (answer.success) return answer;
  // A server that knows no operation ids refuses the second try for the sake of the first.
  const known = wasOpen || refund.attempt.wasUnanswered ? await askAboutSale(refund) : 'none';
  if (known && known !== 'none') {
    if (!known.success) forgetSent(refund);
    return known;
  }
  if (known && !failure) forgetSent(refund);
  return failure ? null : answer;
}

/** As the server would have answered; 'none' while the sale has no refund, and null when that can't be learnt. */
export async function askAboutSale({ id, total }: Refund): Promise<Answer<RefundAnswer> | 'none' | null> {
  const { sale } = (
    await askServer<{ sale: HistorySale }>(`/api/pos/sale/${id}`, { timeoutMs: ASK_TIMEOUT_MS })
  ).answer;
  if (!sale) return null;
  if (!sale.has_refund) return 'none';
  if (Math.abs(amountOf(sale.refund_amount) - total) >= 1) return { success: false, error: REFUNDED };
  const paper = await askServer<{ refund_data: RefundData }>(`/api/pos/refund/${sale.refund_id}`, {
    timeoutMs: ASK_TIMEOUT_MS,
  });
  const { refund_data } = paper.answer;
  if (isAnothers(refund_data?.register_name)) return { success: false, error: REFUNDED };
  return {
    success: true,
    refund_id: sale.refund_id,
    total: amountOf(sale.refund_amount),
    refund_data,
    paid_out: paidOutInCash(sale),
    from_debt: amountOf(sale.refund_from_debt),
  };
}

/** The customer may have gone to the next till meanwhile, and got his money there. */
function isAnothers(register?: string | null): boolean {
  const own = typeof POS_REGISTER_NAME === 'string' && POS_REGISTER_NAME;
  return Boolean(own && register) && own !== register;
}
