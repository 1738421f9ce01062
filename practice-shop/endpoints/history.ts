/*
 * Shows a till its past sales and debt repayments, and fiscalises a booked sale on request. The
 * list reads both kinds of rows through `rowsOfDayOrShift`, merges them, and sorts and pages them
 * in memory. The detail views start from one stored record and add what is kept elsewhere, such as
 * a refund, an open debt, loyalty data or a later correction. Stored times are turned into the
 * shop's time only while the answer is built, so sorting works on the original values.
 */
import { fiscaliseSale } from '../fiscal.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { saleDebts } from '../open-debts.ts';
import { refundOfSale } from '../refunds.ts';
import { readSaleDetails, type SaleDetails } from '../sale-details.ts';
import { findOpenShift } from '../shifts.ts';
import { shopDateTime, shopDay, shopTime } from '../shop-time.ts';

type Row = Record<string, unknown>;

/** With a `date`, the rows of that day from all registers. Otherwise the rows of the cashier's open shift. */
function rowsOfDayOrShift({ db, settings, session, query }: CashierCall, select: string): Row[] {
  // `select` must end before its WHERE, because the condition is appended here. Its tables must
  // also leave the names `shift_id` and `created_at` unambiguous.
  const day = query.get('date');
  if (!day) {
    const shift = findOpenShift(db, { cashier: session.cashier_id });
    // Without an open shift the query runs with 0, which relies on no shift having that id, and
    // the list comes back empty.
    return db.prepare(`${select} WHERE shift_id = ?`).all(shift?.id ?? 0);
  }
  // The query takes a wider range than the day asked for, because the shop's day can begin before
  // or after the stored one. For the 10th it reads from the start of the 9th to the start of the
  // 12th, and the filter then keeps the rows whose day in the shop is exactly the 10th.
  return db
    .prepare(`${select} WHERE created_at BETWEEN date(:day, '-1 day') AND date(:day, '+2 days')`)
    .all({ day })
    .filter((row) => shopDay(String(row.created_at), settings) === day);
}

/**
 * Finds sales by a part of their number, or by their goods: by a barcode, a weight sticker, or all
 * words of a name.
 */
function saleMatcher({ db }: CashierCall, text: string): (sale: Row) => boolean {
  const words = text.toLowerCase().split(/\s+/);
  // A text of 13 digits that begins with 27 or 29 is also looked up by its first 7 digits, so
  // 2712345006789 finds a product with the barcode 2712345. The full text stays in the list for
  // products that carry the whole code. For other texts both entries are the same.
  const codes = [text, /^2[79]\d{11}$/.test(text) ? text.slice(0, 7) : text];
  // Prepared once and run for each sale that needs it. The LEFT JOIN keeps lines whose product no
  // longer exists, and these can still be found by the name in the sale line.
  const selectGoods = db.prepare(
    'SELECT line.name, barcode FROM sale_items AS line LEFT JOIN products ON products.id = product_id WHERE sale_id = ?',
  );
  // All words must be in the same text, in any order. Two words found in two different lines of a
  // sale do not make a match.
  const hasWords = (name: unknown) =>
    words.every((word) =>
      String(name ?? '')
        .toLowerCase()
        .includes(word),
    );
  // The numbers are compared first, so the goods are read only for sales that these do not match.
  return (sale) =>
    hasWords(sale.receipt_number) ||
    hasWords(sale.local_number) ||
    selectGoods
      .all(Number(sale.id))
      .some(({ name, barcode }) => codes.includes(String(barcode)) || hasWords(name));
}

/**
 * Returns one page, or the rows from `offset`. A till needs `offset` when it shows its own unsent
 * sales first.
 */
