/**
 * Finds out how earlier Kaspi attempts have ended. The till can't cancel on a Kaspi terminal, so the customer
 * can still pay after the cashier has pressed "Отменить".
 */
import type { KaspiAnswer, TerminalRecord, TerminalResult } from '../../../../../records/terminal.ts';
import { pause } from '../../../../lib/pause.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { showToast } from '../../pos-core/index.ts';
import { quotedBankName } from '../../pos-payment/index.ts';
import { askAboutEarlierAttempt } from '../memory/ask-about-earlier.ts';
import {
  handleEarlierSuccess,
  handleLateSuccess,
  isExpiredPayment,
  type LateSuccess,
  showOperationMessage,
  unknownOutcomeText,
} from '../memory/late-success.ts';
import {
  closeAttempt,
  earlierAttempts,
  isAttemptNoted,
  isAttemptOpen,
  markAttemptTold,
} from '../memory/open-attempts.ts';
import { findUnclaimed } from '../memory/unclaimed-operations.ts';
import {
  isRefund,
  MAX_OPERATION_MS,
  mayBeSameCustomer,
  mayStillRun,
  type Operation,
  type TerminalAttempt,
} from '../operation.ts';
import { _terminalById } from '../terminals.ts';
import { hideTerminalWaitModal, setCancelButton, showTerminalWaitModal } from '../windows/wait.ts';
import { askProcessState, isFinalState, kaspiSuccessResult, refreshProcessState } from './request.ts';
import { STILL_BUSY_TEXT } from './texts.ts';

const WATCH_EVERY_MS = 2000;
const NOT_FOUND_CODE = 101;

async function askAttemptState(terminal: TerminalRecord, { number }: TerminalAttempt): Promise<KaspiAnswer> {
  if (!number) return {};
  const state = await askProcessState(terminal, 'status', number);
  return state.status === 'unknown' ? refreshProcessState(terminal, number) : state;
}

const toLateSuccess = (attempt: TerminalAttempt, state: KaspiAnswer): LateSuccess => ({
  result: kaspiSuccessResult(attempt, state),
  text: '',
});

/**
 * Another tab of the browser may be waiting for this payment. It needs a few seconds to notice the success
 * and to record its sale, so the notes are read only after that.
 */
async function isUnclaimedByOtherTabs(attempt: TerminalAttempt): Promise<boolean> {
  await pause(2 * WATCH_EVERY_MS);
  // An attempt that was recorded by hand is never in the notes, so they say nothing about it.
  return Boolean(attempt.manualRecord) || isAttemptNoted(attempt);
}

/**
 * Keeps asking for the result in the background, for at most `MAX_OPERATION_MS`. After that, the next
 * operation on the terminal asks.
 */
export async function watchKaspiAttempt(op: TerminalAttempt & Partial<Operation>): Promise<void> {
  const end = performance.now() + MAX_OPERATION_MS;
  // `terminal` is set only on the page that has started the operation. That page has already warned the
  // cashier after "Отменить". A later page must still do it.
  let isTold = Boolean(op.terminal);
  while (op.number && isAttemptOpen(op) && performance.now() < end) {
    await pause(WATCH_EVERY_MS);
    const terminal = op.terminal ?? _terminalById(op.terminalId);
    const state = terminal && isAttemptOpen(op) ? await askAttemptState(terminal, op) : {};
    if (state.status === 'wait' && !isTold) {
      isTold = true;
      const what = `${isRefund(op) ? 'возврат' : 'оплата'} ${formatTenge(op.amount)}`;
      const text = `На терминале${quotedBankName(terminal?.account_id)} ещё стоит ${what}. Если это уже не нужно, отмените там же`;
      showToast(text, 'warning', 15_000, `terminal-${op.terminalId}`);
    }
    if (state.status === 'success' && (op.terminal || (await isUnclaimedByOtherTabs(op)))) {
      handleLateSuccess(op, toLateSuccess(op, state));
    } else if (isFinalState(state)) closeAttempt(op);
  }
}

/**
 * Asks about all earlier attempts at once, because each answer takes ten seconds while the bank is silent.
 * The cashier can cancel meanwhile, because nothing of the new operation was sent yet.
 */
