/** The steps of an order: cooking, courier, end or cancellation. */
import { changeIdempotently } from '../../lib/idempotent-change.ts';
import type { Reply } from '../../lib/server.ts';
import { isUnanswered } from '../../lib/unanswered-requests.ts';
import { showToast } from '../pos-core/index.ts';
import { printDeliveryReceipt } from '../pos-print/index.ts';
import { openDeliveryConfirm } from './confirm-window.ts';
import { askDeliveryServer, type DeliveryOrder, fetchOrder, showReplyError } from './order.ts';
import { loadDeliveryOrders } from './order-list.ts';
import { refuseWhilePaying } from './payment/running-payments.ts';

/** For each step, named as in its request, the status of the order after it. */
const statusAfterStep = {
  'start-cooking': 'preparing',
  ship: 'shipped',
  deliver: 'delivered',
  cancel: 'cancelled',
};
/**
 * Taken from the table's keys, so a step can't be requested without a status to check it by.
 */
type OrderStep = keyof typeof statusAfterStep;

/**
 * `isDone` tells from the order itself whether the step has happened: for `ship` it holds only if
 * the order now reads `shipped`. An order that can't be read gives null, which doesn't count as
 * done.
 */
function requestStep<Fields>(id: number, step: OrderStep, body?: object): Promise<Reply<Fields>> {
  const isDone = async () => {
    const order = await fetchOrder(id);
    return order && order.status === statusAfterStep[step];
  };
  return changeIdempotently(isDone, () =>
    askDeliveryServer<Fields>(`${id}/${step}`, { method: 'POST', body }),
  );
}

/** Shows `doneText` if the server has accepted the step. */
export async function runStep(
  id: number,
  step: OrderStep,
  doneText: string | null,
  body?: object,
): Promise<void> {
  const reply = await requestStep(id, step, body);
  // On failure the list is not reloaded, and the cashier sees only the error.
  if (!reply.answer.success) return showReplyError(reply);
  if (doneText) showToast(doneText);
  await loadDeliveryOrders();
}

/**
 * `silent` skips both the question and the success message. Errors are still shown, and the list
 * is still reloaded.
 */
export function startCookingOrder(id: number, silent = false): void {
  const action = () => runStep(id, 'start-cooking', silent ? null : 'Заказ передан на готовку');
  if (silent) action();
  else {
    const text = 'Заказ перейдёт в статус «Готовится».';
    openDeliveryConfirm({ title: 'Начать готовить?', text, okLabel: 'Начать готовить', action });
  }
}

export function shipOrder(id: number): void {
  // The courier's paper would ask the customer for money that may be paid already.
  if (refuseWhilePaying(id)) return;
  openDeliveryConfirm({
    title: 'Выдать курьеру?',
    text: 'Заказ перейдёт в статус «У курьера». Будет распечатан чек-доставки.',
    okLabel: 'Выдать и распечатать',
    action: () => shipAndPrintSlip(id),
  });
}

/** The courier needs the paper, because it says how much money to collect. */
async function shipAndPrintSlip(id: number): Promise<void> {
  // The paper depends on this answer, so shipping doesn't go through `runStep`, which shows a
  // message and drops the data.
  const reply = await requestStep<{ print_data: DeliveryOrder }>(id, 'ship');
  const { success, print_data } = reply.answer;
  // Only a clear refusal ends here. Without an answer the order may have been shipped all the
  // same, so the code goes on to look.
  if (!success && !isUnanswered(reply)) return showReplyError(reply);
  // The answer may lack the data for the paper, or may never have come. Then the order is read
  // again: if it says `shipped`, the slip is printed as usual. If it still says `preparing` after
  // a lost answer, `slip` is null and the connection error is shown.
  const slip = print_data ?? (await fetchShippedOrder(id));
  if (slip) {
    showToast('Заказ выдан курьеру. Чек распечатан');
    printDeliveryReceipt(slip);
  } else if (success) showToast('Заказ выдан курьеру. Чек не напечатан — нажмите «Чек»', 'warning', 8000);
  else return showReplyError(reply);
  await loadDeliveryOrders();
}

/**
 * Null covers both an unreadable order and one in another status, so a lost answer never leads to
 * a slip for an order that isn't seen as shipped.
 */
async function fetchShippedOrder(id: number): Promise<DeliveryOrder | null> {
  const order = await fetchOrder(id);
  return order?.status === 'shipped' ? order : null;
}

export function completeDeliveryOrder(id: number): void {
  openDeliveryConfirm({
    title: 'Завершить заказ?',
    text: 'Заказ уже оплачен заранее. Курьер вернулся — закрываем заказ.',
    okLabel: 'Завершить',
    // The payment window posts to the same `deliver` path with the sums and a token. Here the body
    // is empty, because the card offers this step only for an order that is already paid.
    action: () => runStep(id, 'deliver', 'Заказ завершён', {}),
  });
}

/**
 * Reads the order from the server and not from the list, so the slip shows its present payment
 * state. The order itself is not changed.
 */
export async function reprintDeliveryReceipt(id: number): Promise<void> {
  const { answer } = await askDeliveryServer<{ order: DeliveryOrder }>(String(id));
  if (answer.success && answer.order) printDeliveryReceipt(answer.order);
  else showToast(answer.error || 'Ошибка перепечати', 'error');
}
