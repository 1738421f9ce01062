/** How a receipt is paid: the payment window with its amounts and bank accounts. It records nothing itself. */

Object.assign(globalThis, {
  currentPaymentInput: 'received',
  _mixedExact: null,
  _mixedNote: '',
  _mixedCashManual: false,
  _mixedCardManual: false,
  bankAccounts: [],
  splitBankAccountsEnabled: false,
  selectedBankAccountId: null,
  selectedBankAccountIdLeft: null,
} satisfies Partial<typeof globalThis>);

export {
  _bankAccountSubtitle,
  initBankAccounts,
  renewBankSubtitles,
  toggleBankDropdown,
  toggleLeftBankDropdown,
} from './bank-accounts.ts';
export {
  accountHasTerminal,
  askByHand,
  bankOf,
  isRefundedByHand,
  noteTerminalAccounts,
  refundByHandText,
} from './by-hand.ts';
export { _autoFillMixedCard, _setMixedAutoHint, calculateChange } from './for-markup.ts';
export { tellKeyForNext } from './keys.ts';
export { _mixedRefill, calculateMixedRemaining, getMixedSplit } from './mixed.ts';
export {
  clearPaymentAmount,
  closePaidWindow,
  closePaymentModal,
  isPaymentWaiting,
  leaveAmounts,
  markShort,
  openPaymentModal,
  paymentNumpadPress,
  paymentStays,
  renewExactAmount,
  selectPaymentInput,
  selectPaymentMethod,
  setExactAmount,
  setPaymentQuickAmount,
  showFixedPayment,
  updateOfdButtonVisibility,
  updatePaymentDisplay,
} from './window.ts';
