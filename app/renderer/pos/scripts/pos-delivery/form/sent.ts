/** An order that has left the till without an answer. Typed anew, it would be cooked and carried out twice. */
import { type Note, type Sent, unansweredRequests } from '../../../lib/unanswered.ts';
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

export function newOrder(form: Form, client_token: string): SentOrder {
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

export const sendOrder = <Fields>(order: SentOrder): Promise<Sent<Fields>> => orders.send<Fields>(order);
