import { track as report } from '../../lib/track.ts';
import type { Attempt } from './operation.ts';

const LONGEST_ERROR = 150;

/** Never changes the course of a payment. */
export function _trackTerminal(event: string, details: Record<string, unknown> = {}): void {
  const error = details.error === undefined ? {} : { error: String(details.error).slice(0, LONGEST_ERROR) };
  report(`pos.terminal.${event}`, { ...details, ...error });
}

export function track({ isHalyk, operation }: Attempt, event: string, details: object): void {
  _trackTerminal(event, { ...(isHalyk && { terminal_type: 'halyk' }), operation, ...details });
}

export function trackFailure(
  op: Attempt,
  stage: string,
  details: { status?: string; error?: unknown } = {},
): void {
  track(op, 'op_failed', { stage, ...details, amount: op.amount });
}

export function log({ isHalyk, operation }: Attempt, ...words: unknown[]): void {
  console.log(`[terminal] ${isHalyk ? 'halyk' : 'kaspi'} ${operation}`, ...words);
}