async function askStatesUntilCancel(op: Operation): Promise<[TerminalAttempt, KaspiAnswer][]> {
  const cancel = Promise.withResolvers<[]>();
  const answers = earlierAttempts(op).map(
    async (earlier): Promise<[TerminalAttempt, KaspiAnswer]> => [
      earlier,
      await askAttemptState(op.terminal, earlier),
    ],
  );
  op.onCancel = () => {
    op.cancelRequested = true;
    hideTerminalWaitModal();
    cancel.resolve([]);
    // The customer may now pay in another way. So the cashier must still hear of an earlier success.
    for (const answer of answers)
      answer.then(([earlier, state]) => {
        if (state.status === 'success') handleLateSuccess(earlier, toLateSuccess(earlier, state));
      });
  };
  setCancelButton(true);
  const states = await Promise.race([Promise.all(answers), cancel.promise]);
  setCancelButton(false);
  return states;
}

/** Returns null when the new operation may be sent. Any other result ends it. */
export async function settleEarlierAttempts(op: Operation): Promise<TerminalResult | null> {
  const unknownAttempts: TerminalAttempt[] = [];
  const runningAttempts: TerminalAttempt[] = [];
  for (const [earlier, state] of await askStatesUntilCancel(op)) {
    // While the cashier was reading a message, the result may have become known in the background.
    if (!isAttemptOpen(earlier)) continue;
    if (state.status === 'success') await handleEarlierSuccess(op, earlier, toLateSuccess(earlier, state));
    else if (state.status === 'fail') closeAttempt(earlier);
    // After a power cut a free terminal may answer "wait" for ever, so the till believes this answer only for
    // some minutes. A terminal that is really busy refuses the new operation by itself.
    else if (state.status === 'wait' && mayStillRun(earlier)) runningAttempts.push(earlier);
    else {
      if (Number(state.statusCode) === NOT_FOUND_CODE) earlier.number = '';
      unknownAttempts.push(earlier);
    }
  }
  if (op.cancelRequested) return { cancelled: true };
  const blockingAttempt =
    runningAttempts.find((earlier) => mayBeSameCustomer(earlier, op)) ?? runningAttempts[0];
  if (blockingAttempt)
    return askAboutEarlierAttempt(op, blockingAttempt, { error: STILL_BUSY_TEXT, mayRecordByHand: false });
  // Begin with the latest, because that is what the terminal's screen shows.
  for (const earlier of unknownAttempts.reverse()) {
    const result = isAttemptOpen(earlier) ? await askAboutUnknownAttempt(op, earlier) : null;
    if (result) return result;
    // Without a number the till can't ask about the attempt any more. So a quiet attempt or an old payment is
    // dropped. Other refunds stay open for their sale, and payments for their parked receipt.
    if (!earlier.number && (earlier.isQuiet || isExpiredPayment(earlier))) closeAttempt(earlier);
  }
  return null;
}

/** The earlier attempts that the cashier has agreed to repeat. */
export const attemptsToRepeat = (op: Operation) => earlierAttempts(op).filter(({ hasConsent }) => hasConsent);

async function askAboutUnknownAttempt(
  op: Operation,
  earlier: TerminalAttempt,
): Promise<TerminalResult | null> {
  if (earlier.isQuiet || earlier.hasConsent) return null;
  if (!mayBeSameCustomer(earlier, op) || findUnclaimed(op)) {
    if (!earlier.isTold) await showOperationMessage(op, unknownOutcomeText(earlier));
    markAttemptTold(earlier);
    return null;
  }
  const choice = await askAboutEarlierAttempt(op, earlier, {
    status: 'unknown',
    ambiguous: true,
    mayRepeat: true,
  });
  markAttemptTold(earlier);
  if (!choice.retry) return choice;
  // For another attempt with this sum, the question would have the same words, and "Повторить" would seem to
  // do nothing. So the answer counts for all of them that the cashier has already been told about.
  for (const one of earlierAttempts(op)) {
    if (one.isTold && !one.isQuiet && one.amount === earlier.amount && mayBeSameCustomer(one, op))
      one.hasConsent = true;
  }
  showTerminalWaitModal(op);
  // The customer may have paid while the cashier was reading the question, so ask the terminal again.
  return settleEarlierAttempts(op);
}
