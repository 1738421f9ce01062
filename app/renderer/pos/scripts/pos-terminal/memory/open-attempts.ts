/** Attempts whose result is unknown. Each is noted before it is sent, so a crash does not lose it. */

import { openTerminalNotes, readTerminalNotes } from '../../../lib/terminal-notes.ts';
import {
  isRefund,
  mayBeSameCustomer,
  type Operation,
  parkedReceiptSeqs,
  type TerminalAttempt,
  terminalContext,
} from '../operation.ts';
import { _terminalById } from '../terminals.ts';

/**
 * In milliseconds. After this time a terminal has forgotten a payment. Attempts to refund are kept without a
 * limit, because the cashier may refund their sale on any later day.
 */
const PAYMENT_LIFE_MS = 24 * 3600_000;

let openAttempts: TerminalAttempt[] = [];

const notesRead = Promise.withResolvers<TerminalAttempt[]>();
/** The open attempts of the previous page, which may have died while a customer was paying. */
export const attemptsOfLastPage = notesRead.promise;

const saveNotes = openTerminalNotes<TerminalAttempt>('open', (notes) => {
  const recentAttempts = notes.filter((one) => isRefund(one) || Date.now() - one.startedAt < PAYMENT_LIFE_MS);
  openAttempts.unshift(...recentAttempts);
  notesRead.resolve(recentAttempts);
});

/** Notes a new attempt, or the changes of one that is already open. */
export function saveOpenAttempt(attempt: TerminalAttempt): void {
  if (!isAttemptOpen(attempt)) openAttempts.push(attempt);
  saveOpenAttempts();
}

/**
 * Call this only after the cashier has answered the message about this attempt: if the page dies before that,
 * the next page must show it again. The attempt may be closed by now, so it is not added again.
 */
export function markAttemptTold(attempt: TerminalAttempt): void {
  attempt.isTold = true;
  saveOpenAttempts();
}

/**
 * Called just before the request is sent. The time starts again here, because the cashier may have needed
 * minutes to answer a question.
 */
export function saveBeforeSending(op: Operation): void {
  saveOpenAttempt(Object.assign(op, { stage: 'request', unknownOutcome: true, startedAt: Date.now() }));
}

export function closeAttempt(attempt: TerminalAttempt): void {
  if (!isAttemptOpen(attempt)) return;
  openAttempts = openAttempts.filter((other) => other !== attempt);
  saveOpenAttempts();
}

export const isAttemptOpen = (attempt: TerminalAttempt) => openAttempts.includes(attempt);

/** Whether the attempt is still in the stored notes. Another tab of the browser may have removed it. */
export async function isAttemptNoted({ number }: TerminalAttempt): Promise<boolean> {
  return (await readTerminalNotes<TerminalAttempt>('open')).some((one) => one.number === number);
}

/** The other open attempts on the same terminal, the oldest first. */
export function earlierAttempts(op: TerminalAttempt): TerminalAttempt[] {
  const attemptsOfBank = openAttempts.filter((other) => other !== op && other.isHalyk === op.isHalyk);
  for (const other of attemptsOfBank) {
    // If the terminal was deleted and added again, it has a new id. So its payments move to the terminal of
    // the new operation. A refund keeps the id of the terminal that its sale names.
    if (!isRefund(other) && !_terminalById(other.terminalId)) other.terminalId = op.terminalId;
  }
  return attemptsOfBank.filter(({ terminalId }) => terminalId === op.terminalId);
}

/** The first open attempt that may have moved this customer's money and was not recorded by hand. */
export function openAttemptOfCustomer(op: TerminalAttempt): TerminalAttempt | undefined {
  return earlierAttempts(op).find((earlier) => !earlier.manualRecord && mayBeSameCustomer(earlier, op));
}

/**
 * Called when the receipt was parked. The next customer's receipt begins here, even if the cart is not empty:
 * it may contain goods that were scanned meanwhile.
 */
export function terminalReceiptParked(...names: (string | null | undefined)[]): void {
  const { cartSeq, receiptSeq } = terminalContext;
  for (const name of names) if (name) parkedReceiptSeqs.set(name, { cartSeq, receiptSeq });
  // The customer may still pay before the receipt is restored. So the cashier's permission to repeat these
  // attempts ends, and the till will ask about them again.
  for (const attempt of openAttempts) if (attempt.receiptSeq === receiptSeq) attempt.hasConsent = false;
  terminalContext.cartSeq = terminalContext.receiptSeq = ++terminalContext.latestSeq;
}

function saveOpenAttempts(): void {
  // Leave out what was recorded by hand: to the next page it would look unrecorded.
  saveNotes(openAttempts.filter(({ manualRecord }) => !manualRecord).map(attemptNote));
}

function attemptNote(attempt: TerminalAttempt): TerminalAttempt {
  const { terminalId, isHalyk, operation, amount, number, refundRrn, fallbackMethod, baseline, bill } =
    attempt;
  const { startedAt, isTold, isQuiet } = attempt;
  return {
    terminalId,
    isHalyk,
    operation,
    amount,
    number,
    refundRrn,
    fallbackMethod,
    baseline,
    bill,
    startedAt,
    isTold,
    isQuiet,
  };
}
