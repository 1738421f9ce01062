/** The window that cancels a repayment or changes its payment method. It sends nothing itself. */
import { amountOrZero, formatTenge } from '../../../lib/amounts.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { showReason } from '../../../lib/show-reason.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { getPaymentText } from '../../pos-history/index.ts';
import type { HistoryDebtPayment } from '../../pos-history/records.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { choiceButton, drawBankChoices } from '../debt-elements.ts';
import { type CorrectionMode, correctionHint, isCashPayment } from './correction-hint.ts';

/**
 * The chosen text itself is stored as the reason and sent to the server, so changing a label
 * changes what is sent.
 */
const DEBT_CANCEL_REASONS = ['Ошиблись суммой', 'Ошиблись клиентом', 'Другое'];

/**
 * What the cashier is correcting and has chosen so far. An empty `reason` means none is chosen
 * yet, and a null `bankId` means that there is no account to choose.
 */
export interface Correction {
  mode: CorrectionMode;
  payment: HistoryDebtPayment;
  reason: string;
  bankId: number | null;
  authId: string | number | null;
}

/**
 * The functions below take it as `Partial`, so they must cope with missing fields.
 */
export interface CorrectionAnswer {
  amount: number;
  payment_method: string;
  new_method: string;
  customer_name: string;
  current_debt: number;
}

/**
 * The chips write their choices straight into this object, so a submit reads the latest ones.
 */
let formCorrection: Correction | null = null;

// The close function is declared further down, which works because function declarations are
// hoisted.
defineWindow('debtCancelModal', { close: closeDebtCancelModal, scan: 'ignored', serial: 'ignored' });

/** The correction that the form shows. Null when the window is closed or the correction is done. */
export const shownCorrection = () => formCorrection;

/**
 * Fills the form from a new correction or from an unanswered one. It ends in the open state, so a
 * caller that wants it locked has to call `setFormState` afterwards.
 */
export function showCorrection(correction: Correction): void {
  // A copy, because the chips change `reason` and `bankId`, and a waiting note passed in here must
  // keep its own values.
  formCorrection = { ...correction };
  const { mode, payment } = correction;
  const isCancel = mode === 'cancel';
  const amount = amountOrZero(payment.total_amount);
  const newMethod = isCashPayment(payment) ? 'Безнал' : 'Наличные';
  setText('debtCancelTitle', isCancel ? 'Отменить погашение долга?' : 'Исправить способ оплаты?');
  setText(
    'debtCancelSubtitle',
    isCancel ? 'Долг клиенту вернётся' : 'Долг не изменится — поменяется только способ оплаты',
  );
  setText('debtCancelCustomer', payment.customer_name || 'Клиент');
  setText('debtCancelDate', payment.created_at || '—');
  setText('debtCancelAmount', formatTenge(amount));
  setText('debtCancelMethod', getPaymentText(payment.payment_method || 'cash'));
  setText('debtCancelAfterLabel', isCancel ? 'Долг станет' : 'Станет');
  // A cancelled repayment goes back onto the debt: with 5000 still owed and 3000 repaid, the
  // window shows 8000. A method change shows the new method instead.
  setText(
    'debtCancelAfter',
    isCancel ? formatTenge(amountOrZero(payment.customer_current_debt) + amount) : newMethod,
  );
  const hint = correctionHint(payment, mode);
  setText('debtCancelHintText', hint);
  setShown('debtCancelHint', hint !== '');
  setShown('debtCancelReasons', isCancel);
  // Both calls need `formCorrection` to be set already, as they return at once without it. They
  // also bring back the choices of an earlier correction.
  chooseReason(correction.reason);
  chooseBank(correction.bankId);
  findById('debtCancelSubmitBtn')!.className = `btn ${isCancel ? 'btn-danger' : 'btn-main'}`;
  setFormState('open');
  showView('form');
  dropFocus();
  setWindowOpen('debtCancelModal');
}

