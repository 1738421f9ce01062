import { findById } from '../../lib/dom.ts';

/** During a sale the button stays off. The end of the sale turns it on again. */
export function setPayButtonEnabled(enabled: boolean, whyNot = ''): void {
  const button = findById<HTMLButtonElement>('paymentPayBtn');
  if (!button) return;
  button.disabled = !enabled || isProcessingSale;
  button.title = enabled ? '' : whyNot;
}
