/**
 * Opens, checks and closes the cashier's shift. In between, the cashier can put cash into the drawer or take
 * it out, and print the X-report.
 */

import { checkCurrentShift } from './check-shift.ts';
import { showCloseShiftModal } from './close/wizard.ts';
import { setReminderAction } from './close-reminder.ts';
import { setShiftRecheck } from './recheck.ts';

export { loadPaymentPurposes } from './cash/purposes.ts';
export {
  _isCashOpsAllowed,
  cashOpsNumpad,
  closeCashOpsModal,
  isCashMoving,
  openCashOpsModal,
  setCashOpsMode,
  submitCashOps,
} from './cash/window.ts';
export { checkCurrentShift, replaceClosedShift } from './check-shift.ts';
export { closeShift } from './close/close-shift.ts';
export { printShiftReceiptAgain } from './close/closed-shift-window.ts';
export {
  amountNumpadPress,
  billNext,
  billNumpadPress,
  billStep,
  selectAmountInput,
  selectBillInput,
  switchShiftTab,
} from './close/count-cash.ts';
export {
  closePendBlockModal,
  pendBlockOpenPending,
} from './close/parked-receipts-window.ts';
export { salaryNumpadPress, selectSalaryInput } from './close/salary-form.ts';
export { skipSalaryStep, submitSalaryAndNext } from './close/salary-step.ts';
export { showCloseShiftModal } from './close/wizard.ts';
export { closeCloseShiftModal } from './close/wizard-steps.ts';
export { isShiftClosing } from './close-progress.ts';
export { refreshOfdShiftTimer } from './fiscal-timer.ts';
export {
  _leavePosToCashiers as closeShiftReceiptModal,
  exitPosAfterShift,
  restoreAdminSessionAndRedirect,
} from './leave-pos.ts';
export { _isLocalShiftMode } from './local-shift.ts';
export { lockPOS, unlockPOS } from './lock.ts';
export { closeOpenShiftModal, openShift, showOpenShiftModal } from './open-shift.ts';
export { reopenShiftChoice } from './reopen.ts';
export {
  applyXReportAllowed,
  closeXReportModal,
  openXReportModal,
  printXReportFromModal,
} from './x-report.ts';

// Runs once, when this module is first imported. The code that schedules a recheck, such as
// `_workWithoutServerShift`, does not import the check itself, so it is handed over here. The
// check is quiet because it may repeat while the server stays away: in `_workWithoutServerShift`,
// `quiet` leaves out the warning that the cashier would otherwise see again each time.
setShiftRecheck(() => checkCurrentShift({ quiet: true }));
// The reminder gets the whole way into the closing window, not the closing itself. Using it
// repeatedly does no harm: during the preparation it only brings the overlay back, and an open
// window is left alone, so the counted cash stays.
setReminderAction(showCloseShiftModal);
