import { showReason } from '../../lib/show-reason.ts';
import { NO_PRICE_HINT } from './draw.ts';
import { flashCartRow } from './flash.ts';
import { scrollCartToSelected } from './scroll.ts';
import { selectItem } from './selection.ts';
import { isUnpricedLine } from './sums.ts';

/**
 * Returns true if the receipt can't be paid, so that "ОПЛАТА" is grey. Then it also tells the cashier why,
 * and selects the line without a price.
 */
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
