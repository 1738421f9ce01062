/** Runs one operation of either bank. It always ends with a result. If money may have moved, a note stays. */
import { errorText } from '../../../../records/result.ts';
import type { TerminalResult } from '../../../../records/terminal.ts';
import { closeAttempt, earlierAttempts, saveOpenAttempt } from './memory/open-attempts.ts';
import { findUnclaimed, removeUnclaimed } from './memory/unclaimed-operations.ts';
import {
  isSameSumAndGoods,
  mayBeSameCustomer,
  type Operation,
  type TerminalAttempt,
  terminalContext,
} from './operation.ts';
import { logOperation, trackOperationFailure } from './telemetry.ts';
import { waitTerminalUserAction } from './windows/decision.ts';
import { hideTerminalWaitModal, showTerminalWaitModal } from './windows/wait.ts';

/** `afterwards` runs right after the result is noted, without an `await`: no answer can come in between. */
export async function runOperation(
  op: Operation,
  flow: () => Promise<TerminalResult>,
  afterwards: () => void,
): Promise<TerminalResult> {
  logOperation(op, `START ip=${op.terminal.ip_address}`, op.amount, op.fallbackMethod, op.refundRrn);
  terminalContext.operation = op;
  try {
    showTerminalWaitModal(op);
    op.finished = await flow().catch((error) => askAfterException(op, error));
  } finally {
    terminalContext.operation = null;
    hideTerminalWaitModal();
  }
  noteOutcome(op, op.finished);
  afterwards();
  return op.finished;
}

function askAfterException(op: Operation, error: unknown): Promise<TerminalResult> {
  logOperation(op, 'EXCEPTION', error);
  const ambiguous = op.stage !== 'echo';
  op.unknownOutcome = ambiguous;
  trackOperationFailure(op, 'exception', { status: ambiguous ? 'unknown' : 'fail', error: errorText(error) });
  return waitTerminalUserAction(op, {
    error: 'Касса не смогла разобрать ответ терминала.',
    status: 'unknown',
    ambiguous,
  });
}

function noteOutcome(op: Operation, { success, skipTerminal, retry, cancelled }: TerminalResult): void {
  // If the cashier has chosen "Повторить" here, the next payment need not ask the same question.
  op.hasConsent = retry;
  // The cashier has allowed only this operation to repeat the customer's earlier attempts. So the next one must
  // ask again. But a restored receipt may belong to any earlier attempt. If the next customer were asked
  // about all of them, the questions would pile up while the bank is silent.
  if (cancelled) {
    for (const earlier of earlierAttempts(op)) {
      const isRestored = op.isRestored && earlier.receiptSeq === undefined;
      if (mayBeSameCustomer(earlier, { ...op, isRestored })) earlier.hasConsent = false;
    }
  }
  if (success) {
    op.isAccounted = true;
    removeUnclaimed(op.declinedUnclaimed);
  }
  const matchingAttempts = skipTerminal ? markRecordedByHand(op) : [];
  const staysOpen = op.unknownOutcome && !success && (!skipTerminal || matchingAttempts.length > 0);
  // The customer may have confirmed a cancelled QR payment on the phone a moment later.
  const mayStillBePaid = !op.unknownOutcome && !success && op.bill !== undefined;
  if (mayStillBePaid) op.isQuiet = true;
  if (staysOpen || mayStillBePaid) saveOpenAttempt(op);
  else closeAttempt(op);
}

/**
 * The cashier has recorded this operation by hand. Perhaps the money was moved by an earlier attempt for the
 * same sum and goods. So such attempts share the record: if one of them turns out to have succeeded, its
 * money is not recorded twice. Returns these attempts.
 */
function markRecordedByHand(op: Operation): TerminalAttempt[] {
  const unclaimed = findUnclaimed(op);
  removeUnclaimed(unclaimed);
  op.manualRecord ??= { isUsed: false };
  op.manualRecord.isUsed ||= unclaimed !== undefined;
  op.isQuiet = true;
  const matchingAttempts = earlierAttempts(op).filter((earlier) => isSameSumAndGoods(earlier, op));
  for (const attempt of matchingAttempts) shareManualRecord(op, attempt);
  return matchingAttempts;
}

export function shareManualRecord(op: Operation, earlier: TerminalAttempt): void {
  op.manualRecord ??= { isUsed: false };
  if (earlier.isAccounted) return;
  saveOpenAttempt(Object.assign(earlier, { manualRecord: op.manualRecord, isQuiet: true }));
}
