/** Prints all papers. Also contains the settings for this till's printer, and their window. */
import './settings/default-settings.ts';
import { escposHydrate } from './direct/sync-settings.ts';

export {
  formatMoney,
  formatReceiptDateTime,
  getUnitBilingual,
  isPrintableNtin,
} from '../../../../receipts/format.ts';
export { _loyaltyReceiptLines } from '../../../../receipts/loyalty.ts';
export { getOfdHost, getOfdName } from '../../../../receipts/operators.ts';
export { _receiptQrSrc } from '../../../../receipts/qr.ts';
export { _receiptFontFace, _resolvePaperWidth, posVatRate } from '../../lib/papers.ts';
export {
  escposCodepageFor,
  escposLoadSettings,
  escposSavedCodepage,
  escposSupported,
} from './direct/copy.ts';
export * from './direct/diagnostic-prints.ts';
export { escposPrintLegacySample } from './direct/driver-sample.ts';
export {
  escposCollect,
  escposOnTransportChange,
  escposSetStatus,
  escposUseDriver,
  initEscposUI,
} from './direct/settings-form.ts';
export {
  escposHydrate,
  escposSaveSettings,
  escposSyncFlags,
  escposSyncInfo,
} from './direct/sync-settings.ts';
export { printerCensusReport } from './health/census-report.ts';
export {
  printerHealthRefresh,
  printerHelperAvailable,
  printerPurgeAvailable,
} from './health/printer-health.ts';
export { printerPurgeClick } from './health/purge-queue.ts';
export { printQueueProblemText } from './health/queue-problem.ts';
export { printerHealthInit } from './health/start-health.ts';
export { printerVerdict } from './health/verdict.ts';
export { _printHtmlDocument, _watchPrintResult, showPrintError } from './print-document.ts';
export {
  buildWebkassaReceiptHtml,
  shouldUseWebkassaReceipt,
  tryPrintWebkassaReceipt,
} from './ready-receipt.ts';
export { printDebtPaymentReceipt, printRefundById, printRefundReceipt } from './refund-papers.ts';
export { trackRunningPrint, waitForRunningPrints } from './running-prints.ts';
export {
  _printReceiptOwn,
  autoPrintReceipt,
  generateReceiptHtml,
  printReceipt,
  printReceiptById,
} from './sale-receipt.ts';
export { toggleAutoPrint } from './settings/auto-print.ts';
export { initPrinterSettings, loadReceiptSettings } from './settings/shop-settings.ts';
export { _printLocalMode, updateAutoPrintToggle } from './settings/till-settings.ts';
export { printDeliveryReceipt, printShiftClose, printXReport } from './staff-papers.ts';
export { printerPaddingVisibility, showPrinterPaddings } from './window/paddings.ts';
export { loadPrintersList, refreshPrinters } from './window/printer-list.ts';
export { _escposModalOpts, _testSaleData, testPrintReceipt } from './window/test-print.ts';
export { closePrinterSettingsModal, openPrinterSettingsModal, savePrinterSettings } from './window/window.ts';

// Runs once, when this module is first loaded. Imports are evaluated before this line, so the
// modules above have already run, and `default-settings.ts` is listed first because it is imported
// only for its effect. Calling any export therefore needs no separate hydration step by the
// importer, but merely importing this module has this side effect. The function is both imported
// and exported above, because `export … from` creates no local name that could be called here. The
// printer's health is different: `printerHealthInit` is only exported, so nothing here starts it.
escposHydrate();
