/*
 * Sends the delivery form as a new order, then returns to the list, where it can also start the
 * cooking or open the payment. Both exported functions rely on `create`, which reads and checks
 * the form, sends the request and answers an order only if it was booked with what the form still
 * shows. On null they stop, because there is no order to go on with. A module flag and three
 * disabled buttons keep a second request from starting while the first one runs.
 */
import { isShopsWord } from '../../../../../records/result.ts';
import { isStuck } from '../../../../../records/sale.ts';
import { tenge } from '../../../lib/amounts.ts';
import { find } from '../../../lib/dom.ts';
import { closeShownKeyboard } from '../../../lib/fields.ts';
import type { Sent } from '../../../lib/unanswered.ts';
import { openWindows } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { complain } from '../order.ts';
import { openDeliveryPayment } from '../payment/window.ts';
import { startCookingOrder } from '../steps.ts';
import { switchDeliveryView } from '../window.ts';
import { draft, type Form, totalOf } from './draft.ts';
import { drawUnansweredNote, keepFormOnce, readForm } from './form.ts';
import { showDeliveryPart } from './recipient.ts';
import { isMadeAsSent, isSameForm, orderToSend, type SentOrder, sendOrder } from './sent.ts';

/**
 * The fields of two kinds of answer: the id, number and total are read once the order is booked,
 * `code` and `items` when it is not.
 */
interface Created {
  order_id: number;
  order_number: string;
  total: number;
  code: string;
  items: { name: string; available: number; unit: string; requested: number }[];
}

let _deliveryCreateInflight = false;

export async function submitDeliveryOrder(startsCooking = false): Promise<void> {
  const order = await create();
  if (!order) return;
  showToast(`Заказ ${order.order_number} создан на ${tenge(order.total)}`);
  if (startsCooking) startCookingOrder(order.order_id, true);
  await switchDeliveryView('list');
}

export async function submitDeliveryOrderAndPay(): Promise<void> {
  const order = await create();
  if (!order) return;
  showToast(`Заказ ${order.order_number} создан, открываю оплату...`);
  await switchDeliveryView('list');
  // While the list was on its way the cashier may have turned to another order, or another customer.
  if (openWindows().at(-1)?.id === 'deliveryModal') openDeliveryPayment(order.order_id, Number(order.total));
}

/** Answers the order when it is the one that the form shows. An unanswered request goes first, word for word. */
async function create(): Promise<Created | null> {
  // Nothing is awaited between this check and `setBusy(true)`, so two quick touches cannot both
  // get through.
  if (_deliveryCreateInflight) return null;
  closeShownKeyboard();
  const form = readForm();
  if (!isComplete(form)) return null;
  const sent = orderToSend(form);

  setBusy(true);
  const reply = await sendOrder<Created>(sent);
  const order = reply.answer as Created;
  // The comparison needs the id of a booked order, so it is skipped for other outcomes. The
  // buttons stay disabled until it has finished.
  const isEarlier = reply.outcome === 'booked' && !(await isMadeAsSent(sent, order.order_id));
  setBusy(false);
  drawUnansweredNote();
  draft.inDoubt = isShopsWord(reply.status, reply.answer) ? undefined : sent;
  if (reply.outcome !== 'booked') {
    explain(reply);
    return null;
  }
  // The form is read again because the cashier can edit it while the reply is on its way. If a
  // quantity went from 2 to 3 meanwhile, the order was booked with 2: the form is kept, and null
  // stops the caller before cooking or payment.
  const hasChanged = isEarlier || !isSameForm(readForm(), sent.form);
  keepFormOnce(hasChanged);
  if (!hasChanged) return order;
  const made = `Заказ ${order.order_number} уже создан на ${tenge(order.total)}`;
  showToast(`${made} без последних изменений — отмените его в списке или оставьте так.`, 'warning', 10_000);
  return null;
}

/**
 * Reports one problem at a time, the name before the goods, and turns to the part of the form
 * where it can be solved.
 */
function isComplete({ recipient_name, lines }: Form): boolean {
  if (!recipient_name) {
    showToast('Заполните ФИО клиента', 'error');
    showDeliveryPart('recipient');
    find('deliveryRecipientName')?.focus();
  } else if (!lines.length) {
    showToast('Добавьте товары в заказ', 'error');
    showDeliveryPart('goods');
  } else return true;
  return false;
}

function setBusy(isBusy: boolean): void {
  _deliveryCreateInflight = isBusy;
  for (const id of ['deliveryCreateBtn', 'deliveryCreateCookBtn', 'deliveryCreatePayBtn']) {
    find(id)?.toggleAttribute('disabled', isBusy);
  }
}

function explain(reply: Sent<Created, SentOrder>): void {
  const { code, items } = reply.answer;
  if (code === 'INSUFFICIENT_STOCK' && items) {
    const short = items.map(
      (item) => `• ${item.name}: доступно ${item.available} ${item.unit}, нужно ${item.requested}`,
    );
    showToast(['Недостаточно остатков:', ...short].join('\n'), 'error', 8000);
  } else if (reply.outcome === 'unanswered' && isStuck(reply.note)) {
    const text = `Сервер не принимает заказ на ${tenge(totalOf(reply.note.form))} — измените его и создайте снова`;
    showToast(text, 'error', 8000);
  } else complain(reply, 'Ошибка создания заказа');
}
