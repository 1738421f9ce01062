import { showReason } from '../../lib/show-reason.ts';
import { NO_PRICE_HINT } from './draw.ts';
import { flashCartRow } from './flash.ts';
import { scrollCartToSelected } from './scroll.ts';
import { selectItem } from './selection.ts';
import { isUnpricedLine } from './sums.ts';

/** True while "ОПЛАТА" is grey: the cashier has been told why, and sees the line that lacks its price. */
export function refuseUnpayableCart(): boolean {
  if (cart.length === 0) {
    showReason('Чек пуст — сначала добавьте товар');
    return true;
  }
  const unpricedIndex = cart.findIndex(isUnpricedLine);
  if (unpricedIndex < 0) return false;
  showReason(NO_PRICE_HINT);
  selectItem(unpricedIndex);
  scrollCartToSelected();
  flashCartRow(unpricedIndex);
  return true;
}
