/**
 * A Halyk payment or refund: first the checks, then one long request, then its answer. If the answer is lost,
 * the till looks for the result.
 */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { showToast } from '../../pos-core/index.ts';
import { closeAttempt, earlierAttempts, isAttemptOpen, saveOpenAttempt } from '../memory/open-attempts.ts';
import { isRefund, type Operation } from '../operation.ts';
import { runOperation } from '../run-operation.ts';
import { logOperation, trackOperationFailure } from '../telemetry.ts';
import { askForRefundByHand, REFUNDED_BY_HAND_LABEL, waitTerminalUserAction } from '../windows/decision.ts';
import { updateTerminalStatus } from '../windows/wait.ts';
import {
  _halykPaid,
  _halykSuccess,
  _halykUncertain,
  _halykUniqueId,
  asText,
  type HalykAnswer,
} from './answer.ts';
import { _halykBeforeOperation } from './before-operation.ts';
import { _halykCall } from './call.ts';
import { checkHalykAttemptLater } from './earlier-attempts.ts';
import { _halykLateAnswer, _halykLongRequest, ABANDONED, type HalykOperation } from './long-request.ts';
import { _halykRefundRequest, type PaidSale } from './refund-plan.ts';
import { _halykQrOutcome, _halykResolveUnknown } from './resolve-unknown.ts';
import { _halykDeclineText, _halykNetErrorText } from './texts.ts';

export function _halykPayment(op: Operation): Promise<TerminalResult> {
  return _halykRun(op, () => {
    // Runs only once the checks have let the operation go on. The number must be set before the
    // request is sent, because a later look at the terminal compares it with the `uniqueId` of the
    // last operation.
    op.number = _halykUniqueId();
    return { amount: String(op.amount), uniqueId: op.number, printFirstReceipt: true };
  });
}

export async function _halykRefund(op: Operation, sale?: PaidSale): Promise<TerminalResult> {
  const plan = _halykRefundRequest(op.amount, op.fallbackMethod, op.refundRrn, sale);
  // A plan holds either the request's data or, in `manual`, the reason why the till cannot send
  // it. In the second case nothing goes to the terminal, and the checks are skipped as well.
  if ('data' in plan) return _halykRun(op, () => plan.data);
  trackOperationFailure(op, 'manual_only', { status: 'fail', error: plan.manual });
  const question =
    `Этот чек касса не может вернуть через терминал Halyk сама: ${plan.manual}. Сделайте возврат на самом терминале, ` +
    `затем нажмите «${REFUNDED_BY_HAND_LABEL}» — касса запишет возврат без обращения к терминалу.`;
  return askForRefundByHand(question);
}

function _halykRun(op: HalykOperation, request: () => object): Promise<TerminalResult> {
  // Any result from the checks ends the operation here, and `request()` is then not called. Only
  // null leads on to sending.
  const flow = async () => (await _halykBeforeOperation(op)) ?? sendOperation(op, request());
  return runOperation(op, flow, () => {
    // The unused answer goes first: a clear decline may close the attempt, and
    // `checkHalykAttemptLater` then returns at once.
    if (op.lateAnswer) _halykLateAnswer(op, op.lateAnswer);
    checkHalykAttemptLater(op);
  });
}

async function sendOperation(op: HalykOperation, data: object): Promise<TerminalResult> {
  updateTerminalStatus(isRefund(op) ? 'Выполнение возврата на терминале…' : 'Ожидание оплаты на терминале…');
  // Must come before the request, since the terminal may replace its last operation while the till
  // is still waiting.
  const restoreEarlierAttempts = detachEarlierAttempts(op);
  const call = await _halykLongRequest(op, data);
  const result = await (call.d ? handleAnswer(op, call.d) : handleNoAnswer(op, call));
  // `markNoMoneyMoved` clears `unknownOutcome`, so a clear decline or an undelivered request gives
  // the earlier attempts their baselines back. After a success or an unknown end they stay
  // detached, because the terminal's last operation may now be this one.
  if (!result.success && !op.unknownOutcome) restoreEarlierAttempts();
  return result;
}

/**
 * From now on the terminal's last operation may be the new one. So earlier attempts lose their baseline, and
 * only their number can identify them. The returned function undoes this, for the case that the terminal
 * refuses the new operation, perhaps because an earlier one is still running.
 */
