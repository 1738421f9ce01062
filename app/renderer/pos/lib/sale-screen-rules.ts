/** Changes of the sale screen that the shop's rules ask for, on the online and on the offline page. */
import { findById } from './dom.ts';

export function disableDebtTab(): void {
  const tab = findById<HTMLButtonElement>('paymentTabDebt');
  if (!tab) return;
  tab.disabled = true;
  tab.classList.add('payment-tab-disabled');
  tab.title = 'Продажи в долг отключены в настройках';
}

export function enableUniversalProductButton(): void {
  const button = findById<HTMLButtonElement>('universalProductBtn');
  if (!button) return;
  button.disabled = false;
  button.title = '';
  button.classList.remove('pos-btn-disabled');
}
