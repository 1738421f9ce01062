/** Makes each kind of paper as a list of blocks for direct printing. */
import { withoutRoles } from '../../../../receipts/blocks.ts';
import { courierLines, type PaperOrder } from '../../../../receipts/courier.ts';
import { footer, type Shop, shopHeader } from '../../../../receipts/frame.ts';
import { goodsLines, type PaperItem } from '../../../../receipts/goods.ts';
import { type ReadyOptions, readyReceiptLines } from '../../../../receipts/ready.ts';
import type { PaperRefund } from '../../../../receipts/refund.ts';
import type { PaperRepayment } from '../../../../receipts/repayment.ts';
import type { PaperSale } from '../../../../receipts/sale.ts';
import { type PaperShift, type ShiftContext, shiftCloseLines } from '../../../../receipts/shift-close.ts';
import { direct } from '../../../../receipts/signs.ts';
import { type PaperXReport, xReportLines } from '../../../../receipts/x-report.ts';
import { refundPaper, repaymentPaper, salePaper } from '../../lib/papers.ts';

/**
 * The builder runs first and `withoutRoles` is applied to its result, the same step the text mode
 * takes before it hands a paper to `printDoc`.
 */
export const escposSaleDoc = (sale: PaperSale) => withoutRoles(salePaper(sale, direct));
export const escposRefundDoc = (refund: PaperRefund) => withoutRoles(refundPaper(refund, direct));
export const escposDebtDoc = (repayment: PaperRepayment) => withoutRoles(repaymentPaper(repayment));
export const escposDeliveryDoc = (order: PaperOrder) => withoutRoles(courierLines(order, direct));
export const escposXReportDoc = (report: PaperXReport) => withoutRoles(xReportLines(report, direct));
/**
 * The receipt settings are read from the window at each call, so a replaced object counts for the
 * next paper. While they are unset, an empty object is passed instead.
 */
export const escposShiftCloseDoc = (shift: PaperShift, context: ShiftContext = {}) =>
  withoutRoles(shiftCloseLines(shift, context, window.receiptSettings ?? {}, direct));
/**
 * The lines come ready from the caller as `unknown`, so their form is not checked here. Neither
 * `direct` nor the receipt settings are passed on.
 */
export const escposWebkassaDoc = (lines: unknown[], options: ReadyOptions = {}) =>
  withoutRoles(readyReceiptLines(lines, options));

export const escposShopHeader = (shop: Shop) => withoutRoles(shopHeader(shop));
export const escposFooter = (shop: Shop) => withoutRoles(footer(shop));
/**
 * Gives the blocks of one item, not a whole paper. The caller supplies `number`, because no count
 * is kept between calls.
 */
export const escposItemBlocks = (item: PaperItem, number: number, isFiscal: boolean) =>
  withoutRoles(goodsLines(item, number, isFiscal, direct));
