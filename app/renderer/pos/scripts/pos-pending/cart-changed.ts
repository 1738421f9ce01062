import { isWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { closePaymentModal } from '../pos-payment/index.ts';

/** An answer has changed the cart under the payment window, whose amounts are those of the old one. */
export function _pendingClosePaymentOnCartChange(reason = 'Корзина изменилась'): void {
  if (!isWindowOpen('paymentModal') || isProcessingSale) return;
  closePaymentModal();
  showToast(`${reason} — проверьте товары и откройте оплату заново`, 'warning', 6000);
}
