/** From the kitchen to the courier and back. */
import { changeOnce } from '../../lib/change-once.ts';
import type { Reply } from '../../lib/server.ts';
import { isUnanswered } from '../../lib/unanswered.ts';
import { showToast } from '../pos-core/index.ts';
import { printDeliveryReceipt } from '../pos-print/index.ts';
import { openDeliveryConfirm } from './confirm.ts';
import { loadDeliveryOrders } from './list.ts';
import { askDelivery, complain, type DeliveryOrder, readOrder } from './order.ts';
import { refusedWhilePaying } from './payment/under-way.ts';

/** Each step by its request, and the status in which it leaves the order. */
const ends = { 'start-cooking': 'preparing', ship: 'shipped', deliver: 'delivered', cancel: 'cancelled' };
type Step = keyof typeof ends;

/**
 * Sends a step through changeOnce, together with a way to find out whether the step has already
 * taken effect. For example, ship counts as done when a fresh read of order 7 gives the status
 * shipped.
 */
function ask<Fields>(id: number, step: Step, body?: object): Promise<Reply<Fields>> {
  const isDone = async () => {
    const order = await readOrder(id);
    // Null if the order can't be read, which is different from false for an order that is still in
    // another status.
    return order && order.status === ends[step];
  };
  return changeOnce(isDone, () => askDelivery<Fields>(`${id}/${step}`, { method: 'POST', body }));
}

/** `done` is said when the server has taken the step. */
export async function takeStep(id: number, step: Step, done: string | null, body?: object): Promise<void> {
  const reply = await ask(id, step, body);
  // A refused step ends here, so neither the notice nor the reload of the list follows.
  if (!reply.answer.success) return complain(reply);
  if (done) showToast(done);
  await loadDeliveryOrders();
}

/**
 * Silent skips both the question and the notice of success. A failure is still reported, because
 * takeStep complains by itself.
 */
export function startCookingOrder(id: number, silent = false): void {
  const action = () => takeStep(id, 'start-cooking', silent ? null : 'Заказ передан на готовку');
  if (silent) action();
  else {
    const text = 'Заказ перейдёт в статус «Готовится».';
    openDeliveryConfirm({ title: 'Начать готовить?', text, okLabel: 'Начать готовить', action });
  }
}

export function shipOrder(id: number): void {
  // The slip would ask for money that may be in the drawer.
  if (refusedWhilePaying(id)) return;
  openDeliveryConfirm({
    title: 'Выдать курьеру?',
    text: 'Заказ перейдёт в статус «У курьера». Будет распечатан чек-доставки.',
    okLabel: 'Выдать и распечатать',
    action: () => ship(id),
  });
}

/** The courier must not leave without the paper that says what to collect. */
async function ship(id: number): Promise<void> {
  // Three outcomes: a refusal ends at once. A success without print_data, or a lost answer, leads
  // to a second read of the order. If that read finds it shipped, the order itself serves as the
  // slip, so a lost answer can still end with a printed slip.
  const reply = await ask<{ print_data: DeliveryOrder }>(id, 'ship');
  const { success, print_data } = reply.answer;
  if (!success && !isUnanswered(reply)) return complain(reply);
  const slip = print_data ?? (await readShipped(id));
  if (slip) {
    showToast('Заказ выдан курьеру. Чек распечатан');
    printDeliveryReceipt(slip);
  } else if (success) showToast('Заказ выдан курьеру. Чек не напечатан — нажмите «Чек»', 'warning', 8000);
  else return complain(reply);
  // Also reached when the step succeeded without a slip, since the order has changed its status
  // all the same.
  await loadDeliveryOrders();
}

/**
 * The status check matters after a lost answer: an order that is not shipped must not give a slip,
 * and null then leads to the complaint.
 */
async function readShipped(id: number): Promise<DeliveryOrder | null> {
  const order = await readOrder(id);
  return order?.status === 'shipped' ? order : null;
}

export function completeDeliveryOrder(id: number): void {
  openDeliveryConfirm({
    title: 'Завершить заказ?',
    text: 'Заказ уже оплачен заранее. Курьер вернулся — закрываем заказ.',
    okLabel: 'Завершить',
    // The same deliver request also carries payments in submit-payment.ts. Here the body is empty,
    // so no method or amount goes with it.
    action: () => takeStep(id, 'deliver', 'Заказ завершён', {}),
  });
}

/**
 * Only reads the order and prints it as it is now, so its status stays unchanged and the list
 * needs no reload.
 */
export async function reprintDeliveryReceipt(id: number): Promise<void> {
  const { answer } = await askDelivery<{ order: DeliveryOrder }>(String(id));
  if (answer.success && answer.order) printDeliveryReceipt(answer.order);
  else showToast(answer.error || 'Ошибка перепечати', 'error');
}
