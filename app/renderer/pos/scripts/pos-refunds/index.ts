/** Refunds: their window, the list of the shift's refunds, and the log of lines removed from a receipt. */
import { watchUnansweredRefunds } from './unanswered-refunds.ts';

export { logCancelledItem } from './cancelled-items.ts';
export {
  _syncRefundReasonChips,
  changeRefundQty,
  refundPickReason,
  refundSelectAll,
  removeRefundItem,
  restoreRefundItem,
  setRefundQty,
  toggleRefundItem,
} from './choice.ts';
export { refundTouch } from './draw.ts';
export {
  closeRefundNumpad,
  openRefundNumpad,
  refundNumpadClear,
  refundNumpadConfirm,
  refundNumpadInput,
} from './keypad.ts';
export { closeRefundsModal, loadRefundsHistory, showRefundsModal } from './shift-refunds.ts';
export { submitRefund } from './submit.ts';
export { closeRefundModal, isRefundLocked, openRefundModal } from './window.ts';

watchUnansweredRefunds();
