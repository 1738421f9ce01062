import type { DatabaseSync } from 'node:sqlite';
import type { AdminAuthLog } from '../../app/records/people.ts';
import type { RefundRecord, UnsyncedDebtPayment, UnsyncedSale } from '../../app/records/sale.ts';
import { fiscalise } from '../fiscal.ts';
import { forTills, type TillCall } from '../guards.ts';
import { Refusal, type Routes, refuse } from '../http.ts';
import { moveStock } from '../products.ts';
import { keepReports } from '../reports.ts';
import { addDebt, bookSale, findSale, type LoyaltyPart, splitPayment } from '../sales.ts';
import type { Settings } from '../settings.ts';
import { openShiftOf, shiftForUpload } from '../shifts.ts';
import { wholeOrNothing } from '../transaction.ts';

interface Uploaded {
  local_id: number | string;
}

/** Books each record by itself: one that can't be booked keeps none of the others from arriving. */
function takeEach<Row extends Uploaded>(db: DatabaseSync, rows: unknown, book: (row: Row) => number): object {
  const synced: object[] = [];
  const errors: object[] = [];
  for (const row of Array.isArray(rows) ? (rows as Row[]) : refuse(400, 'Нет записей')) {
    const { local_id } = row;
    try {
      synced.push({ local_id, server_id: wholeOrNothing(db, () => book(row)) });
    } catch (error) {
      if (!(error instanceof Refusal)) console.error('[practice-shop]', error);
      // Only what the shop can never book waits for its hour at the till.
      const final = error instanceof Refusal && error.answer.status !== 409;
      const reason = error instanceof Refusal ? error.message : 'Ошибка сервера';
      errors.push({ local_id, error: reason, ...(final && { retry: 'rare' }) });
    }
  }
  return { success: true, synced, synced_count: synced.length, errors, errors_count: errors.length };
}

function bookUploadedSale(db: DatabaseSync, settings: Settings, sale: UnsyncedSale): number {
  const force = String(sale.operation_id).endsWith('#ofd');
  const known = findSale(db, sale.operation_id);
  if (known) {
    fiscalise(db, settings, known, force);
    return known.id;
  }
  if (!sale.operation_id || !sale.items?.length) refuse(400, 'Чек без товаров или без номера операции');
  if (!exists(db, 'people', sale.cashier_id)) refuse(404, 'Кассир не найден');
  if (sale.register_id && !exists(db, 'registers', sale.register_id)) refuse(404, 'Касса не найдена');
  const shift = shiftForUpload(db, {
    cashier: sale.cashier_id,
    register: sale.register_id,
    at: sale.created_at,
  });
  const total = Number(sale.total);
  const received = Number(sale.cash_received) || 0;
  const change = Number(sale.change_amount) || 0;
  const cashPart = Math.min(total, Math.max(0, received - change));
  const booked = bookSale(db, settings, {
    operation_id: sale.operation_id,
    local_number: sale.receipt_number,
    came_by: 'upload',
    shift_id: shift.id,
    register_id: shift.register_id,
    cashier_id: sale.cashier_id,
    seller_id: sale.seller_id as number | null,
    created_at: sale.created_at,
    items: sale.items,
    payment_method: sale.payment_method,
    payments: splitPayment(sale, total, cashPart),
    total,
    discount_amount: Number(sale.discount_amount) || 0,
    service_fee_amount: Number(sale.service_fee_amount) || 0,
    received,
    change_amount: change,
    customer_id: sale.customer_id,
    source_pending_receipt: sale.source_pending_receipt as string | null,
    source_chain_id: sale.source_chain_id as string | null,
    // The till's own table keeps the member with the first item only.
    loyalty: (sale.loyalty ?? sale.items[0]?._loyalty) as LoyaltyPart | null,
    sent: sale,
  });
  fiscalise(db, settings, booked, force);
  return booked.id;
}

