/** Finds the goods for scanned codes and typed texts, and adds them to the receipt. */
import { searchTextTypedWhileLoading } from './typed-search.ts';

export { parseDataMatrix, trackMarkScanMiss } from './data-matrix.ts';
export { keepEarlyProduct } from './early-lookup.ts';
export {
  awaitBeforePayment,
  goodsUnderWay,
  handleSearchKeydown,
  leaveGoodsUnderWay,
  lookUpWaitingScans,
  noteScanAndCheckRepeat,
  scansUnderWay,
} from './enter-key.ts';
export {
  _clearPosSearchInput,
  clearProductSearch,
  clearProductSearchInput,
  isCodeOfLine,
  noteScanned,
} from './field.ts';
export { initLocalSearchMode, toggleLocalSearch, updateLocalSearchToggle } from './local-first.ts';
export {
  _localProductToPos,
  getProductByBarcode,
  getProductById,
  getProductsByIds,
  searchProducts,
  withPrice,
} from './lookup.ts';
export { handleSearch } from './typed-search.ts';
export { parseWeightBarcode } from './weight-sticker.ts';

// While the document is loading, `handleSearchKeydown` ignores every key, even Enter, so text
// typed then starts no lookup there. When this event fires, the document is no longer in that
// state. The listener must be added before the event, because it fires only once per page.
document.addEventListener('DOMContentLoaded', searchTextTypedWhileLoading);
