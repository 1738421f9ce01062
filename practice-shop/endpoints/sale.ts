/*
 * Books sales sent by the till and checks a cart before payment. A sale passes the shift, cart,
 * payment, debt and bonus checks in recordSale, and bookSale runs after all of them, so a refused
 * sale is not booked. bookSaleOnce stands in front and looks for the operation id first, then
 * builds the answer from the booked sale, whether new or known. The precheck shares the cart and
 * bonus checks but does not book.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { Customer, LoyaltyMember } from '../../app/records/people.ts';
import type { SaleItem } from '../../app/records/sale.ts';
import { roundToHundredths } from '../../app/renderer/pos/lib/money.ts';
import { checkCart } from '../cart-check.ts';
import { fiscaliseSale } from '../fiscal.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { DEFAULT_DEBT_LIMIT } from '../open-debts.ts';
import { type BookedSale, bookSale, findSale, nextReceiptNumber, splitPayment } from '../sales.ts';
import type { Settings } from '../settings.ts';
import { requireShift } from './shifts.ts';

/** A repeated request returns the sale that was booked by the first one. */
function bookSaleOnce(call: CashierCall): object {
  const { db, settings, body } = call;
  // A known sale skips recordSale and all its checks, so a repeat still gets its answer if the
  // shift has been closed in the meantime. Fiscalisation is called for a known sale too, and
  // force_ofd is taken from the current request.
  const known = findSale(db, body.operation_id);
  const bookedSale = known ?? recordSale(call);
  const customer = db.prepare('SELECT name FROM customers WHERE id = ?').get(bookedSale.customer_id);
  return {
    success: true,
    sale_id: bookedSale.id,
    receipt_number: bookedSale.receipt_number,
    change: bookedSale.change_amount,
    next_receipt_number: nextReceiptNumber(db),
    ...(known && { duplicate: true }),
    ...(customer && { debt: { customer_name: customer.name } }),
    ...(bookedSale.loyalty && { loyalty: JSON.parse(bookedSale.loyalty) }),
    ...fiscaliseSale(db, settings, bookedSale, Boolean(body.force_ofd)),
  };
}

function recordSale(call: CashierCall): BookedSale {
  const { db, settings, session, body } = call;
  // Without this id a repeated request could not be matched to its sale and might be booked twice.
  if (!body.operation_id) refuse(400, 'Чек без номера операции');
  const shift = requireShift(call);
  const items = body.items as SaleItem[];
  checkCart(call, items);
  // Not calculated anew: the customer has already paid, and the fee may have changed since.
  const service_fee_amount = Number(body.service_fee_amount) || 0;
  // The sum starts from the service fee: lines of 1200 and 800 with a fee of 100 give 2100.
  const total = items.reduce((sum, item) => sum + Number(item.total), service_fee_amount);
  const cashPart = Number(body.cash_amount) || 0;
  // A debt sale counts as fully paid here, so the comparison below can't refuse it; its own check
  // is the debt limit. The comparison is negated so that a NaN total is refused as well.
  const paid = body.payment_method === 'debt' ? total : cashPart + (Number(body.card_amount) || 0);
  // 0.01 ₸ of difference is allowed, because the till treats such amounts as equal.
  if (!(Math.abs(roundToHundredths(paid - total)) <= 0.01))
    refuse(400, `Оплата ${paid} ₸ не сходится с чеком на ${total} ₸`);
  if (body.payment_method === 'debt') checkDebtLimit(db, settings, Number(body.customer_id), total);
  if (body.loyalty?.bonus_spent) checkBonuses(db, settings, body.loyalty, items);
  // Change is counted from the cash part alone. With 5000 received for a cash part of 3200 it is
  // 1800, and when nothing was entered as received it stays 0 instead of going negative.
  const received = Number(body.received) || 0;
  return bookSale(db, settings, {
    operation_id: body.operation_id,
    came_by: 'online',
    shift_id: shift.id,
    register_id: shift.register_id,
    cashier_id: session.cashier_id,
    seller_id: body.seller_id,
    created_at: new Date().toISOString(),
    items,
    payment_method: body.payment_method,
    payments: splitPayment(body, total, cashPart),
    total,
    discount_amount: Number(body.discount_amount) || 0,
    service_fee_amount,
    received,
    change_amount: Math.max(0, roundToHundredths(received - cashPart)),
    customer_id: body.customer_id,
    source_pending_receipt: body.source_pending_receipt,
    source_chain_id: body.source_chain_id,
    loyalty: body.loyalty,
    sent: body,
  });
}

