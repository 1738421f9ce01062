import './state.ts';
import { startPage } from './start.ts';
import { startWaitSummary } from './waits.ts';

export {
  escapeHtml,
  formatDateTime,
  formatNumber,
  formatTime,
  formatWeight,
  isWeightUnit,
} from '../../lib/format.ts';
export { roundAmount } from '../../lib/money.ts';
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
  _terminalAlert,
  _terminalConfirm,
  _terminalDialog,
  answerButton,
  messagesRead,
} from './messages.ts';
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
export { updateClock } from './start.ts';
export { posConnDoubt, posNetErrKind, posWaitNote } from './waits.ts';
export * from './window-controls.ts';

startWaitSummary();
document.addEventListener('DOMContentLoaded', startPage);
