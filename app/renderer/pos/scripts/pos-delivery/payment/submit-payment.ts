/** Takes the payment of an order. The server then creates the sale. It must get each payment only once. */
import type { PaperSale } from '../../../../../receipts/sale.ts';
import { pause } from '../../../../lib/pause.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { createTokenKeeper, isUnanswered } from '../../../lib/unanswered-requests.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { isSecondTouch } from '../../pos-keys/index.ts';
import { accountHasTerminal, confirmDoneByHand } from '../../pos-payment/index.ts';
import { printReceipt } from '../../pos-print/index.ts';
import { replaceClosedShift } from '../../pos-shifts/index.ts';
import {
  askDeliveryServer,
  type DeliveryOrder,
  fetchOrder,
  isOrderPaid,
  NO_CONNECTION_TEXT,
  showReplyError,
} from '../order.ts';
import { loadDeliveryOrders } from '../order-list.ts';
import { findSaleOfOrder } from './order-sale.ts';
import {
  isPaymentUnanswered,
  PAYMENT_SENT_TEXT,
  runningPayments,
  setPaymentUnanswered,
} from './running-payments.ts';
import {
  closeDeliveryPaymentModal,
  drawPayment,
  type OrderPayment,
  shownPayment,
  updatePaymentTotal,
} from './window.ts';

const BOOKING_CHECK_MS = 5000;
/** A cashier who touches again within this time has not read the sum. */
const MIN_READING_MS = 800;
/** For notices that tell whether the cashier keeps the money or returns it. */
const LONG_TOAST_MS = 8000;

const tokens = createTokenKeeper(() => posClientToken());

export async function submitDeliveryPayment(click?: MouseEvent): Promise<void> {
  const payment = shownPayment();
  if (!payment || isTouchTooEarly(payment, click) || runningPayments.has(payment.orderId)) return;
  runningPayments.set(payment.orderId, cart.length === 0 ? window.loyaltyMember : null);
  drawPayment();
  try {
    if (!(await checkUnpaidOrEndPayment(payment)) || !(await confirmMoneyTaken(payment))) return;
    // The order may have been paid elsewhere while the cashier used the terminal. Then the server could book
    // a second sale, so check again.
    const wasOnTerminal = payment.method === 'card' && accountHasTerminal(payment.bankId);
    const returnMoneyText = `\nВерните клиенту ${formatTenge(payment.total)} на терминале`;
    if (!wasOnTerminal || (await checkUnpaidOrEndPayment(payment, returnMoneyText)))
      await sendPayment(payment);
  } finally {
    runningPayments.delete(payment.orderId);
    drawPayment();
  }
}

/**
 * If the window was opened from the lowest order, the pay button appears under the finger. A double touch
 * must not pay.
 */
function isTouchTooEarly({ openedAt }: OrderPayment, click?: MouseEvent): boolean {
  const isJustOpened = performance.now() - openedAt < MIN_READING_MS;
  return isSecondTouch(click, isJustOpened ? Number.POSITIVE_INFINITY : undefined);
}

/**
 * Returns false, with a notice, if the order can't be paid now. Since the list was loaded, another till may
 * have taken the money or cancelled the order.
 */
async function checkUnpaidOrEndPayment(
  { orderId, total }: OrderPayment,
  returnMoneyText = '',
): Promise<boolean> {
  const order = await fetchOrder(orderId);
  if (!order) showToast(NO_CONNECTION_TEXT, 'error');
  else if (isOrderPaid(order)) {
    const receipt = order.receipt_number ? ` Чек #${order.receipt_number}.` : '';
    showToast(`Заказ уже оплачен.${receipt}${returnMoneyText}`, 'warning', LONG_TOAST_MS);
    endPayment(orderId);
  } else if (order.status === 'cancelled') {
    showToast(`Заказ отменён — оплата не принята${returnMoneyText}`, 'error', LONG_TOAST_MS);
    endPayment(orderId);
  } else if (isPaymentUnanswered(orderId)) {
    showToast(PAYMENT_SENT_TEXT, 'warning', LONG_TOAST_MS);
    await waitForBookingAndFinish(orderId);
  } else if (Math.abs(Number(order.total_amount) - total) >= 0.01) {
    updatePaymentTotal(orderId, Number(order.total_amount));
    const text = `Сумма заказа изменилась: ${formatTenge(order.total_amount)}${returnMoneyText}`;
    showToast(text, 'warning', LONG_TOAST_MS);
  } else return true;
  return false;
}