function checkDebtLimit(db: DatabaseSync, settings: Settings, customerId: number, total: number): void {
  if (!settings.debt_sales_enabled) refuse(403, 'Продажи в долг отключены в настройках');
  const customer = db.prepare('SELECT * FROM customers WHERE id = ?').get(customerId) as unknown as
    | Customer
    | undefined;
  if (!customer) refuse(404, 'Клиент не найден');
  if (customer.debt_blocked) refuse(409, `${customer.name}: продажа в долг запрещена`);
  // Only a missing limit falls back to the default. A limit of 0 is kept and stops any sale that
  // would leave the customer owing money.
  const debt_limit = customer.debt_limit ?? DEFAULT_DEBT_LIMIT;
  // Reaching the limit exactly is allowed: with a limit of 50000 and a debt of 45000, a sale of
  // 5000 passes and 5001 is refused.
  if (customer.current_debt + total > debt_limit) {
    refuse(409, `${customer.name}: долг превысит лимит ${debt_limit} ₸`);
  }
}

function checkBonuses(
  db: DatabaseSync,
  { loyalty: rules }: Settings,
  { member_id, bonus_spent }: { member_id: number; bonus_spent: number },
  items: SaleItem[],
): void {
  const member = db.prepare('SELECT * FROM loyalty_members WHERE id = ?').get(member_id) as unknown as
    | LoyaltyMember
    | undefined;
  // The type is spelled out because TypeScript needs an explicit `never` to see that code after a
  // call can't run. That is how `member` counts as found after the first check. Each refusal sends
  // the member along with its code.
  const refuseBonuses: (code: string, error: string) => never = (code, error) =>
    refuse(409, error, { code: `LOYALTY_${code}`, member });
  if (!rules.enabled || !member) refuseBonuses('OFF', 'Бонусы списать нельзя');
  if (member.status !== 'active') refuseBonuses('BLOCKED', 'Карта клиента заблокирована');
  if (bonus_spent > member.balance)
    refuseBonuses('BALANCE', `На карте только ${Math.floor(member.balance)} бонусов`);
  // The bonus discount is added back to each line, so the limit is a share of the price before
  // bonuses. A line of 900 with a discount of 100 counts as 1000, and at 30 percent allows 300
  // instead of 270. The service fee is not part of this base.
  const beforeBonuses = items.reduce(
    (sum, item) => sum + Number(item.total) + (Number(item.bonus_discount) || 0),
    0,
  );
  // The small addition keeps a whole result that floating point left just below, such as
  // 299.9999999, from being rounded down to 299.
  const maxBonuses = Math.floor((beforeBonuses * rules.max_bonus_payment_percent) / 100 + 1e-6);
  if (bonus_spent > maxBonuses) refuseBonuses('LIMIT', `Бонусами можно оплатить не больше ${maxBonuses} ₸`);
}

export const saleRoutes: Routes = routesForCashiers({
  'POST /api/pos/sale': bookSaleOnce,
  'POST /api/pos/sale/precheck': (call) => {
    // The payment amounts and the debt limit are not checked here, so a cart that passes can still
    // be refused when the sale is sent.
    const { db, settings, body } = call;
    checkCart(call, body.items);
    // Here the till sends only the lines. So it puts the member into the first line.
    const loyalty = body.items[0]._loyalty;
    if (loyalty?.bonus_spent) checkBonuses(db, settings, loyalty, body.items);
    return { success: true };
  },
});
