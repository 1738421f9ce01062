/**
 * Bonuses in the payment window. They can be spent only while it is open, so a chosen number of bonuses never
 * stays on a receipt that changes later.
 */
import type { LoyaltyMember } from '../../../../records/people.ts';
import { amountOrZero } from '../../lib/amounts.ts';
import { findById, setShown, setText, withTengeSign } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber } from '../../lib/format.ts';
import { isWindowOpen, setWindowOpen } from '../../lib/windows.ts';
import { getCartTotal, renderCart, showReceiptTotalToCustomer } from '../pos-cart/index.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import {
  _mixedRefill,
  calculateMixedRemaining,
  renewExactAmount,
  updatePaymentDisplay,
} from '../pos-payment/index.ts';
import { loyFmt, wholeBalance } from './bonuses.ts';
import {
  _loyAllocate,
  activeMember,
  getLoyaltySettings,
  isSpendingForbidden,
  loyaltyMaxSpend,
} from './receipt.ts';
import { estimatedBonusText } from './screen.ts';

export function loyaltySetBonusSpend(value: unknown): void {
  endToasts('bonuses');
  _loyAllocate(Math.min(amountOrZero(value), loyaltyMaxSpend()));
  renderCart();
  // If this happens during a sale, the server has refused the bonuses. The customer has already handed over
  // the old amount, so it stays, and the window shows what is missing.
  if (!isProcessingSale) renewExactAmount();
  _loyRefreshPayment();
}

/** These buttons must not keep the focus. Otherwise Enter, which pays, would press them again. */
export function payLoyaltyAll(): void {
  dropFocus();
  loyaltySetBonusSpend(loyaltyMaxSpend());
}

export function payLoyaltyReset(): void {
  dropFocus();
  loyaltySetBonusSpend(0);
}

export function loyaltyOnPaymentOpen(): void {
  _loyAllocate(0);
  _loyRefreshPayment();
}

export function loyaltyOnPaymentClose(): void {
  setWindowOpen('loyaltySpendModal', false);
  if (loyaltyBonusSpend === 0) return;
  const text = `Списание ${formatNumber(loyaltyBonusSpend)} бонусов снято — при оплате выберите его снова`;
  // The customer still expects to pay with the bonuses. So this notice stays for ten minutes, or until the
  // bonuses are chosen again or the receipt ends.
  if (!isWindowOpen('paymentModal')) showToast(text, 'warning', 600_000, 'bonuses');
  _loyAllocate(0);
  renderCart();
}

export function _loyRefreshPayment(): void {
  const member = activeMember();
  setShown('paymentLoyaltyBlock', member !== null);
  if (member) drawMemberBlock(member);
  if (!isWindowOpen('paymentModal')) return;
  const total = getCartTotal();
  findById('paymentTotal')?.replaceChildren(...withTengeSign(formatNumber(total), ''));
  showReceiptTotalToCustomer();
  if (paymentMethod === 'cash') updatePaymentDisplay();
  if (paymentMethod !== 'mixed') return;
  _mixedRefill();
  calculateMixedRemaining();
}

function drawMemberBlock(member: LoyaltyMember): void {
  const maxSpend = paymentMethod === 'debt' ? 0 : loyaltyMaxSpend();
  const note = spendingNote(member, maxSpend);
  setText('payLoyName', member.name ?? '');
  setText('payLoyBalance', loyFmt(member.balance));
  setText('payLoySpend', formatNumber(loyaltyBonusSpend));
  setText('payLoyAccrue', estimatedBonusText());
  setText('payLoyNote', note);
  setShown('payLoyNote', note !== '');
  setShown('payLoyResetBtn', loyaltyBonusSpend > 0);
  setText('payLoyAllBtn', maxSpend > 0 ? `Все ${formatNumber(maxSpend)}` : 'Все');
  const setButtonEnabled = (id: string, isEnabled: boolean) =>
    Object.assign(findById(id) ?? {}, { disabled: !isEnabled, title: maxSpend > 0 ? '' : note });
  setButtonEnabled('payLoySumBtn', maxSpend > 0);
  setButtonEnabled('payLoyAllBtn', maxSpend > 0 && loyaltyBonusSpend !== maxSpend);
}

function spendingNote(member: LoyaltyMember, maxSpend: number): string {
  if (paymentMethod === 'debt') return 'долг бонусами не платят';
  if (isSpendingForbidden()) return 'без интернета списание выключено';
  if (amountOrZero(member.balance) <= 0) return 'бонусов пока нет';
  if (maxSpend >= wholeBalance(member)) return '';
  return `можно до ${formatNumber(maxSpend)} (${amountOrZero(getLoyaltySettings()?.max_bonus_payment_percent)}% чека)`;
}
