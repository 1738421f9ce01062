import { setAmount } from '../../../lib/amounts.ts';
import { getRelevantBankAccounts } from '../../../lib/banks.ts';
import { find, setEnabled, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { key, markActive } from '../../../lib/parts.ts';
import { showWindow } from '../../../lib/windows.ts';
import { showReceiptTotal } from '../../pos-cart/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { PAYING, running } from './under-way.ts';

export interface Payment {
  orderId: number;
  total: number;
  method: 'cash' | 'card';
  bankId: number | null;
  openedAt: number;
}

let shown: Payment | undefined;

defineWindow('deliveryPaymentModal', { close: closeDeliveryPaymentModal });

/** A copy: the window may show another order by the time the server answers. */
export const shownPayment = (): Payment | undefined => shown && { ...shown };

export function openDeliveryPayment(orderId: number, total: number): void {
  const bankId = getRelevantBankAccounts()[0]?.id ?? null;
  shown = { orderId, total, method: 'cash', bankId, openedAt: performance.now() };
  drawPayment();
  window.cdShowCartTotal?.(total);
  dropFocus();
  showWindow('deliveryPaymentModal');
}

export function setDeliveryPaymentMethod(method: Payment['method']): void {
  change({ method });
}

/** Nothing when the window has gone on to another order. */
export function correctTotal(orderId: number, total: number): void {
  if (shown?.orderId !== orderId) return;
  change({ total });
  window.cdShowCartTotal?.(total);
}

function change(changes: Partial<Payment>): void {
  if (shown) Object.assign(shown, changes);
  drawPayment();
}

export function drawPayment(): void {
  if (!shown) return;
  const { orderId, total, method, bankId } = shown;
  const accounts = getRelevantBankAccounts();
  setText('deliveryPaymentInfo', `Заказ #${orderId}`);
  setAmount('deliveryPaymentAmount', total);
  markActive('.dlv-method-btn', (button) => button.dataset.method === method);
  setShown('deliveryBankSelectGroup', method === 'card' && splitBankAccountsEnabled && accounts.length > 0);
  find('deliveryBankButtons')?.replaceChildren(
    ...accounts.map(({ id, name }) =>
      key(`choice${id === bankId ? ' active' : ''}`, () => change({ bankId: id }), name),
    ),
  );
  setEnabled('deliveryPaymentSubmitBtn', !running.has(orderId), PAYING);
}

export function closeDeliveryPaymentModal(): void {
  dropFocus();
  showWindow('deliveryPaymentModal', false);
  showReceiptTotal();
  shown = undefined;
}
