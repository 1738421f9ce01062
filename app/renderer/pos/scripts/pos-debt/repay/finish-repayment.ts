import type { PaperRepayment } from '../../../../../receipts/repayment.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { showLastSale } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { getPaymentText } from '../../pos-history/index.ts';
import { isSameRepayment, type Repayment, readRepaymentForm } from './repayment-form.ts';
import { closeDebtPaymentModal, refreshDebt } from './window.ts';

/** Long enough to be noticed by a cashier who is busy with another customer. */
export const LATE_NOTICE_MS = 8000;

/** Shows and prints the repayment that was booked. The form may show something else by now. */
export function finishRepayment(repayment: Repayment, booked: PaperRepayment = {}): void {
  const { id, name, amount, received, change, payment_method } = repayment;
  const form = readRepaymentForm();
  const isInForm = form !== null && isSameRepayment(form, repayment);
  const isCustomerInForm = form?.id === id;
  if (isInForm) closeDebtPaymentModal();
  else refreshDebt(id);
  // If this customer is no longer in the form, the customer has left with the change. The change on the
  // screen then belongs to the next customer and must stay.
  if (isCustomerInForm) showLastSale(payment_method === 'cash' ? received : 0, change);

  // The form may have changed since this repayment was sent. The cashier may hold cash although a card
  // payment was booked, so name the payment method.
  const methodText = getPaymentText(payment_method);
  const earlierMethodText = isInForm ? '' : ` (прошлая попытка: ${methodText})`;
  const detailsText = isCustomerInForm ? earlierMethodText : ` (${name}) · ${methodText}`;
  const changeText = change > 0 ? ` · Сдача ${formatTenge(change)}` : '';
  showToast(
    `Долг погашен: ${formatTenge(amount)}${detailsText}${changeText}`,
    'success',
    isInForm ? undefined : LATE_NOTICE_MS,
  );
  const paper = {
    customer_name: name || booked.customer_name || 'Клиент',
    amount,
    received,
    change,
    payment_method,
    created_at: new Date().toLocaleString('ru-RU'),
    payments_detail: booked.payments_detail ?? [],
  };
  try {
    // The drawer must not open by itself minutes after the customer has left.
    window.printDebtPaymentReceipt?.(paper, false, {
      cashDrawer: payment_method === 'cash' && isCustomerInForm,
    });
  } catch (error) {
    console.error('[debt] receipt not printed:', error);
  }
}
