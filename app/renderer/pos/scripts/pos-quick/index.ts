/** Quick products: goods without a barcode, which the cashier chooses by touch from the shop's groups. */
export {
  applyQuickProducts,
  closeQuickProductsModal,
  openQuickProductsModal,
  quickProductsBack,
  quickProductsPage,
  selectQuickCategory,
} from './window.ts';
