/*
 * Reads delivery orders from the database and shapes them for their readers. Lookups go through
 * `findOrders`, which turns the stored JSON text of `items` back into objects, and `orderForTill`
 * then adds payment details, the printed number and local time.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { SaleItem } from '../app/records/sale.ts';
import { refuse } from './http.ts';
import type { Settings } from './settings.ts';

export interface DeliveryOrder {
  id: number;
  status: 'new' | 'preparing' | 'shipped' | 'delivered' | 'cancelled';
  items: SaleItem[];
  delivery_cost: number;
  total_amount: number;
  created_at: string;
  /** Null until the order is paid. */
  sale_id: number | null;
}

/** `where` is an SQL condition on `delivery_orders`. The newest orders come first. */
export function findOrders(db: DatabaseSync, where: string, ...values: (string | number)[]): DeliveryOrder[] {
  // `where` becomes part of the SQL text, so changing values belong in `values`, which are bound
  // to its placeholders.
  const rows = db
    .prepare(`SELECT * FROM delivery_orders WHERE ${where} ORDER BY id DESC LIMIT 200`)
    .all(...values);
  return rows.map((row) => ({ ...row, items: JSON.parse(String(row.items)) }) as unknown as DeliveryOrder);
}

/**
 * An id that is not a number matches no row and ends in the same 404 as an unknown one.
 */
export function orderById(db: DatabaseSync, id: unknown): DeliveryOrder {
  return findOrders(db, 'id = ?', Number(id))[0] ?? refuse(404, 'Заказ не найден');
}

/**
 * Pads to four digits but never cuts: 7 gives "Д-0007", and 12345 gives "Д-12345".
 */
export const orderNumber = (id: number) => `Д-${String(id).padStart(4, '0')}`;

/** For example "26.12 13:38", in the shop's time zone. */
export function dayAndTime(moment: string, { timezone }: Settings): string {
  const twoDigits = '2-digit';
  return new Date(moment)
    .toLocaleString('ru-RU', {
      timeZone: timezone,
      day: twoDigits,
      month: twoDigits,
      hour: twoDigits,
      minute: twoDigits,
    })
    .replace(',', '');
}

/** An order in the form that the till lists and prints. */
export function orderForTill(db: DatabaseSync, settings: Settings, order: DeliveryOrder): object {
  // An unpaid order has a null `sale_id`, which equals nothing in SQL. `sale` is then undefined,
  // adds no fields to the spread, and makes the status `unpaid`.
  const sale = db.prepare('SELECT receipt_number, payment_method FROM sales WHERE id = ?').get(order.sale_id);
  return {
    ...order,
    ...sale,
    items: order.items.map(({ name, ...item }) => ({ ...item, product_name: name })),
    order_number: orderNumber(order.id),
    payment_status: sale ? 'paid' : 'unpaid',
    items_count: order.items.length,
    created_at: dayAndTime(order.created_at, settings),
  };
}
