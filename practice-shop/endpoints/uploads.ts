/*
 * Books what tills recorded themselves and upload later: sales, refunds, debt repayments and
 * reports. Sales and refunds arrive as lists and go through `bookEach`, which gives every record
 * its own transaction and its own result. A till may send the same record again, so sales, refunds
 * and repayments are first looked up by their identifiers and are not booked twice. Shifts are
 * found by the time at which the record was made, not by the time of the upload. A refund needs
 * its sale to be booked first.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { AdminAuthLog } from '../../app/records/people.ts';
import type { RefundRecord, UnsyncedDebtPayment, UnsyncedSale } from '../../app/records/sale.ts';
import { fiscaliseSale } from '../fiscal.ts';
import { routesForTills, type TillCall } from '../guards.ts';
import { Refusal, type Routes, refuse } from '../http.ts';
import { repayAndListReceipts } from '../open-debts.ts';
import { bookRefund, knownRefundId, returnedLines } from '../refunds.ts';
import { storeReports } from '../reports.ts';
import { readSaleDetails } from '../sale-details.ts';
import { bookSale, changeDebt, findSale, type SaleLoyalty, splitPayment } from '../sales.ts';
import type { Settings } from '../settings.ts';
import { findOpenShift, findOrOpenShift } from '../shifts.ts';
import { runInTransaction } from '../transaction.ts';

/**
 * The till's own id of a record. Answers repeat it, so the till can match each result to its
 * record.
 */
interface UploadedRow {
  local_id: number | string;
}

/** Books each record separately, so that one bad record does not stop the others. */
function bookEach<Row extends UploadedRow>(
  db: DatabaseSync,
  rows: unknown,
  book: (row: Row) => number,
): object {
  const synced: object[] = [];
  const errors: object[] = [];
  // A body without a list refuses the whole call, while an empty list succeeds with both counts at
  // 0.
  for (const row of Array.isArray(rows) ? (rows as Row[]) : refuse(400, 'Нет записей')) {
    const { local_id } = row;
    try {
      // If booking fails halfway, the transaction undoes this record's writes only, and the
      // records booked before it stay.
      synced.push({ local_id, server_id: runInTransaction(db, () => book(row)) });
    } catch (error) {
      // A Refusal is an expected answer, so only other errors are logged. The till gets a general
      // text for those, without the details.
      if (!(error instanceof Refusal)) console.error('[practice-shop]', error);
      // `retry: 'rare'` tells the till that the shop can never book this record, so the till repeats it
      // only rarely.
      const isFinal = error instanceof Refusal && error.answer.status !== 409;
      const reason = error instanceof Refusal ? error.message : 'Ошибка сервера';
      errors.push({ local_id, error: reason, ...(isFinal && { retry: 'rare' }) });
    }
  }
  // `success` stays true even if every record failed, so the outcome of a record has to be read
  // from `synced` and `errors`.
  return { success: true, synced, synced_count: synced.length, errors, errors_count: errors.length };
}

function bookUploadedSale(db: DatabaseSync, settings: Settings, sale: UnsyncedSale): number {
  // The till marks a sale whose customer asked for a fiscal receipt by the end of its operation
  // id: "17#ofd" forces registration, "17" leaves it to the settings.
  const forceFiscalisation = String(sale.operation_id).endsWith('#ofd');
  const known = findSale(db, sale.operation_id);
  if (known) {
    // The till did not get the answer to this sale. So the customer's paper has the till's own number, and
    // the shop stores it.
    db.prepare('UPDATE sales SET local_number = coalesce(local_number, ?) WHERE id = ?').run(
      sale.receipt_number ?? null,
      known.id,
    );
    // A repeated upload is another chance to register the sale, for example if the operator did
    // not answer the first time. A sale that already has a fiscal number keeps it.
    fiscaliseSale(db, settings, known, forceFiscalisation);
    return known.id;
  }
  if (!sale.operation_id || !sale.items?.length) refuse(400, 'Чек без товаров или без номера операции');
  if (!rowExists(db, 'people', sale.cashier_id)) refuse(404, 'Кассир не найден');
  // The register is optional and is checked only if the sale names one.
  if (sale.register_id && !rowExists(db, 'registers', sale.register_id)) refuse(404, 'Касса не найдена');
  const shift = findOrOpenShift(db, {
    cashier: sale.cashier_id,
    register: sale.register_id,
    at: sale.created_at,
  });
  const total = Number(sale.total);
  const received = Number(sale.cash_received) || 0;
  const change = Number(sale.change_amount) || 0;
  // Cash that stayed in the drawer, kept between 0 and the total. For a total of 1000 with 1500
  // received and 500 change it is 1000; with 400 received and no change it is 400, which leaves
  // 600 for other payment.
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
    // An upload has the member's data in the first item.
    loyalty: (sale.items[0]?._loyalty ?? null) as SaleLoyalty | null,
    sent: sale,
  });
  // This has to follow bookSale, because the fiscal number is derived from the id of the booked
  // sale and written to its row.
  fiscaliseSale(db, settings, booked, forceFiscalisation);
  return booked.id;
}

