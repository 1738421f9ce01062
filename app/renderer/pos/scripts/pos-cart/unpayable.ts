import { sayWhy } from '../../lib/say-why.ts';
import { NO_PRICE_HINT } from './draw.ts';
import { flashCartRow } from './flash.ts';
import { scrollCartToSelected } from './scroll.ts';
import { selectItem } from './selection.ts';
import { isProblemLine } from './sums.ts';

/** True while "ОПЛАТА" is grey: the cashier has been told why, and sees the line that lacks its price. */
export function refuseUnpayable(): boolean {
  if (cart.length === 0) {
    sayWhy('Чек пуст — сначала добавьте товар');
    return true;
  }
  const unpriced = cart.findIndex(isProblemLine);
  if (unpriced < 0) return false;
  sayWhy(NO_PRICE_HINT);
  selectItem(unpriced);
  scrollCartToSelected();
  flashCartRow(unpriced);
  return true;
}
