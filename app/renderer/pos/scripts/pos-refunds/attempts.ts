/**
 * A sale's refund keeps its names until somebody says how it ended, though its window is closed and opened again:
 * a request without an answer may have been recorded, and the server knows the next one by them.
 */
import { posClientToken } from '../pos-core/index.ts';
import type { RefundedSale } from './state.ts';

export interface Attempt {
  operation_id: string;
  local_id: string;
  wasUnanswered?: boolean;
}

const attempts = new Map<string, Attempt>();

const keyOf = ({ id, names }: RefundedSale) => (names.serverId ? `srv:${names.serverId}` : `loc:${id}`);

export function attemptFor(sale: RefundedSale): Attempt {
  const attempt = attempts.get(keyOf(sale)) ?? {
    operation_id: posClientToken(),
    local_id: `REF-${Date.now()}`,
  };
  attempts.set(keyOf(sale), attempt);
  return attempt;
}

export function endAttempt(sale: RefundedSale): void {
  attempts.delete(keyOf(sale));
}
