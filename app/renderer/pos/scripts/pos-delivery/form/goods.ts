/** Searches goods for the order, and adds a product when its tile is touched. */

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
/** The found products stay this long after a touch, so that a second touch adds the same product again. */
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

/**
 * In the order form, a scan searches goods for the order. On the list of orders it is ignored: otherwise the
 * goods would be added to the receipt behind the list.
 */
export function deliveryScanTarget(): ScanTarget {
  if (!isVisible(findById('deliveryFormView'))) return 'ignored';
  const field = findById<HTMLInputElement>(SEARCH_FIELD)!;
  return (code, finished) => {
    if (!isVisible(field)) {
      // Without Enter it is no scan: the cashier has typed while no field had the cursor.
      if (!finished) return;
      showDeliveryPart('goods');
    }
    setFieldText(field.id, code);
    searchProductForDelivery(code);
    field.focus();
    // Select a scanned code, so that the next scan replaces it. Text without Enter is a typed word, which the
    // cashier can continue.
    if (finished) field.select();
  };
}

export function _clearProductSearch(): void {
  setFieldText(SEARCH_FIELD, '');
  searchProductForDelivery('');
}

/** Ends the search a little later. Otherwise the categories would immediately appear under the finger. */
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
