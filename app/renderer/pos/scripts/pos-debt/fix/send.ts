/** A wrong repayment is put right on the server, from its card in the history. */
import { isStuck } from '../../../../../records/sale.ts';
import { askAdminIfWanted } from '../../../lib/admin.ts';
import { tenge } from '../../../lib/amounts.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { askServer } from '../../../lib/server.ts';
import {
  type Found,
  type Note,
  type Sent,
  tokenKeeper,
  unansweredRequests,
} from '../../../lib/unanswered.ts';
import { isOpen } from '../../../lib/windows.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { loadSalesHistory, showDebtPaymentDetails } from '../../pos-history/index.ts';
import type { HistoryDebtPayment } from '../../pos-history/records.ts';
import { reachesServer, refreshOwnList } from '../link.ts';
import { LATE_NOTICE_MS } from '../repay/done.ts';
import { type FixMode, isCash } from './hint.ts';
import {
  type Corrected,
  type Correction,
  doneTitle,
  nameOf,
  showCorrection,
  showDone,
  shownCorrection,
  showState,
} from './window.ts';

/**
 * The form's fields travel with the request, which lets `open` fill the window from a waiting
 * note.
 */
type Noted = Correction & Note;

/**
 * In milliseconds, for reading the repayment back in `findCorrected`.
 */
const CARD_TIMEOUT_MS = 5000;

const tokens = tokenKeeper(() => posClientToken());

/**
 * The callback passes a waiting note to the same `repeatCorrection` that `open` uses, so both
 * report their outcome through `settle`.
 */
export const corrections = unansweredRequests<Noted>('posUnansweredCorrections', (note) => {
  if (reachesServer()) repeatCorrection(note);
});

/**
 * Both buttons share `open`. The mode decides the form and the request, and the action string goes
 * to the admin check.
 */
export const openDebtCancelModal = () => open('cancel', 'cancel_debt_payment');
export const openDebtFixMethodModal = () => open('change_method', 'change_debt_payment_method');

/**
 * Checks in order that the repayment may be corrected, that the server is reachable and that
 * nothing earlier is waiting. Only then is an admin asked, so nobody is called over for a form
 * that can't open.
 */
function open(mode: FixMode, action: string): void {
  const payment = currentDebtPaymentData;
  if (payment?.can_cancel !== true) return;
  if (!reachesServer()) {
    showToast('Доступно только при связи с сервером', 'error');
    return;
  }
  // The card may be older than a correction that the server has booked: that one is settled before any other.
  const note = corrections.waiting(payment.id);
  // A stuck note is passed over, so the cashier gets an empty form instead of a repeat of what the
  // server doesn't accept.
  if (note && !isStuck(note)) {
    showCorrection(note);
    showToast(`Касса заканчивает то, что начато раньше: ${nameOf(note)}`, 'warning', LATE_NOTICE_MS);
    // This must follow `showCorrection`, which resets the form to its open state.
    if (corrections.isRunning(note.id)) showState('sending');
    else repeatCorrection(note);
    return;
  }
  // Tells the admin which repayment the approval is for. If no admin comes back, `authId` becomes
  // null.
  const name = `${payment.customer_name || 'Клиент'} · ${tenge(payment.total_amount)}`;
  askAdminIfWanted(action, { name, payment_id: payment.id }, (admin) =>
    showCorrection({ mode, payment, reason: '', bankId: null, authId: admin?.authorization_id ?? null }),
  );
}

export async function submitDebtCancel(): Promise<void> {
  dropFocus();
  const correction = shownCorrection();
  // Nothing is shown after a finished correction, so a late press ends here, as does one during a
  // running request.
  if (!correction || corrections.isRunning(correction.payment.id)) return;
  // Only a cancellation needs a reason from the cashier, because `noteOf` fills in a fixed one for
  // a method change.
  if (correction.mode === 'cancel' && !correction.reason) return showState('open', 'Выберите причину отмены');
  forgetLastSale();
  // The note is built inside the callback, after `settle` has put the form into its sending state.
  return settle(correction.payment.id, () => corrections.press(noteOf(correction), findCorrected));
}

/**
 * The note's id is the repayment's id. This is what lets `waiting` and `isRunning` find it, and it
 * ties a note to one repayment.
 */
