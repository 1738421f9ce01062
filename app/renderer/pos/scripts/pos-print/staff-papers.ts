/** Prints the papers for the staff: deliveries and reports. None of them opens the cash drawer. */
import { courierLines, type PaperOrder } from '../../../../receipts/courier.ts';
import { page } from '../../../../receipts/html.ts';
import { courierLayout, shiftCloseLayout, xReportLayout } from '../../../../receipts/paper-layouts.ts';
import { type PaperShift, type ShiftContext, shiftCloseLines } from '../../../../receipts/shift-close.ts';
import { direct, driver, type Signs } from '../../../../receipts/signs.ts';
import { type PaperXReport, xReportLines } from '../../../../receipts/x-report.ts';
import { _resolvePaperWidth, currentTape } from '../../lib/papers.ts';
import { printDirectlyOrAsPage, printOnDefaultPrinter, printWithoutSuccessNotice } from './print-document.ts';

/**
 * The same order is laid out by `courierLines` for either route, with `direct` signs for direct
 * printing and `driver` signs for the page. Both routes are passed as functions, so the page, the
 * tape and the paper width are worked out only if the page route is really used.
 */
export function printDeliveryReceipt(order: PaperOrder, _legacy = false): void {
  const createPage = () => page(courierLines(order, driver), courierLayout(order), currentTape());
  printDirectlyOrAsPage(
    () => courierLines(order, direct),
    () => printOnDefaultPrinter(createPage(), _resolvePaperWidth()),
    _legacy,
  );
}

/**
 * A missing report ends the call without a paper or a message.
 */
export function printXReport(report: PaperXReport | null | undefined, _legacy = false): void {
  if (!report) return;
  const createPage = () => page(xReportLines(report, driver), xReportLayout, currentTape());
  printDirectlyOrAsPage(
    () => xReportLines(report, direct),
    () => printOnDefaultPrinter(createPage(), _resolvePaperWidth()),
    _legacy,
  );
}

export function printShiftClose(shift: PaperShift, context: ShiftContext): void {
  // Both routes share this function, so they get the same shift, context and settings and differ
  // only in the signs. The receipt settings are read when the lines are created, and an empty
  // object stands in if there are none.
  const createLines = (signs: Signs) => shiftCloseLines(shift, context, window.receiptSettings ?? {}, signs);
  const createPage = () => page(createLines(driver), shiftCloseLayout, currentTape());
  printDirectlyOrAsPage(
    () => createLines(direct),
    () => printWithoutSuccessNotice(createPage(), _resolvePaperWidth()),
  );
}