function bookUploadedRefund(db: DatabaseSync, refund: RefundRecord): number {
  const known = db.prepare('SELECT id FROM refunds WHERE local_id = ?').get(refund.local_id);
  if (known) return Number(known.id);
  const sale = db
    .prepare(
      `SELECT id, register_id FROM sales
       WHERE id = :id OR receipt_number = :receipt OR local_number = :receipt
       ORDER BY id = :id DESC, id DESC`,
    )
    .get({ id: Number(refund.original_sale_id) || null, receipt: String(refund.original_receipt) }) as
    | { id: number; register_id: number }
    | undefined;
  if (!sale) refuse(409, `Чек ${refund.original_receipt} ещё не получен`);
  const cashier = Number(refund.cashier_id);
  const created_at = String(refund.created_at);
  const shift =
    openShiftOf(db, { cashier }) ??
    shiftForUpload(db, { cashier, register: sale.register_id, at: created_at });
  for (const item of refund.items) {
    const chosen = item.chosen_components;
    moveStock(
      db,
      { ...item, chosen_components: typeof chosen === 'string' ? JSON.parse(chosen) : chosen },
      1,
    );
    db.prepare(
      `UPDATE sale_items SET refunded = refunded + ? WHERE id = (
         SELECT id FROM sale_items WHERE sale_id = ? AND product_id = ? ORDER BY refunded < quantity DESC, id)`,
    ).run(item.quantity, sale.id, item.product_id);
  }
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO refunds (local_id, sale_id, shift_id, cashier_id, created_at, total, cash_amount, card_amount,
         reason, sent) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      refund.local_id,
      sale.id,
      shift.id,
      cashier,
      created_at,
      Number(refund.total),
      Number(refund.cash_amount) || 0,
      Number(refund.card_amount) || 0,
      String(refund.reason ?? ''),
      JSON.stringify(refund),
    );
  return Number(lastInsertRowid);
}

function repayDebt({ db, body }: TillCall): object {
  const payment = body as UnsyncedDebtPayment;
  if (db.prepare('SELECT 1 FROM debt_payments WHERE local_id = ?').get(payment.local_id)) {
    return { success: true, duplicate: true };
  }
  const { customer_id, cashier_id, created_at } = payment;
  const amount = Number(payment.amount);
  if (!payment.local_id || !(amount > 0)) refuse(400, 'Неверная сумма погашения');
  addDebt(db, customer_id, -amount);
  // A repayment does not hold up the end of a shift; one that comes later belongs to none.
  const shift = openShiftOf(db, { cashier: cashier_id });
  db.prepare(
    `INSERT INTO debt_payments (local_id, customer_id, shift_id, cashier_id, created_at, amount, payment_method)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    payment.local_id,
    customer_id,
    shift?.id ?? null,
    cashier_id,
    created_at,
    amount,
    payment.payment_method,
  );
  return { success: true };
}

function exists(db: DatabaseSync, table: 'people' | 'registers', id: unknown): boolean {
  return Boolean(db.prepare(`SELECT 1 FROM ${table} WHERE id = ?`).get(Number(id)));
}

/** Lines that were taken out of receipts, and prices that were looked up. */
const takeItems = (kind: string) => (call: TillCall) => {
  const rows = call.body.items as Uploaded[];
  keepReports(call.db, kind, rows);
  return {
    success: true,
    synced_ids: rows.map((row) => row.local_id),
    synced_count: rows.length,
    errors_count: 0,
  };
};

export const uploads: Routes = forTills({
  'POST /api/cashier-app/sync-sales': ({ db, settings, body }) =>
    takeEach(db, body.sales, (sale: UnsyncedSale) => bookUploadedSale(db, settings, sale)),
  'POST /api/cashier-app/sync-refunds': ({ db, body }) =>
    takeEach(db, body.refunds, (refund: RefundRecord) => bookUploadedRefund(db, refund)),
  'POST /api/cashier-app/sync-debt-payment': repayDebt,
  'POST /api/cashier-app/sync-admin-authorizations': ({ db, body }) => {
    const rows = body.authorizations as AdminAuthLog[];
    keepReports(db, 'admin_authorization', rows);
    return { success: true, synced: rows.map((row) => row.local_id), count: rows.length };
  },
  'POST /api/cashier-app/sync-cancelled-items': takeItems('cancelled_item'),
  'POST /api/cashier-app/sync-price-checks': takeItems('price_check'),
});
