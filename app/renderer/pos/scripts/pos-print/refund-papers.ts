/** Prints the papers for refunds and for repayments of debts. */
import type { PaperLine } from '../../../../receipts/blocks.ts';
import { type PaperLayout, page } from '../../../../receipts/html.ts';
import { refundLayout, repaymentLayout } from '../../../../receipts/paper-layouts.ts';
import type { PaperRefund } from '../../../../receipts/refund.ts';
import type { PaperRepayment } from '../../../../receipts/repayment.ts';
import { direct, driver } from '../../../../receipts/signs.ts';
import { currentTape, type DrawerOpts, refundPaper, repaymentPaper } from '../../lib/papers.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';
import { _printHtmlDocument, printDirectlyOrAsPage } from './print-document.ts';

/**
 * The lines are built separately for each way of printing, with `direct` or `driver` signs, and
 * only when that way is used. `_legacy` set to true skips direct printing and goes straight to the
 * page.
 */
export function printRefundReceipt(refund: PaperRefund, _legacy = false, drawer?: DrawerOpts): void {
  const printPage = () =>
    printPaper(refundPaper(refund, driver), refundLayout(refund), 'Чек возврата отправлен на печать');
  printDirectlyOrAsPage(() => refundPaper(refund, direct), printPage, _legacy, drawer);
}

export function printDebtPaymentReceipt(
  repayment: PaperRepayment,
  _legacy = false,
  drawer?: DrawerOpts,
): void {
  // A function and not a list, so the repayment is laid out only when a way of printing asks for
  // it. Both ways use the same lines.
  const lines = () => repaymentPaper(repayment);
  printDirectlyOrAsPage(
    lines,
    () => printPaper(lines(), repaymentLayout, 'Чек погашения отправлен на печать'),
    _legacy,
    drawer,
  );
}

function printPaper(lines: PaperLine[], sheet: PaperLayout, sent: string): void {
  // The tape is read once, so the page is laid out for the same width that is passed on to the
  // printer.
  const tape = currentTape();
  _printHtmlDocument(page(lines, sheet, tape), tape.width, { sent });
}

/** Prints another copy, so the cash drawer stays closed. */
export async function printRefundById(refundId: number): Promise<void> {
  const path = `/api/pos/refund/${encodeURIComponent(refundId)}`;
  const { answer, failure } = await askServer<{ refund_data: PaperRefund }>(path, { timeoutMs: NO_TIMEOUT });
  // No `drawer` is passed on. An answer that reports success but has no refund data counts as an
  // error and shows the general loading text if it names no reason.
  if (answer.success && answer.refund_data) printRefundReceipt(answer.refund_data);
  else showToast(failure ? 'Ошибка сервера' : answer.error || 'Ошибка загрузки данных возврата', 'error');
}
