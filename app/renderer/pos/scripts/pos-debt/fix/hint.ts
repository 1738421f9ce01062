/** Where a correction lands, and what it does to the cash that this shift expects. */
import { amountOf, tenge } from '../../../lib/amounts.ts';
import type { HistoryDebtPayment } from '../../pos-history/records.ts';

export type FixMode = 'cancel' | 'change_method';

export const isCash = ({ payment_method }: HistoryDebtPayment) => (payment_method || 'cash') === 'cash';

export function correctionHint(payment: HistoryDebtPayment, mode: FixMode): string {
  const amount = amountOf(payment.total_amount);
  const delta = isCash(payment) ? -amount : mode === 'cancel' ? 0 : amount;
  const account = isCash(payment) ? '' : `${tenge(amount)} спишется со счёта безнала, куда пришло погашение.`;
  return `${account} ${shiftHint(payment.shift, delta)}`.trim();
}

function shiftHint(shift: HistoryDebtPayment['shift'], delta: number): string {
  if (!shift) return '';
  const who = [shift.opened_at, shift.cashier_name, shift.register_name].filter(Boolean).join(', ');
  const size = tenge(Math.abs(delta));
  if (shift.closed) {
    const where = `Запишется в закрытую смену №${shift.id} (${who})`;
    if (delta === 0) return `${where}. Наличные этой смены не меняются.`;
    return `${where}: «Должно быть» в её отчёте изменится на ${delta > 0 ? '+' : '−'}${size} — излишек/недостача пересчитается. В кассе сейчас ничего не меняется.`;
  }
  if (!shift.is_mine) return `Запишется в смену №${shift.id} (${who}) — где было погашение.`;
  return delta === 0 ? '' : `«Должно быть в кассе» ${delta > 0 ? 'увеличится' : 'уменьшится'} на ${size}.`;
}
