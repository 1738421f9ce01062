/**
 * One row for each window, or for each of its steps. `window-input.test.ts` types and scans in each of them.
 */
export interface WindowCase {
  id: string;
  step?: string;
  /**
   * The script that opens the window while the receipt has one line. Without a script the test only makes it
   * visible.
   */
  open?: string;
  /** The window exists only on the offline page. */
  offline?: true;
  /**
   * Where a person's keys arrive: in this field or nowhere. Without a value: in the product search behind the
   * window.
   */
  typedInto?: `#${string}` | 'nowhere';
  /** The field accepts any text, not only a number. */
  acceptsText?: true;
  /**
   * `ignored`: a scan does nothing. `captured`: the window uses the scan, and its field may change. Without a
   * value the till looks up the scanned product.
   */
  scan?: 'ignored' | 'captured';
  /**
   * A code from the serial port is still looked up as a product, because it does not pass through the
   * window's keys.
   */
  cableScan?: 'goods';
  /** The first scan closes the window and opens the one with this id. */
  leadsTo?: string;
  /** The window stands above the question for a weight. All other windows stand below it. */
  mayCoverWeight?: true;
  /** Escape does not close the window. */
  ignoresEscape?: true;
  /**
   * The window contains no unfinished work, so it leaves the header's tabs free, and a touch on a tab leads
   * out of it.
   */
  leavesTabsFree?: true;
}

const closeShiftScript = (rules: object) =>
  `cart = []; Object.assign(storeSettings, ${JSON.stringify(rules)}); await showCloseShiftModal()`;
const salaryStepScript = closeShiftScript({ pos_skip_salary_step: false, pos_auto_closing_cash: false });
const countStepScript = closeShiftScript({ pos_skip_salary_step: true, pos_auto_closing_cash: false });
const confirmStepScript = closeShiftScript({ pos_skip_salary_step: true, pos_auto_closing_cash: true });
const paymentScript = (method: string) => `await openPaymentModal(); selectPaymentMethod('${method}')`;
const debtorLiteral = `{ id: 1, name: 'Роза', total_debt: 900, current_debt: 900, available: 5000 }`;
const enableLoyaltyScript =
  'storeSettings.loyalty = { enabled: true, max_bonus_payment_percent: 100, cashier_exact_only: true }';
const loyaltyScript = `${enableLoyaltyScript}; await openLoyaltyModal()`;
const spendBonusesScript = `${enableLoyaltyScript};
  loyaltyMember = { id: 1, balance: 500 }; openLoyaltySpendModal()`;
const countBanknotesScript = `${countStepScript}; switchShiftTab('bills')`;
const refundScript = `currentHistorySaleId = 1; currentHistorySaleData = {};
  currentSaleItems = [{ product_id: 1, quantity: 99, price: 100 }]; await openRefundModal()`;
const showAboveScript = (below: string) => (id: string) =>
  `for (const open of [${below}, ${id}]) open.classList.add('show')`;
const aboveSupplyRequestScript = showAboveScript('supplyRequestModal');
const abovePaymentScript = showAboveScript('paymentModal');

