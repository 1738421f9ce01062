/**
 * The request that moves the money. The terminal answers it only when the customer has finished, perhaps
 * after the cashier has closed the wait window.
 */
import { showToast } from '../../pos-core/index.ts';
import { handleLateSuccess } from '../memory/late-success.ts';
import { closeAttempt, saveBeforeSending, saveOpenAttempt } from '../memory/open-attempts.ts';
import { isRefund, type Operation } from '../operation.ts';
import { logOperation, trackOperation } from '../telemetry.ts';
import { closeDecisionWindow } from '../windows/decision.ts';
import { setCancelButton, updateTerminalStatus } from '../windows/wait.ts';
import {
  _halykPaid,
  _halykSuccess,
  _halykUncertain,
  asText,
  type HalykAnswer,
  isOfOtherOperation,
} from './answer.ts';
import { _halykCall, type HalykReply } from './call.ts';
import { checkHalykAttempt, toLateSuccess } from './earlier-attempts.ts';

/**
 * In milliseconds. If a cancel has not ended the operation in this time, the cashier can close the wait
 * window.
 */
const CANCEL_ANSWER_MS = 8000;
export const ABANDONED = 'ABANDONED';

export interface HalykOperation extends Operation {
  /** An answer to the long request that came after the wait had ended, and that was not used yet. */
  lateAnswer?: HalykAnswer;
}

let _halykInFlight: Promise<unknown> | null = null;

/** Null when no request is running. The promise settles when the answer has come and was processed. */
export const requestInFlight = () => _halykInFlight;

export async function _halykLongRequest(op: HalykOperation, data: object): Promise<HalykReply> {
  saveBeforeSending(op);
  const wait = Promise.withResolvers<HalykReply>();
  op.onCancel = () => (op.cancelRequested ? wait.resolve({ error: ABANDONED }) : cancelOnTerminal(op));
  _halykInFlight = _halykCall(op.terminal, isRefund(op) ? 'refund' : 'purchase', data).then((call) => {
    _halykInFlight = null;
    const ownReply: HalykReply =
      call.d && isOfOtherOperation(call.d, op) ? { error: 'BAD_RESPONSE: another operation' } : call;
    if (op.stage === 'request') wait.resolve(ownReply);
    else if (ownReply.d) _halykLateAnswer(op, ownReply.d);
  });
  const call = await wait.promise;
  op.stage = 'after';
  op.onCancel = () => {};
  setCancelButton(false);
  return call;
}

/**
 * The terminal can be stopped only while it waits for a card. So the till still waits for the answer to the
 * payment or refund itself.
 */
async function cancelOnTerminal(op: Operation): Promise<void> {
  op.cancelRequested = true;
  updateTerminalStatus('Отменяем на терминале…');
  setCancelButton(false, 'Закрыть ожидание');
  setTimeout(() => op.stage === 'request' && setCancelButton(true), CANCEL_ANSWER_MS);
  logOperation(op, `CANCEL ip=${op.terminal.ip_address}`);
  const { error } = await _halykCall(op.terminal, 'cancel');
  if (error) logOperation(op, 'CANCEL_ERR', error);
  if (op.stage !== 'request') return;
  updateTerminalStatus(
    error
      ? 'С кассы отменить не удалось — нажмите красную кнопку на терминале'
      : 'Отмена отправлена, ждём ответ терминала…',
  );
}

export function _halykLateAnswer(op: HalykOperation, d: HalykAnswer): void {
  logOperation(op, 'LATE', d.result, d.msg, `finished=${Boolean(op.finished)}`);
  op.lateAnswer = undefined;
  if (op.finished) handleAnswerAfterEnd(op, d);
  else if (_halykPaid(d) && closeDecisionWindow(_halykSuccess(d, op))) {
    trackOperation(op, 'recovered', { via: 'late' });
    showToast(`Терминал ответил: ${isRefund(op) ? 'возврат прошёл' : 'оплата прошла'}`);
  } else op.lateAnswer = d;
}

function handleAnswerAfterEnd(op: Operation, d: HalykAnswer): void {
  const bill = isRefund(op) ? '' : asText(d.billNumber);
  if (_halykPaid(d)) handleLateSuccess(op, toLateSuccess(d, op));
  else if (bill && !op.isAccounted && !op.manualRecord) {
    saveOpenAttempt(Object.assign(op, { bill }));
    checkHalykAttempt(op);
  } else if (!_halykUncertain(d)) closeAttempt(op);
}
