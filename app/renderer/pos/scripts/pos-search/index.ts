export { takeAhead } from './ahead.ts';
export {
  awaitBeforePayment,
  goodsUnderWay,
  handleSearchKeydown,
  leaveGoodsUnderWay,
  repeatOf,
  scansUnderWay,
  takeKeptScans,
} from './enter.ts';
export {
  _clearPosSearchInput,
  clearProductSearch,
  clearProductSearchInput,
  isCodeOf,
  noteScanned,
} from './field.ts';
export { initLocalSearchMode, toggleLocalSearch, updateLocalSearchToggle } from './local-first.ts';
export {
  _localProductToPos,
  getProductByBarcode,
  getProductById,
  getProductsByIds,
  searchProducts,
} from './lookup.ts';
export { parseDataMatrix, trackMarkScanMiss } from './marks.ts';
export { handleSearch } from './typing.ts';
export { parseWeightBarcode } from './weight-sticker.ts';
