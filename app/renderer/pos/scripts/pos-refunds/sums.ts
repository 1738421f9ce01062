/** Calculates the sums of a refund. The server does so in the same way, and both results must be equal. */
import { amountOrZero } from '../../lib/amounts.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { percentOf, roundToThousandths } from '../../lib/line.ts';
import { roundToHundredths, roundToWholeTenge } from '../../lib/money.ts';
import type { HistoryLine, HistorySale } from '../pos-history/records.ts';

export interface RefundRow {
  product_id: number;
  sale_item_id?: number;
  name: string;
  unit: string;
  /** The quantity that was sold. */
  quantity: number;
  refundQuantity: number;
  price: number;
  /** What the whole line cost. */
  originalTotal: number;
  selected: boolean;
  is_bundle: boolean;
  chosen_components: HistoryLine['chosen_components'];
  service_fee: boolean;
}

/** `left` goes back in cash or through the second bank, `right` goes back to the card. */
export interface RefundSums {
  total: number;
  fee: number;
  left: number;
  right: number;
}

export function refundRow(line: HistoryLine): RefundRow {
  const quantity = amountOrZero(line.quantity);
  const price = amountOrZero(line.price);
  const cost = quantity * price;
  // A total of 0 may mean that the total is missing. But a line can really be free: because of a discount, or
  // because less than 10 ₸ was rounded down.
  const isFree = Number.parseFloat(`${line.total}`) === 0 && (amountOrZero(line.discount) > 0 || cost < 10);
  return {
    product_id: line.product_id,
    sale_item_id: line.id,
    name: line.name || 'Товар',
    unit: line.unit || 'шт.',
    quantity,
    refundQuantity: quantity,
    price,
    originalTotal: isFree ? 0 : amountOrZero(line.total) || roundToWholeTenge(cost),
    selected: false,
    is_bundle: Boolean(line.is_bundle),
    chosen_components: line.chosen_components ?? null,
    service_fee: Boolean(line.service_fee),
  };
}

export const quantityStep = (row: RefundRow) => (isWeightUnit(row.unit) ? 0.1 : 1);
export const minQuantity = (row: RefundRow) => (isWeightUnit(row.unit) ? 0.001 : 1);

/** The possible quantity that is nearest to the typed one. An empty field leaves the quantity as it was. */
export function possibleQuantity(row: RefundRow, typed: unknown): number {
  const wanted = amountOrZero(typed) || row.refundQuantity;
  return roundToThousandths(Math.min(row.quantity, Math.max(minQuantity(row), wanted)));
}

/** Uses what the whole line really cost. Price × quantity would ignore the sale's discounts and rounding. */
export function calcRefundItemSum({ quantity, refundQuantity, originalTotal }: RefundRow): number {
  if (refundQuantity === quantity) return originalTotal;
  return roundToWholeTenge((refundQuantity * originalTotal) / quantity);
}

/** `rows` must be all rows of the sale, not only the chosen ones. */
function calcRefundServiceFee(rows: RefundRow[], sale: HistorySale): number {
  const taken = Math.max(0, amountOrZero(sale.service_fee_amount));
  // The till's copy of a sale may not contain the percent or the lines with a fee. But if everything is
  // returned, the whole fee is returned, too.
  const isWhole = rows.length > 0 && rows.every((row) => row.selected && row.refundQuantity === row.quantity);
  if (isWhole) return taken;
  const base = sumOfRows(rows.filter((row) => row.selected && row.service_fee));
  return Math.min(taken, percentOf(base, amountOrZero(sale.service_fee_percent)));
}

const sumOfRows = (rows: RefundRow[]) => rows.reduce((sum, row) => sum + calcRefundItemSum(row), 0);

export const hasPaymentSplit = (sale: HistorySale) =>
  amountOrZero(sale.cash_amount) + amountOrZero(sale.card_amount) > 0;

/**
 * Splits the refund in the same way and in the same proportion as the payment. No part is larger than the
 * same part of the payment.
 */
export function getRefundSplit(total: number, sale: HistorySale): { left: number; right: number } {
  if (sale.payment_method === 'card') return { left: 0, right: total };
  if (sale.payment_method !== 'mixed' || !hasPaymentSplit(sale)) return { left: total, right: 0 };
  const [cash, card] = [amountOrZero(sale.cash_amount), amountOrZero(sale.card_amount)];
  const share = Math.min(card, Math.round((total * card) / (cash + card)));
  const left = Math.min(cash, roundToHundredths(total - share));
  return { left, right: roundToHundredths(total - left) };
}

export function refundSums(rows: RefundRow[], sale: HistorySale): RefundSums {
  const fee = calcRefundServiceFee(rows, sale);
  const total = sumOfRows(rows.filter((row) => row.selected)) + fee;
  return { total, fee, ...getRefundSplit(total, sale) };
}

export function refundMethodOf({ payment_method: method }: HistorySale): 'cash' | 'card' | 'mixed' {
  return method === 'mixed' || method === 'card' ? method : 'cash';
}

/** All ways in which money goes back, each with its amount. */
export function refundWays(sale: HistorySale, { left, right }: RefundSums): [name: string, amount: number][] {
  const card: [string, number] = [sale.bank_name ? `Карта · ${sale.bank_name}` : 'Карта', right];
  if (sale.payment_method === 'card') return [card];
  if (sale.payment_method !== 'mixed') return [['Наличными', left]];
  return [[sale.bank_name_left ? `Карта · ${sale.bank_name_left}` : 'Наличными', left], card];
}

/**
 * The cash that a booked refund takes from the drawer: without a bank's part, and without what was written
 * off a debt.
 */
export function paidOutInCash(sale: HistorySale): number {
  const [total, fromDebt] = [amountOrZero(sale.refund_amount), amountOrZero(sale.refund_from_debt)];
  if (fromDebt > 0) return Math.max(0, total - fromDebt);
  if (sale.bank_name_left) return 0;
  return sale.refund_method === 'cash' ? total : amountOrZero(sale.refund_cash_amount);
}
