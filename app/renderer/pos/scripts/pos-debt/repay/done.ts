import type { PaperRepayment } from '../../../../../receipts/repayment.ts';
import { tenge } from '../../../lib/amounts.ts';
import { showLastSale } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { getPaymentText } from '../../pos-history/index.ts';
import { isSame, type Repayment, readForm } from './form.ts';
import { closeDebtPaymentModal, renewDebt } from './window.ts';

/** Long enough to be noticed by a cashier who is busy with somebody else. */
export const LATE_NOTICE_MS = 8000;

/** Says and prints what was booked, which need not be what the form shows by now. */
export function finish(repayment: Repayment, booked: PaperRepayment = {}): void {
  const { id, name, amount, received, change, payment_method } = repayment;
  const form = readForm();
  const isShown = form !== null && isSame(form, repayment);
  const isAtTill = form?.id === id;
  if (isShown) closeDebtPaymentModal();
  else renewDebt(id);
  // Whoever has left meanwhile has his change; what stands there now is the next one's.
  if (isAtTill) showLastSale(payment_method === 'cash' ? received : 0, change);

  // She may hold other money by now than what was booked.
  const way = getPaymentText(payment_method);
  const earlier = isShown ? '' : ` (прошлая попытка: ${way})`;
  const whose = isAtTill ? earlier : ` (${name}) · ${way}`;
  const back = change > 0 ? ` · Сдача ${tenge(change)}` : '';
  showToast(`Долг погашен: ${tenge(amount)}${whose}${back}`, 'success', isShown ? undefined : LATE_NOTICE_MS);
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
    window.printDebtPaymentReceipt?.(paper, false, { cashDrawer: payment_method === 'cash' && isAtTill });
  } catch (error) {
    console.error('[debt] receipt not printed:', error);
  }
}
