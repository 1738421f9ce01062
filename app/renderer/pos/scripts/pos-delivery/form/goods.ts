/** The search for goods, and the tap on a tile. */

import type { ChosenComponent, Product } from '../../../../../records/product.ts';
import { find, isVisible, setShown } from '../../../lib/dom.ts';
import { fieldText, setFieldText } from '../../../lib/fields.ts';
import { barcodeOfPack } from '../../../lib/mark-code.ts';
import { sayIn } from '../../../lib/parts.ts';
import type { ScanWay } from '../../../lib/window-rules.ts';
import { needsChoice } from '../../pos-cart/index.ts';
import { _addProductToDeliveryCart } from './cart.ts';
import { showDeliveryPart } from './recipient.ts';
import { _deliveryProductsCache, showTiles } from './tiles.ts';
import { typedSearch } from './typed-search.ts';

const FIELD = 'deliveryProductSearch';
const RESULTS = 'deliveryProductResults';
/** So long a second touch on a found product means the same one. */
const STAY_MS = 1000;

let timer: ReturnType<typeof setTimeout> | undefined;

const search = typedSearch<{ products: Product[] }>('/api/pos/search', ({ products }) => {
  if (products?.length) showTiles(RESULTS, products);
  else sayIn(RESULTS, 'Ничего не найдено');
});

export function setDeliverySource(mode: 'cats' | 'search'): void {
  setShown('deliveryCatsView', mode === 'cats');
  setShown('deliverySearchView', mode === 'search');
}

export function searchProductForDelivery(text: string): void {
  search(barcodeOfPack(text));
  if (!text) find(RESULTS)?.replaceChildren();
  setDeliverySource(text ? 'search' : 'cats');
}

/** Who scans over a new order means the order: behind the orders the goods would wait unseen for the next customer. */
export function wayOfScans(): ScanWay {
  if (!isVisible(find('deliveryFormView'))) return 'ignored';
  const field = find<HTMLInputElement>(FIELD)!;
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
  setFieldText(FIELD, '');
  searchProductForDelivery('');
}

/** The categories would come back under the finger. */
function endProductSearchSoon(): void {
  setFieldText(FIELD, '');
  search('');
  clearTimeout(timer);
  timer = setTimeout(() => fieldText(FIELD) || searchProductForDelivery(''), STAY_MS);
}

export function addProductToDelivery(productId: number): void {
  const product = _deliveryProductsCache.get(productId);
  if (!product) return;
  const add = (chosen: ChosenComponent[]) => {
    _addProductToDeliveryCart(product, 1, chosen);
    endProductSearchSoon();
  };
  if (!needsChoice(product) || !window.openBundleChoiceModal) add([]);
  else window.openBundleChoiceModal(product, (chosen) => chosen && add(chosen));
}