function listHistory(call: CashierCall): object {
  const { settings, query } = call;
  const text = query.get('q')?.trim();
  const allSales = rowsOfDayOrShift(
    call,
    `SELECT sales.id, receipt_number, local_number, created_at, people.name AS cashier_name, total,
       discount_amount, service_fee_amount, payment_method, fiscal_number, operation_id,
       EXISTS (SELECT 1 FROM refunds WHERE sale_id = sales.id) AS has_refund
     FROM sales JOIN people ON people.id = cashier_id`,
  );
  const sales = text ? allSales.filter(saleMatcher(call, text)) : allSales;
  // A search leaves repayments out, because it compares receipt numbers and goods, which these
  // rows do not have.
  const repayments = text
    ? []
    : rowsOfDayOrShift(
        call,
        `SELECT 'debt_payment' AS type, debt_payments.id, created_at, amount AS total, payment_method,
           customers.name AS customer_name, cancels IS NOT NULL AS is_cancel, replaces IS NOT NULL AS is_fix,
           EXISTS (SELECT 1 FROM debt_payments AS later WHERE later.cancels = debt_payments.id) AS cancelled
         FROM debt_payments JOIN customers ON customers.id = customer_id`,
      );
  const timeOf = (row: Row) => Date.parse(String(row.created_at));
  // Newest first. Rows with equal times are ordered by id, so that they do not change places
  // between pages.
  const rows = [...sales, ...repayments].sort((a, b) => timeOf(b) - timeOf(a) || Number(b.id) - Number(a.id));
  const size = Math.max(1, Number(query.get('page_size')) || 20);
  const page = Math.max(1, Number(query.get('page')) || 1);
  // An `offset` replaces the page even when it is 0, hence `has` and not a test of the value.
  // Without it, page 3 with a size of 20 starts at row 40.
  const offset = query.has('offset') ? Math.max(0, Number(query.get('offset')) || 0) : (page - 1) * size;
  // `local_number` was read for the search alone and is dropped here. `total_amount` covers the
  // sales of all pages, without the repayments.
  return {
    success: true,
    sales: rows.slice(offset, offset + size).map(({ local_number, ...row }) => ({
      ...row,
      has_refund: Boolean(row.has_refund),
      created_at: shopTime(timeOf(row), settings),
      created_at_ts: timeOf(row),
    })),
    page,
    total_pages: Math.max(1, Math.ceil(rows.length / size)),
    // The till shows `total_count` as the number of receipts. If the till sends an `offset`, it also computes
    // its number of pages from `total_count`. So then repayments count too.
    total_count: query.has('offset') ? rows.length : sales.length,
    total_amount: sales.reduce((sum, sale) => sum + Number(sale.total), 0),
  };
}

function showSale(call: CashierCall): object {
  const { db, settings, params } = call;
  const details = readSaleDetails(db, params.id);
  // These fields are taken out so that the spread below does not send them in their stored form.
  // The id, the change and the shift return under other names, `loyalty` returns parsed, and of
  // `sent` only the fields with `terminal_` in their name are passed on.
  const { id, sent, loyalty, change_amount, shift_id, ...sale } = details;
  // If the sale has a debt of 5000 with 2000 still open, `debt_paid` is 3000. If no debt is found,
  // both debt fields are 0.
  const debt = saleDebts(db, sale.customer_id).find(({ sale_id }) => sale_id === id);
  const saleLoyalty = loyalty && JSON.parse(loyalty);
  const member = db
    .prepare('SELECT name, card_code, discount_percent FROM loyalty_members WHERE id = ?')
    .get(saleLoyalty?.member_id ?? 0);
  // Later spreads win, so loyalty values saved with the sale replace the member's present ones.
  // `fiscaliseSale` is called only for a sale that already has a fiscal number, so looking at any
  // other sale does not start fiscalisation.
  return {
    success: true,
    sale: {
      ...sale,
      sale_id: id,
      created_at: shopDateTime(sale.created_at, settings),
      change: change_amount,
      shift_number: shift_id,
      loyalty: saleLoyalty && { ...member, ...saleLoyalty },
      debt_amount: debt ? sale.total : 0,
      debt_paid: debt ? debt.amount - debt.open : 0,
      ...(sale.fiscal_number && fiscaliseSale(db, settings, details)),
      ...Object.fromEntries(Object.entries(sent).filter(([field]) => field.includes('terminal_'))),
      ...refundFields(call, details),
    },
  };
}

function refundFields({ db, settings }: CashierCall, sale: SaleDetails): object {
  const refund = refundOfSale(db, sale.id);
  if (!refund) return { has_refund: false };
  // The method is derived from the sale: a debt sale is reported as refunded in cash, and any
  // other under its own payment method.
  return {
    has_refund: true,
    refund_id: refund.id,
    refund_date: shopDateTime(refund.created_at, settings),
    refund_amount: refund.total,
    refund_from_debt: refund.from_debt,
    refund_cash_amount: refund.cash_amount,
    refund_card_amount: refund.card_amount,
    refund_method: sale.payment_method === 'debt' ? 'cash' : sale.payment_method,
  };
}

