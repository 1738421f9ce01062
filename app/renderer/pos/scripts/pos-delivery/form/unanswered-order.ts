/** Keeps a new order that got no answer. If it were typed again, it could be cooked and delivered twice. */
import { readComponents } from '../../../../../records/chosen-components.ts';
import { isStuck } from '../../../../../records/sale.ts';
import {
  createUnansweredRequests,
  mayStillBeBooked,
  type RequestNote,
  reuseTokenOf,
  type SendResult,
} from '../../../lib/unanswered-requests.ts';
import { posClientToken } from '../../pos-core/index.ts';
import { ANSWER_TIMEOUT_MS, type DeliveryOrder, fetchOrder } from '../order.ts';
import { formTotal, lineTotal, type OrderForm, orderDraft } from './draft.ts';

export interface SentOrder extends RequestNote {
  form: OrderForm;
  at: number;
}

/** There is only one form, so one id is enough for the note. */
const ORDER_NOTE_ID = 0;
/** An older order must not be created any more, because nobody waits for it. */
const REMEMBERED_MS = 12 * 3600_000;

const unansweredOrders = createUnansweredRequests<SentOrder>('pos_delivery_unanswered_order');

export function findUnansweredOrder(): SentOrder | undefined {
  const sent = unansweredOrders.noteFor(ORDER_NOTE_ID);
  if (sent && Date.now() - sent.at > REMEMBERED_MS) unansweredOrders.forget(ORDER_NOTE_ID);
  return unansweredOrders.noteFor(ORDER_NOTE_ID);
}

/**
 * True if the order is stuck, and the server can't create it late any more. Then the list of orders shows
 * whether it was created.
 */
export const isPermanentlyStuck = (sent: SentOrder) => isStuck(sent) && !mayStillBeBooked(sent);

/** Called when the form is opened again, so that the next customer gets an empty form. */
export function forgetStuckOrder(): void {
  const sent = findUnansweredOrder();
  if (sent && isPermanentlyStuck(sent) && !unansweredOrders.isRunning(ORDER_NOTE_ID))
    unansweredOrders.forget(ORDER_NOTE_ID);
}

export const isSameForm = (one: OrderForm, other: OrderForm) => JSON.stringify(one) === JSON.stringify(other);

/** An unanswered order is sent again unchanged. Only a stuck order can be replaced by a changed one. */
export function chooseOrderToSend(form: OrderForm): SentOrder {
  const sent = findUnansweredOrder();
  if (sent && (!isStuck(sent) || isSameForm(sent.form, form))) return sent;
  const order = createOrderRequest(form);
  const earlierOrder = sent ?? orderDraft.unconfirmedOrder;
  return earlierOrder && isSameCustomer(earlierOrder.form, form) ? reuseTokenOf(earlierOrder, order) : order;
}

/**
 * An order for another customer is a new order, not a changed one. The cashier may have corrected the name or
 * the phone, so one of them must be the same. If a phone is missing, the address counts instead.
 */
function isSameCustomer(one: OrderForm, other: OrderForm): boolean {
  const isSameText = (field: 'recipient_name' | 'recipient_phone' | 'delivery_address') =>
    one[field] !== '' && one[field] === other[field];
  const hasPhones = one.recipient_phone !== '' && other.recipient_phone !== '';
  return isSameText('recipient_name') || isSameText(hasPhones ? 'recipient_phone' : 'delivery_address');
}

/**
 * True if the server has created the order with its last changes. A changed order is sent with the token of
 * its earlier version, so the server may have created that one. False if the order can't be read: then the
 * cashier looks at the list, and nothing is delivered to an old address.
 */
export async function isCreatedAsSent({ form, isChanged }: SentOrder, orderId: number): Promise<boolean> {
  if (!isChanged) return true;
  // The server may be slow, as it was when it created the order.
  const order = await fetchOrder(orderId, ANSWER_TIMEOUT_MS);
  if (!order || goodsText(order.items) !== goodsText(form.lines)) return false;
  const texts = Object.entries(form).filter(([, value]) => typeof value === 'string');
  const hasSameTexts = texts.every(([field, text]) => (order[field as keyof DeliveryOrder] ?? '') === text);
  return hasSameTexts && Math.abs(Number(order.total_amount) - formTotal(form)) < 1;
}

const goodsText = (items: DeliveryOrder['items']) =>
  items
    ?.map((item) => [
      item.product_name || item.name,
      Number(item.quantity),
      ...readComponents(item.chosen_components).map(({ name }) => name),
    ])
    .join();

function createOrderRequest(form: OrderForm): SentOrder {
  const { lines, ...fields } = form;
  const items = lines.map((line) => {
    const { product_id, quantity, price, unit, chosen_components } = line;
    return { product_id, quantity, price, unit, total: lineTotal(line), chosen_components };
  });
  return {
    id: ORDER_NOTE_ID,
    path: '/api/pos/delivery/create',
    body: { ...fields, client_token: posClientToken(), items },
    form,
    at: Date.now(),
  };
}

export const sendOrder = <Fields>(order: SentOrder): Promise<SendResult<Fields, SentOrder>> =>
  unansweredOrders.sendRequest<Fields>(order);
