import { wireRows } from './clicks.ts';
import { wireScrolling } from './scroll.ts';

export { _addBundleToCart, addToCart } from './add.ts';
export {
  askWaitingWeights,
  focusWeightRowAndAskWeight,
  onQtyModalClosed,
  queueWeightQuestion,
  refuseBag,
} from './attention.ts';
export { invalidatePosRestrictionSets, posTimeRestrictionFor, posTimeRestrictionUntil } from './bans.ts';
export { renderCart } from './draw.ts';
export {
  decreaseQuantity,
  deleteSelected,
  forMeantLine,
  increaseQuantity,
  setQuantity,
  takeOut,
} from './edit.ts';
export { flashCartRow } from './flash.ts';
export { changeJustShown, forgetLastSale, serveNextCustomer, showLastSale } from './last-sale.ts';
export {
  _addToCartMarkUnreadable,
  addScannedMarkedProduct,
  addToCartWithMarkCode,
  isSamePack,
} from './marked.ts';
export {
  applyChangePrice,
  changePriceNumpadClear,
  changePriceNumpadPress,
  closeChangePriceModal,
  openChangePriceModal,
} from './price.ts';
export { needsChoice } from './rules.ts';
export {
  scrollCart,
  scrollCartToSelected,
  startScrollCart,
  stopScrollCart,
  updateScrollButtons,
} from './scroll.ts';
export { selectItem, toggleItem, toggleSelectAll } from './selection.ts';
export {
  _isZeroPrice,
  getCartTotal,
  getItemDiscountAmount,
  getItemDiscountPercent,
  getServiceFeeAmount,
  getServiceFeeName,
  getServiceFeePercent,
  isOfdEnabled,
  showLineTotal,
  showReceiptTotal,
} from './sums.ts';
export {
  addUniversalProduct,
  closeUniversalProductModal,
  openUniversalProductModal,
  universalNumpadClear,
  universalNumpadPress,
} from './universal.ts';
export { refuseUnpayable } from './unpayable.ts';

wireRows();
wireScrolling();
// The currency sign and the Kazakh letters lie in font files of their own. The first price would stay invisible until
// its file is read, and a name that comes when the server is away would have another font until the next loading.
document.fonts.load('1rem "Golos Text"', '₸Қ').catch(() => undefined);
