/** Past sales and repayments: their list, and the card of the chosen one. */
import './state.ts';
import { watchHeadChips } from './card/chips.ts';

export { printCurrentHistoryReceipt, sendToOfd } from './card/actions.ts';
export {
  historySaleNames,
  showDebtPaymentDetails,
  showOfflineSaleDetails,
  showSaleDetails,
} from './card/open.ts';
export {
  historyBackToShift,
  historyDateNext,
  historyDatePickerOpen,
  historyDatePrev,
  historyDateSelect,
} from './dates.ts';
export { loadHistoryPage, loadSalesHistory } from './load.ts';
export { _localDbSortsByTime } from './local.ts';
export { clearHistorySearch, findReceipt, onHistorySearch, onHistorySearchKeydown } from './search.ts';
export { _histTs, getPaymentText } from './texts.ts';
export { closeHistoryModal, hideHistoryDetails, showHistoryModal } from './window.ts';

watchHeadChips();
