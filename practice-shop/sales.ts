/*
 * Books a sale and carries its effects over to the stock, the customer's debt, the loyalty balance
 * and the parked receipts. `bookSale` settles the bonuses first, because their result is stored in
 * the sale's row, and then inserts that row, whose id the lines and payments need. Its `payments`
 * have the form that `splitPayment` builds from a payment method and a total. Refunds also use
 * `changeDebt`, with a negative amount. No transaction is opened here, so if a step is refused
 * halfway, the earlier writes are undone only if the caller has opened one.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { SaleItem } from '../app/records/sale.ts';
import { roundToHundredths } from '../app/renderer/pos/lib/money.ts';
import { refuse } from './http.ts';
import { removeParkedReceipt } from './parked-receipts.ts';
import { moveStock } from './products.ts';
import type { Settings } from './settings.ts';

/**
 * The amounts of `debt` entries are also added to the customer's debt when the sale is booked.
 */
export interface SalePayment {
  kind: 'cash' | 'card' | 'debt';
  amount: number;
  bank_account_id?: number | null;
}

/** A sale as the shop books it, both online and by upload. */
export interface NewSale {
  /**
   * May still end with "#ofd", because `bookSale` removes it before it stores the id.
   */
  operation_id: string;
  local_number?: string | null;
  came_by: 'online' | 'upload';
  shift_id: number;
  register_id: number;
  cashier_id: number;
  seller_id?: number | null;
  created_at: string;
  items: SaleItem[];
  payment_method: string;
  payments: SalePayment[];
  total: number;
  discount_amount: number;
  service_fee_amount: number;
  received: number;
  change_amount: number;
  customer_id?: number | null;
  /** The number and the chain id of the parked receipt from which this sale was made. */
  source_pending_receipt?: string | null;
  source_chain_id?: string | null;
  loyalty?: SaleLoyalty | null;
  /** The whole record as the till sent it. */
  sent: object;
}

/** The member of a sale, and the bonuses that the member spent. */
export interface SaleLoyalty {
  member_id: number;
  bonus_spent: number;
}

/**
 * The columns that callers may rely on. `loyalty` is the JSON text of the object that
 * `applyBonuses` returned, or null.
 */
export interface BookedSale {
  id: number;
  receipt_number: string;
  shift_id: number;
  created_at: string;
  total: number;
  change_amount: number;
  customer_id: number | null;
  fiscal_number: string | null;
  loyalty: string | null;
}

/** "#ofd" at the end of an id only asks for fiscalisation. With or without it, the sale is the same. */
function operationKey(operationId: unknown): string {
  // "a1#ofd" and "a1" both become "a1". The same text elsewhere in the id is kept.
  return String(operationId ?? '').replace(/#ofd$/, '');
}

/**
 * Uses the same key as the insert in `bookSale`, so a sale is found whether or not the id that is
 * asked for has the ending.
 */
export function findSale(db: DatabaseSync, operationId: unknown): BookedSale | null {
  const sale = db.prepare('SELECT * FROM sales WHERE operation_id = ?').get(operationKey(operationId));
  return (sale as unknown as BookedSale | undefined) ?? null;
}

/**
 * Must run before the new sale is inserted. SQLite gives the new row the highest id plus one, so
 * the number is always 10000 plus the id of the sale: the first sale gets 10001, and after id 41
 * comes 10042.
 */
export function nextReceiptNumber(db: DatabaseSync): string {
  const { last } = db.prepare('SELECT coalesce(max(id), 0) AS last FROM sales').get() as { last: number };
  return String(10_001 + last);
}

/**
 * Check with `findSale` first whether the sale is already booked. `operation_id` is unique, so the
 * insert throws for a repeated sale, and by then the bonuses have already been applied.
 */
export function bookSale(db: DatabaseSync, settings: Settings, sale: NewSale): BookedSale {
  const loyalty = sale.loyalty ? applyBonuses(db, settings, sale, sale.loyalty) : null;
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO sales (operation_id, receipt_number, local_number, came_by, shift_id, register_id, cashier_id,
         seller_id, created_at, payment_method, total, discount_amount, service_fee_amount, received,
         change_amount, customer_id, source_chain_id, loyalty, sent)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      operationKey(sale.operation_id),
      nextReceiptNumber(db),
      sale.local_number ?? null,
      sale.came_by,
      sale.shift_id,
      sale.register_id,
      sale.cashier_id,
      sale.seller_id ?? null,
      sale.created_at,
      sale.payment_method,
      sale.total,
      sale.discount_amount,
      sale.service_fee_amount,
      sale.received,
      sale.change_amount,
      sale.customer_id ?? null,
      sale.source_chain_id ?? null,
      loyalty && JSON.stringify(loyalty),
      JSON.stringify(sale.sent),
    );
  // The driver's type also allows a bigint here, so the id is converted before it is used as a
  // number.
  const id = Number(lastInsertRowid);
  for (const item of sale.items) bookSaleItem(db, id, item);
  const insertPayment = db.prepare(
    'INSERT INTO sale_payments (sale_id, kind, amount, bank_account_id) VALUES (?, ?, ?, ?)',
  );
  for (const { kind, amount, bank_account_id } of sale.payments) {
    // A part of 0 is not stored, for example the card part of a mixed payment that was fully
    // covered by the first part.
    if (amount) insertPayment.run(id, kind, amount, bank_account_id ?? null);
    // This runs even for an amount of 0, so a sale on debt without a known customer is always
    // refused.
    if (kind === 'debt') changeDebt(db, sale.customer_id, amount);
  }
  if (sale.source_pending_receipt) removeParkedReceipt(db, { number: sale.source_pending_receipt }, 'sale');
  // Read again to include the id and the receipt number that were given during the booking. The
  // row was inserted under the same key, so it must be there.
  return findSale(db, sale.operation_id)!;
}

