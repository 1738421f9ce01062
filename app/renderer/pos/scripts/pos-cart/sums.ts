/** What every figure of a receipt is made from. Amounts are whole tenge; nothing is kept on a line. */
import type { CartLine } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { calcItemSum } from '../pos-core/index.ts';

/** Whether receipts go to a fiscal operator, which also decides how a line's sum is rounded. */
export function isOfdEnabled(): boolean {
  const { ofd_provider, webkassa_enabled, rekassa_enabled } = shopRules();
  if (ofd_provider === 'webkassa') return Boolean(webkassa_enabled);
  return ofd_provider === 'rekassa' && Boolean(rekassa_enabled);
}

/** The highest manual discount that the shop allows. */
export function maxDiscountPercent(): number {
  return shopRules().pos_max_discount_percent || 100;
}

/** The promotion's percent, 0 without one. A promotion keeps every other discount off its line. */
export function promoPercent(line: Pick<CartLine, 'promo'>): number {
  return Math.max(0, Number(line.promo?.percent) || 0);
}

/** The line's sum before discounts. A line still without a price counts as 0, or the total would be no number. */
export function grossSum(line: CartLine): number {
  return calcItemSum(line) || 0;
}

export function getItemDiscountPercent(line: CartLine): number {
  const promo = promoPercent(line);
  if (promo) return Math.min(promo, 100);
  const manual = (itemDiscounts[line.product_id] || 0) + (cartDiscountPercent || 0);
  const member = window.getLoyaltyDiscountPercent?.(line) || 0;
  return Math.min(100, Math.min(manual, maxDiscountPercent()) + member);
}

/** What comes off the line's sum, the customer's bonuses included; never more than the sum. */
export function getItemDiscountAmount(line: CartLine): number {
  const sum = grossSum(line);
  const percent = getItemDiscountPercent(line);
  const bonus = window.getItemBonusAmount?.(line) || 0;
  return Math.min(Math.max(0, sum), (percent > 0 ? Math.floor((sum * percent) / 100) : 0) + bonus);
}

/** What the customer pays for the line. */
export function lineTotal(line: CartLine): number {
  return grossSum(line) - getItemDiscountAmount(line);
}

export function getServiceFeePercent(): number {
  const { service_fee_enabled, service_fee_percent } = shopRules();
  return service_fee_enabled ? Math.max(0, Number(service_fee_percent) || 0) : 0;
}

export function getServiceFeeName(): string {
  return shopRules().service_fee_name || 'Обслуживание';
}

/** Taken once from all lines that bear it: the shop server computes it the same way, and the two must agree. */
export function getServiceFeeAmount(): number {
  const percent = getServiceFeePercent();
  if (!percent) return 0;
  const base = cart
    .filter((line) => line.service_fee === true)
    .reduce((sum, line) => sum + lineTotal(line), 0);
  return base > 0 ? Math.floor((base * percent) / 100) : 0;
}

export function getCartTotal(): number {
  return cart.reduce((sum, line) => sum + lineTotal(line), getServiceFeeAmount());
}

/** A missing price is zero too; a text that is no number is left to the server. */
export function _isZeroPrice(value: unknown): boolean {
  if (value === undefined || value === null || value === '') return true;
  const price = Number(value);
  return Number.isFinite(price) && price <= 0;
}

/** A line that nobody may pay for before it has a price. What a full discount made free is none. */
export function isProblemLine(line: CartLine): boolean {
  if (line.is_universal === true) return false;
  const positive = (value: unknown) => Number.isFinite(Number(value)) && Number(value) > 0;
  return !positive(line.price) && !positive(getItemDiscountAmount(line));
}
