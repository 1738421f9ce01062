/** Bonuses spent in unsent sales. The server's balance still includes them, so they are subtracted here. */
import type { LoyaltyMember } from '../../../../records/people.ts';
import { type OfflineSale, spentBonuses } from '../../../../records/sale.ts';
import { amountOrZero } from '../../lib/amounts.ts';
import { roundToHundredths } from '../../lib/money.ts';
import { sumOf } from './bonuses.ts';

let unsentSpends: ReturnType<typeof spentBonuses>[] = [];

/**
 * Call this before asking the server for a balance. In the other order, a sale that is uploaded in between
 * would be missing both here and in the balance.
 */
export async function reloadUnsentSpends(): Promise<void> {
  const unsent = await window.DesktopBridge?.getUnsyncedSales?.().catch(() => undefined);
  unsentSpends = ((unsent?.sales ?? []) as unknown as OfflineSale[]).map(spentBonuses);
}

export function withoutUnsentSpends(member: LoyaltyMember): LoyaltyMember {
  const spent = sumOf(
    unsentSpends.map(({ member_id, bonus_spent }) => (member_id === member.id ? bonus_spent : 0)),
  );
  return spent > 0 ? { ...member, balance: roundToHundredths(amountOrZero(member.balance) - spent) } : member;
}
