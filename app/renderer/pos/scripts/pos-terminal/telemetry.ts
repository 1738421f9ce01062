/*
 * Sends terminal events to telemetry and writes operation lines to the console, taking the bank
 * and the kind of operation from the attempt itself.
 */
import { trackEvent as report } from '../../lib/track-event.ts';
import type { TerminalAttempt } from './operation.ts';

const MAX_ERROR_LENGTH = 150;

/** Reports an event to the shop's support. A failure here never disturbs a payment. */
export function _trackTerminal(event: string, details: Record<string, unknown> = {}): void {
  // Any error is turned into text and cut to 150 characters. Without an error, the key is left
  // out.
  const error =
    details.error === undefined ? {} : { error: String(details.error).slice(0, MAX_ERROR_LENGTH) };
  report(`pos.terminal.${event}`, { ...details, ...error });
}

export function trackOperation(
  { isHalyk, operation }: TerminalAttempt,
  event: string,
  details: object,
): void {
  // For Kaspi, spreading `false` adds nothing, so its events have no `terminal_type`.
  _trackTerminal(event, { ...(isHalyk && { terminal_type: 'halyk' }), operation, ...details });
}

export function trackOperationFailure(
  op: TerminalAttempt,
  stage: string,
  details: { status?: string; error?: unknown } = {},
): void {
  // `amount` comes last, so the operation's own sum wins over one in `details`.
  trackOperation(op, 'op_failed', { stage, ...details, amount: op.amount });
}

export function logOperation({ isHalyk, operation }: TerminalAttempt, ...words: unknown[]): void {
  console.log(`[terminal] ${isHalyk ? 'halyk' : 'kaspi'} ${operation}`, ...words);
}
