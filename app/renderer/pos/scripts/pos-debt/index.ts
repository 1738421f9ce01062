/** Customers who buy on debt: choosing or creating one, taking a repayment, and correcting it. */
import { corrections } from './fix/send.ts';
import { repayments } from './repay/online.ts';

Object.assign(globalThis, { selectedCustomerForDebt: null } satisfies Partial<typeof globalThis>);

export { closeCustomerDupWarn } from './create/duplicates.ts';
export { ccBackspace, ccPress, ccSetLang, ccToggleShift } from './create/name.ts';
export {
  closeCreateCustomerModal,
  forceCreateCustomer,
  openCreateCustomerModal,
  pickExistingCustomer,
  submitCreateCustomer,
} from './create/window.ts';
export { openDebtCancelModal, openDebtFixMethodModal, submitDebtCancel } from './fix/send.ts';
export { closeDebtCancelModal } from './fix/window.ts';
export { confirmDebtPayment } from './repay/confirm.ts';
export {
  debtAddAmount,
  debtNumpadPress,
  selectDebtBankAccount,
  selectDebtPaymentMethod,
  setFullDebtAmount,
} from './repay/form.ts';
export { tellRepaymentSent } from './repay/online.ts';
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
} from './sale/picker.ts';
export { countUnsettledRepayments, repeatDebtRequests } from './unsettled.ts';

// What the page before this one left without an answer.
window.addEventListener('load', () => {
  repayments.repeatLater();
  corrections.repeatLater();
});
