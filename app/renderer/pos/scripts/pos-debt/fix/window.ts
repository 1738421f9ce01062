/** The dialog that cancels a repayment or switches its method. It sends nothing itself. */
import { amountOf, tenge } from '../../../lib/amounts.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { sayWhy } from '../../../lib/say-why.ts';
import { showWindow } from '../../../lib/windows.ts';
import { getPaymentText } from '../../pos-history/index.ts';
import type { HistoryDebtPayment } from '../../pos-history/records.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { choice, drawBanks } from '../parts.ts';
import { correctionHint, type FixMode, isCash } from './hint.ts';

const DEBT_CANCEL_REASONS = ['Ошиблись суммой', 'Ошиблись клиентом', 'Другое'];

export interface Correction {
  mode: FixMode;
  payment: HistoryDebtPayment;
  reason: string;
  bankId: number | null;
  authId: string | number | null;
}

export interface Corrected {
  amount: number;
  payment_method: string;
  new_method: string;
  customer_name: string;
  current_debt: number;
}

let shown: Correction | null = null;

defineWindow('debtCancelModal', { close: closeDebtCancelModal, scan: 'ignored', serial: 'ignored' });

/** What the form holds; null once it is closed or done. */
export const shownCorrection = () => shown;

export function showCorrection(correction: Correction): void {
  shown = { ...correction };
  const { mode, payment } = correction;
  const cancels = mode === 'cancel';
  const amount = amountOf(payment.total_amount);
  const newMethod = isCash(payment) ? 'Безнал' : 'Наличные';
  setText('debtCancelTitle', cancels ? 'Отменить погашение долга?' : 'Исправить способ оплаты?');
  setText(
    'debtCancelSubtitle',
    cancels ? 'Долг клиенту вернётся' : 'Долг не изменится — поменяется только способ оплаты',
  );
  setText('debtCancelCustomer', payment.customer_name || 'Клиент');
  setText('debtCancelDate', payment.created_at || '—');
  setText('debtCancelAmount', tenge(amount));
  setText('debtCancelMethod', getPaymentText(payment.payment_method || 'cash'));
  setText('debtCancelAfterLabel', cancels ? 'Долг станет' : 'Станет');
  setText('debtCancelAfter', cancels ? tenge(amountOf(payment.customer_current_debt) + amount) : newMethod);
  const hint = correctionHint(payment, mode);
  setText('debtCancelHintText', hint);
  setShown('debtCancelHint', hint !== '');
  setShown('debtCancelReasons', cancels);
  chooseReason(correction.reason);
  chooseBank(correction.bankId);
  find('debtCancelSubmitBtn')!.className = `btn ${cancels ? 'btn-danger' : 'btn-main'}`;
  showState('open');
  showView('form');
  dropFocus();
  showWindow('debtCancelModal');
}

export const nameOf = ({ mode }: Correction) =>
  mode === 'cancel' ? 'отмену погашения' : 'исправление оплаты';

export function closeDebtCancelModal(): void {
  // It can't be called back, and is booked all the same.
  const isUnderWay = shown && find<HTMLButtonElement>('debtCancelSubmitBtn')?.disabled;
  if (shown && isUnderWay) sayWhy(`Касса заканчивает ${nameOf(shown)}`);
  shown = null;
  dropFocus();
  showWindow('debtCancelModal', false);
}

function chooseReason(reason: string): void {
  if (!shown) return;
  shown.reason = reason;
  setText('debtCancelError', '');
  find('debtCancelReasons')?.replaceChildren(
    ...DEBT_CANCEL_REASONS.map((one) => choice(one, 'pos-chip-btn', one === reason, () => chooseReason(one))),
  );
}

function chooseBank(id: number | null): void {
  if (!shown) return;
  const row = { id: 'debtFixBanks', className: 'pos-chip-btn', choose: chooseBank };
  shown.bankId = drawBanks(row, shown.mode === 'change_method' && isCash(shown.payment), id);
}

/** An unanswered correction can only be repeated as it was, so its chips are out of reach too. */
export function showState(state: 'open' | 'sending' | 'unanswered', error = ''): void {
  const button = find<HTMLButtonElement>('debtCancelSubmitBtn')!;
  const label = shown?.mode === 'cancel' ? 'Отменить погашение' : 'Исправить';
  button.disabled = state === 'sending';
  button.textContent = button.disabled ? 'Сохраняем…' : label;
  for (const id of ['debtCancelReasons', 'debtFixBanks']) find(id)!.inert = state !== 'open';
  setText('debtCancelError', error);
}

export const doneTitle = ({ new_method }: Partial<Corrected>) =>
  new_method ? 'Способ оплаты исправлен' : 'Погашение отменено';

export function showDone(answer: Partial<Corrected>): void {
  shown = null;
  const methods = [answer.payment_method, answer.new_method]
    .filter(Boolean)
    .map((one) => getPaymentText(one));
  setText('debtCancelDoneTitle', doneTitle(answer));
  setText('debtCancelDoneSubtitle', `${tenge(answer.amount)} · ${methods.join(' → ')}`);
  setText('debtCancelDoneCustomer', answer.customer_name || 'Клиент');
  setText('debtCancelDoneDebt', tenge(answer.current_debt));
  showView('done');
}

function showView(view: 'form' | 'done'): void {
  setShown('debtCancelForm', view === 'form');
  setShown('debtCancelDone', view === 'done');
}
