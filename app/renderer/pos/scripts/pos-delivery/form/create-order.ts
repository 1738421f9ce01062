/*
 * Creates a delivery order from the form, then returns to the list or goes on to the payment. Both
 * ways share one function, which checks the form, chooses what to send and hands back the order
 * only if it matches the form as it is now. One flag allows a single creation at a time. An order
 * without a conclusive answer stays in the draft as unconfirmed.
 */
import { isConclusiveAnswer } from '../../../../../records/result.ts';
import { isStuck } from '../../../../../records/sale.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { findById } from '../../../lib/dom.ts';
import { closeShownKeyboard } from '../../../lib/fields.ts';
import type { SendResult } from '../../../lib/unanswered-requests.ts';
import { listOpenWindows } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { showReplyError } from '../order.ts';
import { startCookingOrder } from '../order-steps.ts';
import { openDeliveryPayment } from '../payment/window.ts';
import { switchDeliveryView } from '../window.ts';
import { formTotal, type OrderForm, orderDraft } from './draft.ts';
import { drawUnansweredNote, readOrderForm, setFormKeptOnce } from './order-form.ts';
import { showDeliveryPart } from './recipient.ts';
import {
  chooseOrderToSend,
  isCreatedAsSent,
  isSameForm,
  type SentOrder,
  sendOrder,
} from './unanswered-order.ts';

interface CreatedOrder {
  order_id: number;
  order_number: string;
  total: number;
  code: string;
  items: { name: string; available: number; unit: string; requested: number }[];
}

let _deliveryCreateInflight = false;

export async function submitDeliveryOrder(startsCooking = false): Promise<void> {
  const order = await createOrder();
  // Null means a refusal, a repeated press or an order that differs from the form. The view isn't
  // switched then.
  if (!order) return;
  showToast(`Заказ ${order.order_number} создан на ${formatTenge(order.total)}`);
  // Not awaited, so the list starts to load without waiting for this step.
  if (startsCooking) startCookingOrder(order.order_id, true);
  await switchDeliveryView('list');
}

export async function submitDeliveryOrderAndPay(): Promise<void> {
  const order = await createOrder();
  if (!order) return;
  showToast(`Заказ ${order.order_number} создан, открываю оплату...`);
  await switchDeliveryView('list');
  // While the list was loading, the cashier may have opened another order or gone back to the receipt.
  if (listOpenWindows().at(-1)?.id === 'deliveryModal')
    openDeliveryPayment(order.order_id, Number(order.total));
}

/**
 * Returns the created order if it is the same as in the form, otherwise null. If an earlier request has no
 * answer yet, that request is sent again instead, without the last changes of the form.
 */
async function createOrder(): Promise<CreatedOrder | null> {
  // A second press during a request ends here silently, so it can't send another order.
  if (_deliveryCreateInflight) return null;
  closeShownKeyboard();
  const form = readOrderForm();
  if (!checkRequiredFields(form)) return null;
  // May be an earlier order instead of this form, so the code below compares with what was sent.
  const sent = chooseOrderToSend(form);

  setCreating(true);
  const reply = await sendOrder<CreatedOrder>(sent);
  const order = reply.answer as CreatedOrder;
  // The server may have booked this request at an earlier attempt with other contents. The buttons
  // stay disabled during this check too.
  const isEarlierVersion = reply.outcome === 'booked' && !(await isCreatedAsSent(sent, order.order_id));
  setCreating(false);
  drawUnansweredNote();
  // Set before the outcome is looked at, so it holds for failures as well as for a created order.
  orderDraft.unconfirmedOrder = isConclusiveAnswer(reply.status, reply.answer) ? undefined : sent;
  if (reply.outcome !== 'booked') {
    showCreationFailure(reply);
    return null;
  }
  // The form is read again because it can be edited during the request. If a third product was
  // added after two were sent, the order exists with two, so null is returned and neither cooking
  // nor payment starts for it.
  const hasChanged = isEarlierVersion || !isSameForm(readOrderForm(), sent.form);
  setFormKeptOnce(hasChanged);
  if (!hasChanged) return order;
  const createdText = `Заказ ${order.order_number} уже создан на ${formatTenge(order.total)}`;
  showToast(
    `${createdText} без последних изменений — отмените его в списке или оставьте так.`,
    'warning',
    10_000,
  );
  return null;
}

/**
 * Reports the first gap only, the name before the goods, and opens the part of the form where it
 * can be filled.
 */
function checkRequiredFields({ recipient_name, lines }: OrderForm): boolean {
  if (!recipient_name) {
    showToast('Заполните ФИО клиента', 'error');
    showDeliveryPart('recipient');
    findById('deliveryRecipientName')?.focus();
  } else if (!lines.length) {
    showToast('Добавьте товары в заказ', 'error');
    showDeliveryPart('goods');
  } else return true;
  return false;
}

function setCreating(isBusy: boolean): void {
  // The flag stops further calls, and the disabled buttons show this to the cashier. Both must
  // change together.
  _deliveryCreateInflight = isBusy;
  for (const id of ['deliveryCreateBtn', 'deliveryCreateCookBtn', 'deliveryCreatePayBtn']) {
    findById(id)?.toggleAttribute('disabled', isBusy);
  }
}

function showCreationFailure(reply: SendResult<CreatedOrder, SentOrder>): void {
  const { code, items } = reply.answer;
  // The items are needed as well as the code, because the text lists them, for example "• Рис:
  // доступно 2 кг, нужно 5".
  if (code === 'INSUFFICIENT_STOCK' && items) {
    const missingStock = items.map(
      (item) => `• ${item.name}: доступно ${item.available} ${item.unit}, нужно ${item.requested}`,
    );
    showToast(['Недостаточно остатков:', ...missingStock].join('\n'), 'error', 8000);
  } else if (reply.outcome === 'unanswered' && isStuck(reply.note)) {
    // The sum is that of the order which was sent. The form may hold another one by now.
    const text = `Сервер не принимает заказ на ${formatTenge(formTotal(reply.note.form))} — измените его и создайте снова`;
    showToast(text, 'error', 8000);
  } else showReplyError(reply, 'Ошибка создания заказа');
}
