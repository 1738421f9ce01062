/** Repayments that the server records at once. */
import type { PaperRepayment } from '../../../../../receipts/repayment.ts';
import { tenge } from '../../../lib/amounts.ts';
import { troubleOf } from '../../../lib/server.ts';
import { type Note, tokenKeeper, unansweredRequests } from '../../../lib/unanswered.ts';
import { posClientToken, posConnDoubt, showToast } from '../../pos-core/index.ts';
import { reachesServer, refreshOwnList } from '../link.ts';
import { finish, LATE_NOTICE_MS } from './done.ts';
import { type Repayment, readForm } from './form.ts';
import { whileRecording } from './window.ts';

type Noted = Repayment & Note;

const tokens = tokenKeeper(() => posClientToken());

export const repayments = unansweredRequests<Noted>('posUnansweredRepayments', (note) => {
  if (reachesServer()) sendRepayment(note, false);
});

export function repayOnline(repayment: Repayment): Promise<void> {
  const { id, amount, payment_method, account_id } = repayment;
  const body = { amount, payment_method, ...(account_id !== null && { account_id }) };
  return sendRepayment({
    ...repayment,
    path: `/api/customers/${encodeURIComponent(id)}/debt-payment`,
    body: { ...body, client_token: tokens.tokenFor(id, body) },
  });
}

export async function sendRepayment(note: Noted, byHand = true): Promise<void> {
  const sent = await whileRecording(note.id, () => repayments.send<PaperRepayment>(note));
  const isAtTill = readForm()?.id === note.id;
  const which = `Погашение ${tenge(note.amount)} (${note.name})`;
  if (sent.outcome === 'booked') {
    tokens.forget();
    refreshOwnList();
    finish(note, sent.answer);
  } else if (sent.outcome === 'refused') {
    const reason = sent.answer.error || 'Ошибка погашения';
    if (isAtTill && !sent.isRepeat) showToast(reason, 'error');
    else showToast(`${which} не записано: ${reason}`, 'error', LATE_NOTICE_MS);
  } else if (byHand) {
    posConnDoubt(troubleOf(sent), 'debt');
    showToast(
      isAtTill ? 'Ошибка соединения' : `${which}: ошибка соединения, касса повторит его сама`,
      'error',
    );
  }
}
