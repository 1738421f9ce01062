/** The papers that stay with the staff. None of them opens the drawer. */
import { courierLines, type PaperOrder } from '../../../../receipts/courier.ts';
import { page } from '../../../../receipts/html.ts';
import { courierSheet, shiftCloseSheet, xReportSheet } from '../../../../receipts/sheets.ts';
import { type PaperShift, type ShiftContext, shiftCloseLines } from '../../../../receipts/shift-close.ts';
import { direct, driver, type Signs } from '../../../../receipts/signs.ts';
import { type PaperXReport, xReportLines } from '../../../../receipts/x-report.ts';
import { _resolvePaperWidth, currentTape } from '../../lib/papers.ts';
import { printEitherWay, printOnDefault, printQuietly } from './roads.ts';

/**
 * `lines` for the paper are created inside the two callbacks, not here. `printEitherWay` therefore
 * decides which version of the order gets built, and `html` reads the current tape only at that
 * moment.
 */
export function printDeliveryReceipt(order: PaperOrder, _legacy = false): void {
  const html = () => page(courierLines(order, driver), courierSheet(order), currentTape());
  printEitherWay(
    () => courierLines(order, direct),
    () => printOnDefault(html(), _resolvePaperWidth()),
    _legacy,
  );
}

/**
 * Callers may pass null or undefined: nothing is printed then. The check also lets the callbacks
 * below use the report without testing it again.
 */
export function printXReport(report: PaperXReport | null | undefined, _legacy = false): void {
  if (!report) return;
  const html = () => page(xReportLines(report, driver), xReportSheet, currentTape());
  printEitherWay(
    () => xReportLines(report, direct),
    () => printOnDefault(html(), _resolvePaperWidth()),
    _legacy,
  );
}

export function printShiftClose(shift: PaperShift, context: ShiftContext): void {
  // The signs are the only thing that varies between the two routes, so a change made here reaches
  // the direct paper and the page alike. Missing receipt settings count as an empty object.
  const lines = (signs: Signs) => shiftCloseLines(shift, context, window.receiptSettings ?? {}, signs);
  const html = () => page(lines(driver), shiftCloseSheet, currentTape());
  printEitherWay(
    () => lines(direct),
    () => printQuietly(html(), _resolvePaperWidth()),
  );
}
