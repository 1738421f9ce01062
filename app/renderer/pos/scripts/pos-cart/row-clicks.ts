import { findById } from '../../lib/dom.ts';
import { openQtyModalForItem } from '../pos-quantity/index.ts';
import { openChangePriceModal } from './change-price-window.ts';
import { selectItem, toggleItem } from './selection.ts';

const rowActions: Record<string, (index: number, event: Event) => void> = {
  tick: (index, event) => toggleItem(event, index),
  price: openChangePriceModal,
  // The script with this function loads later, so it is looked up only when the cashier touches the button.
  discount: (index) => window.openItemDiscountModal?.(index),
  quantity: (index, event) => openQtyModalForItem(event, index),
};

/**
 * One listener for the whole receipt. A touch on an element with `data-do` starts that action. Any other
 * touch selects the row.
 */
export function listenForRowClicks(): void {
  const list = findById('cartItems');
  list?.addEventListener('click', (event) => {
    if (!(event.target instanceof Element)) return;
    const row = event.target.closest('.cart-row');
    if (!row) return;
    const index = [...list.children].indexOf(row);
    const action = event.target.closest<HTMLElement>('[data-do]')?.dataset.do;
    (rowActions[action ?? ''] ?? selectItem)(index, event);
  });
}
