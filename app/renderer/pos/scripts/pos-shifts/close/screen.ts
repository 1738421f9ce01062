/** "Смена закрыта": the shift's figures, until the cashier takes one of the ways out. */

import { amountOf } from '../../../lib/amounts.ts';
import { cashier } from '../../../lib/context.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { formatDateTime } from '../../../lib/format.ts';
import { showWindow } from '../../../lib/windows.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { amount, bankRow, setMoney, setRow } from '../figures.ts';
import { _applyShiftExitButtons } from '../leaving.ts';
import { canPrint, printShiftReceipt } from './receipt.ts';
import type { ShiftCloseSummary } from './summary.ts';

/**
 * Fills the window with the figures of the closed shift and opens it last, when the fields are
 * already written. The summary is kept here, so that printing again uses the same object and
 * doesn't read the figures back from the page. The window can be filled more than once, so bank
 * rows, the Z-report panel and the status of the cash are replaced or reset on each call.
 */
let _lastShiftReceiptData: ShiftCloseSummary | null = null;
/** The Z-report panel's wording from the markup, which an info replaces. */
let panelWording: Node[] | undefined;

// Without its buttons the till would stay locked.
defineWindow('shiftReceiptModal', { escape: 'never', scan: 'ignored', serial: 'ignored' });

export function showShiftReceipt(summary: ShiftCloseSummary): void {
  // On a page without the window, the summary isn't kept either, so there is nothing new to print
  // again.
  if (!find('shiftReceiptModal')) return;
  _lastShiftReceiptData = summary;
  // Sales after refunds: 50 000 less 3 000 gives 47 000. The total of sales further down is shown
  // before refunds.
  const revenue = (summary.total_sales || 0) - (summary.total_refunds || 0);
  showZReport(summary);

  setText('scRegisterName', summary.register_name || 'Касса');
  setText('receiptCashier', cashier()?.display_name || 'Кассир');
  setText('receiptClosedAt', formatDateTime(new Date(summary.closed_at || Date.now())));
  setText('receiptSalesCount', summary.sales_count ?? 0);
  setText('receiptSalesTotal', amount(revenue));
  setText('receiptSalesCash', amount(summary.sales_cash));

  setMoney('scSalesCash', summary.sales_cash);
  setMoney('receiptSalesCard', summary.sales_card);
  const banks = Object.entries(summary.sales_by_bank ?? {});
  // Replaces the rows of an earlier shift. Without sales by bank, the block ends up empty.
  find('scBankRows')?.replaceChildren(...banks.map(([name, sum]) => bankRow(name, sum.total, sum.count)));
  setRow('scSalesDebtRow', 'scSalesDebt', summary.sales_debt);
  setMoney('scSalesTotal', summary.total_sales);
  setRow('scRefundsTotalRow', 'scRefundsTotal', summary.total_refunds, '−');
  setMoney('scNetRevenue', revenue);
  showDifference(amountOf(summary.cash_difference));

  setMoney('receiptOpeningCash', summary.opening_cash);
  setMoney('receiptSalesCashFlow', summary.sales_cash);
  setRow('receiptCashInRow', 'receiptCashIn', summary.cash_in);
  setRow('receiptTransfersInRow', 'receiptTransfersIn', summary.transfers_in_cash);
  setRow('receiptDebtPaymentsCashRow', 'receiptDebtPaymentsCash', summary.debt_payments_cash);
  setRow('receiptCashOutRow', 'receiptCashOut', summary.cash_out);
  setRow('receiptRefundsRow', 'receiptRefundsCash', summary.refunds_cash);
  setRow('receiptSuppliesRow', 'receiptSuppliesCash', summary.supply_payments_cash);
  setRow('receiptTransfersOutRow', 'receiptTransfersOut', summary.transfers_out_cash);
  setRow('receiptOtherExpensesRow', 'receiptOtherExpenses', summary.other_expenses);
  setMoney('receiptExpectedCash', summary.expected_cash);
  setMoney('receiptClosingCash', summary.closing_cash);

  for (const id of ['scPrintAgainBtn', 'scPrintedNote']) setShown(id, canPrint());
  _applyShiftExitButtons();
  showWindow('shiftReceiptModal');
}

/**
 * An error wins over an info. With an error, the panel has its own wording and the "bad" look;
 * with only an info, it has the info's text instead; with neither, it is hidden.
 */
function showZReport({ ofd_zreport_error: error, ofd_zreport_info: info }: ShiftCloseSummary): void {
  const panel = find('scZError');
  if (!panel) return;
  // Saved once, before the first replacement, or else an info's text could be taken for the
  // panel's wording. The copy into an array is needed because childNodes is live and would change
  // with the panel.
  panelWording ??= [...panel.childNodes];
  panel.hidden = !error && !info;
  panel.className = !error && info ? 'pos-alert info' : 'pos-alert bad';
  panel.replaceChildren(...(!error && info ? [info] : panelWording));
  // Comes after the replacement, because an element among the saved nodes can be found by its id
  // only once it is back in the page.
  setText('scZErrorText', error ?? '');
}

/**
 * A difference of -500 is a shortage and keeps its own minus, while 500 is a surplus and gets a
 * plus. Only exactly 0 shows the block for a matching drawer.
 */
function showDifference(difference: number): void {
  const surplus = difference > 0;
  setShown('scStatusOk', difference === 0);
  setShown('scStatusWarn', difference !== 0);
  const status = find('scStatusWarn');
  // Sets the whole class attribute, so the colour class of an earlier result doesn't stay beside
  // the new one.
  if (status) status.className = `sc-status sc-status-${surplus ? 'surplus' : 'warn'}`;
  setText('scDiscrepancyLabel', surplus ? 'Излишек' : 'Недостача');
  setMoney('receiptDiscrepancy', difference, surplus ? '+' : '');
}

export function printShiftReceiptAgain(): void {
  // Does nothing until a closed shift has been shown.
  if (_lastShiftReceiptData) printShiftReceipt(_lastShiftReceiptData);
}
