/**
 * Finds the result of a request whose answer is lost or names a QR bill. First the till asks the terminal,
 * then the cashier.
 */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { _terminalDialog, showToast } from '../../pos-core/index.ts';
import { saveOpenAttempt } from '../memory/open-attempts.ts';
import { isRefund } from '../operation.ts';
import { logOperation, trackOperation, trackOperationFailure } from '../telemetry.ts';
import { type CashierChoice, waitTerminalUserAction } from '../windows/decision.ts';
import {
  hideTerminalWaitModal,
  setCancelButton,
  showTerminalWaitModal,
  updateTerminalStatus,
} from '../windows/wait.ts';
import {
  _halykFingerprint,
  _halykPaid,
  _halykSuccess,
  _halykUncertain,
  asText,
  type HalykAnswer,
  isLikelyMatch,
} from './answer.ts';
import { _halykCall } from './call.ts';
import type { HalykOperation } from './long-request.ts';
import { askQrBill } from './qr-bill.ts';
import { _halykDeclineText, _halykDescribe } from './texts.ts';

/**
 * What the terminal says about its last operation:
 * - "paid", "failed", "pending": it is this operation, with this result.
 * - "maybe": it is probably this operation, but the number that would prove it is missing.
 * - "same": it is still the operation before this one. "other": it is a different one.
 * - "unsure": the till can't tell it from an earlier operation.
 * - "unknown": the terminal did not answer.
 */
type HalykProbe =
  | {
      state: 'paid' | 'failed' | 'pending' | 'maybe' | 'same' | 'other' | 'unsure';
      d: HalykAnswer;
      isLate?: true;
    }
  | { state: 'unknown'; d?: undefined };

const stateOfOwnAnswer = (d: HalykAnswer) =>
  _halykPaid(d) ? 'paid' : _halykUncertain(d) ? 'pending' : 'failed';

function takeLateAnswer(op: HalykOperation): HalykProbe | undefined {
  const d = op.lateAnswer;
  op.lateAnswer = undefined;
  return d && { state: stateOfOwnAnswer(d), d, isLate: true };
}

/** Asks for the terminal's last operation. If the lost answer comes meanwhile, the till uses that instead. */
async function _halykProbeLast(op: HalykOperation): Promise<HalykProbe> {
  if (op.lateAnswer) return takeLateAnswer(op)!;
  const { d, error } = await _halykCall(op.terminal, 'preResp');
  if (error) logOperation(op, 'preResp ERR', error);
  return takeLateAnswer(op) ?? (d ? { state: probeState(op, d), d } : { state: 'unknown' });
}

function probeState(op: HalykOperation, d: HalykAnswer): Exclude<HalykProbe['state'], 'unknown'> {
  if (op.number && asText(d.uniqueId)) {
    if (asText(d.uniqueId) !== op.number) return 'other';
    return _halykPaid(d) && !asText(d.tagRRN) ? 'maybe' : stateOfOwnAnswer(d);
  }
  if (op.baseline === null) return 'unsure';
  if (_halykFingerprint(d) === op.baseline) return 'same';
  return isLikelyMatch(d, op) ? 'maybe' : 'other';
}

export async function _halykResolveUnknown(op: HalykOperation, error: string): Promise<TerminalResult> {
  for (;;) {
    showWaitWithoutCancel(op, 'Спрашиваем терминал, чем закончилась операция…');
    const probe = await _halykProbeLast(op);
    logOperation(op, `PROBE state=${probe.state}`);
    const result = await resolveByProbe(op, probe);
    if (result) return result;
    if (op.lateAnswer) continue;
    const choice = await askAboutUnclearOutcome(op, error, probeHint(probe));
    if (!choice.recheck) return choice;
  }
}

