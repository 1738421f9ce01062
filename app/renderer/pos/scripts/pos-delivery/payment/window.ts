/*
 * Holds the payment being entered for one delivery order and draws its window from that single
 * state. Opening fills the state, and choices or a corrected total change it in place and redraw.
 * Other code gets only a copy through shownPayment, so its edits don't reach the window. Closing
 * clears the state, but a payment that is already running goes on, because runningPayments holds
 * it apart from the window.
 */
import { setAmount } from '../../../lib/amounts.ts';
import { getRelevantBankAccounts } from '../../../lib/bank-accounts.ts';
import { findById, setEnabled, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { makeButton, markActive } from '../../../lib/small-elements.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { showReceiptTotalToCustomer } from '../../pos-cart/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { PAYMENT_SENT_TEXT, runningPayments } from './running-payments.ts';

export interface OrderPayment {
  orderId: number;
  total: number;
  method: 'cash' | 'card';
  bankId: number | null;
  /**
   * Milliseconds from performance.now(), so compare it only with that clock and not with
   * Date.now().
   */
  openedAt: number;
}

let currentPayment: OrderPayment | undefined;

defineWindow('deliveryPaymentModal', { close: closeDeliveryPaymentModal });

/** Returns a copy, because the window may show another order when the server answers. */
export const shownPayment = (): OrderPayment | undefined => currentPayment && { ...currentPayment };

export function openDeliveryPayment(orderId: number, total: number): void {
  // Null if there are no accounts. The first account is preset even though the method starts as
  // cash, so a switch to card already has a choice.
  const bankId = getRelevantBankAccounts()[0]?.id ?? null;
  currentPayment = { orderId, total, method: 'cash', bankId, openedAt: performance.now() };
  drawPayment();
  window.cdShowCartTotal?.(total);
  dropFocus();
  setWindowOpen('deliveryPaymentModal');
}

export function setDeliveryPaymentMethod(method: OrderPayment['method']): void {
  updateShownPayment({ method });
}

/** Does nothing if the window shows another order by now. */
export function updatePaymentTotal(orderId: number, total: number): void {
  if (currentPayment?.orderId !== orderId) return;
  updateShownPayment({ total });
  window.cdShowCartTotal?.(total);
}

function updateShownPayment(changes: Partial<OrderPayment>): void {
  if (currentPayment) Object.assign(currentPayment, changes);
  drawPayment();
}

export function drawPayment(): void {
  if (!currentPayment) return;
  const { orderId, total, method, bankId } = currentPayment;
  const accounts = getRelevantBankAccounts();
  setText('deliveryPaymentInfo', `Заказ #${orderId}`);
  setAmount('deliveryPaymentAmount', total);
  markActive('.dlv-method-btn', (button) => button.dataset.method === method);
  // The choice of bank needs all three: card as the method, split accounts turned on, and at least
  // one account.
  setShown('deliveryBankSelectGroup', method === 'card' && splitBankAccountsEnabled && accounts.length > 0);
  findById('deliveryBankButtons')?.replaceChildren(
    ...accounts.map(({ id, name }) =>
      makeButton(`choice${id === bankId ? ' active' : ''}`, () => updateShownPayment({ bankId: id }), name),
    ),
  );
  // Depends on runningPayments, so whoever adds or removes an order there must call drawPayment
  // again, or the button keeps its old state.
  setEnabled('deliveryPaymentSubmitBtn', !runningPayments.has(orderId), PAYMENT_SENT_TEXT);
}

export function closeDeliveryPaymentModal(): void {
  dropFocus();
  setWindowOpen('deliveryPaymentModal', false);
  // Opening passed the order's total to the customer's display, so the receipt's total has to come
  // back.
  showReceiptTotalToCustomer();
  currentPayment = undefined;
}
