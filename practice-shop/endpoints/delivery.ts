/** Endpoints for existing delivery orders: list, status, payment and cancellation. */
import { randomUUID } from 'node:crypto';
import { roundToHundredths } from '../../app/renderer/pos/lib/money.ts';
import { type DeliveryOrder, findOrders, orderById, orderForTill } from '../delivery-orders.ts';
import { fiscaliseSale } from '../fiscal.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { idempotent } from '../idempotent.ts';
import { moveStock } from '../products.ts';
import { bookSale, splitPayment } from '../sales.ts';
import { requireShift } from './shifts.ts';

/**
 * An order can be cancelled only from one of these statuses, and these are also the orders that
 * the list shows when the till asks for no status.
 */
const activeStatuses: DeliveryOrder['status'][] = ['new', 'preparing', 'shipped'];

function listOrders({ db, settings, query }: CashierCall): object {
  const askedStatus = query.get('status') ?? 'active';
  // One SQL condition serves three kinds of request. 'active' becomes a JSON array of three
  // statuses, a single status such as 'delivered' becomes an array of one, and for 'all' the first
  // half of the condition is already true, so the array does not matter.
  const statuses = JSON.stringify(askedStatus === 'active' ? activeStatuses : [askedStatus]);
  const orders = findOrders(
    db,
    `? = 'all' OR status IN (SELECT value FROM json_each(?))`,
    askedStatus,
    statuses,
  );
  return { success: true, orders: orders.map((order) => orderForTill(db, settings, order)) };
}

function changeStatus(
  { db, params }: CashierCall,
  from: DeliveryOrder['status'][],
  to: DeliveryOrder['status'],
): DeliveryOrder {
  // The caller names the statuses from which the step is allowed, and any other status ends in 409
  // before the update. The returned order is the row as it was read, with only the status
  // replaced, so callers can go on using its `sale_id` and items.
  const order = orderById(db, params.id);
  if (!from.includes(order.status)) refuse(409, 'Статус заказа уже изменился — обновите список');
  db.prepare('UPDATE delivery_orders SET status = ? WHERE id = ?').run(to, order.id);
  return { ...order, status: to };
}

function payOrDeliverOrder(call: CashierCall): object {
  if (call.body.payment_method) return payOrder(call);
  if (!changeStatus(call, ['shipped'], 'delivered').sale_id) refuse(409, 'Заказ ещё не оплачен');
  return { success: true };
}

/** An order that is paid twice gets a second sale. Real servers may do this, so the till must prevent it. */
function payOrder(call: CashierCall): object {
  const { db, settings, session, params, body } = call;
  const order = orderById(db, params.id);
  const { items, delivery_cost, total_amount: total } = order;
  const { payment_method, cash_amount, card_amount } = body;
  if (order.status === 'cancelled') refuse(409, 'Заказ отменён');
  if (payment_method !== 'cash' && payment_method !== 'card') refuse(400, 'Неизвестный способ оплаты');
  const paid = Number(payment_method === 'cash' ? cash_amount : card_amount);
  // The difference is rounded before it is compared, so a tiny floating-point remainder does not
  // refuse a payment that matches.
  if (roundToHundredths(paid - total) !== 0)
    refuse(400, `Оплата ${paid} ₸ не сходится с заказом на ${total} ₸`);
  // The shift is fetched before the first write, so a failure here leaves stock and order as they
  // were.
  const shift = requireShift(call);
  // `bookSale` takes the goods from the stock. So first put back the goods that the order has already taken.
  if (!order.sale_id) for (const item of items) moveStock(db, item, 1);
  // The random part gives each payment of the same order its own `operation_id`. The amount
  // already matches the total, so `received` equals `total` and there is no change.
  const sale = bookSale(db, settings, {
    operation_id: `delivery-${order.id}-${randomUUID()}`,
    came_by: 'online',
    shift_id: shift.id,
    register_id: shift.register_id,
    cashier_id: session.cashier_id,
    created_at: new Date().toISOString(),
    items,
    payment_method,
    payments: splitPayment(body, total, total),
    total,
    discount_amount: 0,
    service_fee_amount: 0,
    received: total,
    change_amount: 0,
    sent: { ...body, delivery_cost },
  });
  // `cancelOrder` finds the refunded quantities through this link, and delivery without a payment
  // needs it too.
  db.prepare('UPDATE delivery_orders SET sale_id = ? WHERE id = ?').run(sale.id, order.id);
  // A shipped order is paid and handed over in one step. An order paid earlier keeps its status
  // and needs a later delivery call without `payment_method`.
  if (order.status === 'shipped') changeStatus(call, ['shipped'], 'delivered');

  const { id: sale_id, receipt_number, created_at } = sale;
  const receipt = { sale_id, receipt_number, created_at, ...fiscaliseSale(db, settings, sale) };
  const sale_data = { ...receipt, items, payment_method, total, received: total, delivery_cost };
  return { success: true, ...receipt, sale_data };
}

/**
 * Puts the goods back into the stock, except those that a refund has already put back. The money of a paid
 * order is not returned here: that needs a refund.
 */
function cancelOrder(call: CashierCall): object {
  const { db, body } = call;
  // This comes first because it is also the check: a second cancellation finds the status
  // 'cancelled' and stops before it can put the goods back again.
  const order = changeStatus(call, activeStatuses, 'cancelled');
  // Sale lines are matched to order items by position, so this relies on the sale having its lines
  // in the order of the items. With 5 ordered and 2 refunded, 3 go back. A null `sale_id` matches
  // no line, and then the full quantity goes back.
  const soldItems = db
    .prepare('SELECT refunded FROM sale_items WHERE sale_id = ? ORDER BY id')
    .all(order.sale_id);
  for (const [at, item] of order.items.entries()) {
    moveStock(db, { ...item, quantity: item.quantity - Number(soldItems[at]?.refunded ?? 0) }, 1);
  }
  db.prepare('UPDATE delivery_orders SET cancel_reason = ? WHERE id = ?').run(
    String(body.reason ?? ''),
    order.id,
  );
  return { success: true };
}

/**
 * An order moves from new to preparing, shipped and delivered. Cooking and shipping accept just
 * the status before them, so repeating either call gives 409.
 */
export const deliveryRoutes: Routes = routesForCashiers({
  'GET /api/pos/delivery/list': listOrders,
  'GET /api/pos/delivery/:id': ({ db, settings, params }) => ({
    success: true,
    order: orderForTill(db, settings, orderById(db, params.id)),
  }),
  'POST /api/pos/delivery/:id/start-cooking': (call) => {
    changeStatus(call, ['new'], 'preparing');
    return { success: true };
  },
  'POST /api/pos/delivery/:id/ship': (call) => ({
    success: true,
    print_data: orderForTill(call.db, call.settings, changeStatus(call, ['preparing'], 'shipped')),
  }),
  'POST /api/pos/delivery/:id/deliver': idempotent(payOrDeliverOrder),
  'POST /api/pos/delivery/:id/cancel': cancelOrder,
});
