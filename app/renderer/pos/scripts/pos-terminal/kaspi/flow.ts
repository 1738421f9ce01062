/** A Kaspi payment or refund: started by one request, then asked about every second. */
import type { KaspiAnswer, TerminalResult } from '../../../../../records/terminal.ts';
import { pause } from '../../../../lib/pause.ts';
import { _terminalAlert, endToasts, showToast } from '../../pos-core/index.ts';
import { bankOf } from '../../pos-payment/index.ts';
import { _isDesktopTerminal } from '../list.ts';
import { offerUnclaimed, unknownEndText } from '../memory/found.ts';
import { closeAttempt, keepOpen, keepSent, keepTold } from '../memory/open.ts';
import { askAboutEarlier } from '../memory/question.ts';
import { type Attempt, isRefund, mayBeSameCustomer, type Operation } from '../operation.ts';
import { runOperation } from '../run.ts';
import { log, trackFailure } from '../telemetry.ts';
import { type Choice, type Decision, waitTerminalUserAction } from '../windows/decision.ts';
import { hideTerminalWaitModal, setCancelButton, updateTerminalStatus } from '../windows/wait.ts';
import { repeatedBy, settleEarlier, watchLeftOpen } from './left-open.ts';
import { actualize, askProcess, isFinal, kaspiSuccess, terminalRequest } from './request.ts';
import {
  _isTokenExpiredResp,
  _terminalApiErrorText,
  _terminalNetErrorText,
  SUBSTATUS_LABELS,
  stillStandingText,
} from './texts.ts';

const POLL_MS = 1000;
/** The terminal waits three minutes for a scan, and one more for its confirmation. */
const MOST_POLLS = 240;
const BUSY = 107;
/** 104: of this payment nothing is left to give back. */
const NOT_STARTED = [100, 104, 106, BUSY, 108];

export function kaspiOperation(op: Operation): Promise<TerminalResult> {
  const flow = async () => {
    setCancelButton(false);
    return (await settleEarlier(op)) ?? (await offerUnclaimed(op)) ?? start(op);
  };
  return runOperation(op, flow, () => void watchLeftOpen(op));
}

async function start(op: Operation): Promise<TerminalResult> {
  const { terminal, operation, amount } = op;
  // Until the process is known there is nothing that could be left, or asked about later.
  setCancelButton(false);
  keepSent(op);
  const params = isRefund(op)
    ? { amount, method: op.fallbackMethod, transactionId: op.refundRrn }
    : { amount };
  const answer = await terminalRequest(terminal, operation, params);
  op.number = answer.error ? '' : String(answer.processId || answer.data?.processId || '');
  if (!op.number) return notStarted(op, answer);
  // She would cancel this one there. Until now the one before may stand on it.
  endToasts(`terminal-${op.terminalId}`);
  keepOpen(op);
  for (const earlier of repeatedBy(op)) if (!earlier.number) closeAttempt(earlier);

  const state = await pollTerminalStatus(op);
  op.stage = 'after';
  if (!state) {
    const text = stillStandingText(op.operation, bankOf(op.terminal.account_id));
    showToast(text, 'warning', 8000, `terminal-${op.terminalId}`);
    return { cancelled: true };
  }
  if (state.status === 'success') return kaspiSuccess(op, state);
  const isDeclined = state.status === 'fail';
  const error = state.message || (isDeclined ? 'Оплата отклонена' : 'Неизвестный статус');
  log(op, state.status, error);
  trackFailure(op, 'poll', { status: state.status, error });
  if (!isDeclined) return unclear(op, { error, status: 'unknown', checkStatus: () => checkStatus(op) });
  nothingMoved(op);
  return waitTerminalUserAction(op, { error, status: 'fail', mayRecordByHand: false });
}

function nothingMoved(op: Operation): void {
  op.unknownOutcome = false;
  closeAttempt(op);
}

