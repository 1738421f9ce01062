/** The page puts the window in and saves the product (`submitAddProduct`); what happens in between is here. */

import { callPage } from '../../../lib/page-function.ts';
import { initModalAdditionalCodes } from './extra-codes.ts';
import { field, textOf, write } from './fields.ts';
import { salePrice } from './price.ts';
import { checkGlobalProductSuggestion } from './suggestion.ts';

const numberIn = (name: string) => Number.parseFloat(textOf(name));

export function initAddProductModal(): void {
  document.getElementById('add-product-form')?.addEventListener('keydown', submitOnEnter);
  void checkGlobalProductSuggestion(textOf('barcode'));
  initModalAdditionalCodes();
  window.modalOriginalBarcode = null;
  if (numberIn('markup') > 0) setTimeout(calculateNewProductSalePrice, 100);
}

/** In fields only: on a button, Enter means that button. */
function submitOnEnter(event: KeyboardEvent): void {
  const target = event.target as Element;
  if (event.key !== 'Enter' || target === field('additional-code-input')) return;
  if (!target.matches('input, select, textarea')) return;
  event.preventDefault();
  callPage('submitAddProduct');
}

export function closeAddProductModal(): void {
  document.getElementById('add-product-modal')?.remove();
}

export function switchAddProductTab(name: string): void {
  const all = (selector: string) => [...document.querySelectorAll(`#add-product-modal ${selector}`)];
  const buttons = all('.tab-btn');
  for (const part of [...buttons, ...all('.tab-content')]) part.classList.remove('active');
  buttons[name === 'main' ? 0 : 1]?.classList.add('active');
  document.getElementById(`add-product-tab-${name}`)?.classList.add('active');
}

export function calculateNewProductSalePrice(): void {
  const price = salePrice(numberIn('purchase-price'), numberIn('markup'));
  if (price !== null) write(field('sale-price'), price);
}
