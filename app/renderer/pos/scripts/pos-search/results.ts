import type { Product } from '../../../../records/product.ts';
import { make } from '../../../lib/elements.ts';
import { tengeNodes } from '../../lib/amounts.ts';
import { find } from '../../lib/dom.ts';
import type { MarkCode } from '../../lib/mark-code.ts';
import { _addToCartMarkUnreadable, addToCart, addToCartWithMarkCode } from '../pos-cart/index.ts';
import { showPriceCheckResult } from '../pos-pricecheck/index.ts';

/** The list under the search field. With a marking code, the picked product takes it into the receipt. */
export function showResults(products: Product[], mark: MarkCode | null = null): void {
  const list = find('searchResults');
  if (!list) return;
  if (products.length > 0) list.replaceChildren(...products.map((product) => result(product, mark)));
  else list.replaceChildren(make('div', { className: 'search-empty' }, 'Ничего не найдено'));
  list.scrollTop = 0;
  list.classList.add('show');
}

function result(product: Product, mark: MarkCode | null): HTMLElement {
  return make(
    'button',
    { type: 'button', className: 'search-result', onclick: () => pick(product, mark) },
    make('span', {}, product.name),
    make('span', {}, product.barcode || ''),
    make('span', {}, ...tengeNodes(product.price)),
  );
}

function pick(product: Product, mark: MarkCode | null): void {
  if (priceCheckMode) showPriceCheckResult(product);
  else if (!mark) addToCart(product);
  else if (mark.markSafe) addToCartWithMarkCode(product, mark.fullCode);
  else _addToCartMarkUnreadable(product);
}
