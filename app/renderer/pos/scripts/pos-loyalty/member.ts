/** How a member comes onto the receipt and leaves it. He belongs to that one receipt. */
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

/** Every choice and every end of a receipt drops the answers under way: they would meet the next customer. */
export const nextMemberChoice = createLatestTracker();

function setMember(member: LoyaltyMember | null, spend = 0): void {
  endToasts('bonuses');
  loyaltyMember = member;
  _loyAllocate(spend);
  forgetServerResult();
  _loyRenderButton();
  _loyRenderCartRow();
}

/** His percent changes them all, on the customer's display too. */
function redrawSums(): void {
  renderCart();
  // Without goods it may show him what his delivery costs.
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

/** The payment waits for a card as it does for goods. */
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

/** His receipt was parked. The next customer's card may be on its way already, and still counts. */
export function loyaltyDropMember(): void {
  setMember(null);
}

/** The member of a sale that the page before this one left unfinished. */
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
