/**
 * The recipient and the address of the order. Both can come from the address book, which is not the list of
 * customers with debts.
 */
import { makeElement } from '../../../../lib/elements.ts';
import { countWithNoun } from '../../../../lib/plural.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { closeShownKeyboard, fieldText, isKeyboardShown, setFieldText } from '../../../lib/fields.ts';
import { HAND_KEY_MS } from '../../../lib/keys.ts';
import {
  continueOrRestartNumber,
  MIN_BARCODE_LENGTH,
  numberOriginOf,
  setNumberOrigin,
} from '../../../lib/number-origin.ts';
import { showReason } from '../../../lib/show-reason.ts';
import { icon, makeButton, markActive } from '../../../lib/small-elements.ts';
import { showToast } from '../../pos-core/index.ts';
import { keyRun } from '../../pos-keys/index.ts';
import { orderDraft } from './draft.ts';
import { formatPhone } from './phone-and-cost.ts';
import { createTypedSearch } from './typed-search.ts';

interface DeliveryCustomer {
  id: number;
  name?: string | null;
  phone?: string | null;
  address?: string | null;
  total_orders?: number;
  last_order_at?: string | null;
}

const SEARCH_FIELD = 'deliveryCustomerSearch';
const RESULTS_AREA = 'deliveryCustomerResults';

const searchCustomers = createTypedSearch<{ customers: DeliveryCustomer[] }>(
  '/api/pos/delivery/customers/search',
  (answer) => {
    const hint = 'Заполните данные ниже — отметьте «Сохранить клиента», чтобы добавить в базу.';
    const none = makeElement('p', {}, makeElement('b', {}, 'Не найдено.'), ` ${hint}`);
    findById(RESULTS_AREA)?.replaceChildren(
      ...(answer.customers?.length ? answer.customers.map(customerEntry) : [none]),
    );
  },
);

export function showDeliveryPart(part: 'goods' | 'recipient'): void {
  closeShownKeyboard();
  setShown('dlvGoodsPart', part === 'goods');
  setShown('dlvRecipientPart', part === 'recipient');
  markActive('.dlv-crumb', (crumb) => crumb.dataset.part === part);
}

export function drawRecipientCrumb(): void {
  const recipientTexts = ['deliveryRecipientName', 'deliveryAddress'].map((id) => fieldText(id).trim());
  setText('dlvRecipientMeta', recipientTexts.filter(Boolean).join(', ') || '—');
}

export function searchDeliveryCustomer(text: string): void {
  searchCustomers(text);
  if (!text) findById(RESULTS_AREA)?.replaceChildren();
}

export function clearAddressBookSearch(): void {
  setFieldText(SEARCH_FIELD, '');
  searchDeliveryCustomer('');
}

function customerEntry(customer: DeliveryCustomer): HTMLElement {
  const { name, phone, address, total_orders, last_order_at } = customer;
  const history = [
    total_orders && countWithNoun(total_orders, 'заказ', 'заказа', 'заказов'),
    last_order_at && `посл. ${last_order_at}`,
  ].filter(Boolean);
  return makeButton(
    '',
    () => selectDeliveryCustomer(customer),
    makeElement('div', {}, makeElement('b', {}, name ?? ''), phone ? ` · ${phone}` : ''),
    ...(address ? [makeElement('div', {}, icon('map-pin'), ` ${address}`)] : []),
    ...(history.length ? [makeElement('small', {}, history.join(' · '))] : []),
  );
}

export function selectDeliveryCustomer({ id, name, phone, address }: DeliveryCustomer): void {
  orderDraft.customerId = id;
  setFieldText('deliveryRecipientName', name ?? '');
  setFieldText('deliveryRecipientPhone', phone ?? '');
  setFieldText('deliveryAddress', address ?? '');
  clearAddressBookSearch();
  drawRecipientCrumb();
  showToast(`Выбран: ${name ?? ''}`);
}

/**
 * Called only when the cashier leaves the field. While the number is incomplete, nobody can tell whether its
 * first 7 is the country code or the beginning of the operator's code.
 */
export function applyPhoneMask(fieldId: string): void {
  setFieldText(fieldId, formatPhone(fieldText(fieldId)));
}

/** The on-screen keyboard types into the touched field. A touch beside the found customers hides them. */
export function addFormListeners(): void {
  const moveKeyboardToField = ({ target }: Event) => {
    if (!(target instanceof HTMLElement) || !target.matches('.pos-touch-input') || !isKeyboardShown()) return;
    if (target.id !== _vkTargetInputId) window.openVirtualKeyboardFor?.(target.id);
    target.scrollIntoView({ block: 'nearest' });
  };
  const form = findById('deliveryFormView');
  form?.addEventListener('focusin', moveKeyboardToField);
  form?.addEventListener('click', moveKeyboardToField);
  form?.addEventListener('input', drawRecipientCrumb);
  // The digits are at the right end of the field. A touch beside them puts the cursor before them, where
  // Backspace deletes nothing. So the whole text is selected.
  const costInput = findById<HTMLInputElement>('deliveryCostInput');
  costInput?.addEventListener('click', () => {
    costInput.select();
    setNumberOrigin(costInput.id);
  });
  let costBeforeRun = '';
  costInput?.addEventListener('beforeinput', () => {
    if (keyRun().text.length < 2) costBeforeRun = costInput.value;
  });
  // Runs before the field's own listener, which calculates the order's total.
  const restoreCostAfterScan = ({ timeStamp }: Event) => {
    const { text, lastAt } = keyRun();
    // `keyRun` doesn't contain keys of the on-screen keyboard. If that keyboard has caused this event, the
    // last key in `keyRun` is older.
    if (text.length < MIN_BARCODE_LENGTH || timeStamp - lastAt > HAND_KEY_MS) return;
    costInput!.value = costBeforeRun;
    showReason('Похоже, отсканирован штрихкод — стоимость доставки вернулась к прежней');
  };
  costInput?.addEventListener('input', restoreCostAfterScan, { capture: true });
  form?.addEventListener('beforeinput', ({ target, data }) => {
    if (!(target instanceof HTMLInputElement) || !numberOriginOf(target.id)) return;
    target.value = continueOrRestartNumber(target.id, target.value, data ?? '');
  });
  findById('deliveryModal')?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && !target.closest('.dlv-address-book'))
      findById(RESULTS_AREA)?.replaceChildren();
  });
}
