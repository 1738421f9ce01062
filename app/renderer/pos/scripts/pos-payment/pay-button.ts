import { findById } from '../../lib/dom.ts';

/** While a sale is under way its own end gives the button back. */
export function enablePayButton(enabled: boolean, whyNot = ''): void {
  const button = findById<HTMLButtonElement>('paymentPayBtn');
  if (!button) return;
  button.disabled = !enabled || isProcessingSale;
  button.title = enabled ? '' : whyNot;
}
