/** What a correction leaves to the cashier, where it lands, and what it does to the cash that this shift expects. */
import { amountOf, tenge } from '../../../lib/amounts.ts';
import type { HistoryDebtPayment } from '../../pos-history/records.ts';

/** The correction changes another shift, and not what this drawer should hold. */
const FROM_HERE = 'Наличные, которые отдаёте или берёте сейчас, проведите через «Внос / Вынос».';

export type FixMode = 'cancel' | 'change_method';

export const isCash = ({ payment_method }: HistoryDebtPayment) => (payment_method || 'cash') === 'cash';

export function correctionHint(payment: HistoryDebtPayment, mode: FixMode): string {
  const amount = amountOf(payment.total_amount);
  const delta = isCash(payment) ? -amount : mode === 'cancel' ? 0 : amount;
  return `${terminalHint(payment, mode)} ${shiftHint(payment.shift, delta)}`.trim();
}

/** Mostly the record alone is wrong, and the money lies where it belongs. Only she knows whether it has to move. */
function terminalHint(payment: HistoryDebtPayment, mode: FixMode): string {
  const sum = tenge(payment.total_amount);
  if (mode === 'change_method')
    return isCash(payment)
      ? `Если клиент ещё не платил картой, наберите ${sum} на терминале и верните ему наличные.`
      : `Если клиент платил картой, верните ему ${sum} на терминале и возьмите наличные.`;
  if (isCash(payment)) return '';
  return 'Деньги, уже списанные с карты, остаются у магазина. Записывая погашение заново, не списывайте их второй раз. Если их нужно вернуть клиенту, верните на терминале.';
}

function shiftHint(shift: HistoryDebtPayment['shift'], delta: number): string {
  if (!shift) return '';
  const who = [shift.opened_at, shift.cashier_name, shift.register_name].filter(Boolean).join(', ');
  const size = tenge(Math.abs(delta));
  if (shift.closed) {
    const where = `Запишется в закрытую смену №${shift.id} (${who})`;
    if (delta === 0) return `${where}. Наличные этой смены не меняются.`;
    return `${where}: «Должно быть» в её отчёте изменится на ${delta > 0 ? '+' : '−'}${size} — излишек/недостача пересчитается. ${FROM_HERE}`;
  }
  if (!shift.is_mine)
    return `Запишется в смену №${shift.id} (${who}) — где было погашение.${delta === 0 ? '' : ` ${FROM_HERE}`}`;
  return delta === 0 ? '' : `«Должно быть в кассе» ${delta > 0 ? 'увеличится' : 'уменьшится'} на ${size}.`;
}
