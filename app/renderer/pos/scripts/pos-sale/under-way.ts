/** From the press of "ОПЛАТА" until the sale is recorded or refused, its window stays and nothing in it changes. */

import { find } from '../../lib/dom.ts';
import { isOpen, showWindow } from '../../lib/windows.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { closePaymentModal, leaveAmounts } from '../pos-payment/index.ts';
import { refuseEarlyScans, takeEarlyScans } from './early-scans.ts';

let running: Promise<void> | undefined;

/** Settles when the sale has ended, one way or the other; nothing when there is none to wait for. */
export function saleUnderWay(): Promise<void> | undefined {
  return running;
}

/** Holds the till for one attempt to sell. */
export async function whileSelling(attempt: () => Promise<void>): Promise<void> {
  let end = () => {};
  running = new Promise((resolve) => {
    end = resolve;
  });
  isProcessingSale = true;
  endToasts('payment');
  endToasts('label');
  // A sale on debt starts from a window of its own; its receipt must be out of reach all the same.
  const wasOpen = isOpen('paymentModal');
  showWindow('paymentModal');
  const endBusy = showBusy();
  try {
    await attempt();
  } catch (error) {
    // Only what happens before the sale leaves the page can end here.
    console.error('[sale]', error);
    showToast('Ошибка', 'error');
  } finally {
    // Still there only when the receipt was not closed.
    refuseEarlyScans(takeEarlyScans());
    isProcessingSale = false;
    running = undefined;
    endBusy();
    leaveAmounts();
    if (!wasOpen && isOpen('paymentModal')) closePaymentModal();
    end();
  }
}

function showBusy(): () => void {
  const parts = document.querySelectorAll<HTMLElement>('.payment-tabs, .payment-entry, .payment-loyalty');
  const button = find<HTMLButtonElement>('paymentPayBtn');
  const label = [...(button?.childNodes ?? [])];
  const show = (isBusy: boolean) => {
    for (const part of parts) part.inert = isBusy;
    if (!button) return;
    button.disabled = isBusy;
    button.title = '';
    button.replaceChildren(...(isBusy ? ['Оплата...'] : label));
  };
  show(true);
  return () => show(false);
}