async function resolveByProbe(op: HalykOperation, probe: HalykProbe): Promise<TerminalResult | null> {
  if (probe.state === 'unknown') return null;
  const { state, d, isLate } = probe;
  const billResult = state === 'failed' || state === 'pending' ? await _halykQrOutcome(op, d) : null;
  if (billResult) return billResult;
  if (state === 'paid') {
    showToast(`Терминал подтвердил: ${isRefund(op) ? 'возврат прошёл' : 'оплата прошла'}`);
    return recoveredResult(op, d, isLate ? 'late' : 'unique_id');
  }
  if (state === 'failed') {
    op.unknownOutcome = false;
    return waitTerminalUserAction(op, { error: _halykDeclineText(d, op.operation), status: 'fail' });
  }
  if (state !== 'maybe') return null;
  hideTerminalWaitModal();
  const question = isRefund(op) ? 'Это возврат по этому чеку?' : 'Это оплата этого покупателя?';
  const isThis = await _terminalDialog(
    `Терминал сообщает о последней операции: ${_halykDescribe(d)}. ${question}`,
    {
      okText: isRefund(op) ? 'Да, это этот возврат' : 'Да, это эта оплата',
      cancelText: 'Нет, другая',
    },
  );
  return isThis ? recoveredResult(op, d, 'cashier') : null;
}

function recoveredResult(op: HalykOperation, d: HalykAnswer, via: string): TerminalResult {
  trackOperation(op, 'recovered', { via });
  return _halykSuccess(d, op);
}

/** The cancel button is off: nothing is left to cancel. Without this window a second payment could start. */
function showWaitWithoutCancel(op: HalykOperation, status: string): void {
  showTerminalWaitModal(op);
  setCancelButton(false);
  updateTerminalStatus(status);
}

async function askAboutUnclearOutcome(
  op: HalykOperation,
  error: string,
  hint: string,
): Promise<CashierChoice> {
  op.unknownOutcome = true;
  return waitTerminalUserAction(op, { error, hint, status: 'unknown', ambiguous: true, mayRecheck: true });
}

function probeHint({ state, d }: HalykProbe): string {
  if (!d) return 'Терминал сейчас не отвечает кассе — проверить, прошла ли операция, не удалось.';
  const last = _halykDescribe(d);
  const word = asText(d.status) || asText(d.msg);
  switch (state) {
    case 'pending':
      return `Терминал сообщает, что эта операция не завершена${word && ` («${word}»)`} — посмотрите на его экран.`;
    case 'unsure':
      return `${last && `Последняя операция на терминале: ${last}. `}Касса не может определить, эта ли это операция, — сверьте с экраном терминала.`;
    case 'same':
      return `На терминале последней по-прежнему числится операция, которая была до этой${last && ` (${last})`} — новая пока не завершена.`;
    default:
      return last
        ? `Последняя завершённая операция на терминале: ${last} — это другая операция.`
        : 'Терминал не сообщил о завершённой операции.';
  }
}

/**
 * Checks the QR bill of a payment that was answered, but not as paid. Returns null when there is no bill, or
 * when the decline is final.
 */
export async function _halykQrOutcome(op: HalykOperation, d: HalykAnswer): Promise<TerminalResult | null> {
  const bill = isRefund(op) ? '' : asText(d.billNumber);
  if (!bill) return null;
  saveOpenAttempt(Object.assign(op, { bill }));
  const isCancelled = /cancel/i.test(asText(d.msg));
  for (;;) {
    showWaitWithoutCancel(op, 'Проверяем оплату по QR…');
    const { state, paid, isDead, error } = await askQrBill(op.terminal, bill, d);
    if (paid) {
      showToast('Терминал подтвердил: QR оплачен');
      return recoveredResult(op, paid, 'qr');
    }
    if (isDead) op.bill = undefined;
    if (isDead || (isCancelled && !error && ['', 'NEW'].includes(state))) return null;
    trackOperationFailure(op, 'qr_pending', {
      status: 'unknown',
      error: error ?? `QR ${state || 'нет в списке'}`,
    });
    const hint = error
      ? 'Терминал показывал QR, но проверить его оплату не удалось — терминал не отвечает.'
      : 'Терминал показывал QR, и клиент ещё может его оплатить. Если клиент платит по QR — нажмите «Проверить на терминале».';
    const choice = await askAboutUnclearOutcome(op, _halykDeclineText(d, 'payment'), hint);
    if (!choice.recheck) return choice;
  }
}
