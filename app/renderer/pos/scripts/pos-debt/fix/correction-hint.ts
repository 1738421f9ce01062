/**
 * The hint in the correction window. It says what the cashier has to do with the money, which shift the
 * correction belongs to, and how it changes the cash that this shift expects.
 */
import { amountOrZero, formatTenge } from '../../../lib/amounts.ts';
import type { HistoryDebtPayment } from '../../pos-history/records.ts';

/** For a correction that belongs to another shift, and so doesn't change the expected cash of this drawer. */
const BOOK_CASH_SEPARATELY = 'Наличные, которые отдаёте или берёте сейчас, проведите через «Внос / Вынос».';

export type CorrectionMode = 'cancel' | 'change_method';

export const isCashPayment = ({ payment_method }: HistoryDebtPayment) =>
  (payment_method || 'cash') === 'cash';

export function correctionHint(payment: HistoryDebtPayment, mode: CorrectionMode): string {
  const amount = amountOrZero(payment.total_amount);
  const delta = isCashPayment(payment) ? -amount : mode === 'cancel' ? 0 : amount;
  return `${terminalHint(payment, mode)} ${shiftHint(payment.shift, delta)}`.trim();
}

/** Usually only the record is wrong, not the money. Only the cashier knows whether money has to move. */
function terminalHint(payment: HistoryDebtPayment, mode: CorrectionMode): string {
  const sum = formatTenge(payment.total_amount);
  if (mode === 'change_method')
    return isCashPayment(payment)
      ? `Если клиент ещё не платил картой, наберите ${sum} на терминале и верните ему наличные.`
      : `Если клиент платил картой, верните ему ${sum} на терминале и возьмите наличные.`;
  if (isCashPayment(payment)) return '';
  return 'Деньги, уже списанные с карты, остаются у магазина. Записывая погашение заново, не списывайте их второй раз. Если их нужно вернуть клиенту, верните на терминале.';
}

function shiftHint(shift: HistoryDebtPayment['shift'], delta: number): string {
  if (!shift) return '';
  const shiftDetails = [shift.opened_at, shift.cashier_name, shift.register_name].filter(Boolean).join(', ');
  const amountText = formatTenge(Math.abs(delta));
  if (shift.closed) {
    const where = `Запишется в закрытую смену №${shift.id} (${shiftDetails})`;
    if (delta === 0) return `${where}. Наличные этой смены не меняются.`;
    return `${where}: «Должно быть» в её отчёте изменится на ${delta > 0 ? '+' : '−'}${amountText} — излишек/недостача пересчитается. ${BOOK_CASH_SEPARATELY}`;
  }
  if (!shift.is_mine)
    return `Запишется в смену №${shift.id} (${shiftDetails}) — где было погашение.${delta === 0 ? '' : ` ${BOOK_CASH_SEPARATELY}`}`;
  return delta === 0
    ? ''
    : `«Должно быть в кассе» ${delta > 0 ? 'увеличится' : 'уменьшится'} на ${amountText}.`;
}
