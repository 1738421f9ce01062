/** Starts the page, and offers what most scripts need: notices, questions, the connection, feature flags. */
import './state.ts';
import { startPage } from './start-page.ts';
import { startSendingCounters } from './wait-counters.ts';

export {
  escapeHtml,
  formatDateTime,
  formatNumber,
  formatTime,
  formatWeight,
  isWeightUnit,
} from '../../lib/format.ts';
export { roundAmount } from '../../lib/money.ts';
export {
  _terminalAlert,
  _terminalConfirm,
  _terminalDialog,
  answerButton,
  waitUntilMessagesRead,
} from './dialogs.ts';
export { posApplyFlags, posFlag } from './flags.ts';
export {
  calcItemSum,
  endToasts,
  fetchWithTimeout,
  focusSearchInput,
  posClientToken,
  showToast,
} from './helpers.ts';
export {
  checkHealth,
  initDesktopOnlineStatus,
  reconnect,
  setOnlineStatus,
  startHealthCheck,
  updateUnsyncedStatus,
} from './online-status.ts';
export { initSellerSelector, selectSeller, toggleSellerDropdown } from './sellers.ts';
export { closeSessionInvalidModal, restartCashierApp, showSessionInvalidModal } from './session.ts';
export { updateClock } from './start-page.ts';
export { posConnDoubt, posNetErrKind, posWaitNote } from './wait-counters.ts';
export * from './window-controls.ts';

// Runs once while this module loads, without waiting for the document. The import of `state.ts`
// stands first, so its code has already run by now.
startSendingCounters();
// The browser fires this event once, after it has parsed the document. The listener must therefore
// be added while the page is still loading: if this module were loaded later, `startPage` would
// not be called from here.
document.addEventListener('DOMContentLoaded', startPage);
