/**
 * The window "Смена закрыта" with the figures of the shift. It stays until the cashier chooses how to leave.
 */

import { amountOrZero } from '../../../lib/amounts.ts';
import { currentCashier } from '../../../lib/context.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { formatDateTime } from '../../../lib/format.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { bankRow, formatAmount, setMoney, setMoneyRow } from '../figures.ts';
import { _applyShiftExitButtons } from '../leave-pos.ts';
import { canPrint, printShiftReceipt } from './print-receipt.ts';
import type { ShiftCloseSummary } from './summary.ts';

/**
 * The figures last shown, so that printShiftReceiptAgain can print them without another request.
 * It is null until showShiftReceipt has found its window in the page, and a reprint does nothing
 * before that.
 */
let _lastShiftReceiptData: ShiftCloseSummary | null = null;
/** The panel's text for a refused Z-report, from the HTML. Kept, because another remark may replace it. */
let originalPanelContent: Node[] | undefined;

// Escape must not close this window. Without its buttons the till would stay locked.
defineWindow('shiftReceiptModal', { escape: 'never', scan: 'ignored', serial: 'ignored' });

/**
 * Rewrites every field on each call, because the same window serves one closed shift after
 * another. If the window is not in the page, it returns before the summary is stored.
 */
export function showShiftReceipt(summary: ShiftCloseSummary): void {
  if (!findById('shiftReceiptModal')) return;
  _lastShiftReceiptData = summary;
  // Net of refunds: sales of 50 000 and refunds of 3 000 give 47 000 here, while scSalesTotal
  // still shows 50 000. A missing figure counts as 0, so the result does not become NaN.
  const revenue = (summary.total_sales || 0) - (summary.total_refunds || 0);
  updateZReportNote(summary);

  setText('scRegisterName', summary.register_name || 'Касса');
  setText('receiptCashier', currentCashier()?.display_name || 'Кассир');
  // Without a closing time in the summary the current time is shown.
  setText('receiptClosedAt', formatDateTime(new Date(summary.closed_at || Date.now())));
  setText('receiptSalesCount', summary.sales_count ?? 0);
  setText('receiptSalesTotal', formatAmount(revenue));
  setText('receiptSalesCash', formatAmount(summary.sales_cash));

  setMoney('scSalesCash', summary.sales_cash);
  setMoney('receiptSalesCard', summary.sales_card);
  // With no banks in the summary the list is empty, and replaceChildren then removes the rows of
  // the shift shown before.
  const banks = Object.entries(summary.sales_by_bank ?? {});
  findById('scBankRows')?.replaceChildren(...banks.map(([name, sum]) => bankRow(name, sum.total, sum.count)));
  setMoneyRow('scSalesDebtRow', 'scSalesDebt', summary.sales_debt);
  setMoney('scSalesTotal', summary.total_sales);
  setMoneyRow('scRefundsTotalRow', 'scRefundsTotal', summary.total_refunds, '−');
  setMoney('scNetRevenue', revenue);
  showCashDifference(amountOrZero(summary.cash_difference));

  setMoney('receiptOpeningCash', summary.opening_cash);
  setMoney('receiptSalesCashFlow', summary.sales_cash);
  setMoneyRow('receiptCashInRow', 'receiptCashIn', summary.cash_in);
  setMoneyRow('receiptTransfersInRow', 'receiptTransfersIn', summary.transfers_in_cash);
  setMoneyRow('receiptDebtPaymentsCashRow', 'receiptDebtPaymentsCash', summary.debt_payments_cash);
  setMoneyRow('receiptCashOutRow', 'receiptCashOut', summary.cash_out);
  setMoneyRow('receiptRefundsRow', 'receiptRefundsCash', summary.refunds_cash);
  setMoneyRow('receiptSuppliesRow', 'receiptSuppliesCash', summary.supply_payments_cash);
  setMoneyRow('receiptTransfersOutRow', 'receiptTransfersOut', summary.transfers_out_cash);
  setMoneyRow('receiptOtherExpensesRow', 'receiptOtherExpenses', summary.other_expenses);
  setMoney('receiptExpectedCash', summary.expected_cash);
  setMoney('receiptClosingCash', summary.closing_cash);

  for (const id of ['scPrintAgainBtn', 'scPrintedNote']) setShown(id, canPrint());
  _applyShiftExitButtons();
  setWindowOpen('shiftReceiptModal');
}

/**
 * An error outweighs an info text. Only an info without an error gets the info style and replaces
 * the panel's content; with neither, the panel is hidden but its own content is put back.
 */
function updateZReportNote({ ofd_zreport_error: error, ofd_zreport_info: info }: ShiftCloseSummary): void {
  const panel = findById('scZError');
  if (!panel) return;
  // Must run before replaceChildren below. The first call keeps the nodes themselves, and later
  // calls insert the same ones again instead of building copies.
  originalPanelContent ??= [...panel.childNodes];
  panel.hidden = !error && !info;
  panel.className = !error && info ? 'pos-alert info' : 'pos-alert bad';
  panel.replaceChildren(...(!error && info ? [info] : originalPanelContent));
  setText('scZErrorText', error ?? '');
}

/**
 * 0 shows only the OK status. 500 gives "Излишек" with a plus, −500 gives "Недостача" with no
 * prefix added. The label and the sum are also written for 0, but the status for a difference is
 * hidden then.
 */
function showCashDifference(difference: number): void {
  const isSurplus = difference > 0;
  setShown('scStatusOk', difference === 0);
  setShown('scStatusWarn', difference !== 0);
  const status = findById('scStatusWarn');
  // The whole class is assigned, so the surplus style of an earlier shift cannot remain beside the
  // shortage style.
  if (status) status.className = `sc-status sc-status-${isSurplus ? 'surplus' : 'warn'}`;
  setText('scDiscrepancyLabel', isSurplus ? 'Излишек' : 'Недостача');
  setMoney('receiptDiscrepancy', difference, isSurplus ? '+' : '');
}

export function printShiftReceiptAgain(): void {
  if (_lastShiftReceiptData) printShiftReceipt(_lastShiftReceiptData);
}
