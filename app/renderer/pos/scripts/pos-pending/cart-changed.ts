import { showToast } from '../pos-core/index.ts';
import { closeOutdatedPayment } from '../pos-payment/index.ts';

/**
 * Parking or restoring a receipt changes the cart. An open payment window would still show the old amounts,
 * so it is closed.
 */
export function _pendingClosePaymentOnCartChange(): void {
  if (closeOutdatedPayment())
    showToast('Корзина изменилась — проверьте товары и откройте оплату заново', 'warning', 6000);
}
