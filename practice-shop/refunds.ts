/** Refunds. A sale can be refunded only once, online or by upload. */
import type { DatabaseSync } from 'node:sqlite';
import { roundToHundredths, roundToWholeTenge } from '../app/renderer/pos/lib/money.ts';
import { refuse } from './http.ts';
import { moveStock } from './products.ts';
import type { SaleDetails, SoldLine } from './sale-details.ts';
import { changeDebt } from './sales.ts';

export interface RefundSums {
  total: number;
  service_fee_amount: number;
  /** The money that is taken out of the drawer. */
  cash_amount: number;
  card_amount: number;
  from_debt: number;
}

export interface BookedRefund extends RefundSums {
  id: number;
  sale_id: number;
  shift_id: number;
  cashier_id: number;
  created_at: string;
  reason: string;
  /** The returned lines, as JSON. */
  items: string;
}

interface NewRefund extends RefundSums {
  local_id: string | null;
  operation_id: string | null;
  shift_id: number;
  cashier_id: number;
  created_at: string;
  reason: string;
  lines: SoldLine[];
  sent: object;
}

/**
 * Finds a refund that is already booked. A till that got no answer sends the same refund again, online
 * or by upload.
 */
export function knownRefundId(
  db: DatabaseSync,
  sent: { operation_id?: unknown; local_id?: unknown },
): number | null {
  const known = db
    .prepare('SELECT id FROM refunds WHERE operation_id = ? OR local_id = ?')
    .get(String(sent.operation_id ?? ''), String(sent.local_id ?? ''));
  return known ? Number(known.id) : null;
}

export function refundOfSale(db: DatabaseSync, saleId: number): BookedRefund | undefined {
  return db.prepare('SELECT * FROM refunds WHERE sale_id = ?').get(saleId) as unknown as
    | BookedRefund
    | undefined;
}

/** The returned lines, each with its returned quantity and its part of the price. */
export function returnedLines(db: DatabaseSync, sale: SaleDetails, items: unknown): SoldLine[] {
  if (refundOfSale(db, sale.id)) refuse(400, 'По этому чеку уже оформлен возврат');
  if (!Array.isArray(items) || items.length === 0) refuse(400, 'Не выбраны товары для возврата');
  const remainingLines = new Set(sale.items);
  return items.map((item) => {
    const quantity = Number(item?.quantity);
    // An uploaded refund does not contain the id of the line, only the product, the price and the
    // sold quantity.
    const matchingLines = [...remainingLines].filter((line) =>
      item?.sale_item_id ? line.id === item.sale_item_id : line.product_id === item?.product_id,
    );
    const line =
      matchingLines.find(
        (candidate) => candidate.quantity === item.original_quantity && candidate.price === item.price,
      ) ?? matchingLines[0];
    if (!line) refuse(400, 'Этого товара нет в чеке');
    if (!(quantity > 0) || quantity > line.quantity + 0.0005) {
      refuse(400, `${line.name}: продано ${line.quantity}, вернуть ${quantity} нельзя`);
    }
    remainingLines.delete(line);
    const total =
      quantity === line.quantity ? line.total : roundToWholeTenge((quantity * line.total) / line.quantity);
    return { ...line, quantity, total };
  });
}

/**
 * A refund first cancels the debt that is still open for the sale. The rest goes back in the same way in
 * which the customer paid.
 */
export function refundSums(sale: SaleDetails, lines: SoldLine[], openDebt: number): RefundSums {
  const sumTotals = (some: SoldLine[]) => some.reduce((all, line) => all + line.total, 0);
  const feeBase = sumTotals(lines.filter((line) => line.service_fee));
  const service_fee_amount = Math.min(
    sale.service_fee_amount,
    Math.floor((feeBase * sale.service_fee_percent) / 100),
  );
  const total = sumTotals(lines) + service_fee_amount;
  const from_debt = Math.min(total, openDebt);
  const card_amount = sale.bank_name_left ? total : cardRefundAmount(sale, total);
  return {
    total,
    service_fee_amount,
    from_debt,
    card_amount,
    cash_amount: roundToHundredths(total - from_debt - card_amount),
  };
}

export function cardRefundAmount(
  { payment_method, cash_amount, card_amount }: SaleDetails,
  total: number,
): number {
  if (payment_method !== 'mixed') return payment_method === 'card' ? total : 0;
  const share = Math.min(card_amount, Math.round((total * card_amount) / (cash_amount + card_amount)));
  return Math.max(share, roundToHundredths(total - cash_amount));
}

export function bookRefund(
  db: DatabaseSync,
  sale: SaleDetails,
  { lines, sent, ...refund }: NewRefund,
): number {
  // The cancellation of a delivery has already put its goods back into the stock.
  const areGoodsBack = db
    .prepare(`SELECT 1 FROM delivery_orders WHERE sale_id = ? AND status = 'cancelled'`)
    .get(sale.id);
  for (const line of lines) {
    if (!areGoodsBack) moveStock(db, line, 1);
    db.prepare('UPDATE sale_items SET refunded = ? WHERE id = ?').run(line.quantity, line.id);
  }
  if (refund.from_debt > 0) changeDebt(db, sale.customer_id, -refund.from_debt);
  if (sale.loyalty) reverseBonuses(db, sale, refund.total);
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO refunds (local_id, operation_id, sale_id, shift_id, cashier_id, created_at, total,
         service_fee_amount, cash_amount, card_amount, from_debt, reason, items, sent)
       VALUES (:local_id, :operation_id, :sale_id, :shift_id, :cashier_id, :created_at, :total,
         :service_fee_amount, :cash_amount, :card_amount, :from_debt, :reason, :items, :sent)`,
    )
    .run({ ...refund, sale_id: sale.id, items: JSON.stringify(lines), sent: JSON.stringify(sent) });
  return Number(lastInsertRowid);
}

/**
 * Gives back a part of the spent bonuses and takes away a part of the earned bonuses. This part is the
 * refund's share of the sale.
 */
function reverseBonuses(db: DatabaseSync, sale: SaleDetails, total: number): void {
  const loyalty = JSON.parse(sale.loyalty!);
  const share = sale.total > 0 ? total / sale.total : 1;
  const bonus_returned = roundToHundredths(loyalty.bonus_spent * share);
  const bonus_reversed = roundToHundredths(loyalty.bonus_accrued * share);
  db.prepare('UPDATE loyalty_members SET balance = round(balance + ?, 2) WHERE id = ?').run(
    bonus_returned - bonus_reversed,
    loyalty.member_id,
  );
  const updatedLoyalty = JSON.stringify({ ...loyalty, bonus_returned, bonus_reversed });
  db.prepare('UPDATE sales SET loyalty = ? WHERE id = ?').run(updatedLoyalty, sale.id);
}
