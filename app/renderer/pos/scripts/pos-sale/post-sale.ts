import { isDesktop } from '../../lib/context.ts';
import { replyError, sendMoneyRequest } from '../../lib/server.ts';
import { noteSaleAnswered, noteSaleSent } from './answer-times.ts';
import type { SaleAnswer, SalePayload } from './records.ts';
import { isAnsweredByServer } from './refusal.ts';

/**
 * Asks the shop server to record the sale. Throws when nothing tells whether it did: no answer in time, none of the
 * shop's own, or in the program an expired sign-in, which must not stop it from selling.
 */
export async function postSale(
  payload: SalePayload,
  timeoutMs: number,
): Promise<{ status: number; answer: SaleAnswer }> {
  noteSaleSent();
  const { status, answer, failure } = await sendMoneyRequest<SaleAnswer>('/api/pos/sale', {
    body: payload,
    timeoutMs,
    notesFailure: false,
  });
  if (!isAnsweredByServer(status, answer) || (isDesktop() && status === 401))
    throw replyError({ failure, status });
  noteSaleAnswered();
  return { status, answer };
}
