/**
 * The refund window, the refunds of the shift, and the log of lines that were deleted from a receipt. Until
 * the result of a sent refund is known, its sale can be refunded only with the same rows and the same ids.
 */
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
export { closeRefundModal, openRefundModal, refuseToCloseRefund } from './window.ts';

watchUnansweredRefunds();
