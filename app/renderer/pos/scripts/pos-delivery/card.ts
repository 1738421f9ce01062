/** One order in the list: which one, for whom, and what to do now. */
import { make } from '../../../lib/elements.ts';
import { tenge } from '../../lib/amounts.ts';
import { icon, key } from '../../lib/parts.ts';
import { type DeliveryOrder, isPaid } from './order.ts';

/**
 * A status that is missing here still gets a card: its raw text is shown with the icon and the
 * colour class of a new order.
 */
const statuses = new Map([
  ['new', { label: 'Новый', sign: 'receipt-text' }],
  ['preparing', { label: 'Готовится', sign: 'chef-hat' }],
  ['shipped', { label: 'У курьера', sign: 'bike' }],
  ['delivered', { label: 'Доставлен · оплачен', sign: 'circle-check' }],
  ['cancelled', { label: 'Отменён', sign: 'circle-x' }],
]);

export function orderCard(order: DeliveryOrder): HTMLElement {
  // Each inner list becomes one row of keys. Without rows, the block for actions is left out
  // instead of being drawn empty.
  const rows = keyRows(order).map((keys) => make('div', {}, ...keys));
  const actions = rows.length ? [make('div', { className: 'dlv-actions' }, ...rows)] : [];
  return make('article', { className: 'dlv-card' }, head(order), recipient(order), ...actions);
}

function head(order: DeliveryOrder): HTMLElement {
  const known = statuses.get(order.status);
  const status = make(
    'span',
    { className: `dlv-status dlv-status-${known ? order.status : 'new'}` },
    icon(known?.sign ?? 'receipt-text'),
    known?.label ?? String(order.status),
  );
  // The badge is left out for a delivered order, because the label of that status already says
  // that it is paid.
  return make(
    'div',
    { className: 'dlv-head' },
    make(
      'p',
      {},
      make('b', { className: 'modal-title' }, String(order.order_number ?? '')),
      make('small', {}, order.created_at ?? ''),
    ),
    make('p', {}, status, ...(isPaid(order) && order.status !== 'delivered' ? [paidBadge(order)] : [])),
    make('div', {}, `${order.items_count ?? 0} поз. · `, make('b', {}, tenge(order.total_amount))),
  );
}

/**
 * With receipt number 152 the badge shows "#152" and its title "Чек #152". Without a number it
 * says that the order was paid in advance.
 */
function paidBadge({ receipt_number }: DeliveryOrder): HTMLElement {
  const title = receipt_number ? `Чек #${receipt_number}` : 'Заказ оплачен заранее';
  const text = receipt_number ? `#${receipt_number}` : 'Оплачен';
  return make('b', { className: 'dlv-paid', title }, icon('check'), text);
}

function recipient(order: DeliveryOrder): HTMLElement {
  // Returns a list so that a missing or empty text adds no line at all, not even its icon.
  const line = (sign: string, text?: string | null) => (text ? [make('p', {}, icon(sign), text)] : []);
  const phone = order.recipient_phone
    ? [' · ', make('span', { className: 'dlv-phone' }, order.recipient_phone)]
    : [];
  return make(
    'div',
    { className: 'dlv-recipient' },
    make('div', {}, make('b', {}, order.recipient_name ?? ''), ...phone),
    ...line('map-pin', order.delivery_address),
    ...line('bike', order.courier_name),
    ...line('clock', order.delivery_time),
  );
}

/** Above the next step and the payment, below the slip and the cancellation. Each of them reloads the list. */
function keyRows(order: DeliveryOrder): HTMLElement[][] {
  const { id, status } = order;
  // The handlers are looked up on window at the moment of the click, and a click does nothing if
  // one isn't there.
  const slip = key('btn', () => window.reprintDeliveryReceipt?.(id), icon('printer'), 'Чек');
  slip.title = 'Печать чека для курьера';
  // Nothing is left to pay, to do or to cancel, so the slip is the one key.
  if (status === 'delivered') return [[slip]];

  const pay = () => window.openDeliveryPayment?.(id, Number(order.total_amount));
  // Empty for a paid order, so that spreading it into a row adds no key.
  const money = isPaid(order) ? [] : [key('btn dlv-money', pay, icon('banknote'), 'Принять оплату')];
  const lower = [slip, key('btn dlv-cancel', () => window.cancelDeliveryOrder?.(id), 'Отменить')];
  switch (status) {
    case 'new':
      return [
        [key('btn dlv-step', () => window.startCookingOrder?.(id), 'Начать готовить'), ...money],
        lower,
      ];
    case 'preparing':
      return [
        [key('btn dlv-step', () => window.shipOrder?.(id), icon('bike'), 'Выдать курьеру'), ...money],
        lower,
      ];
    case 'shipped': {
      const finish = key(
        'btn dlv-money',
        () => window.completeDeliveryOrder?.(id),
        icon('check'),
        'Завершить',
      );
      // An unpaid order can't be finished from the card: the payment key takes the place of the
      // finishing key until the order is paid.
      return [isPaid(order) ? [finish] : money, lower];
    }
    // A cancelled order comes here, and so does an unknown status. Both get no keys, not even the
    // slip.
    default:
      return [];
  }
}
