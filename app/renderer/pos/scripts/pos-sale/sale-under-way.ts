/** From the press of "ОПЛАТА" until the sale is recorded or refused, its window stays and nothing in it changes. */

import { findById } from '../../lib/dom.ts';
import { isWindowOpen, showWindow } from '../../lib/windows.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { closePaymentModal, endAmountEntry } from '../pos-payment/index.ts';
import { takeEarlyScans, warnOfLostScans } from './early-scans.ts';

let runningSale: Promise<void> | undefined;

/** Settles when the sale has ended, one way or the other; nothing when there is none to wait for. */
export function saleUnderWay(): Promise<void> | undefined {
  return runningSale;
}

/** Holds the till for one attempt to sell. */
export async function runSaleAttempt(attempt: () => Promise<void>): Promise<void> {
  let end = () => {};
  runningSale = new Promise((resolve) => {
    end = resolve;
  });
  isProcessingSale = true;
  endToasts('payment');
  endToasts('label');
  // A sale on debt starts from a window of its own; its receipt must be out of reach all the same.
  const wasOpen = isWindowOpen('paymentModal');
  showWindow('paymentModal');
  const unlockPaymentWindow = lockPaymentWindow();
  try {
    await attempt();
  } catch (error) {
    // Only what happens before the sale leaves the page can end here.
    console.error('[sale]', error);
    showToast('Ошибка', 'error');
  } finally {
    // Still there only when the receipt was not closed.
    warnOfLostScans(takeEarlyScans());
    isProcessingSale = false;
    runningSale = undefined;
    unlockPaymentWindow();
    endAmountEntry();
    if (!wasOpen && isWindowOpen('paymentModal')) closePaymentModal();
    end();
  }
}

function lockPaymentWindow(): () => void {
  const parts = document.querySelectorAll<HTMLElement>('.payment-tabs, .payment-entry, .payment-loyalty');
  const button = findById<HTMLButtonElement>('paymentPayBtn');
  const label = [...(button?.childNodes ?? [])];
  const setLocked = (isBusy: boolean) => {
    for (const part of parts) part.inert = isBusy;
    if (!button) return;
    button.disabled = isBusy;
    button.title = '';
    button.replaceChildren(...(isBusy ? ['Оплата...'] : label));
  };
  setLocked(true);
  return () => setLocked(false);
}
