import { isDesktop } from '../../lib/context.ts';
import { find } from '../../lib/dom.ts';
import { showToast } from '../pos-core/index.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';
import { keepEarlyScans, refuseEarlyScans, takeEarlyScans } from './early-scans.ts';
import { fixSale } from './fix.ts';
import { sellHere } from './here.ts';
import { sellOnline } from './online.ts';
import { readPayment, refusedGoods } from './payment.ts';

/**
 * From the press of "ОПЛАТА" to a recorded sale: on the shop server, or on this computer under the same operation
 * id. An attempt that records nothing leaves the receipt and the payment window as they are.
 */
export async function completeSale(): Promise<void> {
  if (isProcessingSale || cart.length === 0) return;
  const payment = readPayment();
  const refusal = typeof payment === 'string' ? payment : refusedGoods();
  if (typeof payment === 'string' || refusal) {
    showToast(String(refusal), 'error');
    return;
  }
  isProcessingSale = true;
  const endBusy = showBusy();
  keepEarlyScans();
  try {
    const sale = fixSale(payment);
    const onTill = isDesktop() && (!isOnline || _isLocalShiftMode());
    await (onTill ? sellHere(sale) : sellOnline(sale));
  } catch (error) {
    // Only what happens before the sale leaves the page can end here.
    console.error('[sale]', error);
    showToast('Ошибка', 'error');
  } finally {
    isProcessingSale = false;
    endBusy();
    // Still there only when the receipt was not closed.
    refuseEarlyScans(takeEarlyScans());
  }
}

function showBusy(): () => void {
  const button = find<HTMLButtonElement>('paymentPayBtn');
  if (!button) return () => {};
  const label = [...button.childNodes];
  button.disabled = true;
  button.replaceChildren('Оплата...');
  return () => {
    button.disabled = false;
    button.replaceChildren(...label);
  };
}
