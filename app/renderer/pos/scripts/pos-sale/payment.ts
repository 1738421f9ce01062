/** Reads the payment window at the moment of paying, and checks that the receipt may be sold this way. */

import { tenge } from '../../lib/amounts.ts';
import { fieldAmount } from '../../lib/fields.ts';
import { lacksPrice } from '../../lib/line.ts';
import { hundredths } from '../../lib/money.ts';
import { ownOf } from '../../lib/own-number.ts';
import { getCartTotal, getItemDiscountAmount, posTimeRestrictionFor } from '../pos-cart/index.ts';
import { getMixedSplit, markShort } from '../pos-payment/index.ts';
import type { Payment } from './records.ts';

/** A text says why the receipt can't be paid; the next digit then begins a new sum. */
export function readPayment(): Payment | string {
  const payment = read();
  if (typeof payment === 'string') markShort();
  return payment;
}

function read(): Payment | string {
  if (window.hasHeldAndNewGoods?.()) return 'Прошлый чек ещё откладывается — подождите';
  const total = getCartTotal();
  const payment = { payment_method: paymentMethod, received: 0, cash_amount: 0, card_amount: 0, change: 0 };
  if (paymentMethod === 'card') return { ...payment, card_amount: total };
  if (paymentMethod === 'debt') return window.selectedCustomerForDebt ? payment : 'Не выбран клиент';
  const isMixed = paymentMethod === 'mixed';
  // There "БЕЗ СДАЧИ" would take from the card what the customer has paid in cash.
  const inputs = isMixed ? ['mixedCash', 'mixedCard'] : [currentPaymentInput];
  if (inputs.some((input) => ownOf(`${input}Input`) === 'taken'))
    return `Наберите сумму заново${isMixed ? '' : ' или нажмите «БЕЗ СДАЧИ»'}`;
  if (isMixed) return readMixed();
  // An untouched field pays the exact total.
  const typed = fieldAmount('receivedInput');
  const received = Number.parseFloat(typed) || total;
  if (received < total) return 'Недостаточно средств';
  return { ...payment, received, cash_amount: total, change: hundredths(received - total) };
}

function readMixed(): Payment | string {
  const { state, overReason, remaining, over, cashAmount, cardAmount, received } = getMixedSplit();
  if (state === 'short') return `Не хватает ${tenge(remaining)} до суммы чека`;
  if (state === 'over' && overReason === 'card') {
    return `Карта больше суммы чека на ${tenge(over)} — уменьшите сумму по карте`;
  }
  if (state === 'over' && overReason === 'cardfull') {
    return 'Карта закрывает весь чек — уменьшите сумму по карте или уберите наличные';
  }
  if (state === 'over') return `Сумма больше чека на ${tenge(over)} — поправьте суммы`;
  return {
    payment_method: 'mixed',
    received,
    cash_amount: cashAmount,
    card_amount: cardAmount,
    change: Math.max(0, hundredths(received - cashAmount)),
  };
}

/** Why some of its goods can't be sold now; null when all can. */
export function refusedGoods(): string | null {
  const names = (lines: typeof cart) => lines.map(({ name }) => `«${name}»`).join(', ');
  const unpriced = cart.filter((line) => lacksPrice(line, getItemDiscountAmount(line)));
  if (unpriced.length > 0) {
    return `Нельзя продать товары с нулевой ценой: ${names(unpriced)}. Удалите из корзины или поставьте цену в карточке.`;
  }
  const banned = cart.filter(posTimeRestrictionFor);
  if (banned.length > 0) return `Сейчас запрещена продажа: ${names(banned)}. Удалите из корзины.`;
  return null;
}
