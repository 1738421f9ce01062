/** Corrects a wrong repayment on the server. Opened from the repayment's details in the history. */
import { isStuck } from '../../../../../records/sale.ts';
import { askAdminIfRequired } from '../../../lib/admin.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { askServer } from '../../../lib/server.ts';
import {
  type BookingAnswer,
  createTokenKeeper,
  createUnansweredRequests,
  type RequestNote,
  type SendResult,
} from '../../../lib/unanswered-requests.ts';
import { isWindowOpen } from '../../../lib/windows.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { loadSalesHistory, showDebtPaymentDetails } from '../../pos-history/index.ts';
import type { HistoryDebtPayment } from '../../pos-history/records.ts';
import { LATE_NOTICE_MS } from '../repay/finish-repayment.ts';
import { isServerReachable, syncLocalCustomers } from '../server-access.ts';
import { type CorrectionMode, isCashPayment } from './correction-hint.ts';
import {
  type Correction,
  type CorrectionAnswer,
  correctionName,
  doneTitle,
  setFormState,
  showCorrection,
  showCorrectionDone,
  shownCorrection,
} from './window.ts';

/**
 * Holds the form's choices together with the request, so the window can be shown again from a
 * note, and a message can name the customer and amount after the window is closed.
 */
type CorrectionNote = Correction & RequestNote;

/**
 * Limits the read in `findBookedCorrection`, not the correction request itself.
 */
const CARD_TIMEOUT_MS = 5000;

/**
 * The client token is read through a function, so it is not needed yet when this module loads.
 */
const tokens = createTokenKeeper(() => posClientToken());

export const unansweredCorrections = createUnansweredRequests<CorrectionNote>(
  'posUnansweredCorrections',
  (note) => {
    // Without a connection this does nothing, and the note is not sent.
    if (isServerReachable()) repeatCorrection(note);
  },
);

/**
 * The first argument sets what the window does, the second names the action for the admin check.
 */
export const openDebtCancelModal = () => openOrRepeatCorrection('cancel', 'cancel_debt_payment');
export const openDebtFixMethodModal = () =>
  openOrRepeatCorrection('change_method', 'change_debt_payment_method');

/**
 * Opens a fresh form only when no earlier correction of this repayment is still to be finished.
 * Otherwise the window shows the earlier one, even if the cashier asked for the other mode.
 */
function openOrRepeatCorrection(mode: CorrectionMode, action: string): void {
  const payment = currentDebtPaymentData;
  // Only an explicit `true` lets the cashier go on. A missing repayment or flag ends here without
  // a message.
  if (payment?.can_cancel !== true) return;
  if (!isServerReachable()) {
    showToast('Доступно только при связи с сервером', 'error');
    return;
  }
  // An earlier correction of this repayment has no answer yet. The server may have booked it after the
  // repayment was shown, so finish it before any other correction.
  const note = unansweredCorrections.noteFor(payment.id);
  // A stuck note doesn't hold the cashier up: a fresh form opens, in which the correction can be
  // changed.
  if (note && !isStuck(note)) {
    showCorrection(note);
    showToast(`Касса заканчивает то, что начато раньше: ${correctionName(note)}`, 'warning', LATE_NOTICE_MS);
    // `showCorrection` leaves the form open for input, so the sending state has to be set after
    // it. A request that is already running is not started twice.
    if (unansweredCorrections.isRunning(note.id)) setFormState('sending');
    else repeatCorrection(note);
    return;
  }
  const name = `${payment.customer_name || 'Клиент'} · ${formatTenge(payment.total_amount)}`;
  askAdminIfRequired(action, { name, payment_id: payment.id }, (admin) =>
    showCorrection({ mode, payment, reason: '', bankId: null, authId: admin?.authorization_id ?? null }),
  );
}

export async function submitDebtCancel(): Promise<void> {
  dropFocus();
  const correction = shownCorrection();
  // Repayments are told apart by id, so a second press during a running request does nothing,
  // while another repayment can still be corrected.
  if (!correction || unansweredCorrections.isRunning(correction.payment.id)) return;
  if (correction.mode === 'cancel' && !correction.reason)
    return setFormState('open', 'Выберите причину отмены');
  forgetLastSale();
  return sendAndReport(correction.payment.id, () =>
    unansweredCorrections.sendOrRepeat(createCorrectionNote(correction), findBookedCorrection),
  );
}

/**
 * Turns the form's choices into a request that can be repeated as it stands, since the path, the
 * body and the token are all fixed here.
 */