/**
 * Copies the name, unit and flags into the line, so a later change or deletion of the product does
 * not alter the sale.
 */
function bookSaleItem(db: DatabaseSync, saleId: number, item: SaleItem): void {
  const product = db
    .prepare('SELECT name, unit, is_bundle, service_fee FROM products WHERE id = ?')
    .get(item.product_id);
  // The till's value comes first, then the product's, then a default. Only null and undefined fall
  // through: a `service_fee` of false from the till stays 0 even if the product has the fee, and a
  // total of 0 is kept. Without a total, 3 pieces at 250 give 750.
  db.prepare(
    `INSERT INTO sale_items (sale_id, product_id, name, quantity, price, unit, total, discount, mark_code,
       is_bundle, service_fee, chosen_components) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    saleId,
    item.product_id,
    item.name ?? String(product?.name ?? ''),
    item.quantity,
    item.price,
    item.unit ?? String(product?.unit ?? 'шт.'),
    item.total ?? item.price * item.quantity,
    item.discount ?? 0,
    item.mark_code ?? null,
    Number(product?.is_bundle ?? 0),
    Number(item.service_fee ?? product?.service_fee ?? 0),
    item.chosen_components ? JSON.stringify(item.chosen_components) : null,
  );
  // The last argument is the direction: -1 for goods that leave, while a refund passes 1.
  moveStock(db, item, -1);
}

/** Changes a customer's debt. A repayment has a negative amount. */
export function changeDebt(db: DatabaseSync, customerId: number | null | undefined, amount: number): void {
  // The sum is calculated in SQL from the stored debt and rounded, so small floating-point errors
  // don't pile up over many sales. A missing customer becomes NULL, which matches no row.
  const update = db
    .prepare('UPDATE customers SET current_debt = round(current_debt + ?, 2) WHERE id = ?')
    .run(amount, customerId ?? null);
  // No changed row means that the customer is unknown or was not given.
  if (!update.changes) refuse(404, 'Клиент не найден');
}

/** Takes the spent bonuses from the member, and adds the bonuses that the sale earns. */
function applyBonuses(
  db: DatabaseSync,
  { loyalty: rules }: Settings,
  sale: NewSale,
  loyalty: SaleLoyalty,
): object | null {
  const member = db.prepare('SELECT * FROM loyalty_members WHERE id = ?').get(loyalty.member_id);
  // With an unknown member the sale is still booked, but without loyalty data, so its refund won't
  // touch any bonuses either.
  if (!member) return null;
  // A missing field or one that is not a number counts as 0.
  const sumField = (field: string) => sale.items.reduce((all, item) => all + (Number(item[field]) || 0), 0);
  const discount = sumField('loyalty_discount');
  const spent = Number(loyalty.bonus_spent) || 0;
  // This stops only the earning; spent bonuses are still taken. The discount rule must be exactly
  // false, so a shop without this setting lets discounted sales earn.
  const earnsNothing =
    member.status !== 'active' ||
    sale.payment_method === 'debt' ||
    (discount > 0 && rules.accrue_with_discount === false);
  const base = sumField('total') + (rules.accrue_on_bonus_paid ? spent : 0);
  // Base times percent is already in hundredths, so it is rounded down and then divided by 100:
  // 1250.5 at 1.5 percent gives 1875.75, then 1875, then 18.75. The tiny addition helps products
  // that land just below a whole number, as 4.35 * 100 gives 434.99999999999994 and would
  // otherwise lose a hundredth.
  const accrued = earnsNothing ? 0 : Math.floor(base * Number(member.bonus_percent) + 1e-6) / 100;
  // A balance of 500 with 200 spent and 18.75 earned becomes 318.75.
  const balance = roundToHundredths(Number(member.balance) - spent + accrued);
  db.prepare('UPDATE loyalty_members SET balance = ? WHERE id = ?').run(balance, loyalty.member_id);
  // Stored as JSON with the sale. `reverseBonuses` reads `member_id`, `bonus_spent` and
  // `bonus_accrued` from it when the sale is refunded, so these names must stay the same.
  return {
    member_id: loyalty.member_id,
    balance,
    bonus_spent: spent,
    bonus_accrued: accrued,
    discount_amount: discount,
  };
}

/**
 * Returns the payments of a sale. In a mixed payment, the first part is cash, or a card payment if it went to
 * a second bank.
 */
export function splitPayment(
  sale: { payment_method?: unknown; bank_account_id?: number | null; bank_account_id_left?: number | null },
  total: number,
  cashPart: number,
): SalePayment[] {
  const card = { kind: 'card', bank_account_id: sale.bank_account_id ?? null } as const;
  const firstPart = sale.bank_account_id_left
    ? ({ kind: 'card', bank_account_id: sale.bank_account_id_left } as const)
    : ({ kind: 'cash' } as const);
  // `cashPart` matters only for a mixed payment. The other methods put the whole total into one
  // entry.
  switch (sale.payment_method) {
    case 'cash':
      return [{ kind: 'cash', amount: total }];
    case 'card':
      return [{ ...card, amount: total }];
    case 'mixed':
      // The second part is whatever the first leaves open, so the two add up to the total: 5000
      // with a first part of 2000 leaves 3000 for the card.
      return [
        { ...firstPart, amount: cashPart },
        { ...card, amount: roundToHundredths(total - cashPart) },
      ];
    case 'debt':
      return [{ kind: 'debt', amount: total }];
    default:
      // An unknown method must stop the booking, because there is no payment list that could stand
      // for it.
      return refuse(400, 'Неизвестный способ оплаты');
  }
}
