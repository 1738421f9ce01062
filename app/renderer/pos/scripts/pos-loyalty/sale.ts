/** The member in a sale: what the server gets, what it answers, and what is printed on the receipt. */
import type { LoyaltyMember } from '../../../../records/people.ts';
import { isRecord } from '../../../../records/result.ts';
import type { SaleItem } from '../../../../records/sale.ts';
import { amountOrZero } from '../../lib/amounts.ts';
import { roundToHundredths } from '../../lib/money.ts';
import type { SaleAnswer } from '../pos-sale/records.ts';
import { findMemberPage } from './lookup.ts';
import { loyaltySetBonusSpend } from './payment.ts';
import {
  _loyAllocate,
  activeMember,
  getItemBonusAmount,
  getItemLoyaltyDiscountAmount,
  loyaltyEstimateAccrual,
  memberDiscount,
} from './receipt.ts';
import { _loyRenderButton } from './screen.ts';
import { withoutUnsentSpends } from './unsent-spends.ts';

let _loyServerResult: Record<string, unknown> | null = null;

export function forgetServerResult(): void {
  _loyServerResult = null;
}

/** Writes the member, the discount and the bonuses into a sale. A second call changes nothing. */
export function loyaltyAttach(sale: { items: SaleItem[]; loyalty?: unknown }): void {
  const member = activeMember();
  if (!sale?.items || sale.loyalty || !member) return;
  _loyAllocate(loyaltyBonusSpend);
  for (const [at, item] of sale.items.entries()) {
    const line = cart[at];
    if (!line || (item.product_id && item.product_id !== line.product_id)) continue;
    item.loyalty_discount = getItemLoyaltyDiscountAmount(line);
    item.bonus_discount = getItemBonusAmount(line);
  }
  sale.loyalty = {
    member_id: member.id,
    card_code: member.card_code || null,
    name: member.name || '',
    bonus_spent: loyaltyBonusSpend,
    bonus_accrued: loyaltyEstimateAccrual(),
    discount_percent: amountOrZero(member.discount_percent),
    balance_before: amountOrZero(member.balance),
  };
  // An upload and the check before a card payment send only the lines. So the first line has the member, too.
  if (sale.items[0]) sale.items[0]._loyalty = sale.loyalty;
}

export function loyaltyOnSaleResponse(answer?: SaleAnswer): void {
  if (!answer || !loyaltyMember) return;
  if (answer.success && isRecord(answer.loyalty)) {
    _loyServerResult = answer.loyalty;
    const { member_id, balance } = answer.loyalty;
    if (!member_id || balance == null) return;
    const noted = window.DesktopBridge?.setLoyaltyMemberBalanceOffline?.(Number(member_id), Number(balance));
    noted?.catch((error) => console.warn('[loyalty] the balance is not noted:', error));
  } else if (!answer.success && answer.code?.startsWith('LOYALTY') && isRecord(answer.member)) {
    // The payment window stays open and shows how many bonuses can really be spent.
    applyUpdatedMember(withoutUnsentSpends(answer.member as LoyaltyMember));
  }
}

function applyUpdatedMember(member: LoyaltyMember): void {
  loyaltyMember = member;
  _loyRenderButton();
  loyaltySetBonusSpend(loyaltyBonusSpend);
}

/**
 * Called after a refund that has changed somebody's bonuses. It may be the member of the open receipt, who is
 * exchanging goods.
 */
export async function reloadLoyaltyMember(): Promise<void> {
  const member = loyaltyMember;
  const found = member && (await findMemberPage(member.card_code || member.phone || member.name, 1));
  const updatedMember = found?.members?.find(({ id }) => id === member?.id);
  if (updatedMember && loyaltyMember === member && !isProcessingSale) applyUpdatedMember(updatedMember);
}

/** The member's part of the printed receipt, with the server's figures if there are any. */
export function loyaltyReceiptInfo(): object | null {
  const member = activeMember();
  if (!member) return null;
  const figures = _loyServerResult ?? {
    discount_amount: memberDiscount(),
    bonus_spent: loyaltyBonusSpend,
    bonus_accrued: loyaltyEstimateAccrual(),
  };
  const [bonus_spent, bonus_accrued] = [
    amountOrZero(figures.bonus_spent),
    amountOrZero(figures.bonus_accrued),
  ];
  const serverBalance = Number(figures.balance ?? Number.NaN);
  return {
    name: member.name || '',
    card_code: member.card_code || '',
    discount_percent: amountOrZero(member.discount_percent),
    discount_amount: amountOrZero(figures.discount_amount),
    bonus_spent,
    bonus_accrued,
    balance: roundToHundredths(
      Number.isNaN(serverBalance)
        ? amountOrZero(member.balance) - bonus_spent + bonus_accrued
        : serverBalance,
    ),
    estimated: _loyServerResult === null,
  };
}
