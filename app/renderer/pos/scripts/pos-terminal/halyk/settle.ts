/** The request went out and its answer is lost, or names a QR bill: the terminal is asked, then the cashier. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { _terminalDialog, showToast } from '../../pos-core/index.ts';
import { keepOpen } from '../memory/open.ts';
import { isRefund } from '../operation.ts';
import { log, track, trackFailure } from '../telemetry.ts';
import { type Choice, waitTerminalUserAction } from '../windows/decision.ts';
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
  type HalykAnswer,
  looksLike,
  text,
} from './answer.ts';
import { askBill } from './bill.ts';
import { _halykCall } from './call.ts';
import type { HalykOperation } from './long-request.ts';
import { _halykDeclineText, _halykDescribe } from './texts.ts';

/**
 * The terminal's last operation is this one and "paid", "failed" or "pending"; or "maybe" this one, which no number
 * proves; or the "same" as before this one; or an "other"; or can't be told from an earlier one ("unsure").
 */
type HalykProbe =
  | {
      /**
       * Of these states, `settleBy` ends the operation by itself for "paid" and "failed". A
       * "maybe" needs the cashier's yes, and the others lead to a question with a hint.
       */
      state: 'paid' | 'failed' | 'pending' | 'maybe' | 'same' | 'other' | 'unsure';
      d: HalykAnswer;
      /**
       * Set when `d` is the answer to the request itself and not to `preResp`. It changes only the
       * `via` label in the telemetry.
       */
      isLate?: true;
    }
  | { state: 'unknown'; d?: undefined };

/**
 * Use it only for an answer known to belong to this operation. Whatever is neither paid nor
 * uncertain counts as failed, and `settleBy` then treats the outcome as known.
 */
const ownState = (d: HalykAnswer) => (_halykPaid(d) ? 'paid' : _halykUncertain(d) ? 'pending' : 'failed');

function takeLate(op: HalykOperation): HalykProbe | undefined {
  const d = op.late;
  // Each late answer is used once. If it stayed here, a pending one would make
  // `_halykResolveUnknown` go round for ever at its `op.late` check and never reach the cashier.
  op.late = undefined;
  return d && { state: ownState(d), d, isLate: true };
}

/** The request's own answer, should it come meanwhile, counts before anything else. */
async function _halykProbeLast(op: HalykOperation): Promise<HalykProbe> {
  if (op.late) return takeLate(op)!;
  const { d, error } = await _halykCall(op.terminal, 'preResp');
  if (error) log(op, 'preResp ERR', error);
  // The late answer is looked for again because it can arrive while `preResp` is awaited. It then
  // wins over what `preResp` said, even over an error.
  return takeLate(op) ?? (d ? { state: stateOf(op, d), d } : { state: 'unknown' });
}

/**
 * Numbers are compared first, and the fingerprint and likeness count only when one side has no
 * number. With `op.number` "A7", an answer for "B2" is "other", and one for "A7" gets its own
 * state.
 */
function stateOf(op: HalykOperation, d: HalykAnswer): Exclude<HalykProbe['state'], 'unknown'> {
  if (op.number && text(d.uniqueId)) {
    if (text(d.uniqueId) !== op.number) return 'other';
    // A paid answer without `tagRRN` is not taken as proof even when the number matches, so the
    // cashier has to confirm it.
    return _halykPaid(d) && !text(d.tagRRN) ? 'maybe' : ownState(d);
  }
  // Without a baseline the till can't rule out that this is the earlier operation. Going on to
  // `looksLike` could offer that one to the cashier as a "maybe".
  if (op.baseline === null) return 'unsure';
  if (_halykFingerprint(d) === op.baseline) return 'same';
  return looksLike(d, op) ? 'maybe' : 'other';
}

/**
 * Repeats probe, settle and question until there is a result or the cashier chooses something
 * other than a recheck. `error` is shown with each question, while the hint follows the latest
 * probe.
 */
export async function _halykResolveUnknown(op: HalykOperation, error: string): Promise<TerminalResult> {
  for (;;) {
    ask(op, 'Спрашиваем терминал, чем закончилась операция…');
    const probe = await _halykProbeLast(op);
    log(op, `PROBE state=${probe.state}`);
    const result = await settleBy(op, probe);
    if (result) return result;
    // An answer that came during `settleBy`, for example while its dialog was open, is read before
    // the cashier is asked anything.
    if (op.late) continue;
    const choice = await unclear(op, error, hintOf(probe));
    if (!choice.recheck) return choice;
  }
}

/**
 * Null means that the probe has settled nothing and the cashier must decide. That includes a
 * "maybe" which the cashier has just denied.
 */
