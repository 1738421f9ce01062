/** Quick products: goods without a barcode, chosen by touch from the shop's groups. */
export {
  applyQuickProducts,
  closeQuickProductsModal,
  openQuickProductsModal,
  quickProductsBack,
  quickProductsPage,
  selectQuickCategory,
} from './window.ts';
