/**
 * The receipt: its lines, their sums and buttons. Code that adds a line without `addToCart` must call
 * `forgetLastSaleIfSeen`. It removes the last customer's change from the screen, if the cashier has had time
 * to read it.
 */
import { listenForRowClicks } from './row-clicks.ts';
import { setUpScrolling } from './scroll.ts';

export { _addBundleToCart, addToCart } from './add.ts';
export { invalidatePosRestrictionSets, posTimeRestrictionFor, posTimeRestrictionUntil } from './bans.ts';
export {
  applyChangePrice,
  changePriceNumpadClear,
  changePriceNumpadPress,
  closeChangePriceModal,
  openChangePriceModal,
} from './change-price-window.ts';
export { renderCart } from './draw.ts';
export {
  decreaseQuantity,
  deleteSelected,
  forMeantLine,
  increaseQuantity,
  removeFromCart,
  setQuantity,
} from './edit.ts';
export { flashCartRow } from './flash.ts';
export { forgetLastSale, forgetLastSaleIfSeen, noteChangeShown, showLastSale } from './last-sale.ts';
export {
  _addToCartMarkUnreadable,
  addScannedMarkedProduct,
  addToCartWithMarkCode,
  isSamePack,
} from './marked-goods.ts';
export { needsBundleChoice } from './product-rules.ts';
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
  showLineTotalToCustomer,
  showReceiptTotalToCustomer,
} from './sums.ts';
export {
  addUniversalProduct,
  closeUniversalProductModal,
  openUniversalProductModal,
  universalNumpadClear,
  universalNumpadPress,
} from './universal-product-window.ts';
export { refuseUnpayableCart } from './unpayable-cart.ts';
export {
  askWaitingWeights,
  focusWeightRowAndAskWeight,
  onQtyModalClosed,
  queueWeightQuestion,
  refuseBag,
} from './weight-questions.ts';

listenForRowClicks();
setUpScrolling();
// The tenge sign and the Kazakh letters are in separate font files. Load them now: the first price would be
// invisible until its file has loaded. And a Kazakh name that first appears while the server can't be reached
// would have another font until the page is loaded again.
document.fonts.load('1rem "Golos Text"', '₸Қ').catch(() => undefined);
