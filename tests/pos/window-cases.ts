/** One row for each window, or for each of its steps: `windows.test.ts` types and scans over all of them. */
export interface WindowCase {
  id: string;
  step?: string;
  /** The script that opens it over a receipt of one line; unsaid, it is only shown. */
  open?: string;
  /** The window exists on the offline page alone. */
  offline?: true;
  /** Where a hand's keys end: in this field, in the product search behind the window (unsaid), or nowhere. */
  digits?: `#${string}` | 'nowhere';
  /** That field takes any text, not only a number. */
  words?: true;
  /** Unsaid, a scan goes to the goods. `captured`: the window uses it, and its field may change. */
  scan?: 'ignored' | 'captured';
  /** By the cable it goes to the goods all the same: such a code passes no window's keys. */
  cable?: 'goods';
  /** The first code closes it and opens this one. */
  leadsTo?: string;
  /** It may come over a weight that is being asked, and so stands above it. Any other window lies below. */
  notice?: true;
  /** Escape leaves it open. */
  stays?: true;
  /** It holds no work: the header's tabs lead out of it. */
  tabs?: true;
}

const wizard = (rules: object) =>
  `cart = []; Object.assign(storeSettings, ${JSON.stringify(rules)}); await showCloseShiftModal()`;
const salary = wizard({ pos_skip_salary_step: false, pos_auto_closing_cash: false });
const count = wizard({ pos_skip_salary_step: true, pos_auto_closing_cash: false });
const confirmation = wizard({ pos_skip_salary_step: true, pos_auto_closing_cash: true });
const pay = (method: string) => `await openPaymentModal(); selectPaymentMethod('${method}')`;
const customer = `{ id: 1, name: 'Роза', total_debt: 900, current_debt: 900, available: 5000 }`;
const loyalty =
  'storeSettings.loyalty = { enabled: true, max_bonus_payment_percent: 100, cashier_exact_only: true }';
const member = `${loyalty}; await openLoyaltyModal()`;
const spend = `${loyalty};
  loyaltyMember = { id: 1, balance: 500 }; openLoyaltySpendModal()`;
const notes = `${count}; switchShiftTab('bills')`;
const refund = `currentHistorySaleId = 1; currentHistorySaleData = {};
  currentSaleItems = [{ product_id: 1, quantity: 99, price: 100 }]; await openRefundModal()`;
const over = (below: string) => (id: string) =>
  `for (const open of [${below}, ${id}]) open.classList.add('show')`;
const overRequest = over('supplyRequestModal');
const overPayment = over('paymentModal');

