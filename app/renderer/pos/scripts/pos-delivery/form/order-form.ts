/** Reads the form, fills it, and decides when it is emptied. */
import { findById, setShown } from '../../../lib/dom.ts';
import { fieldText, setFieldText } from '../../../lib/fields.ts';
import { setDeliveryProductSource } from './categories.ts';
import { setDeliveryCostPreset } from './delivery-cart.ts';
import { type OrderForm, orderDraft } from './draft.ts';
import { clearAddressBookSearch, drawRecipientCrumb, showDeliveryPart } from './recipient.ts';
import { findUnansweredOrder, forgetStuckOrder, isPermanentlyStuck } from './unanswered-order.ts';

/** The text fields of the form, by their names in the request. */
const textFieldIds = {
  recipient_name: 'deliveryRecipientName',
  recipient_phone: 'deliveryRecipientPhone',
  delivery_address: 'deliveryAddress',
  courier_name: 'deliveryCourierName',
  delivery_time: 'deliveryTime',
  notes: 'deliveryNotes',
};

/** True if the form was opened since the page was loaded. So it may contain what the cashier has typed. */
let wasFormOpened = false;
let isKeptOnce = false;

/**
 * With `isKept`, the next opening of the form shows the typed data again. So the cashier can look at the list
 * of orders in between.
 */
export function setFormKeptOnce(isKept: boolean): void {
  isKeptOnce = isKept;
}

export function drawUnansweredNote(): void {
  const sent = findUnansweredOrder();
  setShown('dlvUnansweredNote', sent !== undefined && !isPermanentlyStuck(sent));
  setShown('dlvStuckNote', sent !== undefined && isPermanentlyStuck(sent));
}

export function openOrderForm(): void {
  if (wasFormOpened) forgetStuckOrder();
  const sent = findUnansweredOrder();
  if (!(wasFormOpened && (sent || isKeptOnce))) fillOrderForm(sent?.form);
  wasFormOpened = true;
  isKeptOnce = false;
  drawUnansweredNote();
  showDeliveryPart('goods');
  clearAddressBookSearch();
  setDeliveryProductSource('all');
}

export function readOrderForm(): OrderForm {
  const typed = Object.entries(textFieldIds).map(([name, id]) => [name, fieldText(id).trim()]);
  return {
    ...Object.fromEntries(typed),
    delivery_customer_id: orderDraft.customerId,
    save_customer: findById<HTMLInputElement>('deliverySaveCustomer')?.checked ?? false,
    delivery_cost: orderDraft.cost,
    lines: structuredClone(orderDraft.lines),
  };
}

/** Shows an earlier form again. Without one, all fields are emptied. */
function fillOrderForm(form?: OrderForm): void {
  for (const [name, id] of Object.entries(textFieldIds))
    setFieldText(id, form?.[name as keyof typeof textFieldIds] ?? '');
  const saveCustomerBox = findById<HTMLInputElement>('deliverySaveCustomer');
  if (saveCustomerBox) saveCustomerBox.checked = form?.save_customer ?? false;
  orderDraft.customerId = form?.delivery_customer_id ?? null;
  orderDraft.lines = structuredClone(form?.lines ?? []);
  orderDraft.unconfirmedOrder = undefined;
  setDeliveryCostPreset(form?.delivery_cost ?? 0);
  drawRecipientCrumb();
}
