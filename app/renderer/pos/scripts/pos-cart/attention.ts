import { find } from '../../lib/page.ts';
import { showToast } from '../pos-core/index.ts';
import { openQtyModalForItem } from '../pos-quantity/index.ts';
import { renderCart } from './draw.ts';
import { scrollCartToSelected } from './scroll.ts';

/** A short flash tells the cashier which line has just counted a product. */
export function flashCartRow(index: number): void {
  requestAnimationFrame(() => {
    const row = find('cartItems')?.children[index];
    if (!row) return;
    if (row.classList.contains('flash')) {
      row.classList.remove('flash');
      // The animation starts anew only when the layout has seen the row without it.
      row.getBoundingClientRect();
    }
    row.classList.add('flash');
    row.addEventListener('animationend', () => row.classList.remove('flash'), { once: true });
  });
}

/** Selects the line of a weighed product and asks its weight. */
export function focusWeightRowAndAskWeight(index: number, showHint?: boolean): void {
  selectedIndex = index;
  renderCart();
  scrollCartToSelected();
  if (showHint) {
    flashCartRow(index);
    showToast(`${cart[index]?.name} уже в корзине — измените вес`, 'info');
  }
  openQtyModalForItem(null, index);
}
