/** The X-report: figures of the open shift. It closes nothing and does not go to the fiscal operator. */

import type { PaperXReport } from '../../../../receipts/x-report.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatClockTime } from '../../lib/format.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { uploadMoneyRecords } from './close/unsent-records.ts';
import { formatAmount as _xrFmt, type Amount, bankRow, setMoney, setMoneyRow } from './figures.ts';
import { refuseWithoutServer } from './refuse-without-server.ts';
import { addTimeZone } from './server-times.ts';

const FAILED_TEXT = 'Не удалось получить X-отчёт';

/**
 * Two more fields for the card money. by_bank is used only when split_bank_accounts is set;
 * otherwise the window keeps the single card row.
 */
interface XReport extends PaperXReport {
  sales?: PaperXReport['sales'] & {
    split_bank_accounts?: boolean;
    by_bank?: { name?: string; total: number }[];
  };
}

/**
 * The last report that loaded well, kept for printing. A later load that fails leaves it as it
 * was, and the print button stays hidden until a report is on the screen again.
 */
let _lastXReportData: XReport | null = null;
/**
 * Each load takes its own check from here. When a newer load has begun, the check of the older one
 * turns false and its answer is dropped.
 */
const nextReportLoad = createLatestTracker();

defineWindow('xReportModal', { close: closeXReportModal, closesOnOutsideTouch: true });

/**
 * Opens the window with the loading note and starts the load without waiting for it, so the
 * promise ends before the figures are there. Without the server or without an open shift nothing
 * opens.
 */
export async function openXReportModal(): Promise<void> {
  if (!findById('xReportModal') || (await refuseWithoutServer('xReport'))) return;
  if (!currentShift) {
    showToast('Нет открытой смены', 'warning');
    return;
  }
  window.closeExtraFunctionsModal?.();
  // Must come before the window opens. Otherwise the figures or the error of the previous opening
  // would be visible until the new answer comes.
  showReportPart('xrLoading');
  setWindowOpen('xReportModal');
  loadXReport();
}

/**
 * Exactly one of the three parts is visible at a time. The print button goes with the figures, so
 * it is hidden during loading and after an error.
 */
function showReportPart(shown: 'xrLoading' | 'xrError' | 'xrBody'): void {
  for (const id of ['xrLoading', 'xrError', 'xrBody']) setShown(id, id === shown);
  setShown('xrPrintBtn', shown === 'xrBody');
}

async function loadXReport(): Promise<void> {
  // Taken before the first wait, so that the order of the openings decides which load is the
  // latest, not the time that each upload needs.
  const isLatest = nextReportLoad();
  // The report is asked for only after this has ended, so that the server can count the records in
  // its figures.
  await uploadMoneyRecords();
  const { ok, status, answer, failure } = await askServer<{ report: XReport }>('/api/shift/x-report', {
    timeoutMs: NO_TIMEOUT,
    signal: isLatest.signal,
  });
  // If the window was opened twice in a row, the first load stops here and shows neither its
  // figures nor its error over those of the second.
  if (!isLatest()) return;
  if (ok && answer.success && answer.report) {
    const { report } = answer;
    // Both times are completed before the report is stored, so the window and the printed copy
    // work with the same values.
    report.generated_at = addTimeZone(report.generated_at);
    if (report.shift) report.shift.opened_at = addTimeZone(report.shift.opened_at);
    _lastXReportData = report;
    _renderXReport(report);
  } else if (failure && status < 400) {
    // Here no error status explains the failure, so the cashier reads about the connection. With a
    // status of 400 or more the branch below runs, where the text of the server comes first.
    console.error('X-отчёт:', failure);
    showReportError('Ошибка соединения. Попробуйте позже.');
  } else {
    // The server may refuse without a readable reason.
    showReportError(answer.error || FAILED_TEXT);
  }
}

function showReportError(text: string): void {
  setText('xrError', text);
  showReportPart('xrError');
}

/**
 * Fills the whole window from one report. A missing part becomes an empty object, so its counts
 * fall back to 0 and its amounts reach the helpers as undefined.
 */
