/**
 * Nothing is sold without a shift. The till shows the reason in place of the receipt, but keeps the goods.
 */

import { makeElement } from '../../../lib/elements.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { _goCashierLogin } from './leave-pos.ts';
import { _scheduleShiftRecheck } from './recheck.ts';

Object.assign(globalThis, { _shiftLockActive: false });

interface LockOptions {
  subtitle?: string;
  /** Shows a button that leads to the cashier's sign-in. */
  login?: boolean;
}

const ASK_ADMIN_TEXT = 'Обратитесь к администратору или дождитесь закрытия текущей смены';

export function lockPOS(
  message: string,
  { subtitle = ASK_ADMIN_TEXT, login = false }: LockOptions = {},
): void {
  _shiftLockActive = true;
  setSellingEnabled(false);
  const button = { type: 'button', className: 'btn btn-main', onclick: _goCashierLogin } as const;
  findById('tillLock')?.remove();
  findById('cartItems')?.after(
    makeElement(
      'div',
      { id: 'tillLock', className: 'cart-lock' },
      makeElement('span', { className: 'cart-lock-sign icon icon-lock' }),
      makeElement('h2', {}, message),
      makeElement('p', {}, subtitle),
      ...(login ? [makeElement('button', button, 'Войти заново')] : []),
    ),
  );
}

export function unlockPOS(): void {
  // If the till was not locked, leave the payment button alone: it depends on the receipt.
  if (!_shiftLockActive) return;
  _shiftLockActive = false;
  findById('tillLock')?.remove();
  setSellingEnabled(true);
  try {
    window.renderCart?.();
  } catch (error) {
    console.warn('Корзина не перерисована:', error);
  }
  focusSearchInput();
}

function setSellingEnabled(enabled: boolean): void {
  const payButton = findById<HTMLButtonElement>('payBtn');
  const search = findById<HTMLInputElement>('searchInput');
  if (payButton) payButton.disabled = !enabled;
  if (search) search.disabled = !enabled;
  // A redraw may enable the button and fill the list again. So the button is inert and the list hidden.
  if (payButton) payButton.inert = !enabled;
  setShown('cartItems', enabled);
  // A scan goes into the search field only while the field is visible.
  const searchBox = search?.closest<HTMLElement>('.pos-search-wrapper');
  if (searchBox) searchBox.hidden = !enabled;
}

/**
 * Returns true if the till must not be locked yet: a check in the background must not interrupt the customer
 * who is being served. The next check tries again.
 */
export function _deferLockWhileSelling(quiet: boolean): boolean {
  if (!quiet || cart.length === 0) return false;
  _scheduleShiftRecheck();
  return true;
}
