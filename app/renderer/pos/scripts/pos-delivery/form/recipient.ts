/** Who gets the order and where. The address book is not the list of customers who buy on debt. */
import { make } from '../../../../lib/elements.ts';
import { counted } from '../../../../lib/plural.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { closeShownKeyboard, fieldText, isKeyboardShown, setFieldText } from '../../../lib/fields.ts';
import { HAND_MS } from '../../../lib/keys.ts';
import { continued, markOwn, ownOf, SHORTEST_BARCODE } from '../../../lib/own-number.ts';
import { icon, key, markActive } from '../../../lib/parts.ts';
import { sayWhy } from '../../../lib/say-why.ts';
import { showToast } from '../../pos-core/index.ts';
import { keyRun } from '../../pos-keys/index.ts';
import { draft } from './draft.ts';
import { formatPhone } from './typed.ts';
import { typedSearch } from './typed-search.ts';

interface DeliveryCustomer {
  id: number;
  name?: string | null;
  phone?: string | null;
  address?: string | null;
  total_orders?: number;
  last_order_at?: string | null;
}

const SEARCH = 'deliveryCustomerSearch';
const RESULTS = 'deliveryCustomerResults';

const search = typedSearch<{ customers: DeliveryCustomer[] }>(
  '/api/pos/delivery/customers/search',
  (answer) => {
    const hint = 'Заполните данные ниже — отметьте «Сохранить клиента», чтобы добавить в базу.';
    const none = make('p', {}, make('b', {}, 'Не найдено.'), ` ${hint}`);
    find(RESULTS)?.replaceChildren(...(answer.customers?.length ? answer.customers.map(entry) : [none]));
  },
);

export function showDeliveryPart(part: 'goods' | 'recipient'): void {
  closeShownKeyboard();
  setShown('dlvGoodsPart', part === 'goods');
  setShown('dlvRecipientPart', part === 'recipient');
  markActive('.dlv-crumb', (crumb) => crumb.dataset.part === part);
}

export function drawRecipientCrumb(): void {
  const said = ['deliveryRecipientName', 'deliveryAddress'].map((id) => fieldText(id).trim());
  setText('dlvRecipientMeta', said.filter(Boolean).join(', ') || '—');
}

export function searchDeliveryCustomer(text: string): void {
  search(text);
  if (!text) find(RESULTS)?.replaceChildren();
}

export function clearCustomerSearch(): void {
  setFieldText(SEARCH, '');
  searchDeliveryCustomer('');
}

function entry(customer: DeliveryCustomer): HTMLElement {
  const { name, phone, address, total_orders, last_order_at } = customer;
  const history = [
    total_orders && counted(total_orders, 'заказ', 'заказа', 'заказов'),
    last_order_at && `посл. ${last_order_at}`,
  ].filter(Boolean);
  return key(
    '',
    () => selectDeliveryCustomer(customer),
    make('div', {}, make('b', {}, name ?? ''), phone ? ` · ${phone}` : ''),
    ...(address ? [make('div', {}, icon('map-pin'), ` ${address}`)] : []),
    ...(history.length ? [make('small', {}, history.join(' · '))] : []),
  );
}

export function selectDeliveryCustomer({ id, name, phone, address }: DeliveryCustomer): void {
  draft.customerId = id;
  setFieldText('deliveryRecipientName', name ?? '');
  setFieldText('deliveryRecipientPhone', phone ?? '');
  setFieldText('deliveryAddress', address ?? '');
  clearCustomerSearch();
  drawRecipientCrumb();
  showToast(`Выбран: ${name ?? ''}`);
}

/** Only when the field is left: before the last digit nobody can tell the country's 7 from the operator's. */
export function applyPhoneMask(fieldId: string): void {
  setFieldText(fieldId, formatPhone(fieldText(fieldId)));
}

/** The on-screen keyboard follows the touched field, and a touch beside the found customers puts them away. */
export function watchForm(): void {
  const follow = ({ target }: Event) => {
    if (!(target instanceof HTMLElement) || !target.matches('.pos-touch-input') || !isKeyboardShown()) return;
    if (target.id !== _vkTargetInputId) window.openVirtualKeyboardFor?.(target.id);
    target.scrollIntoView({ block: 'nearest' });
  };
  const form = find('deliveryFormView');
  form?.addEventListener('focusin', follow);
  form?.addEventListener('click', follow);
  form?.addEventListener('input', drawRecipientCrumb);
  // The digits stand at the right, and a touch beside them puts the cursor in front: Backspace found none.
  const cost = find<HTMLInputElement>('deliveryCostInput');
  cost?.addEventListener('click', () => {
    cost.select();
    markOwn(cost.id);
  });
  let before = '';
  cost?.addEventListener('beforeinput', () => {
    if (keyRun().text.length < 2) before = cost.value;
  });
  // Ahead of the field's own listener, which reckons the order's total.
  const giveBack = ({ timeStamp }: Event) => {
    const { text, lastAt } = keyRun();
    // The keys of a screen are in no run: the latest one is older than they.
    if (text.length < SHORTEST_BARCODE || timeStamp - lastAt > HAND_MS) return;
    cost!.value = before;
    sayWhy('Похоже, отсканирован штрихкод — стоимость доставки вернулась к прежней');
  };
  cost?.addEventListener('input', giveBack, { capture: true });
  form?.addEventListener('beforeinput', ({ target, data }) => {
    if (!(target instanceof HTMLInputElement) || !ownOf(target.id)) return;
    target.value = continued(target.id, target.value, data ?? '');
  });
  find('deliveryModal')?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && !target.closest('.dlv-address-book')) find(RESULTS)?.replaceChildren();
  });
}
