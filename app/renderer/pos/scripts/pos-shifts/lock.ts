/** Without a shift nothing is sold: the till shows why, and lets the receipt rest behind the notice. */

import { makeElement } from '../../../lib/elements.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { _goCashierLogin } from './leave-pos.ts';
import { _scheduleShiftRecheck } from './recheck.ts';

Object.assign(globalThis, { _shiftLockActive: false });

interface LockOptions {
  subtitle?: string;
  /** Offers the way to the cashier's sign-in. */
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
  // Without a lock the receipt alone decides whether it can be paid.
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
  // A redraw of the receipt may enable the button again and fill the list: neither can be reached.
  if (payButton) payButton.inert = !enabled;
  setShown('cartItems', enabled);
  // A scan goes only into a search that can be seen.
  const searchBox = search?.closest<HTMLElement>('.pos-search-wrapper');
  if (searchBox) searchBox.hidden = !enabled;
}

/** A background check must not throw out the customer who is being served: the next one asks again. */
export function _deferLockWhileSelling(quiet: boolean): boolean {
  if (!quiet || cart.length === 0) return false;
  _scheduleShiftRecheck();
  return true;
}
