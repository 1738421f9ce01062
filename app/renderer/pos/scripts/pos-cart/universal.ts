/** Goods without a card of their own: the cashier types the price. */

import type { CartLine } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { typedPrice, typePrice } from '../../lib/typed-price.ts';
import { isOpen, showWindow } from '../../lib/windows.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { renderCart } from './draw.ts';
import { flashCartRow } from './flash.ts';
import { serveNextCustomer } from './last-sale.ts';
import { getServiceFeePercent, showLineTotal } from './sums.ts';

let typed = '';
/** Takes the price of a product that came with its code; the key's own has none. */
let priced: ((price: number) => void) | undefined;

defineWindow('universalProductModal', {
  close: closeUniversalProductModal,
  // It may have come over another window's work.
  escape: 'alone',
  enter: addUniversalProduct,
  number: {
    field: 'universalPriceInput',
    press: universalNumpadPress,
    erase: universalNumpadClear,
    point: true,
    money: true,
  },
});

export function openUniversalProductModal(): void {
  show('');
  dropFocus();
  showWindow('universalProductModal');
}

/** The price that is being typed belongs to the product before. */
export function askUniversalPrice(take: (price: number) => void): void {
  if (isOpen('universalProductModal')) {
    showToast('Сначала введите цену этого товара, потом отсканируйте следующий', 'warning');
    return;
  }
  openUniversalProductModal();
  priced = take;
}

export function closeUniversalProductModal(): void {
  priced = undefined;
  showWindow('universalProductModal', false);
  show('');
  focusSearchInput();
}

export function universalNumpadPress(key: string): void {
  show(typePrice('universalPriceInput', typed, key));
}

export function universalNumpadClear(): void {
  show(typePrice('universalPriceInput', typed, 'back'));
}

function show(text: string): void {
  typed = text;
  const field = find<HTMLInputElement>('universalPriceInput');
  if (field) field.value = text;
}

/** Every typed price is a line of its own. */
export function addUniversalProduct(): void {
  const price = typedPrice(typed);
  const take = priced;
  if (price && take) {
    closeUniversalProductModal();
    take(price);
    return;
  }
  const productId = shopRules().universal_product_id;
  if (!price || !productId) {
    showToast(price ? 'Универсальный продукт не настроен' : 'Введите цену', 'error');
    return;
  }
  const line: CartLine = {
    product_id: productId,
    name: 'Универсальный товар',
    barcode: '',
    price,
    quantity: 1,
    unit: 'шт.',
    is_universal: true,
  };
  serveNextCustomer();
  cart.push(line);
  if (getServiceFeePercent() > 0) window.awaitBeforePayment?.(takeOverFee(line));
  selectedIndex = cart.length - 1;
  renderCart();
  flashCartRow(selectedIndex);
  showLineTotal(line);
  closeUniversalProductModal();
}

/** The shop takes its fee by the product's card, and refuses a receipt whose total does not agree. */
async function takeOverFee(line: CartLine): Promise<void> {
  const product = await window.getProductById?.(line.product_id);
  line.service_fee = Boolean(product?.service_fee);
  renderCart();
}
