/**
 * The window for a new product. The page itself adds it to the markup and saves the product
 * (`submitAddProduct`).
 */

import { callPageFunction } from '../../../lib/page-function.ts';
import { initModalAdditionalCodes } from './extra-codes.ts';
import { fieldText, findField, setFieldValue } from './fields.ts';
import { calculateSalePrice } from './sale-price.ts';
import { checkGlobalProductSuggestion } from './suggestion.ts';

/**
 * An empty or missing field gives NaN, which fails each comparison with 0, so no price is
 * calculated from it.
 */
const fieldNumber = (name: string) => Number.parseFloat(fieldText(name));

/**
 * The window must already be in the page, because the form and its fields are looked up at once.
 */
export function initAddProductModal(): void {
  document.getElementById('add-product-form')?.addEventListener('keydown', submitOnEnter);
  // Not awaited: the function catches its own errors, and the rest of the window needn't wait for
  // the server.
  void checkGlobalProductSuggestion(fieldText('barcode'));
  initModalAdditionalCodes();
  window.modalOriginalBarcode = null;
  if (fieldNumber('markup') > 0) setTimeout(calculateNewProductSalePrice, 100);
}

/** Only in fields, because Enter on a button presses that button. */
function submitOnEnter(event: KeyboardEvent): void {
  const target = event.target as Element;
  // Enter in this field is meant for an extra code, not for the whole form.
  if (event.key !== 'Enter' || target === findField('additional-code-input')) return;
  if (!target.matches('input, select, textarea')) return;
  event.preventDefault();
  callPageFunction('submitAddProduct');
}

export function closeAddProductModal(): void {
  // This also disconnects the barcode field, which makes `onModalUnitChange` drop a scales number
  // that arrives later.
  document.getElementById('add-product-modal')?.remove();
}

export function switchAddProductTab(name: string): void {
  const findInWindow = (selector: string) => [...document.querySelectorAll(`#add-product-modal ${selector}`)];
  const buttons = findInWindow('.tab-btn');
  for (const part of [...buttons, ...findInWindow('.tab-content')]) part.classList.remove('active');
  // The name `main` belongs to the first button, and any other name to the second. The contents
  // are found by id instead.
  buttons[name === 'main' ? 0 : 1]?.classList.add('active');
  document.getElementById(`add-product-tab-${name}`)?.classList.add('active');
}

export function calculateNewProductSalePrice(): void {
  const price = calculateSalePrice(fieldNumber('purchase-price'), fieldNumber('markup'));
  // Without a valid purchase price and markup, the sale price in the field stays.
  if (price !== null) setFieldValue(findField('sale-price'), price);
}
