/** An order that has left the till without an answer. Typed anew, it would be cooked and carried out twice. */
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

/** There is one form, so one note. */
const ORDER_NOTE_ID = 0;
/** Nobody waits for yesterday's order: it must not be made now. */
const REMEMBERED_MS = 12 * 3600_000;

const unansweredOrders = createUnansweredRequests<SentOrder>('pos_delivery_unanswered_order');

export function findUnansweredOrder(): SentOrder | undefined {
  const sent = unansweredOrders.noteFor(ORDER_NOTE_ID);
  if (sent && Date.now() - sent.at > REMEMBERED_MS) unansweredOrders.forget(ORDER_NOTE_ID);
  return unansweredOrders.noteFor(ORDER_NOTE_ID);
}

/** The server won't take it, and has had its time to make it after all: the list shows whether it did. */
export const isStuckForGood = (sent: SentOrder) => isStuck(sent) && !mayStillBeBooked(sent);

/** The next customer begins with an empty form. */
export function forgetStuckOrder(): void {
  const sent = findUnansweredOrder();
  if (sent && isStuckForGood(sent) && !unansweredOrders.isRunning(ORDER_NOTE_ID))
    unansweredOrders.forget(ORDER_NOTE_ID);
}

export const isSameForm = (one: OrderForm, other: OrderForm) => JSON.stringify(one) === JSON.stringify(other);

/** An order without an answer goes first, word for word. One that the server doesn't take may be changed. */
export function chooseOrderToSend(form: OrderForm): SentOrder {
  const sent = findUnansweredOrder();
  if (sent && (!isStuck(sent) || isSameForm(sent.form, form))) return sent;
  const order = createOrderRequest(form);
  const earlierOrder = sent ?? orderDraft.unconfirmedOrder;
  return earlierOrder && isSameCustomer(earlierOrder.form, form) ? reuseTokenOf(earlierOrder, order) : order;
}

/**
 * Somebody else's order is no change of this one. Either name or phone may have been corrected; where a phone is missing,
 * the address tells.
 */
function isSameCustomer(one: OrderForm, other: OrderForm): boolean {
  const isSameText = (field: 'recipient_name' | 'recipient_phone' | 'delivery_address') =>
    one[field] !== '' && one[field] === other[field];
  const hasPhones = one.recipient_phone !== '' && other.recipient_phone !== '';
  return isSameText('recipient_name') || isSameText(hasPhones ? 'recipient_phone' : 'delivery_address');
}

/**
 * Under the token of an earlier version the shop may have answered with that one. An order that can't be read counts as
 * such: the cashier then looks into the list, and nothing goes to an old address.
 */
export async function isCreatedAsSent({ form, isChanged }: SentOrder, orderId: number): Promise<boolean> {
  if (!isChanged) return true;
  // Making it may have taken as long.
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
      ...(item.chosen_components ?? []).map(({ name }) => name),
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
