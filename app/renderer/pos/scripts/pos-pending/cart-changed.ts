import { isWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { closePaymentModal } from '../pos-payment/index.ts';

/**
 * Parking or restoring a receipt changes the cart. An open payment window would still show the old amounts,
 * so it is closed.
 */
export function _pendingClosePaymentOnCartChange(reason = 'Корзина изменилась'): void {
  if (!isWindowOpen('paymentModal') || isProcessingSale) return;
  closePaymentModal();
  showToast(`${reason} — проверьте товары и откройте оплату заново`, 'warning', 6000);
}