// biome-ignore format: a table
export const windowCases: WindowCase[] = [
  { id: 'paymentModal', step: 'cash', open: pay('cash'), digits: '#receivedInput', scan: 'ignored' },
  { id: 'paymentModal', step: 'mixed', open: pay('mixed'), digits: '#mixedCashInput', scan: 'ignored' },
  { id: 'paymentModal', step: 'card', open: pay('card'), digits: 'nowhere', scan: 'ignored' },
  { id: 'quickProductsModal', open: 'await openQuickProductsModal()' },
  { id: 'articlesModal', open: 'await openArticlesModal()' },
  { id: 'variantChoiceModal' },
  { id: 'bundleChoiceModal', open: 'await openBundleChoiceModal({ bundle_choices: [{}] }, () => {})' },
  { id: 'priceCheckModal' },
  { id: 'universalProductModal', open: 'openUniversalProductModal()', digits: '#universalPriceInput', notice: true },
  { id: 'changePriceModal', open: 'openChangePriceModal(0)', digits: '#changePriceInput' },
  { id: 'cartDiscountModal', open: 'openCartDiscountModal()', digits: '#cartDiscountInput' },
  { id: 'itemDiscountModal', open: 'openItemDiscountModal(0)', digits: '#itemDiscountInput' },
  { id: 'qtyModal', open: 'openQtyModalForItem(null, 0)', digits: '#qtyInput' },
  { id: 'extraFunctionsModal', open: 'openExtraFunctionsModal()' },
  { id: 'exitConfirmModal', open: 'exitPos()' },
  { id: 'syncSalesModal', open: 'await openSyncSalesModal()' },
  { id: 'syncProductsModal', open: 'await openSyncProductsModal()' },
  { id: 'updateModal', open: `showUpdateModal('available')` },
  { id: 'reloadConfirmModal', notice: true },
  { id: 'cashOpsModal', open: 'await openCashOpsModal()', digits: '#cashOpsAmount', scan: 'ignored', cable: 'goods' },
  { id: 'xReportModal' },
  { id: 'closeShiftModal', step: 'salary', open: salary, digits: '#salaryAmountInput', scan: 'ignored' },
  { id: 'closeShiftModal', step: 'sum', open: count, digits: '#closingCashInput', scan: 'ignored' },
  { id: 'closeShiftModal', step: 'notes', open: notes, digits: '#bill_20000', scan: 'ignored' },
  { id: 'closeShiftModal', step: 'confirmation', open: confirmation, digits: 'nowhere', scan: 'ignored' },
  // These three are made by their scripts: the wizard above and the old shift have brought two into the page.
  { id: 'shiftPrepOverlay', notice: true },
  { id: 'staleShiftModal', notice: true },
  { id: 'sessionInvalidModal', open: 'showSessionInvalidModal()', notice: true },
  { id: 'deliveryModal', open: 'await showDeliveryModal()', digits: 'nowhere', scan: 'ignored' },
  { id: 'deliveryConfirmModal', open: 'startCookingOrder(1)' },
  { id: 'deliveryCancelModal', open: 'await cancelDeliveryOrder(1)' },
  { id: 'deliveryPaymentModal', open: 'openDeliveryPayment(1, 500)' },
  { id: 'supplyRequestModal', digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'csrSupplierPickerModal', open: overRequest('csrSupplierPickerModal'), digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'csrQtyModal', open: overRequest('csrQtyModal'), digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'csrDeleteConfirmModal', open: overRequest('csrDeleteConfirmModal'), digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'csrPreviewModal', open: overRequest('csrPreviewModal'), digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'pendBlockModal' },
  { id: 'pendingModal', open: 'await openPendingModal()', tabs: true },
  { id: 'pendDeleteModal' },
  { id: 'loyaltyModal', open: member, digits: '#loySearchInput', words: true },
  { id: 'loyaltySpendModal', open: spend, digits: '#loySpendInput', scan: 'ignored' },
  { id: 'pendingSoldWarnModal' },
  { id: 'historyModal', open: 'await showHistoryModal()', digits: '#historySearchInput', words: true, scan: 'captured', tabs: true },
  { id: 'refundsHistoryModal', open: 'await showRefundsModal()', digits: '#historySearchInput', words: true, scan: 'captured', leadsTo: 'historyModal', tabs: true },
  { id: 'refundModal', open: refund, digits: 'nowhere', scan: 'ignored' },
  { id: 'refundModal', step: 'keypad', open: `${refund}; refundSelectAll(); openRefundNumpad(0)`, digits: '#numpadDisplay', scan: 'ignored' },
  { id: 'adminAuthModal', open: `requireAdminAuth('delete_item')`, digits: '#adminAuthPin', scan: 'captured' },
  { id: 'hotkeysHelpModal', open: 'openHotkeysHelp()', notice: true },
  { id: 'hotkeysHelpModal', step: 'over the payment', open: `${pay('cash')}; openHotkeysHelp()`, digits: 'nowhere', scan: 'ignored' },
  { id: 'shiftReceiptModal', digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'reopenShiftModal', digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'customerSelectModal', open: pay('debt'), digits: 'nowhere', scan: 'ignored' },
  { id: 'debtConfirmModal', open: `${pay('debt')}; selectCustomerTile(${customer})`, digits: 'nowhere', scan: 'ignored' },
  { id: 'createCustomerModal', open: 'openCreateCustomerModal()', digits: 'nowhere', scan: 'ignored' },
  { id: 'customerDupWarnModal', digits: 'nowhere', scan: 'ignored' },
  { id: 'debtPaymentModal', step: 'list', open: 'await openDebtPaymentModal()', digits: 'nowhere', scan: 'ignored' },
  { id: 'debtPaymentModal', step: 'form', open: `await openDebtPaymentModal(); selectDebtCustomer(${customer})`, digits: '#debtPaymentAmount', scan: 'ignored' },
  { id: 'debtCancelModal', digits: 'nowhere', scan: 'ignored' },
  { id: 'printerSettingsModal', open: 'await openPrinterSettingsModal()' },
  { id: 'terminalSettingsModal', open: 'openTerminalSettings()', digits: 'nowhere', scan: 'ignored' },
  { id: 'terminalHelpModal', open: 'openTerminalHelpModal()' },
  { id: 'customerDisplaySettingsModal', open: 'await openCustomerDisplayModal()' },
  { id: 'scannerHwModal', open: 'await openScannerHwModal()', digits: 'nowhere', scan: 'ignored' },
  { id: 'terminalWaitModal', open: overPayment('terminalWaitModal'), digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'terminalActionModal', open: overPayment('terminalActionModal'), digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'terminalConfirmModal', digits: 'nowhere', scan: 'ignored', stays: true },
  { id: 'goOnlineModal', open: `offerGoOnline('reconnect')`, offline: true, notice: true },
];
