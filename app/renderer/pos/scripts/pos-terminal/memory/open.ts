/** Attempts whose end the till does not know. Each is noted before it is sent, so a crash leaves it open too. */

import { readTerminalNotes, terminalNotes } from '../../../lib/terminal-notes.ts';
import { _terminalById } from '../list.ts';
import { type Attempt, isRefund, mayBeSameCustomer, now, type Operation, parked } from '../operation.ts';

/** So long a terminal knows a payment. A refund waits for its receipt, which may come back any day. */
const PAYMENT_LIFE_MS = 24 * 3600_000;

let open: Attempt[] = [];

const noted = Promise.withResolvers<Attempt[]>();
/** By the page before, which may have died while a customer paid. */
export const leftOpenBefore = noted.promise;

const keepNotes = terminalNotes<Attempt>('open', (notes) => {
  const left = notes.filter((one) => isRefund(one) || Date.now() - one.startedAt < PAYMENT_LIFE_MS);
  open.unshift(...left);
  noted.resolve(left);
});

/** Also after a change of one that is open already. */
export function keepOpen(attempt: Attempt): void {
  if (!isLeftOpen(attempt)) open.push(attempt);
  store();
}

/** Only once she has answered: the page may die with the question. Its end may be known by then. */
export function keepTold(attempt: Attempt): void {
  attempt.isTold = true;
  store();
}

/** It is about to be sent, perhaps after the cashier has stood before a question for minutes. */
export function keepSent(op: Operation): void {
  keepOpen(Object.assign(op, { stage: 'request', unknownOutcome: true, startedAt: Date.now() }));
}

export function closeAttempt(attempt: Attempt): void {
  if (!isLeftOpen(attempt)) return;
  open = open.filter((other) => other !== attempt);
  store();
}

export const isLeftOpen = (attempt: Attempt) => open.includes(attempt);

/** A browser's other tab may be the one that waits for it. */
export async function isStillNoted({ number }: Attempt): Promise<boolean> {
  return (await readTerminalNotes<Attempt>('open')).some((one) => one.number === number);
}

/** The others on its terminal, the oldest first. */
export function openBefore(op: Attempt): Attempt[] {
  const ofBank = open.filter((other) => other !== op && other.isHalyk === op.isHalyk);
  for (const other of ofBank) {
    // Deleted and set up anew, it has another id. A refund stays with the terminal of its sale.
    if (!isRefund(other) && !_terminalById(other.terminalId)) other.terminalId = op.terminalId;
  }
  return ofBank.filter(({ terminalId }) => terminalId === op.terminalId);
}

/** One by which this customer's money may have moved already, and for which no record by hand stands. */
export function openOfCustomer(op: Attempt): Attempt | undefined {
  return openBefore(op).find((earlier) => !earlier.cover && mayBeSameCustomer(earlier, op));
}

/** What was scanned meanwhile stays in the cart, and is the next customer's. */
export function terminalReceiptParked(...names: (string | null | undefined)[]): void {
  const { cartSeq, receiptSeq } = now;
  for (const name of names) if (name) parked.set(name, { cartSeq, receiptSeq });
  // He may pay after all before he is back.
  for (const attempt of open) if (attempt.receiptSeq === receiptSeq) attempt.hasConsent = false;
  now.cartSeq = now.receiptSeq = ++now.latestSeq;
}

function store(): void {
  // What is recorded by hand would look unrecorded to the next page.
  keepNotes(open.filter(({ cover }) => !cover).map(noteOf));
}

function noteOf(attempt: Attempt): Attempt {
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
