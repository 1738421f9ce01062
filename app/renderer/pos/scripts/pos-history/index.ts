/** The history: a list of past sales and repayments, and the details of the chosen one. */
import './state.ts';
import { watchHeadChips } from './card/head-chips.ts';

export { printCurrentHistoryReceipt, sendToOfd } from './card/actions.ts';
export {
  historySaleIds,
  showDebtPaymentDetails,
  showOfflineSaleDetails,
  showSaleDetails,
} from './card/open-details.ts';
export {
  historyBackToShift,
  historyDateNext,
  historyDatePickerOpen,
  historyDatePrev,
  historyDateSelect,
} from './date-bar.ts';
export { loadHistoryPage, loadSalesHistory } from './load-list.ts';
export { _localDbSortsByTime } from './local-sales.ts';
export { clearHistorySearch, findReceipt, onHistorySearch, onHistorySearchKeydown } from './search.ts';
export { _histTs, getPaymentText } from './texts.ts';
export { closeHistoryModal, hideHistoryDetails, showHistoryModal } from './window.ts';

// Runs once, when this module is first imported. The imports above are evaluated before it, with
// state.ts first among them, so keep that import at the top if other modules rely on what it sets
// up.
watchHeadChips();
