/** Repayments that the server records at once. */
import type { PaperRepayment } from '../../../../../receipts/repayment.ts';
import { isStuck } from '../../../../../records/sale.ts';
import { tenge } from '../../../lib/amounts.ts';
import { hundredths } from '../../../lib/money.ts';
import { askServer, troubleOf } from '../../../lib/server.ts';
import {
  type Found,
  type Note,
  type Sent,
  tokenKeeper,
  unansweredRequests,
} from '../../../lib/unanswered.ts';
import { endToasts, posClientToken, posConnDoubt, showToast } from '../../pos-core/index.ts';
import { renewShift } from '../../pos-shifts/index.ts';
import { reachesServer, refreshOwnList } from '../link.ts';
import { buyers } from '../sale/picker.ts';
import { finish, LATE_NOTICE_MS } from './done.ts';
import { type Repayment, readForm } from './form.ts';
import { debtors, isRecording, whileRecording } from './window.ts';

const SHIFT_TIMEOUT_MS = 5000;

type Noted = Repayment & Note;

const tokens = tokenKeeper(() => posClientToken());

const bodyOf = ({ amount, payment_method, account_id }: Repayment) => ({
  amount,
  payment_method,
  ...(account_id !== null && { account_id }),
});

/** The same for as long as this very repayment is refused and tried again. */
export const tokenOf = (repayment: Repayment) => tokens.tokenFor(repayment.id, bodyOf(repayment));
export const forgetToken = tokens.forget;

export const repayments = unansweredRequests<Noted>('posUnansweredRepayments', (note) => {
  if (reachesServer()) repeatRepayment(note);
});

export async function repayOnline(repayment: Repayment): Promise<void> {
  const { id } = repayment;
  const earlier = repayments.waiting(id);
  const wanted = {
    ...repayment,
    // The debt that the form shows may have fallen by what is in doubt.
    debt: (earlier ?? repayment).debt,
    path: `/api/customers/${encodeURIComponent(id)}/debt-payment`,
    body: { ...bodyOf(repayment), client_token: tokenOf(repayment) },
  };
  tell(await whileRecording(id, () => repayments.press(wanted, findBooked)), true);
}

/**
 * Without an open shift the server refuses money: that would pass for its last word, and nobody would know of it. The end
 * of a shift must not wait for the server to say that it is open.
 */
export async function repeatRepayment(note: Noted, endsShift = false): Promise<void> {
  if (isRecording(note.id)) return;
  const repeat = async () => {
    const { answer } = await askServer<{ shift: object }>('/api/shift/current', {
      timeoutMs: SHIFT_TIMEOUT_MS,
    });
    const isOpen = answer.shift || (endsShift && answer.shift === undefined);
    return isOpen ? repayments.send<PaperRepayment>(note) : null;
  };
  const sent = await whileRecording(note.id, repeat, false);
  if (sent) tell(sent, false);
}

/**
 * Nothing else tells of it than the debt. Has something else changed it meanwhile, it tells nothing. Who has paid all he
 * owed is among the buyers alone; who is found nowhere may owe as much as before.
 */
async function findBooked({ debt, amount, ...customer }: Noted): Promise<Found<PaperRepayment>> {
  const debtor = await debtors.find(customer);
  if (debtor?.current_debt === debt) return false;
  const debtNow = debtor?.current_debt ?? (await buyers.find(customer))?.total_debt;
  return debtNow === hundredths(debt - amount) ? { success: true } : null;
}

const nameOf = ({ amount, name }: Repayment) => `Погашение ${tenge(amount)} (${name})`;

const noticeOf = ({ id }: Noted) => `repayment-${id}`;

/** Money that she gave back would be missing once the till has booked it by itself. */
export function tellInDoubt(note: Noted): void {
  const when = currentShift ? 'появится связь' : 'откроется смена';
  const change = note.change > 0 ? ` Сдача клиенту: ${tenge(note.change)}.` : '';
  const text = `${nameOf(note)} уже отправлено — касса закончит его, когда ${when}. Деньги не возвращайте и второй раз не берите.${change}`;
  showToast(text, 'warning', LATE_NOTICE_MS, noticeOf(note));
}

/** For who leaves the form meanwhile, as if that gave the repayment up. */
export function tellRepaymentSent(): void {
  const { id = 0 } = readForm() ?? {};
  const note = isRecording(id) && repayments.waiting(id);
  if (note) tellInDoubt(note);
}

function tell(sent: Sent<PaperRepayment, Noted>, byHand: boolean): void {
  const { note } = sent;
  const isAtTill = readForm()?.id === note.id;
  const which = nameOf(note);
  // From now on the note has the token.
  if (sent.outcome !== 'refused') tokens.forget();
  // A repetition that gets no answer leaves all as it was.
  if (byHand || sent.outcome !== 'unanswered') endToasts(noticeOf(note));
  if (sent.outcome === 'booked') {
    refreshOwnList();
    finish(note, sent.answer);
    if (note.isChanged) {
      const text = `Проверьте в истории, как записано погашение ${tenge(note.amount)}: наличными или картой`;
      showToast(text, 'warning', LATE_NOTICE_MS);
    }
  } else if (sent.outcome === 'refused') {
    const reason = sent.answer.error || 'Ошибка погашения';
    // What a card has paid already is on no screen.
    const isCash = note.payment_method === 'cash';
    if (isAtTill && !sent.isRepeat && isCash) showToast(reason, 'error', 6000);
    else {
      const text = `${which} не записано: ${reason}\nВерните деньги или погасите долг заново`;
      showToast(text, 'error', LATE_NOTICE_MS, noticeOf(note));
    }
    if (byHand) renewShift('Повторите погашение');
  } else if (byHand) {
    posConnDoubt(troubleOf(sent), 'debt');
    if (isStuck(note)) {
      const text = `${which}: сервер его не принимает. Попробуйте ту же сумму другим способом — дважды она не запишется`;
      showToast(text, 'error', LATE_NOTICE_MS);
    } else tellInDoubt(note);
  }
}
