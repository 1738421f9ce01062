/** The arithmetic of bonuses. One bonus is one tenge; the shop server works by the same rules. */
import type { LoyaltyMember, LoyaltyRules } from '../../../../records/people.ts';
import { amountOf } from '../../lib/amounts.ts';
import { formatNumber } from '../../lib/format.ts';
import { hundredths } from '../../lib/money.ts';

/** Keeps 314.99999999 from being rounded down to 314. */
const DUST = 0.000001;

export const sumOf = (amounts: number[]) => amounts.reduce((sum, amount) => sum + amount, 0);
export const isBlocked = ({ status }: LoyaltyMember) => Boolean(status) && status !== 'active';
export const wholeBalance = ({ balance }: LoyaltyMember) => Math.floor(amountOf(balance) + DUST);

/** What a line costs after its percents and before bonuses. */
export interface Net {
  net: number;
  /** No bonuses lie on such a line, so the fee never changes with them. */
  bearsFee: boolean;
}

export const roomOf = ({ net, bearsFee }: Net) => (bearsFee ? 0 : Math.floor(net));

export function mostToSpend(member: LoyaltyMember, rules: LoyaltyRules, lines: Net[]): number {
  if (isBlocked(member)) return 0;
  const all = sumOf(lines.map(({ net }) => net));
  const limit = Math.floor((all * amountOf(rules.max_bonus_payment_percent)) / 100 + DUST);
  return Math.max(0, Math.min(wholeBalance(member), limit, sumOf(lines.map(roomOf))));
}

/** Whole shares in proportion to the rooms; what rounding leaves goes to those with most room left. */
export function spread(bonuses: number, rooms: number[]): number[] {
  const all = sumOf(rooms);
  const spent = Math.max(0, Math.min(Math.floor(bonuses), all));
  const parts = rooms.map((room) => ({ room, share: spent && Math.floor((spent * room) / all) }));
  const rest = spent - sumOf(parts.map(({ share }) => share));
  // Each line has lost less than one tenge, so one round is enough.
  const roomiest = [...parts].sort((a, b) => b.room - b.share - (a.room - a.share));
  for (const part of roomiest.slice(0, rest)) part.share++;
  return parts.map(({ share }) => share);
}

/** To the hundredth, rounded down. `paid` is without the service fee. */
export function accrual(
  member: LoyaltyMember,
  rules: LoyaltyRules,
  { paid, discount, spent }: { paid: number; discount: number; spent: number },
): number {
  if (isBlocked(member) || (discount > 0 && rules.accrue_with_discount === false)) return 0;
  const base = Math.max(0, paid + (rules.accrue_on_bonus_paid ? spent : 0));
  return Math.floor(base * Math.max(0, amountOf(member.bonus_percent)) + DUST) / 100;
}

/** 1 000, 4,5 or 12,05. */
export function loyFmt(amount: unknown): string {
  const rounded = hundredths(amountOf(amount));
  if (Number.isInteger(rounded)) return formatNumber(rounded);
  return formatNumber(rounded, 2).replace(/0$/, '').replace('.', ',');
}
