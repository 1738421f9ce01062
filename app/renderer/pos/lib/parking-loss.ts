import { discountIdOf } from './line.ts';

/** What the open receipt would lose if it were parked now: "скидки", "карты клиента" or both. Mostly nothing. */
export function parkingLoss(): string {
  const isDiscounted =
    cartDiscountPercent > 0 || cart.some((line) => (itemDiscounts[discountIdOf(line)] ?? 0) > 0);
  return [isDiscounted && 'скидки', window.loyaltyMember && 'карты клиента'].filter(Boolean).join(' и ');
}

/** For a question that offers to park it. */
export function parkingWarning(): string {
  const loss = parkingLoss();
  return loss && ` Отложенный чек вернётся без ${loss}.`;
}
