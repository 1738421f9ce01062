/** An order that has left the till without an answer. Typed anew, it would be cooked and carried out twice. */
import { isStuck } from '../../../../../records/sale.ts';
import {
  mayBeBookedYet,
  type Note,
  type Sent,
  unansweredRequests,
  withTokenOf,
} from '../../../lib/unanswered.ts';
import { type Form, lineTotal } from './draft.ts';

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
export function orderToSend(form: Form, newToken: string): SentOrder {
  const sent = unansweredOrder();
  if (sent && (!isStuck(sent) || isSameForm(sent.form, form))) return sent;
  const order = newOrder(form, newToken);
  // Somebody else's order is no change of this one, and must not be taken for it.
  if (sent?.form.recipient_name !== form.recipient_name) return order;
  return withTokenOf(sent, order);
}

function newOrder(form: Form, client_token: string): SentOrder {
  const { lines, ...fields } = form;
  const items = lines.map((line) => {
    const { product_id, quantity, price, unit, chosen_components } = line;
    return { product_id, quantity, price, unit, total: lineTotal(line), chosen_components };
  });
  return {
    id: ONLY,
    path: '/api/pos/delivery/create',
    body: { ...fields, client_token, items },
    form,
    at: Date.now(),
  };
}

export const sendOrder = <Fields>(order: SentOrder): Promise<Sent<Fields, SentOrder>> =>
  orders.send<Fields>(order);