function fiscaliseBookedSale({ db, settings, params }: CashierCall): object {
  const sale = readSaleDetails(db, params.id);
  if (sale.payment_method === 'debt') refuse(400, 'Продажа в долг не фискализируется');
  const { fiscal_number, fiscal, fiscal_error } = fiscaliseSale(db, settings, sale, true) as {
    fiscal_number?: string;
    fiscal?: { qr_code: string };
    fiscal_error?: string;
  };
  // Success is judged by `fiscal`, since the QR code in the answer comes from it. Without it the
  // till gets the reported error, or the general message if there is none.
  if (!fiscal) refuse(409, fiscal_error ?? 'ОФД не подключён');
  return { success: true, fiscal_number, fiscal_qr_url: fiscal.qr_code };
}

/** Tells whether a repayment was cancelled or corrected, and whether it is itself such a correction. */
function correctionFields({ db, settings }: CashierCall, { id, cancels, replaces }: Row): object {
  // `by` becomes part of the SQL text, which is why its type allows just three column names. The
  // value is bound.
  const findRepayment = (by: 'id' | 'cancels' | 'replaces', value: unknown) =>
    db.prepare(`SELECT * FROM debt_payments WHERE ${by} = ?`).get(Number(value));
  // Suppose repayment 7 is cancelled by row 8 and replaced by row 9. For 7, `cancel` is row 8 and
  // `fix` is row 9, so the kind is 'change_method'; without row 9 it would be 'cancel'. For 8 and
  // 9, `original` is row 7. An ordinary repayment looks for id 0.
  const [cancel, fix, original] = [
    findRepayment('cancels', id),
    findRepayment('replaces', id),
    findRepayment('id', cancels ?? replaces),
  ];
  // A repayment can be cancelled once, and a cancellation cannot itself be cancelled. A
  // replacement can.
  return {
    can_cancel: !cancel && !cancels,
    cancelled: Boolean(cancel),
    is_cancel: Boolean(cancels),
    is_fix: Boolean(replaces),
    cancel_info: cancel && {
      kind: fix ? 'change_method' : 'cancel',
      new_method: fix?.payment_method,
      comment: cancel.reason,
    },
    original_info: original && {
      created_at: shopDateTime(String(original.created_at), settings),
      payment_method: original.payment_method,
    },
  };
}

function showRepayment(call: CashierCall): object {
  const { db, settings, session, params } = call;
  // The cashier is joined with LEFT JOIN, so a repayment without one is still shown.
  const row = db
    .prepare(
      `SELECT paid.id, created_at, payment_method, amount AS total_amount, covered, shift_id, cancels, replaces,
         customers.name AS customer_name, current_debt AS customer_current_debt, people.name AS cashier_name
       FROM debt_payments AS paid JOIN customers ON customers.id = customer_id
       LEFT JOIN people ON people.id = cashier_id WHERE paid.id = ?`,
    )
    .get(Number(params.id) || 0);
  if (!row) refuse(404, 'Погашение не найдено');
  // `covered` is JSON text and is sent parsed as `payments`. The two links are left out because
  // `correctionFields` reads them from the full row.
  const { covered, shift_id, cancels, replaces, ...repayment } = row;
  // `is_mine` compares the shift's cashier with the one who is asking. SQLite gives 0 or 1 for
  // such comparisons, so they are made boolean below. A repayment without a shift finds no row,
  // and `shift` stays undefined.
  const shift = db
    .prepare(
      `SELECT shifts.id, closed_at IS NOT NULL AS closed, cashier_id = ? AS is_mine, opened_at,
         people.name AS cashier_name, registers.name AS register_name
       FROM shifts JOIN people ON people.id = cashier_id JOIN registers ON registers.id = register_id
       WHERE shifts.id = ?`,
    )
    .get(session.cashier_id, shift_id ?? 0);
  return {
    success: true,
    debt_payment: {
      ...repayment,
      created_at: shopDateTime(String(row.created_at), settings),
      payments: JSON.parse(String(covered)),
      ...correctionFields(call, row),
      shift: shift && {
        ...shift,
        closed: Boolean(shift.closed),
        is_mine: Boolean(shift.is_mine),
        opened_at: shopDateTime(String(shift.opened_at), settings),
      },
    },
  };
}

export const historyRoutes: Routes = routesForCashiers({
  'GET /api/pos/history': listHistory,
  'GET /api/pos/sale/:id': showSale,
  'POST /api/pos/sale/:id/fiscalize': fiscaliseBookedSale,
  'GET /api/pos/debt-payment/:id': showRepayment,
});
