/** Endpoints for the form of a new delivery order: goods by category, address book, and the order itself. */
import type { SaleItem } from '../../app/records/sale.ts';
import { roundToHundredths } from '../../app/renderer/pos/lib/money.ts';
import { toSearchText } from '../../app/store/search-words.ts';
import { checkCart, checkStock } from '../cart-check.ts';
import { type DeliveryOrder, dayAndTime, findOrders, orderById, orderNumber } from '../delivery-orders.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { findProducts, moveStock } from '../products.ts';

/**
 * Missing and null fields become empty text, so the checks below can treat them like blank ones.
 */
const trimmedText = (value: unknown) => String(value ?? '').trim();

/** If `client_token` is known, returns the first order with it and ignores the rest of the request. */
function createOrder(call: CashierCall): object {
  // This makes a repeated request harmless: the goods do not leave the stock twice. `recordOrder`
  // stores a blank token as null, which equals nothing in SQL, so orders without a token are not
  // taken for repeats of each other.
  const order =
    findOrders(call.db, 'client_token = ?', trimmedText(call.body.client_token))[0] ?? recordOrder(call);
  return {
    success: true,
    order_id: order.id,
    order_number: orderNumber(order.id),
    total: order.total_amount,
  };
}

/**
 * The goods leave the stock immediately, although the order is not paid yet: they are promised to the
 * customer.
 */
function recordOrder(call: CashierCall): DeliveryOrder {
  // The cart and stock checks come before the loop, because the loop already moves goods out of
  // the stock.
  const { db, body } = call;
  if (!trimmedText(body.recipient_name)) refuse(400, 'Не указан получатель');
  checkCart(call, body.items);
  checkStock(call, body.items);
  const selectName = db.prepare('SELECT name FROM products WHERE id = ?');
  // The negated condition also refuses a missing quantity or price, since comparisons with NaN or
  // undefined are false. The name comes from the database and replaces any that the request sent.
  // Three pieces at 150.5 give a total of 451.5.
  const items = (body.items as SaleItem[]).map((item) => {
    if (!(item.quantity > 0 && item.price >= 0)) refuse(400, 'Неверное количество или цена');
    moveStock(db, item, -1);
    return {
      ...item,
      name: selectName.get(item.product_id)?.name,
      total: roundToHundredths(item.price * item.quantity),
    };
  });
  // Text that is not a number and negative costs both become 0. The cost is also the starting
  // value of the sum below: goods for 451.5 with delivery for 1000 make 1451.5.
  const cost = Math.max(0, Number(body.delivery_cost) || 0);
  // These names are both columns in the SQL text and keys of the request body. The insert has a
  // placeholder for each of them plus six more, so a new field here needs another `?` there.
  const textFields = [
    'recipient_name',
    'recipient_phone',
    'delivery_address',
    'courier_name',
    'delivery_time',
    'notes',
  ];
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO delivery_orders (${textFields.join(', ')}, client_token, customer_id, items, delivery_cost,
         total_amount, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      ...textFields.map((name) => trimmedText(body[name])),
      trimmedText(body.client_token) || null,
      findOrSaveRecipient(call),
      JSON.stringify(items),
      cost,
      roundToHundredths(items.reduce((sum, item) => sum + item.total, cost)),
      new Date().toISOString(),
    );
  // Reading the row back returns the order as the database holds it, including columns that the
  // insert did not name.
  return orderById(db, lastInsertRowid);
}

/**
 * Returns the id of the recipient in the address book, or null. With `save_customer` the recipient is
 * saved there.
 */
function findOrSaveRecipient({ db, body }: CashierCall): number | null {
  const [name, phone, address] = [body.recipient_name, body.recipient_phone, body.delivery_address].map(
    trimmedText,
  );
  // The recipient is recognized by the id or by exactly the same phone text. The check for a blank
  // phone keeps all recipients without one from matching each other.
  const known = db
    .prepare(`SELECT id FROM delivery_customers WHERE id = ? OR (phone = ? AND phone != '')`)
    .get(Number(body.delivery_customer_id) || 0, phone!);
  const id = known ? Number(known.id) : null;
  if (!body.save_customer) return id;
  // For a known recipient the insert conflicts on the id and overwrites name, phone and address,
  // even with blank text. `RETURNING` gives the id in both cases.
  const saved = db
    .prepare(
      `INSERT INTO delivery_customers (id, name, phone, address) VALUES (?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET name = excluded.name, phone = excluded.phone, address = excluded.address
       RETURNING id`,
    )
    .get(id, name!, phone!, address!);
  return Number(saved?.id);
}

function searchCustomers({ db, settings, query }: CashierCall): object {
  const searchText = toSearchText(query.get('q') ?? '').trim();
  // Turns a leading 8 before a 7 into 7, so "8 701" finds a number stored as "+7 701". Other
  // numbers that begin with 8 stay as typed.
  const digits = searchText.replace(/\D/g, '').replace(/^8(?=7)/, '7');
  // The left join keeps recipients who have not ordered yet. `count(orders.id)` gives 0 for them,
  // where `count(*)` would give 1, and their `last_order_at` stays null.
  const customers = db
    .prepare(
      `SELECT book.*, count(orders.id) AS total_orders, max(created_at) AS last FROM delivery_customers AS book
       LEFT JOIN delivery_orders AS orders ON customer_id = book.id GROUP BY book.id ORDER BY name`,
    )
    .all()
    .filter(
      ({ name, phone }) =>
        toSearchText(String(name)).includes(searchText) ||
        (digits && String(phone).replace(/\D/g, '').includes(digits)),
    )
    .slice(0, 10)
    .map(({ last, ...customer }) => ({
      ...customer,
      last_order_at: last && dayAndTime(String(last), settings),
    }));
  return { success: true, customers };
}

function listCategories({ db }: CashierCall): object {
  // The id 0 is not a real category: `listProducts` takes it to mean all products.
  const allProducts = db
    .prepare(`SELECT 0 AS id, 'Все товары' AS name, count(*) AS count FROM products`)
    .get();
  // The inner join leaves out categories that have no products.
  const categoryRows = db
    .prepare(
      `SELECT categories.id, categories.name, count(*) AS count FROM categories
       JOIN products ON category_id = categories.id GROUP BY categories.id`,
    )
    .all();
  return { success: true, categories: [allProducts, ...categoryRows] };
}

function listProducts({ db, query }: CashierCall): object {
  const category = Number(query.get('category_id')) || 0;
  // SQLite refuses a fractional limit, so "20.7" becomes 20. A missing, unreadable or zero limit
  // becomes 300.
  const limit = Math.trunc(Number(query.get('limit'))) || 300;
  // For category 0 the condition reads `0 IN (0, category_id)` and holds for every row. For 5 it
  // holds only where `category_id` is 5.
  const items = findProducts(db, 'WHERE ? IN (0, category_id) ORDER BY name_lower LIMIT ?', category, limit);
  return { success: true, items };
}

export const deliveryFormRoutes: Routes = routesForCashiers({
  'GET /api/pos/delivery/categories': listCategories,
  'GET /api/pos/delivery/products': listProducts,
  'GET /api/pos/delivery/customers/search': searchCustomers,
  'POST /api/pos/delivery/create': createOrder,
});
