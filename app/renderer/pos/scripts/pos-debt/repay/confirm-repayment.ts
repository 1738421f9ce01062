import { isStuck } from '../../../../../records/sale.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { consumeEvent } from '../../../lib/keys.ts';
import { numberOriginOf } from '../../../lib/number-origin.ts';
import { showReason } from '../../../lib/show-reason.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { confirmDoneByHand } from '../../pos-payment/index.ts';
import { needsLocalSave } from '../server-access.ts';
import {
  forgetRepaymentToken,
  repaymentToken,
  repayOnline,
  unansweredRepayments,
  warnOfUnansweredRepayment,
} from './repay-online.ts';
import { type Repayment, readRepaymentForm } from './repayment-form.ts';
import { findUnconfirmedSave, saveRepaymentOnTill } from './save-on-till.ts';
import { isRepaymentBeingRecorded, WAIT_TEXT } from './window.ts';

/**
 * A repayment goes either to the server or into the local database, never to both. If its result is unknown,
 * the next attempt goes where the first one went.
 */
export async function confirmDebtPayment(): Promise<void> {
  dropFocus();
  const repayment = readRepaymentForm();
  if (!repayment) return showToast('Клиент не выбран', 'error');
  if (isRepaymentBeingRecorded(repayment.id)) return showReason(WAIT_TEXT);
  const note = unansweredRepayments.noteFor(repayment.id);
  if (note && (needsLocalSave() || !currentShift)) return warnOfUnansweredRepayment(note);
  // An unanswered repayment is repeated first, whatever the form shows now.
  if (note && !isStuck(note)) {
    forgetLastSale();
    return repayOnline(repayment);
  }
  if (repayment.received <= 0 || numberOriginOf('debtPaymentAmount') === 'taken')
    return showToast('Введите сумму', 'error');
  const unconfirmedSave = findUnconfirmedSave(repayment);
  // After an earlier attempt the customer has already paid, so don't ask about the money again.
  if (!note && !unconfirmedSave && !(await confirmMoneyTaken(repayment))) return;
  forgetLastSale();
  const isSavedOnTill = !note && (needsLocalSave() || unconfirmedSave);
  if (!isSavedOnTill) return repayOnline(repayment);
  forgetRepaymentToken();
  return saveRepaymentOnTill(repayment);
}

/** For a sum field of the server's own page. The till's own window handles Enter by its rule `enter`. */
export function handleDebtPaymentKeydown(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  consumeEvent(event);
  confirmDebtPayment();
}

/** `account_id` is null when the form offers no accounts. Then the money goes to the first account. */
const confirmMoneyTaken = async (repayment: Repayment) => {
  const { payment_method, amount, account_id } = repayment;
  const accountId = account_id ?? bankAccounts[0]?.id;
  return (
    payment_method === 'cash' || confirmDoneByHand('payment', amount, accountId, repaymentToken(repayment))
  );
};
