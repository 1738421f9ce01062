import type { PaperRepayment } from '../../../../../receipts/repayment.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { showLastSale } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { getPaymentText } from '../../pos-history/index.ts';
import { isSameRepayment, type Repayment, readRepaymentForm } from './repayment-form.ts';
import { closeDebtPaymentModal, refreshDebt } from './window.ts';

/** Long enough to be noticed by a cashier who is busy with somebody else. */
export const LATE_NOTICE_MS = 8000;

/** Says and prints what was booked, which need not be what the form shows by now. */
export function finishRepayment(repayment: Repayment, booked: PaperRepayment = {}): void {
  const { id, name, amount, received, change, payment_method } = repayment;
  const form = readRepaymentForm();
  const isInForm = form !== null && isSameRepayment(form, repayment);
  const isCustomerInForm = form?.id === id;
  if (isInForm) closeDebtPaymentModal();
  else refreshDebt(id);
  // Whoever has left meanwhile has his change; what stands there now is the next one's.
  if (isCustomerInForm) showLastSale(payment_method === 'cash' ? received : 0, change);

  // She may hold other money by now than what was booked.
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
    // The drawer must not spring open by itself, minutes after the customer has gone.
    window.printDebtPaymentReceipt?.(paper, false, {
      cashDrawer: payment_method === 'cash' && isCustomerInForm,
    });
  } catch (error) {
    console.error('[debt] receipt not printed:', error);
  }
}
