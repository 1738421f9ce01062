/** Attempts whose end the till does not know. Each is noted before it is sent, so a crash leaves it open too. */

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

/** So long a terminal knows a payment. A refund waits for its receipt, which may come back any day. */
const PAYMENT_LIFE_MS = 24 * 3600_000;

let openAttempts: TerminalAttempt[] = [];

const notesRead = Promise.withResolvers<TerminalAttempt[]>();
/** By the page before, which may have died while a customer paid. */
export const attemptsOfLastPage = notesRead.promise;

const saveNotes = openTerminalNotes<TerminalAttempt>('open', (notes) => {
  const recentAttempts = notes.filter((one) => isRefund(one) || Date.now() - one.startedAt < PAYMENT_LIFE_MS);
  openAttempts.unshift(...recentAttempts);
  notesRead.resolve(recentAttempts);
});

/** Also after a change of one that is open already. */
export function saveOpenAttempt(attempt: TerminalAttempt): void {
  if (!isAttemptOpen(attempt)) openAttempts.push(attempt);
  saveOpenAttempts();
}

/** Only once she has answered: the page may die with the question. Its end may be known by then. */
export function markAttemptTold(attempt: TerminalAttempt): void {
  attempt.isTold = true;
  saveOpenAttempts();
}

/** It is about to be sent, perhaps after the cashier has stood before a question for minutes. */
export function saveBeforeSending(op: Operation): void {
  saveOpenAttempt(Object.assign(op, { stage: 'request', unknownOutcome: true, startedAt: Date.now() }));
}

export function closeAttempt(attempt: TerminalAttempt): void {
  if (!isAttemptOpen(attempt)) return;
  openAttempts = openAttempts.filter((other) => other !== attempt);
  saveOpenAttempts();
}

export const isAttemptOpen = (attempt: TerminalAttempt) => openAttempts.includes(attempt);

/** A browser's other tab may be the one that waits for it. */
export async function isAttemptNoted({ number }: TerminalAttempt): Promise<boolean> {
  return (await readTerminalNotes<TerminalAttempt>('open')).some((one) => one.number === number);
}

/** The others on its terminal, the oldest first. */
export function earlierAttempts(op: TerminalAttempt): TerminalAttempt[] {
  const attemptsOfBank = openAttempts.filter((other) => other !== op && other.isHalyk === op.isHalyk);
  for (const other of attemptsOfBank) {
    // Deleted and set up anew, it has another id. A refund stays with the terminal of its sale.
    if (!isRefund(other) && !_terminalById(other.terminalId)) other.terminalId = op.terminalId;
  }
  return attemptsOfBank.filter(({ terminalId }) => terminalId === op.terminalId);
}

/** One by which this customer's money may have moved already, and for which no record by hand stands. */
export function openAttemptOfCustomer(op: TerminalAttempt): TerminalAttempt | undefined {
  return earlierAttempts(op).find((earlier) => !earlier.manualRecord && mayBeSameCustomer(earlier, op));
}

/** What was scanned meanwhile stays in the cart, and is the next customer's. */
export function terminalReceiptParked(...names: (string | null | undefined)[]): void {
  const { cartSeq, receiptSeq } = terminalContext;
  for (const name of names) if (name) parkedReceiptSeqs.set(name, { cartSeq, receiptSeq });
  // He may pay after all before he is back.
  for (const attempt of openAttempts) if (attempt.receiptSeq === receiptSeq) attempt.hasConsent = false;
  terminalContext.cartSeq = terminalContext.receiptSeq = ++terminalContext.latestSeq;
}

function saveOpenAttempts(): void {
  // What is recorded by hand would look unrecorded to the next page.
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
