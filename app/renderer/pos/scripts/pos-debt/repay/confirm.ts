import { isStuck } from '../../../../../records/sale.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { ownOf } from '../../../lib/own-number.ts';
import { sayWhy } from '../../../lib/say-why.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { askByHand } from '../../pos-payment/index.ts';
import { keepsOnTill } from '../link.ts';
import { type Repayment, readForm } from './form.ts';
import { earlierSave, repayHere } from './here.ts';
import { forgetToken, repayments, repayOnline, tellInDoubt, tokenOf } from './online.ts';
import { isRecording, WAIT_TEXT } from './window.ts';

/** Money that was handed over once takes one road: a repayment in doubt is finished where it was begun. */
export async function confirmDebtPayment(): Promise<void> {
  dropFocus();
  const repayment = readForm();
  if (!repayment) return showToast('Клиент не выбран', 'error');
  if (isRecording(repayment.id)) return sayWhy(WAIT_TEXT);
  const note = repayments.waiting(repayment.id);
  if (note && (keepsOnTill() || !currentShift)) return tellInDoubt(note);
  // What is in doubt goes first, whatever the form says.
  if (note && !isStuck(note)) {
    forgetLastSale();
    return repayOnline(repayment);
  }
  if (repayment.received <= 0 || ownOf('debtPaymentAmount') === 'taken')
    return showToast('Введите сумму', 'error');
  const earlier = earlierSave(repayment);
  // What was tried before is paid already.
  if (!note && !earlier && !(await isTaken(repayment))) return;
  forgetLastSale();
  const staysHere = !note && (keepsOnTill() || earlier);
  if (!staysHere) return repayOnline(repayment);
  forgetToken();
  return repayHere(repayment);
}

/** An only account is not chosen. */
const isTaken = async (repayment: Repayment) => {
  const { payment_method, amount, account_id } = repayment;
  const accountId = account_id ?? bankAccounts[0]?.id;
  return payment_method === 'cash' || askByHand('payment', amount, accountId, tokenOf(repayment));
};
