/**
 * Calculates the lines of sales, refunds and deliveries. Amounts are whole tenge. Weights are exact to the
 * gram. These functions don't read the page: they get the shop's rules as an argument.
 */
import type { CartLine, StoreSettings } from '../globals.ts';
import { roundAmount, roundToWholeTenge } from './money.ts';

/** Removes the errors of binary fractions: 0.1 + 0.2 becomes 0.3. */
export function roundToThousandths(quantity: number): number {
  return Math.round(quantity * 1000) / 1000;
}

/** True if receipts go to a fiscal operator: the shop has chosen one, and it is switched on. */
export function hasFiscalOperator({
  ofd_provider,
  webkassa_enabled,
  rekassa_enabled,
}: StoreSettings): boolean {
  if (ofd_provider === 'webkassa') return Boolean(webkassa_enabled);
  return ofd_provider === 'rekassa' && Boolean(rekassa_enabled);
}

/**
 * The sum before discounts. If the shop has a fiscal operator, it is rounded as the operator does it, because
 * the operator would refuse another sum. Other shops choose a rule, such as "5up" or "10down". An unknown
 * rule counts as "none".
 */
export function lineSum(
  { price, quantity }: { price: number; quantity: number },
  rules: StoreSettings,
): number {
  if (hasFiscalOperator(rules)) return roundToWholeTenge(price * roundToThousandths(quantity));
  const exactSum = price * quantity;
  const [, step, direction] = /^(1|5|10)(up|down)$/.exec(rules.pos_rounding_mode ?? '') ?? [];
  if (!direction) return Math.round(exactSum);
  // 100 × 1.1 is 110.00000000000001 here. Rounded up to a multiple of 10, that would be 120.
  return roundAmount(Math.round(exactSum * 1e6) / 1e6, Number(step), direction);
}

/** The amount of a discount or a fee. Rounded down, as on the server, because both must get the same sum. */
export function percentOf(sum: number, percent: number): number {
  return sum > 0 && percent > 0 ? Math.floor((sum * percent) / 100) : 0;
}

/** The highest manual discount that the shop allows. */
export function maxDiscountPercent(rules: StoreSettings): number {
  return rules.pos_max_discount_percent || 100;
}

/** The line's key in `itemDiscounts`. */
export const discountIdOf = ({ discount_id, product_id }: CartLine) => discount_id ?? product_id;

/** The percent of the line's promotion, or 0 without a promotion. */
export function promoPercent(line: { promo?: { percent?: unknown } | null }): number {
  return Math.max(0, Number(line.promo?.percent) || 0);
}

/** A line with a promotion gets no other discount. The shop's limit applies only to manual discounts. */
export function discountPercent(
  { promo, manual, member }: { promo: number; manual: number; member: number },
  rules: StoreSettings,
): number {
  return Math.min(100, promo || Math.min(manual, maxDiscountPercent(rules)) + member);
}

/** The discount in tenge, together with the member's bonuses. It is never more than the sum. */
export function discountAmount(sum: number, percent: number, bonus = 0): number {
  return Math.min(Math.max(0, sum), percentOf(sum, percent) + bonus);
}

/** 0 if the shop takes no service fee. */
export function serviceFeePercent({ service_fee_enabled, service_fee_percent }: StoreSettings): number {
  return service_fee_enabled ? Math.max(0, Number(service_fee_percent) || 0) : 0;
}

/** A percentage of the sum of all lines with a service fee. `total` is a line's sum after its discount. */
export function serviceFee(lines: { total: number; service_fee?: boolean }[], percent: number): number {
  const sumWithFee = lines.reduce((sum, line) => (line.service_fee === true ? sum + line.total : sum), 0);
  return percentOf(sumWithFee, percent);
}

/** What these lines cost with promotions and the service fee, but without other discounts. */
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

/** How much of a product may be sold. Unlimited if the stock is unknown, or if the shop doesn't check it. */
export function sellableQuantity(
  { stock_quantity, is_universal }: { stock_quantity?: number | null; is_universal?: unknown },
  rules: StoreSettings,
): number {
  const isStockLimited = rules.pos_block_sale_without_stock === true && !is_universal;
  return (isStockLimited ? stock_quantity : null) ?? Number.POSITIVE_INFINITY;
}

/**
 * A line without a price can't be paid. A universal product always has one, because the cashier has typed it.
 * A line with a discount has one, too: without a price there would be no discount.
 */
export function lacksPrice(line: { price?: unknown; is_universal?: boolean }, discount: number): boolean {
  const isPositive = (value: unknown) => Number.isFinite(Number(value)) && Number(value) > 0;
  return line.is_universal !== true && !isPositive(line.price) && !isPositive(discount);
}