/** The till has already paid out the money. So its amounts are booked as they are, and no debt is lowered. */
function bookUploadedRefund(db: DatabaseSync, refund: RefundRecord): number {
  // A refund that was booked before returns its old id, so the till sees it as synced.
  const known = knownRefundId(db, refund);
  if (known) return known;
  // The printed number may be the shop's or the till's own, so both columns are searched. A match
  // by id comes first, then the newest sale. Without a usable id, :id is NULL and only the receipt
  // number can match.
  const found = db
    .prepare(
      `SELECT id FROM sales WHERE id = :id OR receipt_number = :receipt OR local_number = :receipt
       ORDER BY id = :id DESC, id DESC`,
    )
    .get({ id: Number(refund.original_sale_id) || null, receipt: String(refund.original_receipt) });
  // Status 409 keeps `bookEach` from marking the refund as final, so the till goes on repeating it
  // normally until the sale has arrived.
  if (!found) refuse(409, `Чек ${refund.original_receipt} ещё не получен`);
  const sale = readSaleDetails(db, found.id);
  const lines = returnedLines(db, sale, refund.items);
  const cashier = Number(refund.cashier_id);
  const created_at = String(refund.created_at);
  // The cashier's shift that was open at the time of the refund is preferred. Otherwise the
  // register of the original sale decides.
  const shift =
    findOpenShift(db, { cashier }, created_at) ??
    findOrOpenShift(db, { cashier, register: sale.register_id, at: created_at });
  const total = Number(refund.total);
  // If the sale has bank_name_left, the whole total goes to the card part, whatever split the till
  // sent: a refund of 5000 is booked as 0 cash and 5000 card.
  return bookRefund(db, sale, {
    local_id: refund.local_id,
    operation_id: (refund.operation_id as string | undefined) ?? null,
    shift_id: shift.id,
    cashier_id: cashier,
    created_at,
    total,
    service_fee_amount: Number(refund.service_fee_amount) || 0,
    cash_amount: sale.bank_name_left ? 0 : Number(refund.cash_amount) || 0,
    card_amount: sale.bank_name_left ? total : Number(refund.card_amount) || 0,
    from_debt: 0,
    reason: String(refund.reason ?? ''),
    lines,
    sent: refund,
  });
}

function bookUploadedRepayment({ db, body }: TillCall): object {
  const payment = body as UnsyncedDebtPayment;
  // This check must come before changeDebt, or a repeated upload would lower the debt a second
  // time.
  if (db.prepare('SELECT 1 FROM debt_payments WHERE local_id = ?').get(payment.local_id)) {
    return { success: true, duplicate: true };
  }
  const { customer_id, cashier_id, created_at } = payment;
  const amount = Number(payment.amount);
  if (!payment.local_id || !(amount > 0)) refuse(400, 'Неверная сумма погашения');
  // The amount is passed as negative: a repayment of 500 changes the debt by -500. The returned
  // list is stored with the payment as JSON.
  const covered = repayAndListReceipts(db, customer_id, () => changeDebt(db, customer_id, -amount));
  // The upload contains no register, so the shift is found by the cashier. Without an open shift, the
  // repayment belongs to no shift.
  const shift = findOpenShift(db, { cashier: cashier_id }, created_at);
  db.prepare(
    `INSERT INTO debt_payments (local_id, customer_id, shift_id, cashier_id, created_at, amount, payment_method,
       covered) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    payment.local_id,
    customer_id,
    shift?.id ?? null,
    cashier_id,
    created_at,
    amount,
    payment.payment_method,
    JSON.stringify(covered),
  );
  return { success: true };
}

/**
 * SQL cannot bind a table name as a parameter, so it is put into the text, and the type admits
 * just these two names.
 */
function rowExists(db: DatabaseSync, table: 'people' | 'registers', id: unknown): boolean {
  return Boolean(db.prepare(`SELECT 1 FROM ${table} WHERE id = ?`).get(Number(id)));
}

/** Stores lines that were removed from receipts, and price checks. */
const storeItemReports = (kind: string) => (call: TillCall) => {
  // These rows are stored together and not through `bookEach`, so there is no result per row: if
  // storing throws, the till gets no ids at all.
  const rows = call.body.items as UploadedRow[];
  storeReports(call.db, kind, rows);
  return {
    success: true,
    synced_ids: rows.map((row) => row.local_id),
    synced_count: rows.length,
    errors_count: 0,
  };
};

export const uploadRoutes: Routes = routesForTills({
  'POST /api/cashier-app/sync-sales': ({ db, settings, body }) =>
    bookEach(db, body.sales, (sale: UnsyncedSale) => bookUploadedSale(db, settings, sale)),
  'POST /api/cashier-app/sync-refunds': ({ db, body }) =>
    bookEach(db, body.refunds, (refund: RefundRecord) => bookUploadedRefund(db, refund)),
  'POST /api/cashier-app/sync-debt-payment': bookUploadedRepayment,
  'POST /api/cashier-app/sync-admin-authorizations': ({ db, body }) => {
    // This answer names its fields `synced` and `count`, unlike the other reports, which use
    // `synced_ids` and `synced_count`.
    const rows = body.authorizations as AdminAuthLog[];
    storeReports(db, 'admin_authorization', rows);
    return { success: true, synced: rows.map((row) => row.local_id), count: rows.length };
  },
  'POST /api/cashier-app/sync-cancelled-items': storeItemReports('cancelled_item'),
  'POST /api/cashier-app/sync-price-checks': storeItemReports('price_check'),
});
