/** A universal product stands for goods without a product card. The cashier types their price here. */

import type { CartLine } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { findById } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { applyPriceKey, parsePrice } from '../../lib/typed-price.ts';
import { isWindowOpen, setWindowOpen } from '../../lib/windows.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { renderCart } from './draw.ts';
import { flashCartRow } from './flash.ts';
import { forgetLastSaleIfSeen } from './last-sale.ts';
import { getServiceFeePercent, showLineTotalToCustomer } from './sums.ts';

let typedText = '';
/**
 * Gets the typed price if a product without a price has opened the window. Missing if the cashier has opened
 * the window.
 */
let onPriceEntered: ((price: number) => void) | undefined;

defineWindow('universalProductModal', {
  close: closeUniversalProductModal,
  // This window may be open above another one, whose work Escape must not end.
  escape: 'alone',
  enter: addUniversalProduct,
  number: {
    field: 'universalPriceInput',
    press: universalNumpadPress,
    erase: universalNumpadClear,
    allowsPoint: true,
    isMoney: true,
  },
});

export function openUniversalProductModal(): void {
  showTypedText('');
  dropFocus();
  setWindowOpen('universalProductModal');
}

/** Asks for one price at a time. A price that is already being typed belongs to the product before. */
export function askUniversalPrice(usePrice: (price: number) => void): void {
  if (isWindowOpen('universalProductModal')) {
    showToast('Сначала введите цену этого товара, потом отсканируйте следующий', 'warning');
    return;
  }
  openUniversalProductModal();
  onPriceEntered = usePrice;
}

export function closeUniversalProductModal(): void {
  onPriceEntered = undefined;
  setWindowOpen('universalProductModal', false);
  showTypedText('');
  focusSearchInput();
}

export function universalNumpadPress(key: string): void {
  showTypedText(applyPriceKey('universalPriceInput', typedText, key));
}

export function universalNumpadClear(): void {
  showTypedText(applyPriceKey('universalPriceInput', typedText, 'back'));
}

function showTypedText(text: string): void {
  typedText = text;
  const field = findById<HTMLInputElement>('universalPriceInput');
  if (field) field.value = text;
}

/** Every typed price gets its own line. */
export function addUniversalProduct(): void {
  const price = parsePrice(typedText);
  const usePrice = onPriceEntered;
  if (price && usePrice) {
    closeUniversalProductModal();
    usePrice(price);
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
  forgetLastSaleIfSeen();
  cart.push(line);
  if (getServiceFeePercent() > 0) window.awaitBeforePayment?.(loadServiceFee(line));
  selectedIndex = cart.length - 1;
  renderCart();
  flashCartRow(selectedIndex);
  showLineTotalToCustomer(line);
  closeUniversalProductModal();
}

/**
 * The product card says whether the service fee applies. The server would refuse a receipt whose total
 * differs from its own.
 */
async function loadServiceFee(line: CartLine): Promise<void> {
  const product = await window.getProductById?.(line.product_id);
  line.service_fee = Boolean(product?.service_fee);
  renderCart();
}
