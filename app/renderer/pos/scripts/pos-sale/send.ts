import { isDesktop } from '../../lib/context.ts';
import { isRecord } from '../../lib/storage.ts';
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
  const cancel = new AbortController();
  const timer = setTimeout(() => cancel.abort(), timeoutMs);
  try {
    saleSent();
    const response = await fetch('/api/pos/sale', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(payload),
      signal: cancel.signal,
    });
    if (isDesktop() && response.status === 401) throw new Error('HTTP 401');
    const answer: unknown = await response.json();
    if (!isRecord(answer)) throw new SyntaxError('The answer is no record');
    saleAnswered();
    return { status: response.status, answer };
  } finally {
    clearTimeout(timer);
  }
}
