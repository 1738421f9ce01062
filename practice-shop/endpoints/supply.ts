/**
 * Cashiers' requests to suppliers. A request is only a draft for the administrator and does not
 * change the stock.
 */
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { idempotent } from '../idempotent.ts';

const REQUESTS_PATH = '/api/pos/cashier-supply-request';

/**
 * The join with the items is an inner join, so a request without any item lines is missing from
 * this list. Two lines of 3 × 100 and 2 × 50.25 give an items_count of 2 and a total_amount of
 * 400.5.
 */
function listDrafts({ db, session }: CashierCall): object {
  const drafts = db
    .prepare(
      `SELECT request.id, request.id AS number, date, name AS supplier_name, has_payments,
         count(*) AS items_count, round(total(quantity * purchase_price), 2) AS total_amount
       FROM supply_requests AS request JOIN suppliers ON suppliers.id = supplier_id
       JOIN supply_request_items ON request_id = request.id
       WHERE cashier_id = ? GROUP BY request.id ORDER BY request.id DESC`,
    )
    .all(session.cashier_id);
  // SQLite has no boolean type, so has_payments comes back as a number or null and is turned into
  // true or false here.
  return {
    success: true,
    drafts: drafts.map((draft) => ({ ...draft, has_payments: Boolean(draft.has_payments) })),
  };
}

/** The cashier's own supply request. Refuses the call if the administrator already works on this request. */
function findOwnDraft({ db, session, params }: CashierCall) {
  const draft = db
    .prepare('SELECT * FROM supply_requests WHERE id = ? AND cashier_id = ?')
    .get(Number(params.id), session.cashier_id);
  // The query also compares cashier_id, so another cashier's request gets the same 404 as one that
  // does not exist.
  if (!draft) refuse(404, 'Заявка не найдена');
  if (draft.has_payments) refuse(409, 'Заявка уже в работе у администратора');
  return { id: Number(draft.id), date: draft.date, supplier_id: Number(draft.supplier_id) };
}

/**
 * Since the request is looked up through findOwnDraft, even reading it is refused with 409 once
 * has_payments is set.
 */
function readDraft(call: CashierCall): object {
  const { id, date, supplier_id } = findOwnDraft(call);
  const supplier = call.db.prepare('SELECT id, name FROM suppliers WHERE id = ?').get(supplier_id);
  const items = call.db
    .prepare(
      `SELECT product_id, name AS product_name, barcode, unit, purchase_price, price AS sale_price, quantity
       FROM supply_request_items JOIN products ON products.id = product_id WHERE request_id = ?`,
    )
    .all(id);
  return { success: true, id, date, supplier, items };
}

/** Creates a new supply request, or changes the request `draftId`. */
function saveDraft({ db, session, body }: CashierCall, draftId: number | null): object {
  const supplier = Number(body.supplier_id) || 0;
  if (!db.prepare('SELECT 1 FROM suppliers WHERE id = ?').get(supplier)) refuse(400, 'Поставщик не найден');
  // A missing date becomes the text "undefined" in the test and so fails the pattern.
  if (!/^\d{4}-\d\d-\d\d$/.test(body.requested_date)) refuse(400, 'Неверная дата');
  if (!Array.isArray(body.items) || !body.items.length) refuse(400, 'В заявке нет товаров');
  // With a null draftId the database assigns a new id. With an existing id the insert conflicts,
  // and only the supplier and the date change, while cashier_id stays. RETURNING gives the id in
  // both cases.
  const { id } = db
    .prepare(
      `INSERT INTO supply_requests (id, cashier_id, supplier_id, date) VALUES (?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET supplier_id = excluded.supplier_id, date = excluded.date RETURNING id`,
    )
    .get(draftId, session.cashier_id, supplier, body.requested_date) as { id: number };
  // A changed request gets its lines written anew from the body, so the old ones have to go first.
  // For a new request this deletes nothing.
  db.prepare('DELETE FROM supply_request_items WHERE request_id = ?').run(id);
  // The purchase price is taken from supplier_goods and not from the body. It is 0 if this
  // supplier has no entry or no price for the product. An unknown product yields no row to insert.
  const insertItem = db.prepare(
    `INSERT INTO supply_request_items (request_id, product_id, quantity, purchase_price)
     SELECT ?, products.id, ?, coalesce(purchase_price, 0) FROM products
     LEFT JOIN supplier_goods ON product_id = products.id AND supplier_id = ? WHERE products.id = ?`,
  );
  for (const [at, { product_id, quantity }] of body.items.entries()) {
    // The negated comparison also catches a missing quantity and text that is not a number, which
    // `quantity <= 0` would let through.
    if (!(quantity > 0)) refuse(400, 'Неверное количество');
    const { changes } = insertItem.run(id, Number(quantity), supplier, Number(product_id));
    if (!changes) refuse(400, `Товар в строке ${at + 1} удалён из каталога`);
  }
  return { success: true, id, number: id };
}

function deleteDraft(call: CashierCall): object {
  // The argument is evaluated first, so a refusal from findOwnDraft stops the call before anything
  // is deleted.
  call.db.prepare('DELETE FROM supply_requests WHERE id = ?').run(findOwnDraft(call).id);
  return { success: true };
}

function listSupplierProducts({ db, params }: CashierCall): object {
  const selectGoods = db.prepare(
    `SELECT id, name, barcode, unit, purchase_price, price AS sale_price FROM supplier_goods
     JOIN products ON products.id = product_id WHERE supplier_id = ? ORDER BY name_lower`,
  );
  return { success: true, products: selectGoods.all(Number(params.id)) };
}

function listSuppliers({ db }: CashierCall): object {
  // SQLite sorts NULL lowest, so suppliers without a last supply come at the end of this
  // descending order.
  return {
    success: true,
    suppliers: db.prepare('SELECT * FROM suppliers ORDER BY last_supply_at DESC').all(),
  };
}

/**
 * The setting is read at each call, not when the routes are built. The check stands outside
 * `idempotent`, so a refused call does not reach it.
 */
const ifSupplyAllowed = (handle: (call: CashierCall) => object) => (call: CashierCall) =>
  call.settings.pos_allow_cashier_supply_requests ? handle(call) : refuse(403, 'Заявки с кассы отключены');

/**
 * PUT passes an id that findOwnDraft has confirmed, so saveDraft changes that row. Only POST
 * creates a row at each call, and it is the one wrapped in `idempotent`.
 */
export const supplyRoutes: Routes = routesForCashiers({
  [`GET ${REQUESTS_PATH}/list`]: ifSupplyAllowed(listDrafts),
  [`GET ${REQUESTS_PATH}/:id`]: ifSupplyAllowed(readDraft),
  [`POST ${REQUESTS_PATH}`]: ifSupplyAllowed(idempotent((call: CashierCall) => saveDraft(call, null))),
  [`PUT ${REQUESTS_PATH}/:id`]: ifSupplyAllowed((call) => saveDraft(call, findOwnDraft(call).id)),
  [`DELETE ${REQUESTS_PATH}/:id`]: ifSupplyAllowed(deleteDraft),
  'GET /api/pos/supplier-suggestions': ifSupplyAllowed(listSuppliers),
  'GET /api/pos/supplier-products/:id': ifSupplyAllowed(listSupplierProducts),
});
