/** The form as a whole: what it says, and when it is emptied. */
import { find, setShown } from '../../../lib/dom.ts';
import { fieldText, setFieldText } from '../../../lib/fields.ts';
import { setDeliveryCostPreset } from './cart.ts';
import { setDeliveryProductSource } from './categories.ts';
import { draft, type Form } from './draft.ts';
import { clearCustomerSearch, drawRecipientCrumb, showDeliveryPart } from './recipient.ts';
import { forgetGivenUpOrder, isGivenUp, unansweredOrder } from './sent.ts';

/** The request's texts by the ids of their fields. */
const texts = {
  recipient_name: 'deliveryRecipientName',
  recipient_phone: 'deliveryRecipientPhone',
  delivery_address: 'deliveryAddress',
  courier_name: 'deliveryCourierName',
  delivery_time: 'deliveryTime',
  notes: 'deliveryNotes',
};

/** The form holds what the cashier has typed since the page was loaded. */
let isFilled = false;
let staysOnce = false;

/** Lets the cashier go to the list and come back to what she has typed. */
export function keepFormOnce(stays: boolean): void {
  staysOnce = stays;
}

export function drawUnansweredNote(): void {
  const sent = unansweredOrder();
  setShown('dlvUnansweredNote', sent !== undefined && !isGivenUp(sent));
  setShown('dlvStuckNote', sent !== undefined && isGivenUp(sent));
}

export function enterForm(): void {
  if (isFilled) forgetGivenUpOrder();
  const sent = unansweredOrder();
  if (!(isFilled && (sent || staysOnce))) fillForm(sent?.form);
  isFilled = true;
  staysOnce = false;
  drawUnansweredNote();
  showDeliveryPart('goods');
  clearCustomerSearch();
  setDeliveryProductSource('all');
}

export function readForm(): Form {
  const typed = Object.entries(texts).map(([name, id]) => [name, fieldText(id).trim()]);
  return {
    ...Object.fromEntries(typed),
    delivery_customer_id: draft.customerId,
    save_customer: find<HTMLInputElement>('deliverySaveCustomer')?.checked ?? false,
    delivery_cost: draft.cost,
    lines: structuredClone(draft.lines),
  };
}

/** Without a form to bring back, everything is emptied. */
function fillForm(form?: Form): void {
  for (const [name, id] of Object.entries(texts)) setFieldText(id, form?.[name as keyof typeof texts] ?? '');
  const tick = find<HTMLInputElement>('deliverySaveCustomer');
  if (tick) tick.checked = form?.save_customer ?? false;
  draft.customerId = form?.delivery_customer_id ?? null;
  draft.lines = structuredClone(form?.lines ?? []);
  draft.inDoubt = undefined;
  setDeliveryCostPreset(form?.delivery_cost ?? 0);
  drawRecipientCrumb();
}
