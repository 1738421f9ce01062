/**
 * The loyalty programme: the member of the open receipt, with the member's discount and bonuses. The member
 * is removed when the receipt is sold or parked, and when its last line is deleted. While the receipt is
 * empty, the button "УДАЛИТЬ" and the payment of this member's delivery also remove the member.
 */
import { _loyRenderButton } from './screen.ts';

Object.assign(globalThis, { loyaltyMember: null, loyaltyBonusSpend: 0 } satisfies Partial<typeof globalThis>);

/** Called at the start of the page, and again when the offline page has read the shop's rules. */
export function initLoyalty(): void {
  _loyRenderButton();
}

export { loyFmt } from './bonuses.ts';
export { isLoyaltyCardCode } from './codes.ts';
export {
  clearLoyaltyMember,
  loyaltyDropMember,
  loyaltyPutBack,
  loyaltyReset,
  loyaltySelectByCode,
  loyaltySelectMember,
} from './member.ts';
export {
  _loyRefreshPayment,
  loyaltyOnPaymentClose,
  loyaltyOnPaymentOpen,
  loyaltySetBonusSpend,
  payLoyaltyAll,
  payLoyaltyReset,
} from './payment.ts';
export {
  getItemBonusAmount,
  getItemLoyaltyDiscountAmount,
  getLoyaltyDiscountPercent,
  getLoyaltySettings,
  isLoyaltyEnabled,
  loyaltyEstimateAccrual,
  loyaltyMaxSpend,
} from './receipt.ts';
export { loyaltyAttach, loyaltyOnSaleResponse, loyaltyReceiptInfo, reloadLoyaltyMember } from './sale.ts';
export { _loyRenderButton, _loyRenderCartRow } from './screen.ts';
export {
  applyLoyaltySpend,
  closeLoyaltySpendModal,
  loySpendNumpad,
  openLoyaltySpendModal,
} from './spend-window.ts';
export { loyShowCreate, loySubmitCreate, onLoyaltyCreateKeydown } from './window/create-member.ts';
export { focusSoon, loyFollowFocus } from './window/fields.ts';
export {
  clearLoyaltySearch,
  loyaltyGoPage,
  loyaltySearch,
  onLoyaltySearchInput,
  onLoyaltySearchKeydown,
} from './window/search.ts';
export { closeLoyaltyModal, loyToggleHints, openLoyaltyModal } from './window/window.ts';

document.addEventListener('DOMContentLoaded', initLoyalty);
