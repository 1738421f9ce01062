/** The server makes the sale of an order. The till's part is to ask for it exactly once. */
import type { PaperSale } from '../../../../../receipts/sale.ts';
import { pause } from '../../../../lib/pause.ts';
import { tenge } from '../../../lib/amounts.ts';
import { isUnanswered, tokenKeeper } from '../../../lib/unanswered.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { isSecondTouch } from '../../pos-keys/index.ts';
import { accountHasTerminal, askByHand } from '../../pos-payment/index.ts';
import { printReceipt } from '../../pos-print/index.ts';
import { renewShift } from '../../pos-shifts/index.ts';
import { loadDeliveryOrders } from '../list.ts';
import { askDelivery, complain, type DeliveryOrder, isPaid, NO_LINK, readOrder } from '../order.ts';
import { findReceipt } from './receipt.ts';
import { isInDoubt, PAYING, running, setInDoubt } from './under-way.ts';
import {
  closeDeliveryPaymentModal,
  correctTotal,
  drawPayment,
  type Payment,
  shownPayment,
} from './window.ts';

const LOOK_EVERY_MS = 5000;
/** Who touches again sooner has not read the sum. */
const UNREAD_MS = 800;
/** For what changes whether the cashier keeps the money. */
const LONG_TOAST_MS = 8000;

const tokens = tokenKeeper(() => posClientToken());

export async function submitDeliveryPayment(click?: MouseEvent): Promise<void> {
  const payment = shownPayment();
  if (!payment || isUnread(payment, click) || running.has(payment.orderId)) return;
  running.set(payment.orderId, cart.length === 0 ? window.loyaltyMember : null);
  drawPayment();
  try {
    if (!(await isStillDue(payment)) || !(await isTaken(payment))) return;
    // She was at the terminal meanwhile, and the server may book a second sale.
    const wasAsked = payment.method === 'card' && accountHasTerminal(payment.bankId);
    const giveBack = `\nВерните клиенту ${tenge(payment.total)} на терминале`;
    if (!wasAsked || (await isStillDue(payment, giveBack))) await pay(payment);
  } finally {
    running.delete(payment.orderId);
    drawPayment();
  }
}

/** The key appears under the finger that has opened the window from the lowest card. */
function isUnread({ openedAt }: Payment, click?: MouseEvent): boolean {
  const isNew = performance.now() - openedAt < UNREAD_MS;
  return isSecondTouch(click, isNew ? Number.POSITIVE_INFINITY : undefined);
}

/** Another till may have taken the money or cancelled the order since the list came. */
async function isStillDue({ orderId, total }: Payment, giveBack = ''): Promise<boolean> {
  const order = await readOrder(orderId);
  if (!order) showToast(NO_LINK, 'error');
  else if (isPaid(order)) {
    const receipt = order.receipt_number ? ` Чек #${order.receipt_number}.` : '';
    showToast(`Заказ уже оплачен.${receipt}${giveBack}`, 'warning', LONG_TOAST_MS);
    settle(orderId);
  } else if (order.status === 'cancelled') {
    showToast(`Заказ отменён — оплата не принята${giveBack}`, 'error', LONG_TOAST_MS);
    settle(orderId);
  } else if (isInDoubt(orderId)) {
    showToast(PAYING, 'warning', LONG_TOAST_MS);
    await awaitBooking(orderId);
  } else if (Math.abs(Number(order.total_amount) - total) >= 0.01) {
    correctTotal(orderId, Number(order.total_amount));
    const text = `Сумма заказа изменилась: ${tenge(order.total_amount)}${giveBack}`;
    showToast(text, 'warning', LONG_TOAST_MS);
  } else return true;
  return false;
}

const isTaken = async ({ orderId, total, method, bankId }: Payment) =>
  method === 'cash' || askByHand('payment', total, bankId, `delivery ${orderId}`);

async function pay({ orderId, total, method, bankId }: Payment): Promise<void> {
  const isCash = method === 'cash';
  const body = {
    payment_method: method,
    cash_amount: isCash ? total : 0,
    card_amount: isCash ? 0 : total,
    received: total,
    bank_account_id: isCash ? null : bankId,
  };
  forgetLastSale();
  setInDoubt(orderId, true);
  const reply = await askDelivery<{ receipt_number: string; sale_data: PaperSale }>(`${orderId}/deliver`, {
    body: { ...body, client_token: tokens.tokenFor(orderId, body) },
  });
  setInDoubt(orderId, isUnanswered(reply));
  const { success, receipt_number, sale_data } = reply.answer;
  if (success) {
    showToast(`Заказ оплачен. Чек #${receipt_number}`);
    settle(orderId);
    if (sale_data) print(sale_data, isCash);
  } else if (isUnanswered(reply)) {
    complain(reply);
    await awaitBooking(orderId);
  } else {
    // A server that knows no tokens may refuse the browser's own repeat of the payment that it has just booked.
    const order = await readOrder(orderId);
    if (isPaid(order)) await finish(order!);
    else {
      complain(reply);
      renewShift('Повторите оплату');
    }
  }
}

/** Booked, but the answer with the receipt was never heard. */
async function finish(order: DeliveryOrder): Promise<void> {
  showToast(`Заказ оплачен. Чек #${order.receipt_number ?? ''}`, 'success', LONG_TOAST_MS);
  settle(order.id);
  const sale = await findReceipt(order);
  if (sale === 'elsewhere') {
    const text = `Чека #${order.receipt_number} нет в вашей смене — если заказ оплатили на другой кассе, верните деньги`;
    showToast(text, 'warning', LONG_TOAST_MS);
  } else if (sale) print(sale, order.payment_method === 'cash');
  else showToast('Чек не напечатан — распечатайте его из истории', 'warning', LONG_TOAST_MS);
}

/** A slow fiscal operator books a payment long after a proxy has given up on it. */
async function awaitBooking(orderId: number): Promise<void> {
  while (true) {
    const isLastLook = !isInDoubt(orderId);
    const order = await readOrder(orderId);
    if (order && isPaid(order)) return finish(order);
    if (isLastLook) {
      const outcome = order ? 'не записана' : 'не подтверждена';
      return showToast(`Оплата заказа #${orderId} ${outcome} — повторите её`, 'error', LONG_TOAST_MS);
    }
    await pause(LOOK_EVERY_MS);
  }
}

/** Nothing is left to pay. By now the window may stand open for another order. */
function settle(orderId: number): void {
  setInDoubt(orderId, false);
  const member = running.get(orderId);
  if (member && member === window.loyaltyMember && cart.length === 0) window.loyaltyDropMember?.();
  if (shownPayment()?.orderId === orderId) closeDeliveryPaymentModal();
  loadDeliveryOrders();
}

function print(sale: PaperSale, cashDrawer: boolean): void {
  try {
    printReceipt(sale, { cashDrawer });
  } catch (error) {
    console.error('[delivery] the receipt was not printed', error);
  }
}
