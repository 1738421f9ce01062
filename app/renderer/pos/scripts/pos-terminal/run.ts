/** The frame of every operation: it always ends in a result, and leaves nothing forgotten that may have moved money. */
import { errorText } from '../../../../records/result.ts';
import type { TerminalResult } from '../../../../records/terminal.ts';
import { closeAttempt, keepOpen, openBefore } from './memory/open.ts';
import { forget, recall } from './memory/unclaimed.ts';
import { type Attempt, isSameDeal, now, type Operation } from './operation.ts';
import { log, trackFailure } from './telemetry.ts';
import { waitTerminalUserAction } from './windows/decision.ts';
import { hideTerminalWaitModal, showTerminalWaitModal } from './windows/wait.ts';

/** `afterwards` runs in the same breath as the end, so that no answer can slip in between. */
export async function runOperation(
  op: Operation,
  flow: () => Promise<TerminalResult>,
  afterwards: () => void,
): Promise<TerminalResult> {
  log(op, `START ip=${op.terminal.ip_address}`, op.amount, op.fallbackMethod, op.refundRrn);
  now.operation = op;
  try {
    showTerminalWaitModal(op);
    op.finished = await flow().catch((error) => afterFailure(op, error));
  } finally {
    now.operation = null;
    hideTerminalWaitModal();
  }
  keepBooks(op, op.finished);
  afterwards();
  return op.finished;
}

function afterFailure(op: Operation, error: unknown): Promise<TerminalResult> {
  log(op, 'EXCEPTION', error);
  const ambiguous = op.stage !== 'echo';
  op.unknownOutcome = ambiguous;
  trackFailure(op, 'exception', { status: ambiguous ? 'unknown' : 'fail', error: errorText(error) });
  return waitTerminalUserAction(op, {
    error: 'Касса не смогла разобрать ответ терминала.',
    status: 'unknown',
    ambiguous,
  });
}

function keepBooks(op: Operation, { success, skipTerminal, retry }: TerminalResult): void {
  // Behind the lock she has answered what the next press would ask.
  op.hasConsent = retry;
  if (success) {
    op.isAccounted = true;
    forget(op.declinedUnclaimed);
  }
  const rivals = skipTerminal ? recordByHand(op) : [];
  const staysOpen = op.unknownOutcome && !success && (!skipTerminal || rivals.length > 0);
  // A cancelled QR may have been confirmed on the phone a moment later.
  const mayStillBePaid = !op.unknownOutcome && !success && op.bill !== undefined;
  if (mayStillBePaid) op.isQuiet = true;
  if (staysOpen || mayStillBePaid) keepOpen(op);
  else closeAttempt(op);
}

/** One charge never gives two receipts. Answers the earlier attempts that this record may stand for. */
function recordByHand(op: Operation): Attempt[] {
  const known = recall(op);
  forget(known);
  op.cover ??= { isUsed: false };
  op.cover.isUsed ||= known !== undefined;
  op.isQuiet = true;
  const rivals = openBefore(op).filter((earlier) => isSameDeal(earlier, op));
  for (const rival of rivals) coverByHand(op, rival);
  return rivals;
}

export function coverByHand(op: Operation, earlier: Attempt): void {
  op.cover ??= { isUsed: false };
  if (earlier.isAccounted) return;
  keepOpen(Object.assign(earlier, { cover: op.cover, isQuiet: true }));
}
