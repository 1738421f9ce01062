/** Attempts whose end the till does not know. Each is noted before it is sent, so a crash leaves it open too. */
import { type Attempt, isRefund } from '../operation.ts';
import { readNotes, writeNotes } from './stored.ts';

const STORAGE_KEY = 'posTerminalOpen';
/** So long a terminal knows a payment. A refund waits for its receipt, which may come back any day. */
const PAYMENT_LIFE_MS = 24 * 3600_000;

let open = readNotes<Attempt>(STORAGE_KEY).filter(
  (attempt) => isRefund(attempt) || Date.now() - attempt.startedAt < PAYMENT_LIFE_MS,
);

/** Also after a change of one that is open already. */
export function keepOpen(attempt: Attempt): void {
  if (!isLeftOpen(attempt)) open.push(attempt);
  store();
}

export function closeAttempt(attempt: Attempt): void {
  if (!isLeftOpen(attempt)) return;
  open = open.filter((other) => other !== attempt);
  store();
}

export const isLeftOpen = (attempt: Attempt) => open.includes(attempt);

/** The others on its terminal, the oldest first. */
export function openBefore(op: Attempt): Attempt[] {
  return open.filter(
    (other) => other !== op && other.terminalId === op.terminalId && other.isHalyk === op.isHalyk,
  );
}

function store(): void {
  // What is recorded by hand would look unrecorded to the next page.
  writeNotes(STORAGE_KEY, open.filter(({ cover }) => !cover).map(noteOf));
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
