/** What the member gets on the open receipt: the discount, the bonuses to spend and the bonuses to earn. */
import type { LoyaltyMember, LoyaltyRules } from '../../../../records/people.ts';
import type { CartLine } from '../../globals.ts';
import { amountOrZero } from '../../lib/amounts.ts';
import { shopRules } from '../../lib/context.ts';
import { percentOf, promoPercent } from '../../lib/line.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { getItemDiscountAmount, getItemDiscountPercent } from '../pos-cart/index.ts';
import { calcItemSum } from '../pos-core/index.ts';
import { earnedBonuses, maxBonusesOn, maxSpendableBonuses, type NetLine, spread, sumOf } from './bonuses.ts';

/** The bonuses spent on each line. When a line leaves the receipt, its bonuses leave with it. */
let _loyBonusAlloc = new Map<CartLine, number>();

export function getLoyaltySettings(): LoyaltyRules | null {
  return shopRules().loyalty ?? null;
}

export function isLoyaltyEnabled(): boolean {
  return getLoyaltySettings()?.enabled === true;
}

/** Null if the receipt has no member, or if the loyalty programme is switched off. */
export function activeMember(): LoyaltyMember | null {
  return (isLoyaltyEnabled() && loyaltyMember) || null;
}

export function getLoyaltyDiscountPercent(line: CartLine): number {
  if (promoPercent(line) > 0) return 0;
  return Math.min(100, Math.max(0, amountOrZero(activeMember()?.discount_percent)));
}

const grossOf = (line: CartLine) => calcItemSum(line) || 0;
const _loyPctAmount = (line: CartLine) => percentOf(grossOf(line), getItemDiscountPercent(line));

function _loyNet(line: CartLine): NetLine {
  return { net: Math.max(0, grossOf(line) - _loyPctAmount(line)), bearsFee: line.service_fee === true };
}

export function getItemLoyaltyDiscountAmount(line: CartLine): number {
  return Math.min(_loyPctAmount(line), percentOf(grossOf(line), getLoyaltyDiscountPercent(line)));
}

export const memberDiscount = () => sumOf(cart.map(getItemLoyaltyDiscountAmount));

export function getItemBonusAmount(line: CartLine): number {
  return (activeMember() && _loyBonusAlloc.get(line)) || 0;
}

/** Without the server, two tills could spend the same bonuses. The shop decides whether that is allowed. */
export function isSpendingForbidden(): boolean {
  return (!isOnline || window.isOfflineMode === true) && getLoyaltySettings()?.allow_offline_redeem === false;
}

export function loyaltyMaxSpend(): number {
  const member = activeMember();
  return member && !isSpendingForbidden()
    ? maxSpendableBonuses(member, getLoyaltySettings()!, cart.map(_loyNet))
    : 0;
}

/** Splits the bonuses among the lines, up to the amount that the lines can take. */
export function _loyAllocate(bonuses: number): void {
  const shares = loyaltyMember && bonuses > 0 ? spread(bonuses, cart.map(_loyNet).map(maxBonusesOn)) : [];
  _loyBonusAlloc = new Map(shares.map((share, at) => [cart[at]!, share]));
  loyaltyBonusSpend = sumOf(shares);
}

/** An estimate, because the server calculates the bonuses itself. A sale on debt earns none. */
export function loyaltyEstimateAccrual(): number {
  const member = activeMember();
  // After the payment window has closed, `paymentMethod` still has the previous customer's value.
  if (!member || (paymentMethod === 'debt' && isWindowOpen('paymentModal'))) return 0;
  const paid = sumOf(cart.map((line) => grossOf(line) - getItemDiscountAmount(line)));
  return earnedBonuses(member, getLoyaltySettings()!, {
    paid,
    discount: memberDiscount(),
    spent: loyaltyBonusSpend,
  });
}
