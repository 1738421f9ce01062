/** One order in the list, with the buttons for its next steps. */
import { makeElement } from '../../../lib/elements.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { icon, makeButton } from '../../lib/small-elements.ts';
import { type DeliveryOrder, isOrderPaid } from './order.ts';

/**
 * Keyed by the order's `status`. `orderHead` copes with a status that is not listed here.
 */
const statuses = new Map([
  ['new', { label: 'Новый', sign: 'receipt-text' }],
  ['preparing', { label: 'Готовится', sign: 'chef-hat' }],
  ['shipped', { label: 'У курьера', sign: 'bike' }],
  ['delivered', { label: 'Доставлен · оплачен', sign: 'circle-check' }],
  ['cancelled', { label: 'Отменён', sign: 'circle-x' }],
]);

export function orderCard(order: DeliveryOrder): HTMLElement {
  // An order without button rows, such as a cancelled one, gets no actions block at all, not an
  // empty one.
  const rows = actionButtonRows(order).map((keys) => makeElement('div', {}, ...keys));
  const actions = rows.length ? [makeElement('div', { className: 'dlv-actions' }, ...rows)] : [];
  return makeElement(
    'article',
    { className: 'dlv-card' },
    orderHead(order),
    recipientBlock(order),
    ...actions,
  );
}

function orderHead(order: DeliveryOrder): HTMLElement {
  const knownStatus = statuses.get(order.status);
  // An unknown status borrows the style and icon of a new order but shows its raw text, so the
  // cashier still sees what the server sent.
  const status = makeElement(
    'span',
    { className: `dlv-status dlv-status-${knownStatus ? order.status : 'new'}` },
    icon(knownStatus?.sign ?? 'receipt-text'),
    knownStatus?.label ?? String(order.status),
  );
  // The paid badge is left out for a delivered order, because that status label already says it is
  // paid. Before delivery the badge is the only sign in the head that the money has been taken.
  return makeElement(
    'div',
    { className: 'dlv-head' },
    makeElement(
      'p',
      {},
      makeElement('b', { className: 'modal-title' }, String(order.order_number ?? '')),
      makeElement('small', {}, order.created_at ?? ''),
    ),
    makeElement(
      'p',
      {},
      status,
      ...(isOrderPaid(order) && order.status !== 'delivered' ? [paidBadge(order)] : []),
    ),
    makeElement(
      'div',
      {},
      `${order.items_count ?? 0} поз. · `,
      makeElement('b', {}, formatTenge(order.total_amount)),
    ),
  );
}

/**
 * Without a receipt number the badge says in words that the order is paid.
 */
function paidBadge({ receipt_number }: DeliveryOrder): HTMLElement {
  const title = receipt_number ? `Чек #${receipt_number}` : 'Заказ оплачен заранее';
  const text = receipt_number ? `#${receipt_number}` : 'Оплачен';
  return makeElement('b', { className: 'dlv-paid', title }, icon('check'), text);
}

function recipientBlock(order: DeliveryOrder): HTMLElement {
  // Gives a list of one line or none, so that spreading it leaves no empty row for a missing
  // address, courier or time.
  const iconLine = (sign: string, text?: string | null) =>
    text ? [makeElement('p', {}, icon(sign), text)] : [];
  const phone = order.recipient_phone
    ? [' · ', makeElement('span', { className: 'dlv-phone' }, order.recipient_phone)]
    : [];
  return makeElement(
    'div',
    { className: 'dlv-recipient' },
    makeElement('div', {}, makeElement('b', {}, order.recipient_name ?? ''), ...phone),
    ...iconLine('map-pin', order.delivery_address),
    ...iconLine('bike', order.courier_name),
    ...iconLine('clock', order.delivery_time),
  );
}

/** Upper row: the next step and the payment. Lower row: the courier's paper and the cancellation. */
function actionButtonRows(order: DeliveryOrder): HTMLElement[][] {
  const { id, status } = order;
  const slipButton = makeButton('btn', () => window.reprintDeliveryReceipt?.(id), icon('printer'), 'Чек');
  slipButton.title = 'Печать чека для курьера';
  // A delivered order can no longer be paid, moved on or cancelled from its card. Only the slip
  // remains.
  if (status === 'delivered') return [[slipButton]];

  // The sum comes from the order as it was listed, turned into a number because the payment window
  // is given one.
  const openPayment = () => window.openDeliveryPayment?.(id, Number(order.total_amount));
  // Empty for a paid order, so spreading it into the upper row adds no button.
  const paymentButtons = isOrderPaid(order)
    ? []
    : [makeButton('btn dlv-money', openPayment, icon('banknote'), 'Принять оплату')];
  // Shared by the three open statuses. An element can have only one parent, so the slip button
  // must end up in just one row of the card.
  const lowerRow = [
    slipButton,
    makeButton('btn dlv-cancel', () => window.cancelDeliveryOrder?.(id), 'Отменить'),
  ];
  switch (status) {
    case 'new':
      return [
        [
          makeButton('btn dlv-step', () => window.startCookingOrder?.(id), 'Начать готовить'),
          ...paymentButtons,
        ],
        lowerRow,
      ];
    case 'preparing':
      return [
        [
          makeButton('btn dlv-step', () => window.shipOrder?.(id), icon('bike'), 'Выдать курьеру'),
          ...paymentButtons,
        ],
        lowerRow,
      ];
    // With the courier, the last step depends on the money: a paid order can be finished, an
    // unpaid one offers payment instead. So «Завершить» doesn't appear while the listed order is
    // unpaid.
    case 'shipped': {
      const finishButton = makeButton(
        'btn dlv-money',
        () => window.completeDeliveryOrder?.(id),
        icon('check'),
        'Завершить',
      );
      return [isOrderPaid(order) ? [finishButton] : paymentButtons, lowerRow];
    }
    // Cancelled and unknown statuses get no buttons, and `orderCard` then leaves the block out.
    default:
      return [];
  }
}
