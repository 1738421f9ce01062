/** A Kaspi payment or refund. One request starts it, and then the till asks every second for its state. */
import type { KaspiAnswer, TerminalResult } from '../../../../../records/terminal.ts';
import { pause } from '../../../../lib/pause.ts';
import { _terminalAlert, endToasts, showToast } from '../../pos-core/index.ts';
import { quotedBankName } from '../../pos-payment/index.ts';
import { askAboutEarlierAttempt } from '../memory/ask-about-earlier.ts';
import { offerUnclaimedOperation, unknownOutcomeText } from '../memory/late-success.ts';
import {
  closeAttempt,
  markAttemptTold,
  saveBeforeSending,
  saveOpenAttempt,
} from '../memory/open-attempts.ts';
import { isRefund, mayBeSameCustomer, type Operation, type TerminalAttempt } from '../operation.ts';
import { runOperation } from '../run-operation.ts';
import { logOperation, trackOperationFailure } from '../telemetry.ts';
import { _isDesktopTerminal } from '../terminals.ts';
import { type CashierChoice, type DecisionOptions, waitTerminalUserAction } from '../windows/decision.ts';
import { hideTerminalWaitModal, setCancelButton, updateTerminalStatus } from '../windows/wait.ts';
import { attemptsToRepeat, settleEarlierAttempts, watchKaspiAttempt } from './earlier-attempts.ts';
import {
  askProcessState,
  isFinalState,
  kaspiSuccessResult,
  refreshProcessState,
  requestKaspi,
} from './request.ts';
import {
  _isTokenExpiredResp,
  _terminalApiErrorText,
  _terminalNetErrorText,
  cancelOnTerminalText,
  SUBSTATUS_LABELS,
} from './texts.ts';

const POLL_MS = 1000;
/** The terminal waits three minutes for the customer's scan, and one more minute for the confirmation. */
const MAX_POLLS = 240;
const BUSY_CODE = 107;
/** The terminal says that it has not started the operation. 104: nothing of the payment is left to refund. */
const NOT_STARTED_CODES = [100, 104, 106, BUSY_CODE, 108];

export function runKaspiOperation(op: Operation): Promise<TerminalResult> {
  const flow = async () =>
    (await settleEarlierAttempts(op)) ?? (await offerUnclaimedOperation(op)) ?? performKaspiOperation(op);
  return runOperation(op, flow, () => void watchKaspiAttempt(op));
}

async function performKaspiOperation(op: Operation): Promise<TerminalResult> {
  const { terminal, operation, amount } = op;
  // No cancel before the terminal has named the `processId`: without it the till can't ask for the result.
  setCancelButton(false);
  saveBeforeSending(op);
  const params = isRefund(op)
    ? { amount, method: op.fallbackMethod, transactionId: op.refundRrn }
    : { amount };
  const answer = await requestKaspi(terminal, operation, params);
  op.number = answer.error ? '' : String(answer.processId || answer.data?.processId || '');
  if (!op.number) return handleStartFailure(op, answer);
  // Remove the notice that asks the cashier to cancel on the terminal. It was about an earlier operation.
  // From now on the cashier would cancel the new one.
  endToasts(`terminal-${op.terminalId}`);
  saveOpenAttempt(op);
  for (const earlier of attemptsToRepeat(op)) if (!earlier.number) closeAttempt(earlier);

  const state = await pollTerminalStatus(op);
  op.stage = 'after';
  if (!state) {
    const text = cancelOnTerminalText(op.operation, quotedBankName(op.terminal.account_id));
    showToast(text, 'warning', 8000, `terminal-${op.terminalId}`);
    return { cancelled: true };
  }
  if (state.status === 'success') return kaspiSuccessResult(op, state);
  const isDeclined = state.status === 'fail';
  const error = state.message || (isDeclined ? 'Оплата отклонена' : 'Неизвестный статус');
  logOperation(op, state.status, error);
  trackOperationFailure(op, 'poll', { status: state.status, error });
  if (!isDeclined)
    return askAboutUnclearOutcome(op, { error, status: 'unknown', checkStatus: () => checkStatus(op) });
  markNoMoneyMoved(op);
  return waitTerminalUserAction(op, { error, status: 'fail', mayRecordByHand: false });
}

function markNoMoneyMoved(op: Operation): void {
  op.unknownOutcome = false;
  closeAttempt(op);
}

/**
 * The window always warns that money may have moved, even after a clear refusal. A needless warning costs a
 * look at the terminal. A missing one may cost the customer a second payment.
 */
