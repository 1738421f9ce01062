import type { AskServer } from './reply.ts';

const LOOK_MS = 3000;

/** Whether the shop's list of held receipts lacks this one; null while that can't be learnt. */
export async function hasLeftList(ask: AskServer, id: number): Promise<boolean | null> {
  const { ok, answer } = await ask<{ pending_receipts: { id: number }[] }>('/api/pos/pending-receipts', {
    timeoutMs: LOOK_MS,
  });
  return ok ? !answer.pending_receipts?.some((held) => held.id === id) : null;
}