function noteOf(correction: Correction): Noted {
  const { mode, payment, reason, bankId, authId } = correction;
  const action = mode === 'cancel' ? 'cancel' : 'change-method';
  const path = `/api/customers/debt-payments/${encodeURIComponent(payment.id)}/${action}`;
  // `isCash` also counts a missing method as cash, so such a repayment is changed to card.
  const body =
    mode === 'cancel'
      ? { reason }
      : {
          reason: 'Ошиблись способом оплаты',
          new_method: isCash(payment) ? 'card' : 'cash',
          ...(bankId !== null && { account_id: bankId }),
        };
  // `tokenFor` sees only the path and the correction itself. The token and the authorization id
  // are added to the body afterwards.
  const client_token = tokens.tokenFor(path, body);
  return {
    ...correction,
    id: payment.id,
    path,
    body: { ...body, client_token, admin_authorization_id: authId },
  };
}

export const repeatCorrection = (note: Noted) => settle(note.id, () => corrections.send(note));

/** The repayment's card tells what has become of it. */
async function findCorrected({ id }: Noted): Promise<Found<Corrected>> {
  const path = `/api/pos/debt-payment/${encodeURIComponent(id)}`;
  const { debt_payment: payment } = (
    await askServer<{ debt_payment: HistoryDebtPayment }>(path, { timeoutMs: CARD_TIMEOUT_MS })
  ).answer;
  // A repayment that isn't cancelled gives `false`, and an answer without a repayment gives null,
  // so the caller can tell "not corrected" from "not found".
  if (!payment?.cancelled) return payment ? false : null;
  const {
    total_amount: amount,
    payment_method,
    customer_name,
    customer_current_debt: current_debt,
  } = payment;
  // Without `cancel_info` the new method is undefined, and the result reads as a plain
  // cancellation.
  const { new_method } = payment.cancel_info ?? {};
  return { success: true, amount, payment_method, new_method, customer_name, current_debt };
}

/**
 * Sends through the given function, then brings the window, the toasts and the history into line
 * with the outcome. The window is only touched while it shows this repayment.
 */
async function settle(id: number, send: () => Promise<Sent<Corrected, Noted>>): Promise<void> {
  const isShown = () => shownCorrection()?.payment.id === id;
  if (isShown()) showState('sending');
  // The messages below use the returned note, because the window may no longer hold the
  // correction.
  const { outcome, answer, isRepeat, note } = await send();
  // Only a refusal keeps the token. A waiting note doesn't depend on this, since its token is
  // already in its body.
  if (outcome !== 'refused') tokens.forget();
  if (outcome === 'unanswered') {
    if (!isShown()) return;
    // A stuck correction unlocks the choices for a change, while one that is merely unanswered
    // keeps them locked.
    if (isStuck(note))
      showState('open', 'Сервер не принимает исправление — измените его или повторите позже');
    else showState('unanswered', `Нет связи. Когда она появится, касса сама закончит ${nameOf(note)}`);
    return;
  }
  const which = `${tenge(note.payment.total_amount)} (${note.payment.customer_name || 'Клиент'})`;
  if (outcome === 'booked') {
    refreshOwnList();
    // Asked before `showDone`, which empties the window's correction and would make `isShown()`
    // false.
    showToast(isShown() ? doneTitle(answer) : `${doneTitle(answer)}: ${which}`);
    if (isShown()) showDone(answer);
  } else {
    const reason = answer.error || 'Не удалось сохранить';
    if (isShown()) showState('open', reason);
    else showToast(`Погашение ${which} не исправлено: ${reason}`, 'error', LATE_NOTICE_MS);
  }
  // A refusal reloads the history only after a repeat.
  if (outcome === 'booked' || isRepeat) await reloadHistory(note.id);
}

/** The cashier may have gone on to another card, which stays. */
async function reloadHistory(paymentId: number): Promise<void> {
  if (!isOpen('historyModal')) return;
  const isOnCard = currentDebtPaymentData?.id === paymentId;
  // The two loads run side by side, and a failure of one neither stops the other nor rejects here.
  // When another card is open, the second entry is just `false`, which counts as settled.
  await Promise.allSettled([
    loadSalesHistory(historyCurrentPage || 1),
    isOnCard && showDebtPaymentDetails(paymentId),
  ]);
}
