/*
 * Turns found products into a list of buttons, or a single notice when there are none. The marking
 * code travels with each button until the click, so a scan that matched several products is
 * completed by the cashier's choice.
 */
import type { Product } from '../../../../records/product.ts';
import { makeElement } from '../../../lib/elements.ts';
import { tengeNodes } from '../../lib/amounts.ts';
import { findById } from '../../lib/dom.ts';
import type { MarkCode } from '../../lib/mark-code.ts';
import { _addToCartMarkUnreadable, addToCart, addToCartWithMarkCode } from '../pos-cart/index.ts';
import { showPriceCheckResult } from '../pos-pricecheck/index.ts';

/** Shows the list under the search field. A scanned marking code goes to the product that is picked. */
export function showSearchResults(products: Product[], mark: MarkCode | null = null): void {
  const list = findById('searchResults');
  if (!list) return;
  if (products.length > 0) list.replaceChildren(...products.map((product) => resultButton(product, mark)));
  else list.replaceChildren(makeElement('div', { className: 'search-empty' }, 'Ничего не найдено'));
  list.scrollTop = 0;
  list.classList.add('show');
}

function resultButton(product: Product, mark: MarkCode | null): HTMLElement {
  return makeElement(
    'button',
    { type: 'button', className: 'search-result', onclick: () => pickResult(product, mark) },
    makeElement('span', {}, product.name),
    makeElement('span', {}, product.barcode || ''),
    makeElement('span', {}, ...tengeNodes(product.price)),
  );
}

/**
 * `priceCheckMode` is read at the click, so a list drawn earlier follows the mode of that moment,
 * and a price check leaves the mark unused. Otherwise the full code is passed on only if
 * `markSafe` is set; a doubtful code is dropped and just the product is handed over.
 */
function pickResult(product: Product, mark: MarkCode | null): void {
  if (priceCheckMode) showPriceCheckResult(product);
  else if (!mark) addToCart(product);
  else if (mark.markSafe) addToCartWithMarkCode(product, mark.fullCode);
  else _addToCartMarkUnreadable(product);
}
