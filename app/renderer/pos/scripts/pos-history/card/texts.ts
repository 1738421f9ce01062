import { amountOf, tenge } from '../../../lib/amounts.ts';
import { formatNumber } from '../../../lib/format.ts';
import type { HistoryDebtPayment, HistoryLoyalty, HistorySale } from '../records.ts';
import { getPaymentText } from '../texts.ts';

const KASPI_METHODS = new Map([
  ['qr', 'Kaspi QR'],
  ['card', 'Карта'],
  ['alaqan', 'Alaqan'],
]);

const joined = (parts: unknown[]) => parts.filter(Boolean).join(' · ');
const bonuses = (amount: unknown) => window.loyFmt?.(amountOf(amount)) ?? formatNumber(amountOf(amount));

/** " 2,5%", or nothing. */
export function percentText(percent: unknown): string {
  return amountOf(percent) > 0 ? ` ${String(amountOf(percent)).replace('.', ',')}%` : '';
}

/** With a member there is no share of the whole: his percent and his bonuses don't add up to one. */
export function historyDiscountText(
  total: number,
  discount: number,
  loyalty?: HistoryLoyalty | null,
): string {
  const member = amountOf(loyalty?.discount_amount);
  const spent = amountOf(loyalty?.bonus_spent);
  if (member > 0 || spent > 0) {
    const rest = Math.round(discount - member - spent);
    return joined([
      member > 0 && `клиент${percentText(loyalty?.discount_percent)} −${tenge(member)}`,
      spent > 0 && `бонусами −${bonuses(spent)}`,
      rest >= 1 && `прочая −${tenge(rest)}`,
    ]);
  }
  const share = total + discount > 0 ? Math.round((discount / (total + discount)) * 100) : 0;
  return joined([share && `${share}%`, `−${tenge(discount)}`]);
}

export function loyaltyText(loyalty?: HistoryLoyalty | null): string {
  if (!loyalty?.name) return '';
  const ifAny = (amount: unknown, before: string, after = '') =>
    amountOf(amount) > 0 && before + bonuses(amount) + after;
  return joined([
    loyalty.name,
    amountOf(loyalty.discount_amount) > 0 && `скидка −${tenge(loyalty.discount_amount)}`,
    ifAny(loyalty.bonus_spent, 'бонусами −'),
    ifAny(loyalty.bonus_accrued, 'начислено +', loyalty.estimated ? ' (после синхронизации)' : ''),
    ifAny(loyalty.bonus_returned, 'возврат: вернули '),
    ifAny(loyalty.bonus_reversed, 'сняли '),
  ]);
}

export function terminalText({
  terminal_transaction_id: id,
  terminal_payment_method: method,
}: HistorySale): string {
  if (!id) return '';
  const label = method?.startsWith('halyk')
    ? (window.terminalMethodLabel?.(method) ?? 'Halyk POS')
    : KASPI_METHODS.get(method ?? '') || method || 'Kaspi POS';
  return `${label} · №${id}`;
}

export function refundText(sale: HistorySale): string {
  const { refund_id, refund_date = '', refund_amount } = sale;
  return `Возврат #${refund_id} от ${refund_date} на ${tenge(refund_amount)} (${refundWay(sale)})`;
}

function refundWay(sale: HistorySale): string {
  const fromDebt = amountOf(sale.refund_from_debt);
  const paidOut = amountOf(sale.refund_amount) - fromDebt;
  if (fromDebt > 0)
    return paidOut > 0 ? `с долга ${tenge(fromDebt)} + наличными ${tenge(paidOut)}` : 'списано с долга';
  const cash = sale.bank_name_left ? 0 : amountOf(sale.refund_cash_amount);
  const card = amountOf(sale.refund_card_amount);
  if (cash > 0 && card > 0) return `наличными ${tenge(cash)} + картой ${tenge(card)}`;
  return card <= 0 && (cash > 0 || sale.refund_method === 'cash') ? 'наличными' : 'картой';
}

/** What has happened to a repayment, or what it has done to another one. */
export function repaymentNote(repayment: HistoryDebtPayment): [title: string, text: string] | null {
  const { cancel_info: cancel, original_info: original } = repayment;
  if (repayment.cancelled) {
    const ways = `${getPaymentText(repayment.payment_method)} → ${getPaymentText(cancel?.new_method)}`;
    const title =
      cancel?.kind === 'change_method' ? `Способ оплаты исправлен: ${ways}` : 'Погашение отменено';
    return [title, cancel?.comment ?? ''];
  }
  const date = original?.created_at;
  if (repayment.is_cancel) return ['Это отмена погашения', date ? `Погашение от ${date}` : ''];
  if (!repayment.is_fix) return null;
  return [
    'Погашение после исправления способа оплаты',
    date ? `Было: ${getPaymentText(original.payment_method)}, погашение от ${date}` : '',
  ];
}
