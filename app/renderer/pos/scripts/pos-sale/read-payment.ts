/** Reads the payment window when the cashier pays, and checks whether the receipt can be paid like this. */

import { formatTenge } from '../../lib/amounts.ts';
import { fieldAmountText } from '../../lib/fields.ts';
import { lacksPrice } from '../../lib/line.ts';
import { roundToHundredths } from '../../lib/money.ts';
import { numberOriginOf } from '../../lib/number-origin.ts';
import { getCartTotal, getItemDiscountAmount, posTimeRestrictionFor } from '../pos-cart/index.ts';
import { getMixedSplit, markShort } from '../pos-payment/index.ts';
import { unansweredSale } from './kept-sale.ts';
import type { Payment } from './records.ts';

/**
 * Returns the payment, or a text with the reason why the receipt can't be paid. After such a text the next
 * digit begins a new sum.
 */
export function readPayment(): Payment | string {
  const payment = readPaymentFields();
  if (typeof payment === 'string') markShort();
  return payment;
}

function readPaymentFields(): Payment | string {
  // Usually the cashier must wait until the goods of the last receipt are parked. But if their sale got no
  // answer, this payment goes on: it first finds out whether the server has booked those goods.
  if (!unansweredSale() && window.hasParkedAndNewGoods?.())
    return 'Прошлый чек ещё откладывается — подождите';
  const total = getCartTotal();
  const payment = { payment_method: paymentMethod, received: 0, cash_amount: 0, card_amount: 0, change: 0 };
  if (paymentMethod === 'card') return { ...payment, card_amount: total };
  if (paymentMethod === 'debt') return window.selectedCustomerForDebt ? payment : 'Не выбран клиент';
  const isMixed = paymentMethod === 'mixed';
  // In a mixed payment, "БЕЗ СДАЧИ" would charge the card for money that the customer has paid in cash. So
  // don't advise it there.
  const inputs = isMixed ? ['mixedCash', 'mixedCard'] : [currentPaymentInput];
  if (inputs.some((input) => numberOriginOf(`${input}Input`) === 'taken'))
    return `Наберите сумму заново${isMixed ? '' : ' или нажмите «БЕЗ СДАЧИ»'}`;
  if (isMixed) return readMixedPayment();
  // If no sum was typed, the customer pays the exact total.
  const typed = fieldAmountText('receivedInput');
  const received = Number.parseFloat(typed) || total;
  if (received < total) return 'Недостаточно средств';
  return { ...payment, received, cash_amount: total, change: roundToHundredths(received - total) };
}

function readMixedPayment(): Payment | string {
  const { state, overReason, remaining, over, cashAmount, cardAmount, received } = getMixedSplit();
  if (state === 'short') return `Не хватает ${formatTenge(remaining)} до суммы чека`;
  if (state === 'over' && overReason === 'card') {
    return `Карта больше суммы чека на ${formatTenge(over)} — уменьшите сумму по карте`;
  }
  if (state === 'over' && overReason === 'cardfull') {
    return 'Карта закрывает весь чек — уменьшите сумму по карте или уберите наличные';
  }
  if (state === 'over') return `Сумма больше чека на ${formatTenge(over)} — поправьте суммы`;
  return {
    payment_method: 'mixed',
    received,
    cash_amount: cashAmount,
    card_amount: cardAmount,
    change: Math.max(0, roundToHundredths(received - cashAmount)),
  };
}

/** The reason why some goods on the receipt can't be sold now. Null when all can be sold. */
export function unsellableGoodsText(): string | null {
  const names = (lines: typeof cart) => lines.map(({ name }) => `«${name}»`).join(', ');
  const unpriced = cart.filter((line) => lacksPrice(line, getItemDiscountAmount(line)));
  if (unpriced.length > 0) {
    return `Нельзя продать товары с нулевой ценой: ${names(unpriced)}. Удалите из корзины или поставьте цену в карточке.`;
  }
  const banned = cart.filter(posTimeRestrictionFor);
  if (banned.length > 0) return `Сейчас запрещена продажа: ${names(banned)}. Удалите из корзины.`;
  return null;
}
