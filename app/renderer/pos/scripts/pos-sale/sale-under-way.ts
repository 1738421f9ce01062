/**
 * From the press of "ОПЛАТА" until the sale is recorded or refused, the payment window stays open, and
 * nothing in it can be changed.
 */

import { findById } from '../../lib/dom.ts';
import { isWindowOpen, setWindowOpen } from '../../lib/windows.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { closePaymentModal, endAmountEntry } from '../pos-payment/index.ts';
import { takeEarlyScans, warnOfLostScans } from './early-scans.ts';

let runningSale: Promise<void> | undefined;

/** Settles when the running sale has ended, with or without success. Undefined when no sale is running. */
export function saleUnderWay(): Promise<void> | undefined {
  return runningSale;
}

/** Runs one try to sell. The payment window is locked until it ends. */
export async function runSaleAttempt(attempt: () => Promise<void>): Promise<void> {
  let end = () => {};
  runningSale = new Promise((resolve) => {
    end = resolve;
  });
  isProcessingSale = true;
  endToasts('payment');
  endToasts('label');
  // A sale on debt starts in another window. Then the payment window is opened, too, so that the receipt
  // can't change.
  const wasOpen = isWindowOpen('paymentModal');
  setWindowOpen('paymentModal');
  const unlockPaymentWindow = lockPaymentWindow();
  try {
    await attempt();
  } catch (error) {
    // Only errors from before the sale was sent arrive here.
    console.error('[sale]', error);
    showToast('Ошибка', 'error');
  } finally {
    // `closeReceipt` has already taken the codes after a successful sale. So there are codes only if the
    // receipt is still open.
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
