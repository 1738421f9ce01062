import type { AskServer } from './reply.ts';

const LIST_TIMEOUT_MS = 3000;

/** True if the server's list of parked receipts lacks this one. Null if the list can't be read. */
export async function isParkedReceiptGone(ask: AskServer, id: number): Promise<boolean | null> {
  const { ok, answer } = await ask<{ pending_receipts: { id: number }[] }>('/api/pos/pending-receipts', {
    timeoutMs: LIST_TIMEOUT_MS,
  });
  return ok ? !answer.pending_receipts?.some((receipt) => receipt.id === id) : null;
}
