/**
 * Functions for all pages of the site: formats, lists and filters, the new-product window, notices, the menu.
 */

import { closeDropdowns, initDropdownClose } from './dropdowns.ts';
import { closeMobileNav, initMobileNav } from './mobile-nav.ts';

export { addFilterChip, formatDateForChip, removeFilterChip, updateDateFilterChip } from './chips.ts';
export { initDropdownClose, toggleDropdown } from './dropdowns.ts';
export * from './format.ts';
export * from './loaders.ts';
export * from './mobile-nav.ts';
export * from './modals.ts';
export { generateBarcodeFor, generateCodeFor, generateScalesNumber } from './new-product/codes.ts';
export {
  addModalCode,
  generateModalCode,
  handleModalCodeInput,
  removeModalCode,
} from './new-product/extra-codes.ts';
export { loadQuickCategoriesForAdd, toggleAddProductQuickCategory } from './new-product/quick-categories.ts';
export { applyGlobalSuggestion, checkGlobalProductSuggestion } from './new-product/suggestion.ts';
export { onModalUnitChange } from './new-product/weight-barcode.ts';
export * from './new-product/window.ts';
export * from './search.ts';
export * from './tables.ts';
export { showToast } from './toasts.ts';

// Shared state of the new-product window. It is set as soon as the module runs, so that readers
// find null or an empty list, not undefined.
window.globalSuggestionData = null;
window.modalOriginalBarcode = null;
window.modalAdditionalCodes = [];

// The event is not replayed, so this module must run before it fires. The menu's elements are
// looked up in `initMobileNav`, which therefore needs the parsed page.
document.addEventListener('DOMContentLoaded', () => {
  initDropdownClose();
  // While a custom dialog is open, `handleDialogKey` stops Escape in the capture phase. The key
  // then closes only the dialog, not the menus under it.
  document.addEventListener('keydown', ({ key }) => {
    if (key !== 'Escape') return;
    closeDropdowns();
    closeMobileNav();
  });
  initMobileNav();
});