function handleStartFailure(op: Operation, answer: KaspiAnswer): Promise<TerminalResult> {
  const { error } = answer;
  const isRefused = error
    ? /\bconnect E[A-Z]+/.test(error)
    : NOT_STARTED_CODES.includes(Number(answer.statusCode)) || _isTokenExpiredResp(answer);
  // Only a refusal that came through the host is certain. A browser repeats a request by itself when its
  // connection breaks, so the terminal may have accepted the first request and refused only the second.
  const isCertain = isRefused && _isDesktopTerminal();
  if (isCertain) markNoMoneyMoved(op);
  const text = error
    ? _terminalNetErrorText(String(error), op.terminal, op.operation)
    : _terminalApiErrorText(answer) || 'Терминал не вернул processId';
  logOperation(op, 'NOT_STARTED', error ?? JSON.stringify(answer).slice(0, 200));
  trackOperationFailure(op, error ? 'start' : 'no_process_id', { error: error || text });
  const isBusy = isCertain && Number(answer.statusCode) === BUSY_CODE;
  const running = isBusy ? attemptsToRepeat(op).find((earlier) => mayBeSameCustomer(earlier, op)) : undefined;
  return askAboutUnclearOutcome(op, { error: text }, running);
}

/** `running` is an earlier operation that the terminal still shows to the customer. */
async function askAboutUnclearOutcome(
  op: Operation,
  question: DecisionOptions,
  running?: TerminalAttempt,
): Promise<TerminalResult> {
  const decision = { ...question, ambiguous: true };
  const choice = await (running
    ? askAboutEarlierAttempt(op, running, decision)
    : waitTerminalUserAction(op, decision));
  // The terminal may have refused to start because an earlier operation is still running. So the cashier's
  // choice counts for the earlier ones, too.
  if (!op.number) for (const earlier of attemptsToRepeat(op)) earlier.hasConsent = choice.retry;
  return choice;
}

async function checkStatus(op: Operation): Promise<CashierChoice> {
  const state = await refreshProcessState(op.terminal, op.number);
  if (state.status === 'success') return kaspiSuccessResult(op, state);
  if (state.status === 'fail') {
    markNoMoneyMoved(op);
    return { cancelled: true };
  }
  // The till does not wait until this message is read. The customer may pay meanwhile, and the cashier must
  // hear of that immediately.
  _terminalAlert(
    `Деньги могли уже ${isRefund(op) ? 'вернуться клиенту' : 'списаться'}. ${unknownOutcomeText(op)}`,
  ).then(() => markAttemptTold(op));
  return { cancelled: true, recheck: true };
}

/**
 * Returns null when the cashier has stopped waiting. If the till has already asked for the state by then, a
 * final answer still counts.
 */
async function pollTerminalStatus(op: Operation): Promise<KaspiAnswer | null> {
  const cancel = Promise.withResolvers<void>();
  let isTerminalAnswering = true;
  op.onCancel = () => {
    op.cancelRequested = true;
    cancel.resolve();
    // If the terminal does not answer, the window stays open until the question about the result follows.
    if (isTerminalAnswering) hideTerminalWaitModal();
    else setCancelButton(false);
  };
  setCancelButton(true);
  let failures = 0;
  let lastSubStatus: string | undefined;
  for (let polls = 0; polls < MAX_POLLS && !op.cancelRequested; polls++) {
    const state = await askProcessState(op.terminal, 'status', op.number);
    if (isFinalState(state) || state.status === 'unknown') return state;
    isTerminalAnswering = Boolean(state.status);
    if (state.error) {
      // The terminal already has the request, so a short network failure must not end the wait.
      if (++failures === 1 || failures % 10 === 0) logOperation(op, 'no answer', failures, state.error);
      updateTerminalStatus('Нет связи с терминалом, ждём ответа…');
    } else {
      failures = 0;
      if (state.subStatus !== lastSubStatus) logOperation(op, state.subStatus);
      lastSubStatus = state.subStatus;
      updateTerminalStatus(
        SUBSTATUS_LABELS.get(lastSubStatus ?? '') || lastSubStatus || state.status || 'Ожидание...',
      );
    }
    await Promise.race([pause(POLL_MS), cancel.promise]);
  }
  if (!op.cancelRequested) return { status: 'unknown', message: 'Таймаут ожидания' };
  // If the terminal did not answer the last request, the customer may have paid since then. So the result is
  // unknown.
  return isTerminalAnswering
    ? null
    : { status: 'unknown', message: 'Терминал не сообщил, чем закончилась операция.' };
}