function createCorrectionNote(correction: Correction): CorrectionNote {
  const { mode, payment, reason, bankId, authId } = correction;
  const action = mode === 'cancel' ? 'cancel' : 'change-method';
  const path = `/api/customers/debt-payments/${encodeURIComponent(payment.id)}/${action}`;
  // A method change turns cash into card and everything else into cash. The account is sent only
  // if one was chosen: `bankId` 7 gives `account_id: 7`, and null leaves the field out.
  const body =
    mode === 'cancel'
      ? { reason }
      : {
          reason: 'Ошиблись способом оплаты',
          new_method: isCashPayment(payment) ? 'card' : 'cash',
          ...(bankId !== null && { account_id: bankId }),
        };
  // The token is asked for before the authorization id joins the body, so a new admin approval
  // alone doesn't change what the token is based on.
  const client_token = tokens.tokenFor(path, body);
  return {
    ...correction,
    id: payment.id,
    path,
    body: { ...body, client_token, admin_authorization_id: authId },
  };
}

export const repeatCorrection = (note: CorrectionNote) =>
  sendAndReport(note.id, () => unansweredCorrections.sendRequest(note));

/** Reads the repayment from the server, because it shows whether the correction is booked. */
async function findBookedCorrection({ id }: CorrectionNote): Promise<BookingAnswer<CorrectionAnswer>> {
  const path = `/api/pos/debt-payment/${encodeURIComponent(id)}`;
  const { debt_payment: payment } = (
    await askServer<{ debt_payment: HistoryDebtPayment }>(path, { timeoutMs: CARD_TIMEOUT_MS })
  ).answer;
  // There are three results: `false` when the repayment exists but isn't cancelled, null when the
  // answer holds no repayment, and otherwise an answer rebuilt from the repayment's own fields.
  if (!payment?.cancelled) return payment ? false : null;
  const {
    total_amount: amount,
    payment_method,
    customer_name,
    customer_current_debt: current_debt,
  } = payment;
  // A changed method also counts as cancelled here. Only `new_method` tells it from a plain
  // cancellation, and `doneTitle` relies on that.
  const { new_method } = payment.cancel_info ?? {};
  return { success: true, amount, payment_method, new_method, customer_name, current_debt };
}

/**
 * The common path of a first send and a repeat. It reports in the window if that still shows this
 * repayment, and otherwise in a toast that names it.
 */
async function sendAndReport(
  id: number,
  send: () => Promise<SendResult<CorrectionAnswer, CorrectionNote>>,
): Promise<void> {
  // A function and not a stored value, because the cashier may close the window or open another
  // repayment while the request runs.
  const isShown = () => shownCorrection()?.payment.id === id;
  if (isShown()) setFormState('sending');
  const { outcome, answer, isRepeat, note } = await send();
  // An unanswered correction can lose the keeper's token, because its note carries a copy in the
  // body and is repeated with that.
  if (outcome !== 'refused') tokens.forget();
  if (outcome === 'unanswered') {
    if (!isShown()) return;
    if (isStuck(note))
      setFormState('open', 'Сервер не принимает исправление — измените его или повторите позже');
    else
      setFormState(
        'unanswered',
        `Нет связи. Когда она появится, касса сама закончит ${correctionName(note)}`,
      );
    return;
  }
  const repaymentText = `${formatTenge(note.payment.total_amount)} (${note.payment.customer_name || 'Клиент'})`;
  if (outcome === 'booked') {
    syncLocalCustomers();
    // The toast comes before `showCorrectionDone`, which clears the shown correction. After it
    // `isShown()` would be false, and the toast would take the longer text.
    showToast(isShown() ? doneTitle(answer) : `${doneTitle(answer)}: ${repaymentText}`);
    if (isShown()) showCorrectionDone(answer);
  } else {
    const reason = answer.error || 'Не удалось сохранить';
    if (isShown()) setFormState('open', reason);
    else showToast(`Погашение ${repaymentText} не исправлено: ${reason}`, 'error', LATE_NOTICE_MS);
  }
  // A first attempt that was refused leaves the history alone, but a refused repeat reloads it.
  if (outcome === 'booked' || isRepeat) await reloadHistory(note.id);
}

/** Reloads the list of the history, and the details of this repayment if they are open. */
async function reloadHistory(paymentId: number): Promise<void> {
  if (!isWindowOpen('historyModal')) return;
  // First load the list, because the details mark their row in it.
  await loadSalesHistory(historyCurrentPage || 1);
  // Checked after the list has loaded, because the cashier may have opened other details
  // meanwhile.
  if (currentDebtPaymentData?.id === paymentId) await showDebtPaymentDetails(paymentId);
}
