/** Functions for the markup of a shop's own page. No script calls them. */

import { formatTenge } from '../../lib/amounts.ts';
import { setShown, setText } from '../../lib/dom.ts';
import { getCartTotal } from '../pos-cart/index.ts';
import { typedAmount } from './amounts.ts';
import { _mixedRefill } from './mixed.ts';

/** Shows only the change. */
export function calculateChange(): void {
  const change = Math.max(0, typedAmount('received') - getCartTotal());
  setText('paymentChange', formatTenge(change));
}

export function _autoFillMixedCard(): void {
  _mixedRefill();
}

export function _setMixedAutoHint(show: boolean): void {
  setShown('mixedAutoHint', show);
}
