import { discountIdOf } from './line.ts';

/**
 * A parked receipt comes back without its discounts and its member. Names what the open receipt would lose:
 * "скидки", "карты клиента", both, or nothing.
 */
export function parkingLossText(): string {
  const isDiscounted =
    cartDiscountPercent > 0 || cart.some((line) => (itemDiscounts[discountIdOf(line)] ?? 0) > 0);
  return [isDiscounted && 'скидки', window.loyaltyMember && 'карты клиента'].filter(Boolean).join(' и ');
}

/** A sentence for questions that offer to park the receipt. Empty if the receipt would lose nothing. */
export function parkingWarning(): string {
  const loss = parkingLossText();
  return loss && ` Отложенный чек вернётся без ${loss}.`;
}
