/** The payment window with its amounts and bank accounts. It does not record the sale. */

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
export { _autoFillMixedCard, _setMixedAutoHint, calculateChange } from './for-markup.ts';
export { ignoreKeyForNextCustomer } from './keys.ts';
export {
  accountHasTerminal,
  confirmDoneByHand,
  confirmRefundByHand,
  noteTerminalAccounts,
  quotedBankName,
  refundByHandText,
} from './manual-card-money.ts';
export { _mixedRefill, calculateMixedRemaining, getMixedSplit } from './mixed.ts';
export {
  clearPaymentAmount,
  closeOutdatedPayment,
  closePaymentModal,
  endAmountEntry,
  fillResumedPayment,
  hidePaymentWindow,
  isPaymentWaiting,
  keepReceivedAmount,
  markShort,
  openPaymentModal,
  paymentNumpadPress,
  refuseDuringSale,
  renewExactAmount,
  selectPaymentInput,
  selectPaymentMethod,
  setExactAmount,
  setPaymentQuickAmount,
  updateOfdButtonVisibility,
  updatePaymentDisplay,
} from './window.ts';
