/**
 * Finds out how earlier Halyk attempts have ended. A terminal remembers only its last operation and its QR
 * bills.
 */
import type { TerminalRecord } from '../../../../../records/terminal.ts';
import { pause } from '../../../../lib/pause.ts';
import { handleLateSuccess, isOldPayment, type LateSuccess } from '../memory/late-success.ts';
import { closeAttempt, isAttemptOpen } from '../memory/open-attempts.ts';
import {
  MAX_OPERATION_MS,
  mayStillRun,
  type Operation,
  type TerminalAttempt,
  terminalContext,
} from '../operation.ts';
import { _terminalById } from '../terminals.ts';
import {
  _halykFingerprint,
  _halykPaid,
  _halykSuccess,
  _halykUncertain,
  asText,
  type HalykAnswer,
  isLikelyMatch,
} from './answer.ts';
import { _halykCall } from './call.ts';
import { askQrBill } from './qr-bill.ts';
import { _halykDescribe } from './texts.ts';

/**
 * In milliseconds. After this time the customer can no longer confirm a scanned QR bill in the bank's app.
 */
const QR_CONFIRM_MS = 120_000;
const RECHECK_MS = 10_000;

/**
 * "over": no money has moved. "running": the terminal may still be working. "lost": the operation has ended,
 * but nobody can say how.
 */
export type AttemptOutcome = LateSuccess | 'over' | 'running' | 'lost';

export const toLateSuccess = (d: HalykAnswer, attempt: TerminalAttempt): LateSuccess => ({
  result: _halykSuccess(d, attempt),
  text: _halykDescribe(d),
});

const undecidedOutcome = (attempt: TerminalAttempt) => (mayStillRun(attempt) ? 'running' : 'lost');

/** `last` is the terminal's last operation, if the terminal has told it. */
export async function findAttemptOutcome(
  terminal: TerminalRecord,
  attempt: TerminalAttempt,
  last?: HalykAnswer,
): Promise<AttemptOutcome> {
  const isOwn = last && attempt.number !== '' && asText(last.uniqueId) === attempt.number;
  if (isOwn && _halykPaid(last)) return toLateSuccess(last, attempt);
  if (isOwn) attempt.bill ||= asText(last.billNumber) || undefined;
  if (attempt.bill) {
    const { paid, isDead } = await askQrBill(terminal, attempt.bill, {
      amount: attempt.amount,
      ...(isOwn && last),
    });
    return paid ? toLateSuccess(paid, attempt) : isDead ? 'over' : undecidedOutcome(attempt);
  }
  if (isOwn && !_halykUncertain(last)) return 'over';
  // "Busy", or "No operation" after a restart, looks like a decline, but says nothing about this attempt.
  if (!last || !_halykPaid(last) || attempt.baseline === null) return undecidedOutcome(attempt);
  if (_halykFingerprint(last) === attempt.baseline) {
    // The terminal still names the operation before this attempt. That proves nothing while the customer may
    // be typing the PIN, or without the bank's number (RRN), because two payments may then look the same.
    return !mayStillRun(attempt) && asText(last.tagRRN) ? 'over' : undecidedOutcome(attempt);
  }
  if (asText(last.uniqueId)) return 'lost';
  return isLikelyMatch(last, attempt) && !isOldPayment(attempt) ? toLateSuccess(last, attempt) : 'lost';
}

/** Asks the terminal once. If the result stays unknown, the next operation on that terminal asks again. */
export async function checkHalykAttempt(op: TerminalAttempt & Partial<Operation>): Promise<void> {
  const terminal = op.terminal ?? _terminalById(op.terminalId);
  if (!terminal || !isAttemptOpen(op)) return;
  const last = op.bill ? undefined : (await _halykCall(terminal, 'preResp')).d;
  const outcome = await findAttemptOutcome(terminal, op, last);
  if (outcome === 'over') closeAttempt(op);
  else if (typeof outcome === 'object') handleLateSuccess(op, outcome);
}

/**
 * Waits until the operation must have ended, and then asks for its result. The till asks by itself, because
 * perhaps nobody uses that terminal again today.
 */
export async function checkHalykAttemptLater(op: TerminalAttempt & Partial<Operation>): Promise<void> {
  if (!isAttemptOpen(op)) return;
  if (op.bill) pause(QR_CONFIRM_MS).then(() => checkHalykAttempt(op));
  await pause(op.startedAt + MAX_OPERATION_MS + 1000 - Date.now());
  while (terminalContext.operation?.terminalId === op.terminalId) await pause(RECHECK_MS);
  await checkHalykAttempt(op);
}
