/*
 * Turns the records of the history into the short Russian texts of the details card: discount,
 * loyalty, terminal, refund and repayment note. The functions only return text and leave the
 * drawing to their caller. Most build a list of optional parts and let joinTexts drop the ones
 * that don't apply, so a missing amount shortens the text and prints no zero.
 */
import { amountOrZero, formatTenge } from '../../../lib/amounts.ts';
import { formatNumber } from '../../../lib/format.ts';
import type { HistoryDebtPayment, HistoryLoyalty, HistorySale } from '../records.ts';
import { getPaymentText } from '../texts.ts';

const KASPI_METHODS = new Map([
  ['qr', 'Kaspi QR'],
  ['card', 'Карта'],
  ['alaqan', 'Alaqan'],
]);

/**
 * Drops every falsy part, so callers can write `condition && text`. A number 0 is dropped too,
 * which historyDiscountText uses for a share of 0%.
 */
const joinTexts = (parts: unknown[]) => parts.filter(Boolean).join(' · ');
const formatBonuses = (amount: unknown) =>
  window.loyFmt?.(amountOrZero(amount)) ?? formatNumber(amountOrZero(amount));

/** " 2,5%", or empty. */
export function percentText(percent: unknown): string {
  // The leading space belongs to the result, because the caller puts it directly after "клиент".
  // Without a percentage no stray space is left.
  return amountOrZero(percent) > 0 ? ` ${String(amountOrZero(percent)).replace('.', ',')}%` : '';
}

/**
 * A member's discount is shown in its parts, because a percentage and bonuses don't add up to one percentage.
 */
export function historyDiscountText(
  total: number,
  discount: number,
  loyalty?: HistoryLoyalty | null,
): string {
  const memberDiscount = amountOrZero(loyalty?.discount_amount);
  const spentBonuses = amountOrZero(loyalty?.bonus_spent);
  if (memberDiscount > 0 || spentBonuses > 0) {
    // What neither the member discount nor the bonuses explain. With a discount of 500, of which
    // 300 is the member's and 150 are bonuses, 50 is left. Rounding keeps tiny fractions from
    // showing up as another discount.
    const otherDiscount = Math.round(discount - memberDiscount - spentBonuses);
    return joinTexts([
      memberDiscount > 0 && `клиент${percentText(loyalty?.discount_percent)} −${formatTenge(memberDiscount)}`,
      spentBonuses > 0 && `бонусами −${formatBonuses(spentBonuses)}`,
      otherDiscount >= 1 && `прочая −${formatTenge(otherDiscount)}`,
    ]);
  }
  // The share is taken from the price before the discount: total 900 and discount 100 give 100 /
  // 1000 = 10%. The check avoids a division by zero.
  const sharePercent = total + discount > 0 ? Math.round((discount / (total + discount)) * 100) : 0;
  return joinTexts([sharePercent && `${sharePercent}%`, `−${formatTenge(discount)}`]);
}

export function loyaltyText(loyalty?: HistoryLoyalty | null): string {
  if (!loyalty?.name) return '';
  const textIfPositive = (amount: unknown, before: string, after = '') =>
    amountOrZero(amount) > 0 && before + formatBonuses(amount) + after;
  return joinTexts([
    loyalty.name,
    amountOrZero(loyalty.discount_amount) > 0 && `скидка −${formatTenge(loyalty.discount_amount)}`,
    textIfPositive(loyalty.bonus_spent, 'бонусами −'),
    textIfPositive(loyalty.bonus_accrued, 'начислено +', loyalty.estimated ? ' (после синхронизации)' : ''),
    textIfPositive(loyalty.bonus_returned, 'возврат: вернули '),
    textIfPositive(loyalty.bonus_reversed, 'сняли '),
  ]);
}

export function terminalText({
  terminal_transaction_id: id,
  terminal_payment_method: method,
}: HistorySale): string {
  if (!id) return '';
  // A method that isn't in the map is shown as its raw code, and an empty one as "Kaspi POS".
  const label = method?.startsWith('halyk')
    ? (window.terminalMethodLabel?.(method) ?? 'Halyk POS')
    : KASPI_METHODS.get(method ?? '') || method || 'Kaspi POS';
  return `${label} · №${id}`;
}

export function refundText(sale: HistorySale): string {
  const { refund_id, refund_date = '', refund_amount } = sale;
  return `Возврат #${refund_id} от ${refund_date} на ${formatTenge(refund_amount)} (${refundMethodText(sale)})`;
}

function refundMethodText(sale: HistorySale): string {
  const fromDebt = amountOrZero(sale.refund_from_debt);
  // A refund reduces the debt first, and only the rest is paid out: 1000 with 600 from the debt
  // leaves 400 in cash.
  const paidOut = amountOrZero(sale.refund_amount) - fromDebt;
  if (fromDebt > 0)
    return paidOut > 0
      ? `с долга ${formatTenge(fromDebt)} + наличными ${formatTenge(paidOut)}`
      : 'списано с долга';
  const cash = sale.bank_name_left ? 0 : amountOrZero(sale.refund_cash_amount);
  const card = amountOrZero(sale.refund_card_amount);
  if (cash > 0 && card > 0) return `наличными ${formatTenge(cash)} + картой ${formatTenge(card)}`;
  // Without any amounts refund_method decides, and everything except 'cash' reads as a card.
  return card <= 0 && (cash > 0 || sale.refund_method === 'cash') ? 'наличными' : 'картой';
}

/** Says if a repayment was cancelled or corrected, or cancels or corrects another one. Otherwise null. */
export function repaymentNote(repayment: HistoryDebtPayment): [title: string, text: string] | null {
  const { cancel_info: cancel, original_info: original } = repayment;
  // Checked first, so a correction that was itself cancelled is shown as cancelled.
  if (repayment.cancelled) {
    const methodChange = `${getPaymentText(repayment.payment_method)} → ${getPaymentText(cancel?.new_method)}`;
    const title =
      cancel?.kind === 'change_method' ? `Способ оплаты исправлен: ${methodChange}` : 'Погашение отменено';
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
