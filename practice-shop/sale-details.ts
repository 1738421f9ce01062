/** Reads a booked sale with all its details, for the history and for its refund. */
import type { DatabaseSync } from 'node:sqlite';
import type { ChosenComponent } from '../app/records/product.ts';
import { refuse } from './http.ts';
import type { BookedSale } from './sales.ts';

/**
 * A line of `sale_items`, with `barcode` and `ntin` from the product. A refund copies such a line
 * and changes only `quantity` and `total`, so `id` still points to the sold line.
 */
export interface SoldLine {
  id: number;
  product_id: number;
  name: string;
  quantity: number;
  price: number;
  total: number;
  discount: number;
  unit: string;
  /**
   * Read from the product as it is now, not as it was at the sale. It is null if the product was
   * deleted since.
   */
  barcode: string | null;
  ntin: string | null;
  is_bundle: boolean;
  service_fee: boolean;
  chosen_components: ChosenComponent[] | null;
}

/**
 * The row as the query returns it. `sent` is still JSON text here, and `readSaleDetails` replaces
 * it with the parsed record.
 */
interface SaleRow extends BookedSale {
  register_id: number;
  payment_method: string;
  discount_amount: number;
  service_fee_amount: number;
  received: number;
  cashier_name: string;
  register_name: string;
  customer_name: string | null;
  sent: string;
}

/**
 * Derived from the function, so a field that is added to or removed from its result also changes
 * the type that the refunds use.
 */
export type SaleDetails = ReturnType<typeof readSaleDetails>;

/**
 * Joins the stored row with values that exist only in the record that the till sent, such as the
 * fee percentage and the bank accounts, and then adds the sold lines.
 */
export function readSaleDetails(db: DatabaseSync, id: unknown) {
  // A sale without a customer must still be found, so `customers` is joined with LEFT JOIN. An id
  // that is not a number is looked up as 0, and so normally ends in the 404 below.
  const row = db
    .prepare(
      `SELECT sales.*, people.name AS cashier_name, registers.name AS register_name, customers.name AS customer_name
       FROM sales JOIN people ON people.id = cashier_id JOIN registers ON registers.id = register_id
       LEFT JOIN customers ON customers.id = customer_id WHERE sales.id = ?`,
    )
    .get(Number(id) || 0) as unknown as SaleRow | undefined;
  if (!row) refuse(404, 'Продажа не найдена');
  const sent = JSON.parse(row.sent) as Record<string, string | number | null | undefined>;
  // Gives null if the sale names no account or if the account no longer exists.
  const bankName = (account: unknown) =>
    (db.prepare('SELECT name FROM bank_accounts WHERE id = ?').get(Number(account) || 0)?.name as string) ??
    null;
  // In a mixed payment, the part on the left of the payment window is cash, or a payment to a second bank.
  const leftPart = row.payment_method === 'mixed' ? Math.min(row.total, row.received - row.change_amount) : 0;
  // Pairs of cash and card. For a mixed sale of 5000 with 3000 received and 500 change, the left
  // part is 2500 and the card part is 2500. With 6000 received and no change, the left part is
  // limited to 5000, so the card part can't become negative.
  const amountsByMethod: Record<string, [number, number]> = {
    cash: [row.total, 0],
    card: [0, row.total],
    mixed: [leftPart, row.total - leftPart],
  };
  // A sale on debt has no entry, so both amounts are 0.
  const [cash_amount, card_amount] = amountsByMethod[row.payment_method] ?? [0, 0];
  // `sent` must come after `...row`, because it overwrites the text with the parsed record. If
  // `bank_name_left` is set, `cash_amount` is really a payment to a second bank, and `refundSums`
  // then gives the whole refund back by card.
  return {
    ...row,
    sent,
    cash_amount,
    card_amount,
    bank_name: bankName(sent.bank_account_id),
    bank_name_left: bankName(sent.bank_account_id_left),
    service_fee_percent: Number(sent.service_fee_percent) || 0,
    service_fee_name: sent.service_fee_name ?? null,
    delivery_cost: Number(sent.delivery_cost) || 0,
    items: linesOfSale(db, row.id),
  };
}

/**
 * The LEFT JOIN keeps lines whose product was deleted. The order by id is the order of booking,
 * and a refund takes the first matching line if no line matches exactly. SQLite has no booleans,
 * so 0 and 1 are converted here.
 */
function linesOfSale(db: DatabaseSync, saleId: number): SoldLine[] {
  return db
    .prepare(
      `SELECT line.id, product_id, line.name, quantity, line.price, total, discount, line.unit, barcode, ntin,
         line.is_bundle, line.service_fee, chosen_components
       FROM sale_items AS line LEFT JOIN products ON products.id = product_id WHERE sale_id = ? ORDER BY line.id`,
    )
    .all(saleId)
    .map((line) => ({
      ...(line as unknown as SoldLine),
      is_bundle: Boolean(line.is_bundle),
      service_fee: Boolean(line.service_fee),
      chosen_components: line.chosen_components ? JSON.parse(String(line.chosen_components)) : null,
    }));
}
