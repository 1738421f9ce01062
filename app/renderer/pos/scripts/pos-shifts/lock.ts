/** Without a shift nothing is sold: the till shows why, and lets the receipt rest behind the notice. */

import { make } from '../../../lib/elements.ts';
import { find, setShown } from '../../lib/dom.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { _goCashierLogin } from './leaving.ts';
import { _scheduleShiftRecheck } from './recheck.ts';

Object.assign(globalThis, { _shiftLockActive: false });

interface LockOptions {
  subtitle?: string;
  /** Offers the way to the cashier's sign-in. */
  login?: boolean;
}

const ASK_SOMEBODY = 'Обратитесь к администратору или дождитесь закрытия текущей смены';

export function lockPOS(message: string, { subtitle = ASK_SOMEBODY, login = false }: LockOptions = {}): void {
  _shiftLockActive = true;
  enableSelling(false);
  const button = { type: 'button', className: 'btn btn-main', onclick: _goCashierLogin } as const;
  find('tillLock')?.remove();
  find('cartItems')?.after(
    make(
      'div',
      { id: 'tillLock', className: 'cart-lock' },
      make('span', { className: 'cart-lock-sign icon icon-lock' }),
      make('h2', {}, message),
      make('p', {}, subtitle),
      ...(login ? [make('button', button, 'Войти заново')] : []),
    ),
  );
}

export function unlockPOS(): void {
  // Without a lock the receipt alone decides whether it can be paid.
  if (!_shiftLockActive) return;
  _shiftLockActive = false;
  find('tillLock')?.remove();
  enableSelling(true);
  try {
    window.renderCart?.();
  } catch (error) {
    console.warn('Корзина не перерисована:', error);
  }
  focusSearchInput();
}

function enableSelling(enabled: boolean): void {
  const pay = find<HTMLButtonElement>('payBtn');
  const search = find<HTMLInputElement>('searchInput');
  if (pay) pay.disabled = !enabled;
  if (search) search.disabled = !enabled;
  // A redraw of the receipt may enable the button again and fill the list: neither can be reached.
  if (pay) pay.inert = !enabled;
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
