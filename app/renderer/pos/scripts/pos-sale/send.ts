import { isDesktop } from '../../lib/context.ts';
import { askMoney, troubleOf } from '../../lib/server.ts';
import type { SaleAnswer, SalePayload } from './records.ts';
import { isAnswered } from './refusal.ts';
import { saleAnswered, saleSent } from './waits.ts';

/**
 * Asks the shop server to record the sale. Throws when nothing tells whether it did: no answer in time, none of the
 * shop's own, or in the program an expired sign-in, which must not stop it from selling.
 */
export async function postSale(
  payload: SalePayload,
  timeoutMs: number,
): Promise<{ status: number; answer: SaleAnswer }> {
  saleSent();
  const { status, answer, failure } = await askMoney<SaleAnswer>('/api/pos/sale', {
    body: payload,
    timeoutMs,
    noted: false,
  });
  if (!isAnswered(status, answer) || (isDesktop() && status === 401)) throw troubleOf({ failure, status });
  saleAnswered();
  return { status, answer };
}
