import { isDesktop } from '../../lib/context.ts';
import { askMoney } from '../../lib/server.ts';
import type { SaleAnswer, SalePayload } from './records.ts';
import { saleAnswered, saleSent } from './waits.ts';

/**
 * Asks the shop server to record the sale. Throws when nothing tells whether it did: no answer in time, none that
 * can be read, or in the program an expired sign-in, which must not stop it from selling.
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
  if (isDesktop() && status === 401) throw new Error('HTTP 401');
  if (failure) throw failure;
  saleAnswered();
  return { status, answer };
}