const confirmMoneyTaken = async ({ orderId, total, method, bankId }: OrderPayment) =>
  method === 'cash' || confirmDoneByHand('payment', total, bankId, `delivery ${orderId}`);

async function sendPayment({ orderId, total, method, bankId }: OrderPayment): Promise<void> {
  const isCash = method === 'cash';
  const body = {
    payment_method: method,
    cash_amount: isCash ? total : 0,
    card_amount: isCash ? 0 : total,
    received: total,
    bank_account_id: isCash ? null : bankId,
  };
  forgetLastSale();
  setPaymentUnanswered(orderId, true);
  const reply = await askDeliveryServer<{ receipt_number: string; sale_data: PaperSale }>(
    `${orderId}/deliver`,
    {
      body: { ...body, client_token: tokens.tokenFor(orderId, body) },
    },
  );
  setPaymentUnanswered(orderId, isUnanswered(reply));
  const { success, receipt_number, sale_data } = reply.answer;
  if (success) {
    showToast(`Заказ оплачен. Чек #${receipt_number}`);
    endPayment(orderId);
    if (sale_data) printSaleReceipt(sale_data, isCash);
  } else if (isUnanswered(reply)) {
    showReplyError(reply);
    await waitForBookingAndFinish(orderId);
  } else {
    // The browser may have sent the payment twice by itself. A server that knows no tokens then books it and
    // refuses the second request.
    const order = await fetchOrder(orderId);
    if (isOrderPaid(order)) await finishBookedPayment(order!);
    else {
      showReplyError(reply);
      replaceClosedShift('Повторите оплату');
    }
  }
}

/** For a payment that is booked, but whose answer with the receipt was lost. */
async function finishBookedPayment(order: DeliveryOrder): Promise<void> {
  showToast(`Заказ оплачен. Чек #${order.receipt_number ?? ''}`, 'success', LONG_TOAST_MS);
  endPayment(order.id);
  const sale = await findSaleOfOrder(order);
  if (sale === 'elsewhere') {
    const text = `Чека #${order.receipt_number} нет в вашей смене — если заказ оплатили на другой кассе, верните деньги`;
    showToast(text, 'warning', LONG_TOAST_MS);
  } else if (sale) printSaleReceipt(sale, order.payment_method === 'cash');
  else showToast('Чек не напечатан — распечатайте его из истории', 'warning', LONG_TOAST_MS);
}

/**
 * With a slow fiscal operator, a payment can be booked long after a proxy has reported an error. So the till
 * asks again until a late booking is no longer possible.
 */
async function waitForBookingAndFinish(orderId: number): Promise<void> {
  while (true) {
    const isLastCheck = !isPaymentUnanswered(orderId);
    const order = await fetchOrder(orderId);
    if (order && isOrderPaid(order)) return finishBookedPayment(order);
    if (isLastCheck) {
      const outcome = order ? 'не записана' : 'не подтверждена';
      return showToast(`Оплата заказа #${orderId} ${outcome} — повторите её`, 'error', LONG_TOAST_MS);
    }
    await pause(BOOKING_CHECK_MS);
  }
}

/** Nothing is left to pay for this order. The window may be open for another order by now. */
function endPayment(orderId: number): void {
  setPaymentUnanswered(orderId, false);
  const member = runningPayments.get(orderId);
  if (member && member === window.loyaltyMember && cart.length === 0) window.loyaltyDropMember?.();
  if (shownPayment()?.orderId === orderId) closeDeliveryPaymentModal();
  loadDeliveryOrders();
}

function printSaleReceipt(sale: PaperSale, cashDrawer: boolean): void {
  try {
    printReceipt(sale, { cashDrawer });
  } catch (error) {
    console.error('[delivery] the receipt was not printed', error);
  }
}
