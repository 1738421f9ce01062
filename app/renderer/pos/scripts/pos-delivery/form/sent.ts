/** An order that has left the till without an answer. Typed anew, it would be cooked and carried out twice. */
import { isStuck } from '../../../../../records/sale.ts';
import {
  mayBeBookedYet,
  type Note,
  type Sent,
  unansweredRequests,
  withTokenOf,
} from '../../../lib/unanswered.ts';
import { posClientToken } from '../../pos-core/index.ts';
import { type DeliveryOrder, readOrder, WAIT_MS } from '../order.ts';
import { draft, type Form, lineTotal, totalOf } from './draft.ts';

export interface SentOrder extends Note {
  form: Form;
  at: number;
}

/** There is one form, so one note. */
const ONLY = 0;
/** Nobody waits for yesterday's order: it must not be made now. */
const REMEMBERED_MS = 12 * 3600_000;

const orders = unansweredRequests<SentOrder>('pos_delivery_unanswered_order');

export function unansweredOrder(): SentOrder | undefined {
  const sent = orders.waiting(ONLY);
  if (sent && Date.now() - sent.at > REMEMBERED_MS) orders.forget(ONLY);
  return orders.waiting(ONLY);
}

/** The server won't take it, and has had its time to make it after all: the list shows whether it did. */
export const isGivenUp = (sent: SentOrder) => isStuck(sent) && !mayBeBookedYet(sent);

/** The next customer begins with an empty form. */
export function forgetGivenUpOrder(): void {
  const sent = unansweredOrder();
  if (sent && isGivenUp(sent) && !orders.isRunning(ONLY)) orders.forget(ONLY);
}

export const isSameForm = (one: Form, other: Form) => JSON.stringify(one) === JSON.stringify(other);

/** An order without an answer goes first, word for word. One that the server doesn't take may be changed. */
export function orderToSend(form: Form): SentOrder {
  const sent = unansweredOrder();
  if (sent && (!isStuck(sent) || isSameForm(sent.form, form))) return sent;
  const order = newOrder(form);
  const earlier = sent ?? draft.inDoubt;
  return earlier && isSameCustomer(earlier.form, form) ? withTokenOf(earlier, order) : order;
}

/**
 * Somebody else's order is no change of this one. Either name or phone may have been corrected; where a phone is missing,
 * the address tells.
 */
function isSameCustomer(one: Form, other: Form): boolean {
  const isSame = (field: 'recipient_name' | 'recipient_phone' | 'delivery_address') =>
    one[field] !== '' && one[field] === other[field];
  const hasPhones = one.recipient_phone !== '' && other.recipient_phone !== '';
  return isSame('recipient_name') || isSame(hasPhones ? 'recipient_phone' : 'delivery_address');
}

/**
 * Under the token of an earlier version the shop may have answered with that one. An order that can't be read counts as
 * such: the cashier then looks into the list, and nothing goes to an old address.
 */
export async function isMadeAsSent({ form, isChanged }: SentOrder, orderId: number): Promise<boolean> {
  if (!isChanged) return true;
  // Making it may have taken as long.
  const order = await readOrder(orderId, WAIT_MS);
  if (!order || goodsOf(order.items) !== goodsOf(form.lines)) return false;
  const texts = Object.entries(form).filter(([, value]) => typeof value === 'string');
  const isSaid = texts.every(([field, text]) => (order[field as keyof DeliveryOrder] ?? '') === text);
  return isSaid && Math.abs(Number(order.total_amount) - totalOf(form)) < 1;
}

const goodsOf = (items: DeliveryOrder['items']) =>
  items
    ?.map((item) => [
      item.product_name || item.name,
      Number(item.quantity),
      ...(item.chosen_components ?? []).map(({ name }) => name),
    ])
    .join();

function newOrder(form: Form): SentOrder {
  const { lines, ...fields } = form;
  const items = lines.map((line) => {
    const { product_id, quantity, price, unit, chosen_components } = line;
    return { product_id, quantity, price, unit, total: lineTotal(line), chosen_components };
  });
  return {
    id: ONLY,
    path: '/api/pos/delivery/create',
    body: { ...fields, client_token: posClientToken(), items },
    form,
    at: Date.now(),
  };
}

export const sendOrder = <Fields>(order: SentOrder): Promise<Sent<Fields, SentOrder>> =>
  orders.send<Fields>(order);
