import type { AskServer } from './reply.ts';

const LIST_TIMEOUT_MS = 3000;

/** Whether the shop's list of held receipts lacks this one; null while that can't be learnt. */
export async function isParkedReceiptGone(ask: AskServer, id: number): Promise<boolean | null> {
  const { ok, answer } = await ask<{ pending_receipts: { id: number }[] }>('/api/pos/pending-receipts', {
    timeoutMs: LIST_TIMEOUT_MS,
  });
  return ok ? !answer.pending_receipts?.some((receipt) => receipt.id === id) : null;
}
