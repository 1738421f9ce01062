/**
 * Customers who buy on debt. `sale/` chooses the customer of a sale, `create/` adds a new customer, `repay/`
 * takes a repayment, and `fix/` corrects one. The shift can't close while a repayment or a correction is
 * unsent or unanswered, unless it is stuck.
 */
import { unansweredCorrections } from './fix/send-correction.ts';
import { unansweredRepayments } from './repay/repay-online.ts';

Object.assign(globalThis, { selectedCustomerForDebt: null } satisfies Partial<typeof globalThis>);

export { closeCustomerDupWarn } from './create/duplicates.ts';
export { ccBackspace, ccPress, ccSetLang, ccToggleShift } from './create/name-keyboard.ts';
export {
  closeCreateCustomerModal,
  forceCreateCustomer,
  openCreateCustomerModal,
  pickExistingCustomer,
  submitCreateCustomer,
} from './create/window.ts';
export { openDebtCancelModal, openDebtFixMethodModal, submitDebtCancel } from './fix/send-correction.ts';
export { closeDebtCancelModal } from './fix/window.ts';
export { confirmDebtPayment, handleDebtPaymentKeydown } from './repay/confirm-repayment.ts';
export { tellRepaymentSent } from './repay/repay-online.ts';
export {
  debtAddAmount,
  debtNumpadPress,
  selectDebtBankAccount,
  selectDebtPaymentMethod,
  setFullDebtAmount,
} from './repay/repayment-form.ts';
export {
  backToCustomerSelect,
  clearDebtCustomerSearch,
  closeDebtPaymentModal,
  loadDebtPaymentCustomers,
  onDebtCustomerSearch,
  onDebtCustomerSearchKeydown,
  openDebtPaymentModal,
  selectDebtCustomer,
} from './repay/window.ts';
export {
  clearCustomerSearch,
  closeCustomerSelectModal,
  closeDebtConfirm,
  confirmDebtSale,
  debtConfirmGo,
  loadCustomerTiles,
  onCustomerSearch,
  onCustomerSearchKeydown,
  openCustomerSelectModal,
  selectCustomerTile,
} from './sale/buyer-window.ts';
export { countUnsettledRepayments, repeatDebtRequests } from './unsettled-repayments.ts';

// Repeat the requests that the previous page has left without an answer.
window.addEventListener('load', () => {
  unansweredRepayments.scheduleRepeat();
  unansweredCorrections.scheduleRepeat();
});
