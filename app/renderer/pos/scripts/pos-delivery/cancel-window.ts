/*
 * Shows the window that cancels a delivery order and tells the cashier how much money still has to
 * go back to the customer. Opening it draws a first guess from the listed order, then corrects it
 * once the fetched order and its refund are known. The order's id is held from opening to closing,
 * and the submit reads it before the window closes. An answer that belongs to an earlier opening
 * is dropped.
 */
import { amountOrZero, formatTenge } from '../../lib/amounts.ts';
import { setEnabled, setShown, setText } from '../../lib/dom.ts';
import { closeShownKeyboard, fieldText, setFieldText } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { markActive } from '../../lib/small-elements.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { type DeliveryOrder, fetchOrder, isOrderPaid } from './order.ts';
import { findListedOrder } from './order-list.ts';
import { runStep } from './order-steps.ts';
import { findRefundOfOrder } from './payment/order-sale.ts';
import { refuseWhilePaying } from './payment/running-payments.ts';

const RETURN_MONEY_TEXT = 'Деньги клиенту нужно вернуть отдельно.';

/**
 * Set from opening to closing. While it is undefined, a submit sends nothing.
 */
let orderId: number | undefined;
const nextOpening = createLatestTracker();

defineWindow('deliveryCancelModal', { close: closeDeliveryCancelModal });

/** The order may have been paid since the list was loaded. The button is disabled until the till knows. */
export async function cancelDeliveryOrder(id: number): Promise<void> {
  if (refuseWhilePaying(id)) return;
  const isLatest = nextOpening();
  // The list may be out of date, so this is a first guess, and the fallback if the order can't be
  // fetched.
  const wasPaid = isOrderPaid(findListedOrder(id));
  orderId = id;
  // Removes the reason that was entered for the previous order, together with its chip mark.
  setDeliveryCancelReason('');
  setShown('deliveryCancelPaidWarning', wasPaid);
  setText('deliveryCancelMoney', RETURN_MONEY_TEXT);
  setShown('deliveryCancelUnknownWarning', false);
  setSubmitDisabled(true);
  dropFocus();
  setWindowOpen('deliveryCancelModal');

  const order = await fetchOrder(id);
  // The refund is looked up just for a paid order. Otherwise the general text set above stays.
  const moneyText = isOrderPaid(order) && (await moneyToReturnText(order!));
  // Checked after both waits, because the window may now show another order. That later opening
  // enables the button itself.
  if (!isLatest()) return;
  setShown('deliveryCancelPaidWarning', order ? isOrderPaid(order) : wasPaid);
  if (moneyText) setText('deliveryCancelMoney', moneyText);
  // If the list already said "paid", the paid warning stays instead of this one.
  setShown('deliveryCancelUnknownWarning', !order && !wasPaid);
  // Also reached when the order couldn't be fetched, so a failed request doesn't block the
  // cancellation.
  setSubmitDisabled(false);
}

/**
 * The text that says how much money to return. A receipt can be refunded only once, and a refund never
 * contains the cost of the delivery. So after a refund, a part of the money may still be due.
 */
async function moneyToReturnText(order: DeliveryOrder): Promise<string> {
  const refund = await findRefundOfOrder(order);
  if (!refund) return RETURN_MONEY_TEXT;
  // With a total of 5000 and a refund of 4000, 1000 is left. A refund without its own total counts
  // as a refund of everything, so nothing is left and the text below always has a refund total to
  // show.
  const amountLeft = amountOrZero(order.total_amount) - amountOrZero(refund.total ?? order.total_amount);
  if (amountLeft <= 0) return 'Возврат по чеку уже оформлен.';
  return `По чеку уже возвращено ${formatTenge(refund.total)}. Остальные ${formatTenge(amountLeft)} верните отдельно, если ещё не вернули: наличные — через «Внос / Вынос».`;
}

function setSubmitDisabled(isDisabled: boolean): void {
  setEnabled('deliveryCancelSubmitBtn', !isDisabled, 'Проверяем, оплачен ли заказ');
}

/**
 * A chip is marked when its whole text equals the reason, so the label of a chip is also the
 * reason that gets sent.
 */
export function setDeliveryCancelReason(reason: string): void {
  setFieldText('deliveryCancelReason', reason);
  markActive('.dlv-reason-chip', (chip) => chip.textContent === reason);
}

export async function submitDeliveryCancel(): Promise<void> {
  // Both values are read before closing, because closing clears the id.
  const id = orderId;
  const reason = fieldText('deliveryCancelReason').trim();
  closeDeliveryCancelModal();
  if (id !== undefined) await runStep(id, 'cancel', 'Заказ отменён. Остатки возвращены на склад', { reason });
}

/**
 * Serves as the close handler of the window and as the first part of a submit. After it, a second
 * submit finds no order.
 */
export function closeDeliveryCancelModal(): void {
  closeShownKeyboard();
  dropFocus();
  setWindowOpen('deliveryCancelModal', false);
  orderId = undefined;
}
