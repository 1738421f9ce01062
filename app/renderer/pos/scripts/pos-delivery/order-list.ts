/*
 * Shows the delivery orders that match the current filter. Choosing a filter stores it, marks its
 * chip and starts a load, which turns the answer into cards or a note. The loaded orders stay in
 * the module for lookups by id, and are replaced only by a newer successful answer, so they may be
 * older than the server's state.
 */
import { findById } from '../../lib/dom.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { markActive, showAreaNote } from '../../lib/small-elements.ts';
import { isUnanswered } from '../../lib/unanswered-requests.ts';
import { askDeliveryServer, type DeliveryOrder, NO_CONNECTION_TEXT } from './order.ts';
import { orderCard } from './order-card.ts';

const LIST_AREA = 'deliveryOrdersList';

let _deliveryCurrentFilter = 'active';
let _deliveryOrders: DeliveryOrder[] = [];
const nextListLoad = createLatestTracker();

export const findListedOrder = (orderId: number) => _deliveryOrders.find(({ id }) => id === orderId);

export function setDeliveryFilter(filter: string): Promise<void> {
  // Must be set before the load, which builds its query from it.
  _deliveryCurrentFilter = filter;
  markActive('.delivery-chip', (chip) => chip.dataset.filter === filter);
  return loadDeliveryOrders();
}

export async function loadDeliveryOrders(): Promise<void> {
  const isLatest = nextListLoad();
  showAreaNote(LIST_AREA, 'Загрузка...');
  const reply = await askDeliveryServer<{ orders: DeliveryOrder[] }>(`list?status=${_deliveryCurrentFilter}`);
  // Two loads can overlap, for example after a quick change of filter. Only the newest may touch
  // the list or the screen.
  if (!isLatest()) return;
  if (isUnanswered(reply)) showAreaNote(LIST_AREA, NO_CONNECTION_TEXT, true);
  else if (!reply.answer.success)
    showAreaNote(LIST_AREA, `Ошибка: ${reply.answer.error || 'неизвестная'}`, true);
  else {
    // A successful answer without `orders` counts as an empty list.
    _deliveryOrders = reply.answer.orders ?? [];
    renderDeliveryList(_deliveryOrders);
  }
}

function renderDeliveryList(orders: DeliveryOrder[]): void {
  if (orders.length) findById(LIST_AREA)?.replaceChildren(...orders.map(orderCard));
  else showAreaNote(LIST_AREA, 'Заказов нет');
}
