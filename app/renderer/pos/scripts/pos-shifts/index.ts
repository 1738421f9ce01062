/** The cashier's shift from its beginning to its end, and the cash that moves in between. */

import { leadRemindersTo } from './badge.ts';
import { checkCurrentShift } from './check.ts';
import { showCloseShiftModal } from './close/wizard.ts';
import { recheckBy } from './recheck.ts';

export { loadPaymentPurposes } from './cash/purposes.ts';
export {
  cashOpsNumpad,
  closeCashOpsModal,
  isCashMoving,
  openCashOpsModal,
  setCashOpsMode,
  submitCashOps,
} from './cash/window.ts';
export { checkCurrentShift, renewShift } from './check.ts';
export { closeShift } from './close/close.ts';
export {
  amountNumpadPress,
  billNext,
  billNumpadPress,
  billStep,
  selectAmountInput,
  selectBillInput,
  switchShiftTab,
} from './close/count.ts';
export {
  closePendBlockModal,
  pendBlockOpenPending,
} from './close/held-block.ts';
export { salaryNumpadPress, selectSalaryInput } from './close/salary.ts';
export { skipSalaryStep, submitSalaryAndNext } from './close/salary-step.ts';
export { printShiftReceiptAgain } from './close/screen.ts';
export { closeCloseShiftModal } from './close/steps.ts';
export { showCloseShiftModal } from './close/wizard.ts';
export { refreshOfdShiftTimer } from './fiscal-timer.ts';
export { isShiftClosing } from './handover.ts';
export { closeShiftReceiptModal, exitPosAfterShift, restoreAdminSessionAndRedirect } from './leaving.ts';
export { _isLocalShiftMode } from './local.ts';
export { lockPOS, unlockPOS } from './lock.ts';
export { closeOpenShiftModal, openShift, showOpenShiftModal } from './opening.ts';
export { reopenShiftChoice } from './reopen.ts';
export {
  applyXReportAllowed,
  closeXReportModal,
  openXReportModal,
  printXReportFromModal,
} from './x-report.ts';

recheckBy(() => checkCurrentShift({ quiet: true }));
leadRemindersTo(showCloseShiftModal);
