/*
 * Loads the delivery orders for the chosen filter and shows them as cards, or a note in their
 * place. The filter and the last list that arrived are kept in the module: each load reads the
 * filter, and lookups by id search that list. A failed load replaces only what is on the screen,
 * so lookups still find the earlier orders.
 */
import { find } from '../../lib/dom.ts';
import { latestOnly } from '../../lib/latest.ts';
import { markActive, sayIn } from '../../lib/parts.ts';
import { isUnanswered } from '../../lib/unanswered.ts';
import { orderCard } from './card.ts';
import { askDelivery, type DeliveryOrder, NO_LINK } from './order.ts';

const AREA = 'deliveryOrdersList';

let _deliveryCurrentFilter = 'active';
let _deliveryOrders: DeliveryOrder[] = [];
const ask = latestOnly();

export const listedOrder = (orderId: number) => _deliveryOrders.find(({ id }) => id === orderId);

export function setDeliveryFilter(filter: string): Promise<void> {
  _deliveryCurrentFilter = filter;
  markActive('.delivery-chip', (chip) => chip.dataset.filter === filter);
  return loadDeliveryOrders();
}

export async function loadDeliveryOrders(): Promise<void> {
  const isLatest = ask();
  sayIn(AREA, 'Загрузка...');
  const reply = await askDelivery<{ orders: DeliveryOrder[] }>(`list?status=${_deliveryCurrentFilter}`);
  // If the filter changes during a load, the answer for the old filter is dropped here, even when
  // it comes last.
  if (!isLatest()) return;
  if (isUnanswered(reply)) sayIn(AREA, NO_LINK, true);
  else if (!reply.answer.success) sayIn(AREA, `Ошибка: ${reply.answer.error || 'неизвестная'}`, true);
  else {
    _deliveryOrders = reply.answer.orders ?? [];
    renderDeliveryList(_deliveryOrders);
  }
}

function renderDeliveryList(orders: DeliveryOrder[]): void {
  if (orders.length) find(AREA)?.replaceChildren(...orders.map(orderCard));
  else sayIn(AREA, 'Заказов нет');
}
