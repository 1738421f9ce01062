/*
 * Serves the till's refund requests: booking a refund, reading one back for printing, listing
 * those of the cashier's open shift and storing cancelled items as reports. Booking and printing
 * are separate steps. recordRefund works out the lines and sums and returns just an id, then
 * refundData reads the saved row and its sale to build the answer. The shift's list goes through
 * refundData as well, so a refund shows the same sums there as in the print data.
 */
import { roundToHundredths } from '../../app/renderer/pos/lib/money.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { saleDebts } from '../open-debts.ts';
import {
  type BookedRefund,
  bookRefund,
  cardRefundAmount,
  knownRefundId,
  refundSums,
  returnedLines,
} from '../refunds.ts';
import { storeReports } from '../reports.ts';
import { readSaleDetails } from '../sale-details.ts';
import { findOpenShift } from '../shifts.ts';
import { shopDateTime, shopTime } from '../shop-time.ts';
import { requireShift } from './shifts.ts';

/**
 * Needs an open shift at this register and refuses before the sale is read if there is none. The
 * lines must come before the sums, because refundSums works from them. A sale that is not among
 * the customer's open debts counts as 0 of open debt.
 */
function recordRefund(call: CashierCall): number {
  const { db, session, body } = call;
  const shift = requireShift(call);
  const sale = readSaleDetails(db, body.sale_id);
  const lines = returnedLines(db, sale, body.items);
  const debt = saleDebts(db, sale.customer_id).find(({ sale_id }) => sale_id === sale.id);
  return bookRefund(db, sale, {
    ...refundSums(sale, lines, debt?.open ?? 0),
    local_id: null,
    operation_id: body.operation_id ?? null,
    shift_id: shift.id,
    cashier_id: session.cashier_id,
    created_at: new Date().toISOString(),
    reason: String(body.reason ?? ''),
    lines,
    sent: body,
  });
}

/** The data from which the till prints the refund. */
function refundData({ db, settings }: CashierCall, id: number) {
  // The cashier is joined with LEFT JOIN, so a refund whose person is gone is still found, with an
  // empty name. The shift and its register must exist, or the refund reads as not found.
  const refund = db
    .prepare(
      `SELECT refunds.*, people.name AS cashier_name, registers.name AS register_name FROM refunds
       JOIN shifts ON shifts.id = shift_id JOIN registers ON registers.id = register_id
       LEFT JOIN people ON people.id = refunds.cashier_id WHERE refunds.id = ?`,
    )
    .get(id) as unknown as (BookedRefund & { cashier_name: string; register_name: string }) | undefined;
  if (!refund) refuse(404, 'Возврат не найден');
  const sale = readSaleDetails(db, refund.sale_id);
  const { total, from_debt } = refund;
  // If the payment was split between two banks, the paper shows the part of each bank.
  const card_amount = sale.bank_name_left ? cardRefundAmount(sale, total) : refund.card_amount;
  // For refund 42 the number is 800000000042.
  const check_number = String(800_000_000_000 + id);
  const ticket_url = `https://ofd.example/ticket?i=${check_number}&s=${total}`;
  // Cash is what remains after the debt and card parts: of a total of 5000 with 1000 from the debt
  // and 1500 on the card, cash_amount is 2500. A debt sale is shown as refunded in cash.
  return {
    refund_id: id,
    original_receipt: sale.receipt_number,
    created_at: shopDateTime(refund.created_at, settings),
    total,
    items: JSON.parse(refund.items),
    cash_amount: roundToHundredths(total - from_debt - card_amount),
    card_amount,
    refund_method: sale.payment_method === 'debt' ? 'cash' : sale.payment_method,
    from_debt_amount: from_debt,
    refund_to_cash: from_debt > 0 ? refund.cash_amount : 0,
    discount_amount: 0,
    service_fee_amount: refund.service_fee_amount,
    service_fee_name: sale.service_fee_name,
    reason: refund.reason,
    cashier_name: refund.cashier_name,
    register_name: refund.register_name,
    shift_number: refund.shift_id,
    bank_name: sale.bank_name,
    bank_name_left: sale.bank_name_left,
    fiscal: sale.fiscal_number ? { check_number, ticket_url, qr_code: ticket_url } : null,
  };
}

/**
 * Looks the shift up directly, so a cashier without an open shift is not refused: the query then
 * runs with shift id 0.
 */
function refundsOfShift(call: CashierCall): object {
  const { db, settings, session } = call;
  const shift = findOpenShift(db, { cashier: session.cashier_id });
  const rows = db
    .prepare('SELECT id, created_at FROM refunds WHERE shift_id = ? ORDER BY id DESC')
    .all(shift?.id ?? 0);
  const shiftRefunds = rows.map(({ id, created_at }) => {
    const data = refundData(call, Number(id));
    const { total, refund_method, cash_amount, card_amount, bank_name, reason } = data;
    return {
      id,
      created_at: shopTime(String(created_at), settings),
      receipt_number: data.original_receipt,
      from_debt: data.from_debt_amount,
      ...{ total, refund_method, cash_amount, card_amount, bank_name, reason },
    };
  });
  return { success: true, refunds: shiftRefunds };
}

export const refundRoutes: Routes = routesForCashiers({
  'POST /api/pos/refund': (call) => {
    // A request that was already booked gives its known id, and recordRefund is skipped. Both ways
    // end in the same read, so a repeat gets a full answer.
    const data = refundData(call, knownRefundId(call.db, call.body) ?? recordRefund(call));
    return { success: true, refund_id: data.refund_id, total: data.total, refund_data: data };
  },
  'GET /api/pos/refund/:id': (call) => ({
    success: true,
    refund_data: refundData(call, Number(call.params.id) || 0),
  }),
  'GET /api/pos/refunds': refundsOfShift,
  'POST /api/pos/cancel-item': ({ db, session, body }) => {
    // These two come after the body in the object, so the session's values win over the ones sent
    // by the till.
    const { cashier_id, register_id } = session;
    storeReports(db, 'cancelled_item', [{ ...body, cashier_id, register_id }], () => crypto.randomUUID());
    return { success: true };
  },
});
