import { find } from '../../lib/dom.ts';

/** While a sale is under way its own end gives the button back. */
export function enablePay(enabled: boolean, whyNot = ''): void {
  const button = find<HTMLButtonElement>('paymentPayBtn');
  if (!button) return;
  button.disabled = !enabled || isProcessingSale;
  button.title = enabled ? '' : whyNot;
}