/** The window is the unclear one even after a plain refusal: a false alarm costs a look, a missed one a charge. */
function notStarted(op: Operation, answer: KaspiAnswer): Promise<TerminalResult> {
  const { error } = answer;
  const isRefused = error
    ? /\bconnect E[A-Z]+/.test(error)
    : NOT_STARTED.includes(Number(answer.statusCode)) || _isTokenExpiredResp(answer);
  // A browser repeats a request by itself when its connection breaks: the refusal may be the second one's.
  const isCertain = isRefused && _isDesktopTerminal();
  if (isCertain) nothingMoved(op);
  const text = error
    ? _terminalNetErrorText(String(error), op.terminal, op.operation)
    : _terminalApiErrorText(answer) || 'Терминал не вернул processId';
  log(op, 'NOT_STARTED', error ?? JSON.stringify(answer).slice(0, 200));
  trackFailure(op, error ? 'start' : 'no_process_id', { error: error || text });
  const isBusy = isCertain && Number(answer.statusCode) === BUSY;
  const running = isBusy ? repeatedBy(op).find((earlier) => mayBeSameCustomer(earlier, op)) : undefined;
  return unclear(op, { error: text }, running);
}

/** `running` is the one that the customer sees on the terminal, where that is not this one. */
async function unclear(op: Operation, question: Decision, running?: Attempt): Promise<TerminalResult> {
  const decision = { ...question, ambiguous: true };
  const choice = await (running
    ? askAboutEarlier(op, running, decision)
    : waitTerminalUserAction(op, decision));
  // A start that is turned away may be so for the sake of the one before: her last word holds for both.
  if (!op.number) for (const earlier of repeatedBy(op)) earlier.hasConsent = choice.retry;
  return choice;
}

async function checkStatus(op: Operation): Promise<Choice> {
  const state = await actualize(op.terminal, op.number);
  if (state.status === 'success') return kaspiSuccess(op, state);
  if (state.status === 'fail') {
    nothingMoved(op);
    return { cancelled: true };
  }
  // Nobody waits for it: the customer may pay while she reads, and she must hear of that at once.
  _terminalAlert(
    `Деньги могли уже ${isRefund(op) ? 'вернуться клиенту' : 'списаться'}. ${unknownEndText(op)}`,
  ).then(() => keepTold(op));
  return { cancelled: true, recheck: true };
}

/** Null when the cashier has stopped waiting. A final answer that was under way by then still counts. */
async function pollTerminalStatus(op: Operation): Promise<KaspiAnswer | null> {
  const cancel = Promise.withResolvers<void>();
  let isHeard = true;
  op.onCancel = () => {
    op.cancelRequested = true;
    cancel.resolve();
    // A question follows.
    if (isHeard) hideTerminalWaitModal();
    else setCancelButton(false);
  };
  setCancelButton(true);
  let failures = 0;
  let step: string | undefined;
  for (let polls = 0; polls < MOST_POLLS && !op.cancelRequested; polls++) {
    const state = await askProcess(op.terminal, 'status', op.number);
    if (isFinal(state) || state.status === 'unknown') return state;
    isHeard = Boolean(state.status);
    if (state.error) {
      // The request is on the terminal already: a hitch of the network must not end it.
      if (++failures === 1 || failures % 10 === 0) log(op, 'no answer', failures, state.error);
      updateTerminalStatus('Нет связи с терминалом, ждём ответа…');
    } else {
      failures = 0;
      if (state.subStatus !== step) log(op, state.subStatus);
      step = state.subStatus;
      updateTerminalStatus(SUBSTATUS_LABELS.get(step ?? '') || step || state.status || 'Ожидание...');
    }
    await Promise.race([pause(POLL_MS), cancel.promise]);
  }
  if (!op.cancelRequested) return { status: 'unknown', message: 'Таймаут ожидания' };
  // The customer may have paid since the terminal was last heard of.
  return isHeard ? null : { status: 'unknown', message: 'Терминал не сообщил, чем закончилась операция.' };
}
