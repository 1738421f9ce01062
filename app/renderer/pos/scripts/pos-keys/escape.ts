import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { isOpen, openWindows } from '../../lib/windows.ts';
import { focusSearchInput } from '../pos-core/index.ts';

/** These close only by their own buttons: the till would stay locked, or a payment would run unseen. */
const ownButtonsOnly = [
  'shiftReceiptModal',
  'reopenShiftModal',
  'terminalWaitModal',
  'terminalActionModal',
  'terminalConfirmModal',
];

/** Closes everything that Escape may close. */
export function closeAll(): void {
  if (window.paymentStays?.()) return;
  dropFocus();
  window.closeQtyModal?.();
  window.closePaymentModal?.();
  window.closeQuickProductsModal?.();
  // A check of the PIN may be under way; its answer must find the request gone.
  if (isOpen('adminAuthModal')) window.closeAdminAuthModal?.();

  if (find('historyModal')) window.closeHistoryModal?.();
  if (find('pendingModal')) window.closePendingModal?.();
  if (find('refundModal')) window.closeRefundModal?.();
  if (find('extraFunctionsModal')) window.closeExtraFunctionsModal?.();
  if (find('customerSelectModal')) window.closeCustomerSelectModal?.();
  if (find('debtPaymentModal')) window.closeDebtPaymentModal?.();
  if (find('virtualKeyboard')) window.closeVirtualKeyboard?.();
  if (find('changePriceModal')) window.closeChangePriceModal?.();

  for (const open of openWindows()) {
    if (!ownButtonsOnly.includes(open.id)) open.classList.remove('show');
  }
  focusSearchInput();
}