export const correctionName = ({ mode }: Correction) =>
  mode === 'cancel' ? 'отмену погашения' : 'исправление оплаты';

export function closeDebtCancelModal(): void {
  // Closing the window does not stop the request, so tell the cashier that the till goes on with it.
  const isUnderWay = formCorrection && findById<HTMLButtonElement>('debtCancelSubmitBtn')?.disabled;
  // The button is disabled only while sending, so closing an open or unanswered form says nothing.
  // The message has to come before the correction is cleared, because it needs the mode.
  if (formCorrection && isUnderWay) showReason(`Касса заканчивает ${correctionName(formCorrection)}`);
  formCorrection = null;
  dropFocus();
  setWindowOpen('debtCancelModal', false);
}

/**
 * Redraws all the chips on each choice, so that exactly the chosen one is marked. An empty reason
 * marks none. A choice also removes the error about a missing reason.
 */
function chooseReason(reason: string): void {
  if (!formCorrection) return;
  formCorrection.reason = reason;
  setText('debtCancelError', '');
  findById('debtCancelReasons')?.replaceChildren(
    ...DEBT_CANCEL_REASONS.map((other) =>
      choiceButton(other, 'pos-chip-btn', other === reason, () => chooseReason(other)),
    ),
  );
}

/**
 * Accounts matter only when cash becomes card. `drawBankChoices` returns the account that it
 * marked, which is the first one if the wanted id isn't in the list, so the stored id matches what
 * the cashier sees.
 */
function chooseBank(id: number | null): void {
  if (!formCorrection) return;
  const row = { id: 'debtFixBanks', className: 'pos-chip-btn', choose: chooseBank };
  formCorrection.bankId = drawBankChoices(
    row,
    formCorrection.mode === 'change_method' && isCashPayment(formCorrection.payment),
    id,
  );
}

/** An unanswered correction can only be repeated unchanged, so its reasons and accounts are locked. */
export function setFormState(state: 'open' | 'sending' | 'unanswered', error = ''): void {
  const button = findById<HTMLButtonElement>('debtCancelSubmitBtn')!;
  const label = formCorrection?.mode === 'cancel' ? 'Отменить погашение' : 'Исправить';
  // Only sending blocks the button. In the unanswered state it stays usable, so the cashier can
  // press it to try again.
  button.disabled = state === 'sending';
  button.textContent = button.disabled ? 'Сохраняем…' : label;
  // `inert` blocks both clicks and keyboard focus on the chips.
  for (const id of ['debtCancelReasons', 'debtFixBanks']) findById(id)!.inert = state !== 'open';
  setText('debtCancelError', error);
}

/**
 * A new method is present only after a method change, so it decides the title without knowing the
 * mode.
 */
export const doneTitle = ({ new_method }: Partial<CorrectionAnswer>) =>
  new_method ? 'Способ оплаты исправлен' : 'Погашение отменено';

/**
 * Replaces the form with the result. The correction is cleared first, so a further submit finds
 * nothing to send and closing gives no message about unfinished work.
 */
export function showCorrectionDone(answer: Partial<CorrectionAnswer>): void {
  formCorrection = null;
  // Missing methods drop out: a cancellation shows one method, and a method change shows the old
  // and the new one joined by an arrow.
  const methods = [answer.payment_method, answer.new_method]
    .filter(Boolean)
    .map((method) => getPaymentText(method));
  setText('debtCancelDoneTitle', doneTitle(answer));
  setText('debtCancelDoneSubtitle', `${formatTenge(answer.amount)} · ${methods.join(' → ')}`);
  setText('debtCancelDoneCustomer', answer.customer_name || 'Клиент');
  setText('debtCancelDoneDebt', formatTenge(answer.current_debt));
  showView('done');
}

/**
 * Sets both parts each time, so the form and the result are never visible together.
 */
function showView(view: 'form' | 'done'): void {
  setShown('debtCancelForm', view === 'form');
  setShown('debtCancelDone', view === 'done');
}
