/** Repayments that the server records at once. */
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
import { debtorList, isRepaymentRecording, runRecording } from './window.ts';

const SHIFT_TIMEOUT_MS = 5000;

type RepaymentNote = Repayment & RequestNote;

const tokens = createTokenKeeper(() => posClientToken());

const repaymentBody = ({ amount, payment_method, account_id }: Repayment) => ({
  amount,
  payment_method,
  ...(account_id !== null && { account_id }),
});

/** The same for as long as this very repayment is refused and tried again. */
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
    // The debt that the form shows may have fallen by what is in doubt.
    debt: (earlier ?? repayment).debt,
    path: `/api/customers/${encodeURIComponent(id)}/debt-payment`,
    body: { ...repaymentBody(repayment), client_token: repaymentToken(repayment) },
  };
  reportSendResult(
    await runRecording(id, () => unansweredRepayments.sendOrRepeat(request, findBookedRepayment)),
    true,
  );
}

/**
 * Without an open shift the server refuses money: that would pass for its last word, and nobody would know of it. The end
 * of a shift must not wait for the server to say that it is open.
 */
export async function repeatRepayment(note: RepaymentNote, endsShift = false): Promise<void> {
  if (isRepaymentRecording(note.id)) return;
  const sendIfShiftIsOpen = async () => {
    const { answer } = await askServer<{ shift: object }>('/api/shift/current', {
      timeoutMs: SHIFT_TIMEOUT_MS,
    });
    const isOpen = answer.shift || (endsShift && answer.shift === undefined);
    return isOpen ? unansweredRepayments.sendRequest<PaperRepayment>(note) : null;
  };
  const sent = await runRecording(note.id, sendIfShiftIsOpen, false);
  if (sent) reportSendResult(sent, false);
}

/**
 * Nothing else tells of it than the debt. Has something else changed it meanwhile, it tells nothing. Who has paid all he
 * owed is among the buyers alone; who is found nowhere may owe as much as before.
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

/** Money that she gave back would be missing once the till has booked it by itself. */
export function warnOfUnansweredRepayment(note: RepaymentNote): void {
  const when = currentShift ? 'появится связь' : 'откроется смена';
  const changeText = note.change > 0 ? ` Сдача клиенту: ${formatTenge(note.change)}.` : '';
  const text = `${repaymentText(note)} уже отправлено — касса закончит его, когда ${when}. Деньги не возвращайте и второй раз не берите.${changeText}`;
  showToast(text, 'warning', LATE_NOTICE_MS, noticeNameOf(note));
}

/** For who leaves the form meanwhile, as if that gave the repayment up. */
export function tellRepaymentSent(): void {
  const { id = 0 } = readRepaymentForm() ?? {};
  const note = isRepaymentRecording(id) && unansweredRepayments.noteFor(id);
  if (note) warnOfUnansweredRepayment(note);
}

function reportSendResult(sent: SendResult<PaperRepayment, RepaymentNote>, isFromCashier: boolean): void {
  const { note } = sent;
  const isCustomerInForm = readRepaymentForm()?.id === note.id;
  const sentRepaymentText = repaymentText(note);
  // From now on the note has the token.
  if (sent.outcome !== 'refused') tokens.forget();
  // A repetition that gets no answer leaves all as it was.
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
    // What a card has paid already is on no screen.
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
