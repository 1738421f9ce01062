/** What the shop's rules change on the sale screen, on either page. */
import { find } from './dom.ts';

export function disableDebtTab(): void {
  const tab = find<HTMLButtonElement>('paymentTabDebt');
  if (!tab) return;
  tab.disabled = true;
  tab.classList.add('payment-tab-disabled');
  tab.title = 'Продажи в долг отключены в настройках';
}

export function enableUniversalProduct(): void {
  const button = find<HTMLButtonElement>('universalProductBtn');
  if (!button) return;
  button.disabled = false;
  button.title = '';
  button.classList.remove('pos-btn-disabled');
}
