/** A Kaspi payment or refund: started by one request, then asked about every second. */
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
import { repeatedAttempts, settleEarlierAttempts, watchKaspiAttempt } from './earlier-attempts.ts';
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
/** The terminal waits three minutes for a scan, and one more for its confirmation. */
const MAX_POLLS = 240;
const BUSY_CODE = 107;
/** 104: of this payment nothing is left to give back. */
const NOT_STARTED_CODES = [100, 104, 106, BUSY_CODE, 108];

export function runKaspiOperation(op: Operation): Promise<TerminalResult> {
  const flow = async () => {
    setCancelButton(false);
    return (
      (await settleEarlierAttempts(op)) ?? (await offerUnclaimedOperation(op)) ?? performKaspiOperation(op)
    );
  };
  return runOperation(op, flow, () => void watchKaspiAttempt(op));
}

async function performKaspiOperation(op: Operation): Promise<TerminalResult> {
  const { terminal, operation, amount } = op;
  // Until the process is known there is nothing that could be left, or asked about later.
  setCancelButton(false);
  saveBeforeSending(op);
  const params = isRefund(op)
    ? { amount, method: op.fallbackMethod, transactionId: op.refundRrn }
    : { amount };
  const answer = await requestKaspi(terminal, operation, params);
  op.number = answer.error ? '' : String(answer.processId || answer.data?.processId || '');
  if (!op.number) return handleStartFailure(op, answer);
  // She would cancel this one there. Until now the one before may stand on it.
  endToasts(`terminal-${op.terminalId}`);
  saveOpenAttempt(op);
  for (const earlier of repeatedAttempts(op)) if (!earlier.number) closeAttempt(earlier);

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

/** The window is the unclear one even after a plain refusal: a false alarm costs a look, a missed one a charge. */
function handleStartFailure(op: Operation, answer: KaspiAnswer): Promise<TerminalResult> {
  const { error } = answer;
  const isRefused = error
    ? /\bconnect E[A-Z]+/.test(error)
    : NOT_STARTED_CODES.includes(Number(answer.statusCode)) || _isTokenExpiredResp(answer);
  // A browser repeats a request by itself when its connection breaks: the refusal may be the second one's.
  const isCertain = isRefused && _isDesktopTerminal();
  if (isCertain) markNoMoneyMoved(op);
  const text = error
    ? _terminalNetErrorText(String(error), op.terminal, op.operation)
    : _terminalApiErrorText(answer) || 'Терминал не вернул processId';
  logOperation(op, 'NOT_STARTED', error ?? JSON.stringify(answer).slice(0, 200));
  trackOperationFailure(op, error ? 'start' : 'no_process_id', { error: error || text });
  const isBusy = isCertain && Number(answer.statusCode) === BUSY_CODE;
  const running = isBusy ? repeatedAttempts(op).find((earlier) => mayBeSameCustomer(earlier, op)) : undefined;
  return askAboutUnclearOutcome(op, { error: text }, running);
}

/** `running` is the one that the customer sees on the terminal, where that is not this one. */
async function askAboutUnclearOutcome(
  op: Operation,
  question: DecisionOptions,
  running?: TerminalAttempt,
): Promise<TerminalResult> {
  const decision = { ...question, ambiguous: true };
  const choice = await (running
    ? askAboutEarlierAttempt(op, running, decision)
    : waitTerminalUserAction(op, decision));
  // A start that is turned away may be so for the sake of the one before: her last word holds for both.
  if (!op.number) for (const earlier of repeatedAttempts(op)) earlier.hasConsent = choice.retry;
  return choice;
}

async function checkStatus(op: Operation): Promise<CashierChoice> {
  const state = await refreshProcessState(op.terminal, op.number);
  if (state.status === 'success') return kaspiSuccessResult(op, state);
  if (state.status === 'fail') {
    markNoMoneyMoved(op);
    return { cancelled: true };
  }
  // Nobody waits for it: the customer may pay while she reads, and she must hear of that at once.
  _terminalAlert(
    `Деньги могли уже ${isRefund(op) ? 'вернуться клиенту' : 'списаться'}. ${unknownOutcomeText(op)}`,
  ).then(() => markAttemptTold(op));
  return { cancelled: true, recheck: true };
}

/** Null when the cashier has stopped waiting. A final answer that was under way by then still counts. */
async function pollTerminalStatus(op: Operation): Promise<KaspiAnswer | null> {
  const cancel = Promise.withResolvers<void>();
  let isTerminalAnswering = true;
  op.onCancel = () => {
    op.cancelRequested = true;
    cancel.resolve();
    // A question follows.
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
      // The request is on the terminal already: a hitch of the network must not end it.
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
  // The customer may have paid since the terminal was last heard of.
  return isTerminalAnswering
    ? null
    : { status: 'unknown', message: 'Терминал не сообщил, чем закончилась операция.' };
}