function detachEarlierAttempts(op: Operation): () => void {
  // Copied before the loop below overwrites the fields. `hasConsent` is not in the copy, so
  // consent is used up by sending, even if the terminal refuses.
  const earlier = earlierAttempts(op).map((attempt) => ({
    attempt,
    baseline: attempt.baseline,
    isQuiet: attempt.isQuiet,
  }));
  for (const { attempt } of earlier) {
    // Consent given for one operation turns into `isQuiet`, so the cashier is not asked about the
    // same attempt again.
    saveOpenAttempt(
      Object.assign(attempt, {
        baseline: null,
        isQuiet: attempt.isQuiet || attempt.hasConsent,
        hasConsent: false,
      }),
    );
  }
  return () => {
    // An attempt closed in the meantime is skipped, as saving it would open it again.
    for (const { attempt, ...before } of earlier)
      if (isAttemptOpen(attempt)) saveOpenAttempt(Object.assign(attempt, before));
  };
}

async function handleAnswer(op: HalykOperation, d: HalykAnswer): Promise<TerminalResult> {
  // Payment is tested before the cancel: if the customer was faster than the cashier, the sale
  // counts and she only sees a warning.
  if (_halykPaid(d)) {
    if (op.cancelRequested && !isRefund(op))
      showToast('Отмена не успела — оплата на терминале прошла', 'warning');
    // Only reported, the payment still succeeds. Without this number a later check cannot tell two
    // similar payments apart.
    if (!asText(d.tagRRN) && !isRefund(op)) trackOperationFailure(op, 'no_rrn');
    logOperation(op, 'SUCCESS', d.channel, asText(d.tagRRN) || '-', op.number);
    return _halykSuccess(d, op);
  }
  // Comes before the decline is handled, because an answer that is not paid may still belong to a
  // QR bill with a result of its own.
  const billResult = await _halykQrOutcome(op, d);
  if (billResult) return billResult;
  const ambiguous = _halykUncertain(d);
  if (!ambiguous) markNoMoneyMoved(op);
  // A cancel ends quietly only when the answer is clear. After an uncertain one the cashier still
  // gets the window, since money may have moved.
  if (op.cancelRequested && !ambiguous) {
    logOperation(op, 'CANCELLED', d.msg);
    return { cancelled: true };
  }
  logOperation(op, 'DECLINED', d.result, d.msg, d.status);
  const status = ambiguous ? 'unknown' : 'fail';
  // The first text that is not empty is reported: with an empty `msg` and the status `Declined`,
  // that is `Declined`.
  trackOperationFailure(op, 'declined', {
    status,
    error: asText(d.msg) || asText(d.status) || asText(d.result),
  });
  return waitTerminalUserAction(op, { error: _halykDeclineText(d, op.operation), status, ambiguous });
}

async function handleNoAnswer(
  op: HalykOperation,
  call: { error: string; notDelivered?: boolean },
): Promise<TerminalResult> {
  const { error, notDelivered } = call;
  logOperation(op, 'NO_ANSWER', error, `notDelivered=${Boolean(notDelivered)}`);
  trackOperationFailure(op, notDelivered ? 'not_delivered' : 'request', {
    status: notDelivered ? 'fail' : 'unknown',
    error,
  });
  // `ABANDONED` comes from the second press of cancel, when the cashier stops waiting.
  // `cancelRequested` is already set then, so no second cancel is sent below.
  const why =
    error === ABANDONED
      ? 'Касса не дождалась ответа терминала.'
      : _halykNetErrorText(error, op.terminal, op.operation);
  // The outcome is known here, so the window opens without `ambiguous` and the terminal is not
  // asked.
  if (notDelivered) {
    markNoMoneyMoved(op);
    return waitTerminalUserAction(op, { error: why });
  }
  // The cancel stops a terminal that still waits for a card. It does not undo a finished payment.
  if (!op.cancelRequested) await _halykCall(op.terminal, 'cancel');
  // The attempt is still open at this point, as the request may have reached the terminal.
  return _halykResolveUnknown(op, why);
}

function markNoMoneyMoved(op: Operation): void {
  op.unknownOutcome = false;
  // An attempt with a QR bill stays open, because the customer may still pay that bill after the
  // terminal has answered.
  if (!op.bill) closeAttempt(op);
}
