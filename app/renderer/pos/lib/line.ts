/**
 * The arithmetic of a line, whether it is sold, refunded or delivered. Amounts are whole tenge, quantities go to
 * the gram. Nothing here reads the page: the shop's rules come as an argument.
 */
import type { CartLine, StoreSettings } from '../globals.ts';
import { roundAmount, roundToWholeTenge } from './money.ts';

/** 1.5 + 1.5 + 1.5 is 4.5, whatever binary fractions make of it. */
export function roundToThousandths(quantity: number): number {
  return Math.round(quantity * 1000) / 1000;
}

/** Whether receipts go to a fiscal operator: only the chosen one counts, and only while it is on. */
export function hasFiscalOperator({
  ofd_provider,
  webkassa_enabled,
  rekassa_enabled,
}: StoreSettings): boolean {
  if (ofd_provider === 'webkassa') return Boolean(webkassa_enabled);
  return ofd_provider === 'rekassa' && Boolean(rekassa_enabled);
}

/**
 * The sum before discounts. With a fiscal operator it is rounded as the operator does it, or the receipt would be
 * refused; else by the shop's step ("5up", "10down" …). A mode that is not known rounds like "none".
 */
export function lineSum(
  { price, quantity }: { price: number; quantity: number },
  rules: StoreSettings,
): number {
  if (hasFiscalOperator(rules)) return roundToWholeTenge(price * roundToThousandths(quantity));
  const exactSum = price * quantity;
  const [, step, direction] = /^(1|5|10)(up|down)$/.exec(rules.pos_rounding_mode ?? '') ?? [];
  if (!direction) return Math.round(exactSum);
  // 100 × 1.1 is 110.00000000000001, which a step would carry to 120.
  return roundAmount(Math.round(exactSum * 1e6) / 1e6, Number(step), direction);
}

/** A discount's or a fee's share of a sum, rounded down as the shop server does it: the two must agree. */
export function percentOf(sum: number, percent: number): number {
  return sum > 0 && percent > 0 ? Math.floor((sum * percent) / 100) : 0;
}

/** The highest manual discount that the shop allows. */
export function maxDiscountPercent(rules: StoreSettings): number {
  return rules.pos_max_discount_percent || 100;
}

/** Its place in `itemDiscounts`. */
export const discountIdOf = ({ discount_id, product_id }: CartLine) => discount_id ?? product_id;

/** The promotion's percent, 0 without one. */
export function promoPercent(line: { promo?: { percent?: unknown } | null }): number {
  return Math.max(0, Number(line.promo?.percent) || 0);
}

/** A promotion keeps every other discount off its line; the shop's limit counts for manual ones alone. */
export function discountPercent(
  { promo, manual, member }: { promo: number; manual: number; member: number },
  rules: StoreSettings,
): number {
  return Math.min(100, promo || Math.min(manual, maxDiscountPercent(rules)) + member);
}

/** What comes off a sum, the customer's bonuses included; never more than the sum. */
export function discountAmount(sum: number, percent: number, bonus = 0): number {
  return Math.min(Math.max(0, sum), percentOf(sum, percent) + bonus);
}

/** 0 while the shop takes no fee. */
export function serviceFeePercent({ service_fee_enabled, service_fee_percent }: StoreSettings): number {
  return service_fee_enabled ? Math.max(0, Number(service_fee_percent) || 0) : 0;
}

/** Taken once from all lines that bear it, not line by line. `total` is a line's sum after its discount. */
export function serviceFee(lines: { total: number; service_fee?: boolean }[], percent: number): number {
  const sumWithFee = lines.reduce((sum, line) => (line.service_fee === true ? sum + line.total : sum), 0);
  return percentOf(sumWithFee, percent);
}

/** What these lines cost by themselves: with their promotions and the fee, without the open receipt's discounts. */
export function totalWithPromotionsOnly(
  lines: { price: number; quantity: number; promo?: { percent?: unknown } | null; service_fee?: boolean }[],
  rules: StoreSettings,
): number {
  const lineTotals = lines.map((line) => {
    const sum = lineSum(line, rules) || 0;
    const percent = discountPercent({ promo: promoPercent(line), manual: 0, member: 0 }, rules);
    return { total: sum - discountAmount(sum, percent), service_fee: line.service_fee };
  });
  return lineTotals.reduce((sum, { total }) => sum + total, serviceFee(lineTotals, serviceFeePercent(rules)));
}

/** How much of it may be sold in all: without end where the shop does not watch the stock or no figure came. */
export function sellableQuantity(
  { stock_quantity, is_universal }: { stock_quantity?: number | null; is_universal?: unknown },
  rules: StoreSettings,
): number {
  const isStockLimited = rules.pos_block_sale_without_stock === true && !is_universal;
  return (isStockLimited ? stock_quantity : null) ?? Number.POSITIVE_INFINITY;
}

/** Nobody may pay for such a line. A typed price is the cashier's word, and a discount proves that there is one. */
export function lacksPrice(line: { price?: unknown; is_universal?: boolean }, discount: number): boolean {
  const isPositive = (value: unknown) => Number.isFinite(Number(value)) && Number(value) > 0;
  return line.is_universal !== true && !isPositive(line.price) && !isPositive(discount);
}