async function settleBy(op: HalykOperation, probe: HalykProbe): Promise<TerminalResult | null> {
  if (probe.state === 'unknown') return null;
  const { state, d, isLate } = probe;
  // The bill is checked before a decline is believed, because the customer may have paid the QR
  // although the answer says otherwise. If this gives null, a "failed" goes on to the decline
  // below.
  const byBill = state === 'failed' || state === 'pending' ? await _halykQrOutcome(op, d) : null;
  if (byBill) return byBill;
  if (state === 'paid') {
    showToast(`Терминал подтвердил: ${isRefund(op) ? 'возврат прошёл' : 'оплата прошла'}`);
    return recovered(op, d, isLate ? 'late' : 'unique_id');
  }
  if (state === 'failed') {
    // An earlier round may have set this to true in `unclear`. A decline of this very operation
    // makes the outcome known again.
    op.unknownOutcome = false;
    return waitTerminalUserAction(op, { error: _halykDeclineText(d, op.operation), status: 'fail' });
  }
  if (state !== 'maybe') return null;
  // The wait window gives way to the dialog. If the cashier says no, the next `ask` brings it
  // back.
  hideTerminalWaitModal();
  const question = isRefund(op) ? 'Это возврат по этому чеку?' : 'Это оплата этого покупателя?';
  const isThis = await _terminalDialog(
    `Терминал сообщает о последней операции: ${_halykDescribe(d)}. ${question}`,
    {
      okText: isRefund(op) ? 'Да, это этот возврат' : 'Да, это эта оплата',
      cancelText: 'Нет, другая',
    },
  );
  return isThis ? recovered(op, d, 'cashier') : null;
}

function recovered(op: HalykOperation, d: HalykAnswer, via: string): TerminalResult {
  track(op, 'recovered', { via });
  return _halykSuccess(d, op);
}

/** Nothing is left to cancel, and hiding the window would open the way to a second payment. */
function ask(op: HalykOperation, status: string): void {
  showTerminalWaitModal(op);
  setCancelButton(false);
  updateTerminalStatus(status);
}

/**
 * The flag is set before the wait, so it already holds while the cashier is reading. Both loops
 * here rely on `mayRecheck`, which lets the choice come back with `recheck`.
 */
async function unclear(op: HalykOperation, error: string, hint: string): Promise<Choice> {
  op.unknownOutcome = true;
  return waitTerminalUserAction(op, { error, hint, status: 'unknown', ambiguous: true, mayRecheck: true });
}

function hintOf({ state, d }: HalykProbe): string {
  if (!d) return 'Терминал сейчас не отвечает кассе — проверить, прошла ли операция, не удалось.';
  // `last` and `word` can be empty. The `&&` parts below then leave out their brackets or
  // sentence.
  const last = _halykDescribe(d);
  const word = text(d.status) || text(d.msg);
  switch (state) {
    case 'pending':
      return `Терминал сообщает, что эта операция не завершена${word && ` («${word}»)`} — посмотрите на его экран.`;
    case 'unsure':
      return `${last && `Последняя операция на терминале: ${last}. `}Касса не может определить, эта ли это операция, — сверьте с экраном терминала.`;
    case 'same':
      return `На терминале последней по-прежнему числится операция, которая была до этой${last && ` (${last})`} — новая пока не завершена.`;
    // Reached for "other" and for a "maybe" that the cashier has denied.
    default:
      return last
        ? `Последняя завершённая операция на терминале: ${last} — это другая операция.`
        : 'Терминал не сообщил о завершённой операции.';
  }
}

/** For an answer to this very payment that is not paid. Null: it names no bill, or its decline stands. */
export async function _halykQrOutcome(op: HalykOperation, d: HalykAnswer): Promise<TerminalResult | null> {
  const bill = isRefund(op) ? '' : text(d.billNumber);
  if (!bill) return null;
  // The bill is put on `op` before `keepOpen` gets it, so the attempt is kept together with its
  // bill.
  keepOpen(Object.assign(op, { bill }));
  const isCancelled = /cancel/i.test(text(d.msg));
  for (;;) {
    ask(op, 'Проверяем оплату по QR…');
    const { state, paid, isDead, error } = await askBill(op.terminal, bill, d);
    if (paid) {
      showToast('Терминал подтвердил: QR оплачен');
      return recovered(op, paid, 'qr');
    }
    if (isDead) op.bill = undefined;
    // A cancelled payment is over only if the bill check worked and shows the bill as "NEW" or
    // gives no state. With an error nothing is proved, so the cashier is asked even after a
    // cancel.
    if (isDead || (isCancelled && !error && ['', 'NEW'].includes(state))) return null;
    trackFailure(op, 'qr_pending', { status: 'unknown', error: error ?? `QR ${state || 'нет в списке'}` });
    const hint = error
      ? 'Терминал показывал QR, но проверить его оплату не удалось — терминал не отвечает.'
      : 'Терминал показывал QR, и клиент ещё может его оплатить. Если клиент платит по QR — нажмите «Проверить на терминале».';
    const choice = await unclear(op, _halykDeclineText(d, 'payment'), hint);
    // A recheck asks about the same bill again, not about the terminal's last operation.
    if (!choice.recheck) return choice;
  }
}
