/** Puts a member on the receipt and removes the member again. A member belongs to this one receipt. */
import type { LoyaltyMember } from '../../../../records/people.ts';
import { amountOrZero } from '../../lib/amounts.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { renderCart, showReceiptTotalToCustomer } from '../pos-cart/index.ts';
import { endToasts, focusSearchInput, showToast } from '../pos-core/index.ts';
import { awaitBeforePayment } from '../pos-search/index.ts';
import { isBlockedMember, loyFmt } from './bonuses.ts';
import { findMemberByCard } from './lookup.ts';
import { _loyRefreshPayment } from './payment.ts';
import { _loyAllocate } from './receipt.ts';
import { forgetServerResult } from './sale.ts';
import { _loyRenderButton, _loyRenderCartRow } from './screen.ts';

/**
 * Called when the cashier looks for a member or chooses one, and when a receipt ends. Answers to earlier
 * requests are then ignored, because they could put the wrong member on the receipt.
 */
export const nextMemberChoice = createLatestTracker();

function setMember(member: LoyaltyMember | null, spend = 0): void {
  endToasts('bonuses');
  loyaltyMember = member;
  _loyAllocate(spend);
  forgetServerResult();
  _loyRenderButton();
  _loyRenderCartRow();
}

/** The member's discount changes all sums, also on the customer's display. */
function redrawSums(): void {
  renderCart();
  // Without goods, the display may show the price of this customer's delivery, which must stay.
  if (cart.length > 0) showReceiptTotalToCustomer();
  _loyRefreshPayment();
}

export function loyaltySelectMember(member?: LoyaltyMember | null): void {
  if (!member) return;
  if (isBlockedMember(member)) {
    const reason = member.blocked_reason ? ` — ${member.blocked_reason}` : '';
    showToast(`${member.name}: карта заблокирована${reason}`, 'warning', 4000);
    return;
  }
  nextMemberChoice();
  setMember(member);
  redrawSums();
  window.closeLoyaltyModal?.();
  const discount =
    amountOrZero(member.discount_percent) > 0 ? `скидка ${loyFmt(member.discount_percent)}%, ` : '';
  showToast(`Клиент: ${member.name} — ${discount}бонусов ${loyFmt(member.balance)}`);
  focusSearchInput();
}

/** The payment waits until the member is found, as it waits for scanned goods. */
export async function loyaltySelectByCode(code: string): Promise<void> {
  const card = String(code ?? '').trim();
  if (!card) return;
  const isLatest = nextMemberChoice();
  await awaitBeforePayment(
    findMemberByCard(card).then(({ member, refusal }) => {
      if (!isLatest() || isProcessingSale) return;
      if (member) loyaltySelectMember(member);
      else showToast(refusal ?? 'Карта клиента не найдена', 'warning');
    }),
  );
}

export function loyaltyReset(): void {
  nextMemberChoice();
  setMember(null);
}

/**
 * Called when the receipt is parked, or the member's delivery is paid. A running search for a card goes on,
 * because it may be the next customer's card.
 */
export function loyaltyDropMember(): void {
  setMember(null);
}

/** Restores the member of a sale that was not finished before the page was loaded again. */
export function loyaltyPutBack(member: LoyaltyMember, spend: number): void {
  setMember(member, spend);
  _loyRefreshPayment();
}

export function clearLoyaltyMember(): void {
  const hadMember = Boolean(loyaltyMember);
  loyaltyReset();
  if (!hadMember) return;
  redrawSums();
  showToast('Клиент снят с чека');
}
