/** Papers: which road each one takes, the printer of this till, and its window. */
import './settings/state.ts';
import { escposHydrate } from './direct/sync.ts';

export { _loyaltyReceiptLines } from '../../../../receipts/loyalty.ts';
export { getOfdHost, getOfdName } from '../../../../receipts/operators.ts';
export { _receiptQrSrc } from '../../../../receipts/qr.ts';
export {
  formatMoney,
  formatReceiptDateTime,
  getUnitBilingual,
  isPrintableNtin,
} from '../../../../receipts/words.ts';
export { _receiptFontFace, _resolvePaperWidth, posVatRate } from '../../lib/papers.ts';
export {
  escposCollect,
  escposOnTransportChange,
  escposSetStatus,
  escposUseDriver,
  initEscposUI,
} from './direct/block.ts';
export {
  escposCodepageFor,
  escposLoadSettings,
  escposSavedCodepage,
  escposSupported,
} from './direct/copy.ts';
export * from './direct/diagnostics.ts';
export { escposPrintLegacySample } from './direct/driver-sample.ts';
export { escposHydrate, escposSaveSettings, escposSyncFlags, escposSyncInfo } from './direct/sync.ts';
export { printerHealthRefresh, printerHelperAvailable, printerPurgeAvailable } from './health/line.ts';
export { printQueueProblemText } from './health/problem.ts';
export { printerPurgeClick } from './health/purge.ts';
export { printerCensusReport } from './health/report.ts';
export { printerHealthInit } from './health/start.ts';
export { printerVerdict } from './health/verdict.ts';
export { printDebtPaymentReceipt, printRefundById, printRefundReceipt } from './money-back.ts';
export { buildWebkassaReceiptHtml, shouldUseWebkassaReceipt, tryPrintWebkassaReceipt } from './ready.ts';
export { _printHtmlDocument, _watchPrintResult, sayNotPrinted } from './roads.ts';
export {
  _printReceiptOwn,
  autoPrintReceipt,
  generateReceiptHtml,
  printReceipt,
  printReceiptById,
} from './sale.ts';
export { toggleAutoPrint } from './settings/auto-print.ts';
export { _printLocalMode, updateAutoPrintToggle } from './settings/machine.ts';
export { initPrinterSettings, loadReceiptSettings } from './settings/shop.ts';
export { printDeliveryReceipt, printShiftClose, printXReport } from './staff.ts';
export { loadPrintersList, refreshPrinters } from './window/list.ts';
export { printerPaddingVisibility, showPrinterPaddings } from './window/paddings.ts';
export { _escposModalOpts, _testSaleData, testPrintReceipt } from './window/test-print.ts';
export { closePrinterSettingsModal, openPrinterSettingsModal, savePrinterSettings } from './window/window.ts';

escposHydrate();
