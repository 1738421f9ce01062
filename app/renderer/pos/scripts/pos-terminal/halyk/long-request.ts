/** The one request that moves money. It is answered when the customer is done, perhaps after the cashier has left. */
import { showToast } from '../../pos-core/index.ts';
import { foundLate } from '../memory/found.ts';
import { closeAttempt, keepOpen, keepSent } from '../memory/open.ts';
import { isRefund, type Operation } from '../operation.ts';
import { log, track } from '../telemetry.ts';
import { decideForCashier } from '../windows/decision.ts';
import { setCancelButton, updateTerminalStatus } from '../windows/wait.ts';
import { _halykPaid, _halykSuccess, _halykUncertain, type HalykAnswer, isForeign, text } from './answer.ts';
import { _halykCall, type Call } from './call.ts';
import { foundIn, lookAt } from './left-open.ts';

/** So long the terminal gets to answer a cancel before the wait can be closed. */
const CANCELLING_MS = 8000;
export const ABANDONED = 'ABANDONED';

export interface HalykOperation extends Operation {
  /** The long request's answer that came after the wait had ended, until somebody takes it. */
  late?: HalykAnswer;
}

let _halykInFlight: Promise<unknown> | null = null;

/** Settles when the unanswered request has ended and its answer has been dealt with. */
export const requestInFlight = () => _halykInFlight;

export async function _halykLongRequest(op: HalykOperation, data: object): Promise<Call> {
  keepSent(op);
  const wait = Promise.withResolvers<Call>();
  op.onCancel = () => (op.cancelRequested ? wait.resolve({ error: ABANDONED }) : cancelOnTerminal(op));
  _halykInFlight = _halykCall(op.terminal, isRefund(op) ? 'refund' : 'purchase', data).then((call) => {
    _halykInFlight = null;
    const own: Call = call.d && isForeign(call.d, op) ? { error: 'BAD_RESPONSE: another operation' } : call;
    if (op.stage === 'request') wait.resolve(own);
    else if (own.d) _halykLateAnswer(op, own.d);
  });
  const call = await wait.promise;
  op.stage = 'after';
  op.onCancel = () => {};
  setCancelButton(false);
  return call;
}

/** The terminal stops only while it waits for a card, so the request's own answer still decides. */
async function cancelOnTerminal(op: Operation): Promise<void> {
  op.cancelRequested = true;
  updateTerminalStatus('Отменяем на терминале…');
  setCancelButton(false, 'Закрыть ожидание');
  setTimeout(() => op.stage === 'request' && setCancelButton(true), CANCELLING_MS);
  log(op, `CANCEL ip=${op.terminal.ip_address}`);
  const { error } = await _halykCall(op.terminal, 'cancel');
  if (error) log(op, 'CANCEL_ERR', error);
  if (op.stage !== 'request') return;
  updateTerminalStatus(
    error
      ? 'С кассы отменить не удалось — нажмите красную кнопку на терминале'
      : 'Отмена отправлена, ждём ответ терминала…',
  );
}

export function _halykLateAnswer(op: HalykOperation, d: HalykAnswer): void {
  log(op, 'LATE', d.result, d.msg, `finished=${Boolean(op.finished)}`);
  op.late = undefined;
  if (op.finished) afterTheEnd(op, d);
  else if (_halykPaid(d) && decideForCashier(_halykSuccess(d, op))) {
    track(op, 'recovered', { via: 'late' });
    showToast(`Терминал ответил: ${isRefund(op) ? 'возврат прошёл' : 'оплата прошла'}`);
  } else op.late = d;
}

function afterTheEnd(op: Operation, d: HalykAnswer): void {
  const bill = isRefund(op) ? '' : text(d.billNumber);
  if (_halykPaid(d)) foundLate(op, foundIn(d, op));
  else if (bill && !op.isAccounted && !op.cover) {
    keepOpen(Object.assign(op, { bill }));
    lookAt(op);
  } else if (!_halykUncertain(d)) closeAttempt(op);
}
