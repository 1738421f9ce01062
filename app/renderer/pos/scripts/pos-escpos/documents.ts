/** Every paper as the list of blocks that goes past the printer's driver. */
import { plain } from '../../../../receipts/blocks.ts';
import { courierLines, type PaperOrder } from '../../../../receipts/courier.ts';
import { footer, type Shop, shopHeader } from '../../../../receipts/frame.ts';
import { goodsLines, type PaperItem } from '../../../../receipts/goods.ts';
import { type ReadyOptions, readyLines } from '../../../../receipts/ready.ts';
import type { PaperRefund } from '../../../../receipts/refund.ts';
import type { PaperRepayment } from '../../../../receipts/repayment.ts';
import type { PaperSale } from '../../../../receipts/sale.ts';
import { type PaperShift, type ShiftContext, shiftCloseLines } from '../../../../receipts/shift-close.ts';
import { direct } from '../../../../receipts/signs.ts';
import { type PaperXReport, xReportLines } from '../../../../receipts/x-report.ts';
import { refundPaper, repaymentPaper, salePaper } from '../../lib/papers.ts';

export const escposSaleDoc = (sale: PaperSale) => plain(salePaper(sale, direct));
export const escposRefundDoc = (refund: PaperRefund) => plain(refundPaper(refund, direct));
export const escposDebtDoc = (repayment: PaperRepayment) => plain(repaymentPaper(repayment));
export const escposDeliveryDoc = (order: PaperOrder) => plain(courierLines(order, direct));
export const escposXReportDoc = (report: PaperXReport) => plain(xReportLines(report, direct));
export const escposShiftCloseDoc = (shift: PaperShift, context: ShiftContext = {}) =>
  plain(shiftCloseLines(shift, context, window.receiptSettings ?? {}, direct));
export const escposWebkassaDoc = (lines: unknown[], options: ReadyOptions = {}) =>
  plain(readyLines(lines, options));

export const escposShopHeader = (shop: Shop) => plain(shopHeader(shop));
export const escposFooter = (shop: Shop) => plain(footer(shop));
export const escposItemBlocks = (item: PaperItem, number: number, isFiscal: boolean) =>
  plain(goodsLines(item, number, isFiscal, direct));
