/** Calculates bonuses. One bonus is one tenge. The server calculates by the same rules. */
import type { LoyaltyMember, LoyaltyRules } from '../../../../records/people.ts';
import { amountOrZero } from '../../lib/amounts.ts';
import { formatNumber } from '../../lib/format.ts';
import { roundToHundredths } from '../../lib/money.ts';

/** Added before rounding down, so that 314.99999999 becomes 315 and not 314. */
const ROUNDING_MARGIN = 0.000001;

export const sumOf = (amounts: number[]) => amounts.reduce((sum, amount) => sum + amount, 0);
export const isBlockedMember = ({ status }: LoyaltyMember) => Boolean(status) && status !== 'active';
export const wholeBalance = ({ balance }: LoyaltyMember) =>
  Math.floor(amountOrZero(balance) + ROUNDING_MARGIN);

/** The price of a line after its discounts in percent, but before bonuses. */
export interface NetLine {
  net: number;
  /** The line has a service fee. Bonuses can't pay for such a line, so that they never change the fee. */
  bearsFee: boolean;
}

export const maxBonusesOn = ({ net, bearsFee }: NetLine) => (bearsFee ? 0 : Math.floor(net));

export function maxSpendableBonuses(member: LoyaltyMember, rules: LoyaltyRules, lines: NetLine[]): number {
  if (isBlockedMember(member)) return 0;
  const netTotal = sumOf(lines.map(({ net }) => net));
  const limit = Math.floor(
    (netTotal * amountOrZero(rules.max_bonus_payment_percent)) / 100 + ROUNDING_MARGIN,
  );
  return Math.max(0, Math.min(wholeBalance(member), limit, sumOf(lines.map(maxBonusesOn))));
}

/**
 * Splits whole bonuses among the lines, in proportion to the amount that each line can take (`rooms`). What
 * is left after rounding goes to the lines that can still take most.
 */
export function spread(bonuses: number, rooms: number[]): number[] {
  const totalRoom = sumOf(rooms);
  const spent = Math.max(0, Math.min(Math.floor(bonuses), totalRoom));
  const parts = rooms.map((room) => ({ room, share: spent && Math.floor((spent * room) / totalRoom) }));
  const rest = spent - sumOf(parts.map(({ share }) => share));
  // Rounding has taken less than one tenge from each line, so each line gets back one at most.
  const roomiest = [...parts].sort((a, b) => b.room - b.share - (a.room - a.share));
  for (const part of roomiest.slice(0, rest)) part.share++;
  return parts.map(({ share }) => share);
}

/** Rounded down to hundredths. `paid` does not include the service fee. */
export function earnedBonuses(
  member: LoyaltyMember,
  rules: LoyaltyRules,
  { paid, discount, spent }: { paid: number; discount: number; spent: number },
): number {
  if (isBlockedMember(member) || (discount > 0 && rules.accrue_with_discount === false)) return 0;
  const base = Math.max(0, paid + (rules.accrue_on_bonus_paid ? spent : 0));
  return Math.floor(base * Math.max(0, amountOrZero(member.bonus_percent)) + ROUNDING_MARGIN) / 100;
}

/** For example "1 000", "4,5" or "12,05". */
export function loyFmt(amount: unknown): string {
  const rounded = roundToHundredths(amountOrZero(amount));
  if (Number.isInteger(rounded)) return formatNumber(rounded);
  return formatNumber(rounded, 2).replace(/0$/, '').replace('.', ',');
}