// biome-ignore format: a table
export const windowCases: WindowCase[] = [
  { id: 'paymentModal', step: 'cash', open: paymentScript('cash'), typedInto: '#receivedInput', scan: 'ignored' },
  { id: 'paymentModal', step: 'mixed', open: paymentScript('mixed'), typedInto: '#mixedCashInput', scan: 'ignored' },
  { id: 'paymentModal', step: 'card', open: paymentScript('card'), typedInto: 'nowhere', scan: 'ignored' },
  { id: 'quickProductsModal', open: 'await openQuickProductsModal()' },
  { id: 'articlesModal', open: 'await openArticlesModal()' },
  { id: 'variantChoiceModal' },
  { id: 'bundleChoiceModal', open: 'await openBundleChoiceModal({ bundle_choices: [{}] }, () => {})' },
  { id: 'priceCheckModal' },
  { id: 'universalProductModal', open: 'openUniversalProductModal()', typedInto: '#universalPriceInput', mayCoverWeight: true },
  { id: 'changePriceModal', open: 'openChangePriceModal(0)', typedInto: '#changePriceInput' },
  { id: 'cartDiscountModal', open: 'openCartDiscountModal()', typedInto: '#cartDiscountInput' },
  { id: 'itemDiscountModal', open: 'openItemDiscountModal(0)', typedInto: '#itemDiscountInput' },
  { id: 'qtyModal', open: 'openQtyModalForItem(null, 0)', typedInto: '#qtyInput' },
  { id: 'extraFunctionsModal', open: 'openExtraFunctionsModal()' },
  { id: 'exitConfirmModal', open: 'exitPos()' },
  { id: 'syncSalesModal', open: 'await openSyncSalesModal()' },
  { id: 'syncProductsModal', open: 'await openSyncProductsModal()' },
  { id: 'updateModal', open: `showUpdateModal('available')` },
  { id: 'reloadConfirmModal', mayCoverWeight: true },
  { id: 'cashOpsModal', open: 'await openCashOpsModal()', typedInto: '#cashOpsAmount', scan: 'ignored', cableScan: 'goods' },
  { id: 'xReportModal' },
  { id: 'closeShiftModal', step: 'salary', open: salaryStepScript, typedInto: '#salaryAmountInput', scan: 'ignored' },
  { id: 'closeShiftModal', step: 'sum', open: countStepScript, typedInto: '#closingCashInput', scan: 'ignored' },
  { id: 'closeShiftModal', step: 'notes', open: countBanknotesScript, typedInto: '#bill_20000', scan: 'ignored' },
  { id: 'closeShiftModal', step: 'confirmation', open: confirmStepScript, typedInto: 'nowhere', scan: 'ignored' },
  // Scripts create the next three windows only when they are needed. Closing the shift, in the rows above,
  // has created the first. The old shift in the test's data has created the second.
  { id: 'shiftPrepOverlay', mayCoverWeight: true },
  { id: 'staleShiftModal', mayCoverWeight: true },
  { id: 'sessionInvalidModal', open: 'showSessionInvalidModal()', mayCoverWeight: true },
  { id: 'deliveryModal', open: 'await showDeliveryModal()', typedInto: 'nowhere', scan: 'ignored' },
  { id: 'deliveryConfirmModal', open: 'startCookingOrder(1)' },
  { id: 'deliveryCancelModal', open: 'await cancelDeliveryOrder(1)' },
  { id: 'deliveryPaymentModal', open: 'openDeliveryPayment(1, 500)' },
  { id: 'supplyRequestModal', typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'csrSupplierPickerModal', open: aboveSupplyRequestScript('csrSupplierPickerModal'), typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'csrQtyModal', open: aboveSupplyRequestScript('csrQtyModal'), typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'csrDeleteConfirmModal', open: aboveSupplyRequestScript('csrDeleteConfirmModal'), typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'csrPreviewModal', open: aboveSupplyRequestScript('csrPreviewModal'), typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'pendBlockModal' },
  { id: 'pendingModal', open: 'await openPendingModal()', leavesTabsFree: true },
  { id: 'pendDeleteModal' },
  { id: 'loyaltyModal', open: loyaltyScript, typedInto: '#loySearchInput', acceptsText: true },
  { id: 'loyaltySpendModal', open: spendBonusesScript, typedInto: '#loySpendInput', scan: 'ignored' },
  { id: 'pendingSoldWarnModal' },
  { id: 'historyModal', open: 'await showHistoryModal()', typedInto: '#historySearchInput', acceptsText: true, scan: 'captured', leavesTabsFree: true },
  { id: 'refundsHistoryModal', open: 'await showRefundsModal()', typedInto: '#historySearchInput', acceptsText: true, scan: 'captured', leadsTo: 'historyModal', leavesTabsFree: true },
  { id: 'refundModal', open: refundScript, typedInto: 'nowhere', scan: 'ignored' },
  { id: 'refundModal', step: 'keypad', open: `${refundScript}; refundSelectAll(); openRefundNumpad(0)`, typedInto: '#numpadDisplay', scan: 'ignored' },
  { id: 'adminAuthModal', open: `requireAdminAuth('delete_item')`, typedInto: '#adminAuthPin', scan: 'captured' },
  { id: 'hotkeysHelpModal', open: 'openHotkeysHelp()', mayCoverWeight: true },
  { id: 'hotkeysHelpModal', step: 'over the payment', open: `${paymentScript('cash')}; openHotkeysHelp()`, typedInto: 'nowhere', scan: 'ignored' },
  { id: 'shiftReceiptModal', typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'reopenShiftModal', typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'customerSelectModal', open: paymentScript('debt'), typedInto: 'nowhere', scan: 'ignored' },
  { id: 'debtConfirmModal', open: `${paymentScript('debt')}; selectCustomerTile(${debtorLiteral})`, typedInto: 'nowhere', scan: 'ignored' },
  { id: 'createCustomerModal', open: 'openCreateCustomerModal()', typedInto: 'nowhere', scan: 'ignored' },
  { id: 'customerDupWarnModal', typedInto: 'nowhere', scan: 'ignored' },
  { id: 'debtPaymentModal', step: 'list', open: 'await openDebtPaymentModal()', typedInto: 'nowhere', scan: 'ignored' },
  { id: 'debtPaymentModal', step: 'form', open: `await openDebtPaymentModal(); selectDebtCustomer(${debtorLiteral})`, typedInto: '#debtPaymentAmount', scan: 'ignored' },
  { id: 'debtCancelModal', typedInto: 'nowhere', scan: 'ignored' },
  { id: 'printerSettingsModal', open: 'await openPrinterSettingsModal()' },
  { id: 'terminalSettingsModal', open: 'openTerminalSettings()', typedInto: 'nowhere', scan: 'ignored' },
  { id: 'terminalHelpModal', open: 'openTerminalHelpModal()' },
  { id: 'customerDisplaySettingsModal', open: 'await openCustomerDisplayModal()' },
  { id: 'scannerHwModal', open: 'await openScannerHwModal()', typedInto: 'nowhere', scan: 'ignored' },
  { id: 'terminalWaitModal', open: abovePaymentScript('terminalWaitModal'), typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'terminalActionModal', open: abovePaymentScript('terminalActionModal'), typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'terminalConfirmModal', typedInto: 'nowhere', scan: 'ignored', ignoresEscape: true },
  { id: 'goOnlineModal', open: `offerGoOnline('reconnect')`, offline: true, mayCoverWeight: true },
];