function _renderXReport(report: XReport): void {
  showReportPart('xrBody');
  // The server may send null for a part without any operations.
  const [sales, refunds, cash] = [report.sales ?? {}, report.refunds ?? {}, report.cash ?? {}];
  setText('xrRegisterName', report.shift?.register_name || 'Касса');
  setText('xrCashier', report.cashier?.name || 'Кассир');
  if (report.generated_at) setText('xrGeneratedAt', formatReportTime(report.generated_at));
  // Sales less refunds: 50 000 sold and 2 000 returned give 48 000. This sum goes to xrSalesTotal
  // and xrNetRevenue, while xrSalesTotalRow shows the sales before refunds.
  const revenue = (sales.total || 0) - (refunds.total || 0);

  setText('xrSalesCount', sales.count ?? 0);
  setText('xrSalesTotal', _xrFmt(revenue));
  // Read from the cash part, like xrCashSales below. The row xrSalesCashRow takes its amount from
  // the sales part instead.
  setText('xrSalesCash', _xrFmt(cash.sales_cash));

  setMoney('xrSalesCashRow', sales.cash);
  // Empty when the split is off or the server sent no list, and then the simple card row is shown.
  // With two banks that row is hidden and two bank rows stand in its place.
  const banks = (sales.split_bank_accounts && sales.by_bank) || [];
  setShown('xrSalesCardRowSimple', banks.length === 0);
  setMoney('xrSalesCardRow', sales.card);
  // Replacing all children also removes the bank rows of an earlier report when the new one has
  // none.
  findById('xrBankRows')?.replaceChildren(
    ...banks.map(({ name, total }) => bankRow(name || 'Безнал', total)),
  );
  setMoneyRow('xrSalesDebtRow', 'xrSalesDebt', sales.debt);
  setMoneyRow('xrDiscountsRow', 'xrDiscounts', sales.discounts, '−');
  setMoney('xrSalesTotalRow', sales.total);
  setMoneyRow('xrRefundsTotalRow', 'xrRefundsTotalAmt', refunds.total, '−');
  setMoney('xrNetRevenue', revenue);
  setShown('xrRefundsHeader', (refunds.count ?? 0) > 0);
  setShown('xrRefundsCountRow', (refunds.count ?? 0) > 0);
  setText('xrRefundsCount', refunds.count ?? 0);
  setMoneyRow('xrRefundsCashFlowRow', 'xrRefundsCashAmt', refunds.cash);
  setMoneyRow('xrRefundsCardRow', 'xrRefundsCardAmt', refunds.card);

  setMoney('xrOpeningCash', cash.opening_cash);
  setMoney('xrCashSales', cash.sales_cash);
  // Each entry holds the id of the amount, its value and its sign. The minus marks money that left
  // the cash drawer.
  const rows: [string, Amount, string][] = [
    ['xrCashIn', cash.cash_in, ''],
    ['xrTransfersIn', cash.transfers_in_cash, ''],
    ['xrDebtPayments', cash.debt_payments_cash, ''],
    ['xrIncomePayments', cash.income_payments_cash, ''],
    ['xrCashOut', cash.cash_out, '−'],
    ['xrSupplies', cash.supply_payments_cash, '−'],
    ['xrTransfersOut', cash.transfers_out_cash, '−'],
    ['xrOtherExpenses', cash.other_expenses_cash, '−'],
  ];
  // The id of the row is the id of the amount plus "Row", as in xrCashIn and xrCashInRow. The
  // refunds below don't follow this pattern, so they have their own call.
  for (const [id, value, sign] of rows) setMoneyRow(`${id}Row`, id, value, sign);
  setMoneyRow('xrRefundsRow', 'xrRefundsCash', cash.refunds_cash, '−');
  setMoney('xrExpectedCash', cash.expected_cash);
  setMoneyRow('xrDebtHint', 'xrDebtHintAmount', sales.debt);
}

/**
 * A text that is no valid date is shown as it came, because formatting it would print "Invalid
 * Date".
 */
function formatReportTime(text: string): string {
  const date = new Date(text);
  return Number.isNaN(date.getTime()) ? text : `${date.toLocaleDateString('ru-RU')} ${formatClockTime(date)}`;
}

/**
 * Prints the stored report and asks the server for nothing. The print function is looked up on
 * window at the moment of the touch, and a toast tells the cashier if it is absent.
 */
export function printXReportFromModal(): void {
  if (!_lastXReportData) showToast('Нечего печатать — отчёт ещё не загружен', 'warning');
  else if (!window.printXReport) showToast('Печать недоступна', 'error');
  else window.printXReport(_lastXReportData);
}

export function closeXReportModal(): void {
  dropFocus();
  setWindowOpen('xReportModal', false);
}

export function applyXReportAllowed(allowed: boolean): void {
  setShown('xReportBtn', allowed);
}
