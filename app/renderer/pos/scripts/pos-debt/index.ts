/** Customers who buy on debt: choosing or creating one, taking a repayment, and correcting it. */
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
export { confirmDebtPayment } from './repay/confirm-repayment.ts';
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
  debtConfirmGo,
  loadCustomerTiles,
  onCustomerSearch,
  onCustomerSearchKeydown,
  openCustomerSelectModal,
  selectCustomerTile,
} from './sale/buyer-window.ts';
export { countUnsettledRepayments, repeatDebtRequests } from './unsettled-repayments.ts';

// What the page before this one left without an answer.
window.addEventListener('load', () => {
  unansweredRepayments.scheduleRepeat();
  unansweredCorrections.scheduleRepeat();
});
