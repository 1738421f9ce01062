/** A Kaspi terminal is never told of a cancel, so the customer can still pay what the cashier has left. */
import type { KaspiAnswer, TerminalRecord, TerminalResult } from '../../../../../records/terminal.ts';
import { pause } from '../../../../lib/pause.ts';
import { tenge } from '../../../lib/amounts.ts';
import { showToast } from '../../pos-core/index.ts';
import { bankOf } from '../../pos-payment/index.ts';
import { _terminalById } from '../list.ts';
import { type Found, foundBefore, foundLate, isExpired, tell, unknownEndText } from '../memory/found.ts';
import { closeAttempt, isLeftOpen, isStillNoted, keepTold, openBefore } from '../memory/open.ts';
import { askAboutEarlier } from '../memory/question.ts';
import { recall } from '../memory/unclaimed.ts';
import {
  type Attempt,
  isRefund,
  isYoung,
  mayBeSameCustomer,
  type Operation,
  RUNNING_MS,
} from '../operation.ts';
import { setCancelButton, showTerminalWaitModal } from '../windows/wait.ts';
import { actualize, askProcess, isFinal, kaspiSuccess } from './request.ts';
import { STILL_BUSY } from './texts.ts';

const WATCH_EVERY_MS = 2000;
const NOT_FOUND = 101;

async function askAbout(terminal: TerminalRecord, { number }: Attempt): Promise<KaspiAnswer> {
  if (!number) return {};
  const state = await askProcess(terminal, 'status', number);
  return state.status === 'unknown' ? actualize(terminal, number) : state;
}

const foundIn = (attempt: Attempt, state: KaspiAnswer): Found => ({
  result: kaspiSuccess(attempt, state),
  text: '',
});

/** The other tab, if there is one, hears of it in these seconds and records its sale. */
async function isNobodyElses(attempt: Attempt): Promise<boolean> {
  await pause(2 * WATCH_EVERY_MS);
  // One that a record by hand stands for is not noted.
  return Boolean(attempt.cover) || isStillNoted(attempt);
}

/** Goes on asking, without a window. Later the next operation there asks. */
export async function watchLeftOpen(op: Attempt & Partial<Operation>): Promise<void> {
  const end = performance.now() + RUNNING_MS;
  // Whoever has pressed "Отменить" was told at once.
  let isTold = Boolean(op.terminal);
  while (op.number && isLeftOpen(op) && performance.now() < end) {
    await pause(WATCH_EVERY_MS);
    const terminal = op.terminal ?? _terminalById(op.terminalId);
    const state = terminal && isLeftOpen(op) ? await askAbout(terminal, op) : {};
    if (state.status === 'wait' && !isTold) {
      isTold = true;
      const what = `${isRefund(op) ? 'возврат' : 'оплата'} ${tenge(op.amount)}`;
      const text = `На терминале${bankOf(terminal?.account_id)} ещё стоит ${what}. Если это уже не нужно, отмените там же`;
      showToast(text, 'warning', 15_000, `terminal-${op.terminalId}`);
    }
    if (state.status === 'success' && (op.terminal || (await isNobodyElses(op)))) {
      foundLate(op, foundIn(op, state));
    } else if (isFinal(state)) closeAttempt(op);
  }
}

/** Null when the operation may be sent; else how it ends. */
export async function settleEarlier(op: Operation): Promise<TerminalResult | null> {
  const unknown: Attempt[] = [];
  const running: Attempt[] = [];
  for (const earlier of openBefore(op)) {
    setCancelButton(false);
    const state = await askAbout(op.terminal, earlier);
    if (state.status === 'success') await foundBefore(op, earlier, foundIn(earlier, state));
    else if (state.status === 'fail') closeAttempt(earlier);
    // After a power cut a terminal may say so for ever, though it is free. A busy one refuses by itself.
    else if (state.status === 'wait' && isYoung(earlier)) running.push(earlier);
    else {
      if (Number(state.statusCode) === NOT_FOUND) earlier.number = '';
      unknown.push(earlier);
    }
  }
  if (op.cancelRequested) return { cancelled: true };
  const inTheWay = running.find((earlier) => mayBeSameCustomer(earlier, op)) ?? running[0];
  if (inTheWay) return askAboutEarlier(op, inTheWay, { error: STILL_BUSY, mayRecordByHand: false });
  for (const earlier of unknown) {
    const result = isLeftOpen(earlier) ? await warnOf(op, earlier) : null;
    if (result) return result;
    // A refund of another receipt waits for that receipt, a payment for one that may be held.
    if (!earlier.number && (earlier.isQuiet || isExpired(earlier))) closeAttempt(earlier);
  }
  return null;
}

/** Those that the cashier has agreed to repeat. */
export const repeatedBy = (op: Operation) => openBefore(op).filter(({ hasConsent }) => hasConsent);

async function warnOf(op: Operation, earlier: Attempt): Promise<TerminalResult | null> {
  if (earlier.isQuiet || earlier.hasConsent) return null;
  if (!mayBeSameCustomer(earlier, op) || recall(op)) {
    if (!earlier.isTold) await tell(op, unknownEndText(earlier));
    keepTold(earlier);
    return null;
  }
  const choice = await askAboutEarlier(op, earlier, { status: 'unknown', ambiguous: true, mayRepeat: true });
  keepTold(earlier);
  if (!choice.retry) return choice;
  earlier.hasConsent = true;
  showTerminalWaitModal(op);
  // The customer may have paid it while she stood there.
  return settleEarlier(op);
}
