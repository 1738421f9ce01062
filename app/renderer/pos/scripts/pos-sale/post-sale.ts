import { isDesktop } from '../../lib/context.ts';
import { replyError, sendMoneyRequest } from '../../lib/server.ts';
import { startAnswerTimer, stopAnswerTimer } from './answer-times.ts';
import type { SaleAnswer, SalePayload } from './records.ts';
import { isAnsweredByServer } from './refusal.ts';

/**
 * Asks the server to book the sale. Throws when nobody knows whether it did: no answer came in time, or the
 * answer is not from the shop's server. In the program it also throws when the sign-in has expired, because
 * that must not stop the till from selling.
 */
export async function postSale(
  payload: SalePayload,
  timeoutMs: number,
): Promise<{ status: number; answer: SaleAnswer }> {
  startAnswerTimer();
  const { status, answer, failure } = await sendMoneyRequest<SaleAnswer>('/api/pos/sale', {
    body: payload,
    timeoutMs,
    notesFailure: false,
  });
  if (!isAnsweredByServer(status, answer) || (isDesktop() && status === 401))
    throw replyError({ failure, status });
  stopAnswerTimer();
  return { status, answer };
}
