/** Sends repayments to the server, which books them immediately. */
import type { PaperRepayment } from '../../../../../receipts/repayment.ts';
import { isStuck } from '../../../../../records/sale.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { roundToHundredths } from '../../../lib/money.ts';
import { askServer, replyError } from '../../../lib/server.ts';
import {
  type BookingAnswer,
  createTokenKeeper,
  createUnansweredRequests,
  type RequestNote,
  type SendResult,
} from '../../../lib/unanswered-requests.ts';
import { endToasts, posClientToken, posConnDoubt, showToast } from '../../pos-core/index.ts';
import { replaceClosedShift } from '../../pos-shifts/index.ts';
import { buyerList } from '../sale/buyer-window.ts';
import { isServerReachable, syncLocalCustomers } from '../server-access.ts';
import { finishRepayment, LATE_NOTICE_MS } from './finish-repayment.ts';
import { type Repayment, readRepaymentForm } from './repayment-form.ts';
import { debtorList, isRepaymentBeingRecorded, runRecording } from './window.ts';

const SHIFT_TIMEOUT_MS = 5000;

type RepaymentNote = Repayment & RequestNote;

const tokens = createTokenKeeper(() => posClientToken());

const repaymentBody = ({ amount, payment_method, account_id }: Repayment) => ({
  amount,
  payment_method,
  ...(account_id !== null && { account_id }),
});

/**
 * While the cashier repeats a refused repayment unchanged, its token stays the same. So the till does not ask
 * again whether the customer has paid by card.
 */
export const repaymentToken = (repayment: Repayment) =>
  tokens.tokenFor(repayment.id, repaymentBody(repayment));
export const forgetRepaymentToken = tokens.forget;

export const unansweredRepayments = createUnansweredRequests<RepaymentNote>(
  'posUnansweredRepayments',
  (note) => {
    if (isServerReachable()) repeatRepayment(note);
  },
);

export async function repayOnline(repayment: Repayment): Promise<void> {
  const { id } = repayment;
  const earlier = unansweredRepayments.noteFor(id);
  const request = {
    ...repayment,
    // Take the debt from the earlier attempt, if there is one. The debt in the form may already be lower,
    // because the server may have booked that attempt.
    debt: (earlier ?? repayment).debt,
    path: `/api/customers/${encodeURIComponent(id)}/debt-payment`,
    body: { ...repaymentBody(repayment), client_token: repaymentToken(repayment) },
  };
  handleSendResult(
    await runRecording(id, () => unansweredRepayments.sendOrRepeat(request, findBookedRepayment)),
    true,
  );
}

/**
 * Repeats an unanswered repayment, but only while a shift is open. Without a shift the server refuses the
 * money. The till would take this for the final answer, and nobody would know about the repayment. When a
 * shift ends (`endsShift`), the till repeats it even if the server does not say whether the shift is open.
 */
export async function repeatRepayment(note: RepaymentNote, endsShift = false): Promise<void> {
  if (isRepaymentBeingRecorded(note.id)) return;
  const sendIfShiftIsOpen = async () => {
    const { answer } = await askServer<{ shift: object }>('/api/shift/current', {
      timeoutMs: SHIFT_TIMEOUT_MS,
    });
    const isOpen = answer.shift || (endsShift && answer.shift === undefined);
    return isOpen ? unansweredRepayments.sendRequest<PaperRepayment>(note) : null;
  };
  const sent = await runRecording(note.id, sendIfShiftIsOpen, false);
  if (sent) handleSendResult(sent, false);
}

/**
 * Only the customer's debt shows whether the repayment is booked. A customer who has paid everything is
 * missing in the list of debtors, so the till also looks in the list for sales on debt. Null means unknown:
 * something else has changed the debt, or the customer was found in neither list.
 */
async function findBookedRepayment({
  debt,
  amount,
  ...customer
}: RepaymentNote): Promise<BookingAnswer<PaperRepayment>> {
  const debtor = await debtorList.findOnServer(customer);
  if (debtor?.current_debt === debt) return false;
  const debtNow = debtor?.current_debt ?? (await buyerList.findOnServer(customer))?.total_debt;
  return debtNow === roundToHundredths(debt - amount) ? { success: true } : null;
}

const repaymentText = ({ amount, name }: Repayment) => `Погашение ${formatTenge(amount)} (${name})`;

const noticeNameOf = ({ id }: RepaymentNote) => `repayment-${id}`;

/**
 * Warns the cashier not to give the money back. The till will book the repayment by itself, and then the
 * money would be missing.
 */
export function warnOfUnansweredRepayment(note: RepaymentNote): void {
  const when = currentShift ? 'появится связь' : 'откроется смена';
  const changeText = note.change > 0 ? ` Сдача клиенту: ${formatTenge(note.change)}.` : '';
  const text = `${repaymentText(note)} уже отправлено — касса закончит его, когда ${when}. Деньги не возвращайте и второй раз не берите.${changeText}`;
  showToast(text, 'warning', LATE_NOTICE_MS, noticeNameOf(note));
}

/** For a cashier who leaves the form while the repayment is being sent: leaving does not cancel it. */
export function tellRepaymentSent(): void {
  const { id = 0 } = readRepaymentForm() ?? {};
  const note = isRepaymentBeingRecorded(id) && unansweredRepayments.noteFor(id);
  if (note) warnOfUnansweredRepayment(note);
}

function handleSendResult(sent: SendResult<PaperRepayment, RepaymentNote>, isFromCashier: boolean): void {
  const { note } = sent;
  const isCustomerInForm = readRepaymentForm()?.id === note.id;
  const sentRepaymentText = repaymentText(note);
  // A booked repayment no longer needs its token. An unanswered one has it in its note.
  if (sent.outcome !== 'refused') tokens.forget();
  // If the till's own repetition gets no answer, nothing has changed and the old notice stays.
  if (isFromCashier || sent.outcome !== 'unanswered') endToasts(noticeNameOf(note));
  if (sent.outcome === 'booked') {
    syncLocalCustomers();
    finishRepayment(note, sent.answer);
    if (note.isChanged) {
      const text = `Проверьте в истории, как записано погашение ${formatTenge(note.amount)}: наличными или картой`;
      showToast(text, 'warning', LATE_NOTICE_MS);
    }
  } else if (sent.outcome === 'refused') {
    const reason = sent.answer.error || 'Ошибка погашения';
    // No screen shows that a card was charged. So for a card the notice names the sum and the customer.
    const isCash = note.payment_method === 'cash';
    if (isCustomerInForm && !sent.isRepeat && isCash) showToast(reason, 'error', 6000);
    else {
      const text = `${sentRepaymentText} не записано: ${reason}\nВерните деньги или погасите долг заново`;
      showToast(text, 'error', LATE_NOTICE_MS, noticeNameOf(note));
    }
    if (isFromCashier) replaceClosedShift('Повторите погашение');
  } else if (isFromCashier) {
    posConnDoubt(replyError(sent), 'debt');
    if (isStuck(note)) {
      const text = `${sentRepaymentText}: сервер его не принимает. Попробуйте ту же сумму другим способом — дважды она не запишется`;
      showToast(text, 'error', LATE_NOTICE_MS);
    } else warnOfUnansweredRepayment(note);
  }
}
