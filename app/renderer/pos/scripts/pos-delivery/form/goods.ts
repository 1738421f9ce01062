/** The search for goods, and the tap on a tile. */

import type { ChosenComponent, Product } from '../../../../../records/product.ts';
import { findById, isVisible, setShown } from '../../../lib/dom.ts';
import { fieldText, setFieldText } from '../../../lib/fields.ts';
import { barcodeFromMarkCode } from '../../../lib/mark-code.ts';
import { showAreaNote } from '../../../lib/small-elements.ts';
import type { ScanTarget } from '../../../lib/window-rules.ts';
import { needsBundleChoice } from '../../pos-cart/index.ts';
import { _addProductToDeliveryCart } from './delivery-cart.ts';
import { _deliveryProductsCache, showProductTiles } from './product-tiles.ts';
import { showDeliveryPart } from './recipient.ts';
import { createTypedSearch } from './typed-search.ts';

const SEARCH_FIELD = 'deliveryProductSearch';
const RESULTS_AREA = 'deliveryProductResults';
/** So long a second touch on a found product means the same one. */
const RESULTS_STAY_MS = 1000;

let searchEndTimer: ReturnType<typeof setTimeout> | undefined;

const searchProducts = createTypedSearch<{ products: Product[] }>('/api/pos/search', ({ products }) => {
  if (products?.length) showProductTiles(RESULTS_AREA, products);
  else showAreaNote(RESULTS_AREA, 'Ничего не найдено');
});

export function setDeliverySource(mode: 'cats' | 'search'): void {
  setShown('deliveryCatsView', mode === 'cats');
  setShown('deliverySearchView', mode === 'search');
}

export function searchProductForDelivery(text: string): void {
  searchProducts(barcodeFromMarkCode(text));
  if (!text) findById(RESULTS_AREA)?.replaceChildren();
  setDeliverySource(text ? 'search' : 'cats');
}

/** Who scans over a new order means the order: behind the orders the goods would wait unseen for the next customer. */
export function deliveryScanTarget(): ScanTarget {
  if (!isVisible(findById('deliveryFormView'))) return 'ignored';
  const field = findById<HTMLInputElement>(SEARCH_FIELD)!;
  return (code, finished) => {
    if (!isVisible(field)) {
      // Keys that missed the recipient's fields.
      if (!finished) return;
      showDeliveryPart('goods');
    }
    setFieldText(field.id, code);
    searchProductForDelivery(code);
    field.focus();
    // The next code replaces a whole one, and the next letter joins a begun word.
    if (finished) field.select();
  };
}

export function _clearProductSearch(): void {
  setFieldText(SEARCH_FIELD, '');
  searchProductForDelivery('');
}

/** The categories would come back under the finger. */
function endProductSearchSoon(): void {
  setFieldText(SEARCH_FIELD, '');
  searchProducts('');
  clearTimeout(searchEndTimer);
  searchEndTimer = setTimeout(() => fieldText(SEARCH_FIELD) || searchProductForDelivery(''), RESULTS_STAY_MS);
}

export function addProductToDelivery(productId: number): void {
  const product = _deliveryProductsCache.get(productId);
  if (!product) return;
  const addWithChoice = (chosen: ChosenComponent[]) => {
    _addProductToDeliveryCart(product, 1, chosen);
    endProductSearchSoon();
  };
  if (!needsBundleChoice(product) || !window.openBundleChoiceModal) addWithChoice([]);
  else window.openBundleChoiceModal(product, (chosen) => chosen && addWithChoice(chosen));
}
