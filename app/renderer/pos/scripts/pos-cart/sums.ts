/** Calculates all sums of a receipt, in whole tenge. The lines themselves store no sums. */

import type { CartLine } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import {
  discountAmount,
  discountIdOf,
  discountPercent,
  hasFiscalOperator,
  lacksPrice,
  promoPercent,
  serviceFee,
  serviceFeePercent,
} from '../../lib/line.ts';
import { calcItemSum } from '../pos-core/index.ts';

/** Whether receipts go to a fiscal operator, which also decides how a line's sum is rounded. */
export function isOfdEnabled(): boolean {
  return hasFiscalOperator(shopRules());
}

/**
 * The line's sum before discounts. A line without a price counts as 0, otherwise the total would be `NaN`.
 */
export function grossSum(line: CartLine): number {
  return calcItemSum(line) || 0;
}

/** Pass another `manual` percent to learn what the discount would be with that percent. */
export function getItemDiscountPercent(
  line: CartLine,
  manual = (itemDiscounts[discountIdOf(line)] || 0) + (cartDiscountPercent || 0),
): number {
  const member = window.getLoyaltyDiscountPercent?.(line) || 0;
  return discountPercent({ promo: promoPercent(line), manual, member }, shopRules());
}

/** Includes the customer's bonuses. */
export function getItemDiscountAmount(line: CartLine, manual?: number): number {
  const percent = getItemDiscountPercent(line, manual);
  return discountAmount(grossSum(line), percent, window.getItemBonusAmount?.(line) || 0);
}

/** What the customer pays for the line. */
export function lineTotal(line: CartLine): number {
  return grossSum(line) - getItemDiscountAmount(line);
}

/** Shows the line's sum on the customer display. Call this when a scan or the cashier has changed the sum. */
export function showLineTotalToCustomer(line: CartLine): void {
  window.cdShowItemPrice?.(lineTotal(line));
}

/** Shows the receipt's total on the customer display. Call this after the display has shown another sum. */
export function showReceiptTotalToCustomer(): void {
  // While the last receipt is being parked, its goods are still in the total.
  if (cart.length > 0 && !window.hasParkedAndNewGoods?.()) window.cdShowCartTotal?.(getCartTotal());
  else window.cdClear?.();
}

export function getServiceFeePercent(): number {
  return serviceFeePercent(shopRules());
}

export function getServiceFeeName(): string {
  return shopRules().service_fee_name || 'Обслуживание';
}

export function getServiceFeeAmount(): number {
  const percent = getServiceFeePercent();
  if (!percent) return 0;
  return serviceFee(
    cart.map((line) => ({ total: lineTotal(line), service_fee: line.service_fee })),
    percent,
  );
}

export function getCartTotal(): number {
  return cart.reduce((sum, line) => sum + lineTotal(line), getServiceFeeAmount());
}

/** A missing price counts as zero, too. A text that is not a number doesn't: the server decides about it. */
export function _isZeroPrice(value: unknown): boolean {
  if (value === undefined || value === null || value === '') return true;
  const price = Number(value);
  return Number.isFinite(price) && price <= 0;
}

export function isUnpricedLine(line: CartLine): boolean {
  return lacksPrice(line, getItemDiscountAmount(line));
}
