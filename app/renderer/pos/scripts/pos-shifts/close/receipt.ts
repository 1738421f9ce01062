/** Prints the close receipt, whatever the shop says about printing by itself. */
import type { PrintRequest } from '../../../../../printing/records.ts';
import { make } from '../../../../lib/elements.ts';
import { cashier, isDesktop } from '../../../lib/context.ts';
import { paperDateTime, shiftReceiptHtml } from './paper.ts';
import type { ShiftCloseSummary } from './summary.ts';

/** The browser edition prints by its browser, the program only through a host that can. */
export const canPrint = () => !isDesktop() || typeof window.DesktopBridge?.printReceipt === 'function';

/** `plain` skips direct printing, which has failed already. */
export function printShiftReceipt(summary: ShiftCloseSummary, plain = false): void {
  const cashierName = cashier()?.display_name || 'Кассир';
  const context = {
    cashierName,
    registerName: '—',
    openedAt: paperDateTime(summary.opened_at),
    closedAt: paperDateTime(summary.closed_at || new Date()),
  };
  const isTaken =
    !plain &&
    window.escposHandled?.(
      () => window.escposShiftCloseDoc?.(summary, context),
      () => printShiftReceipt(summary, true),
    );
  if (isTaken) return;

  const { printer_name, paper_width } = window.printerSettings ?? {};
  const { shop_name, left_padding, right_padding } = window.receiptSettings ?? {};
  const width = Number(paper_width) || 58;
  const html = shiftReceiptHtml(summary, {
    shopName: shop_name as string | undefined,
    cashierName,
    width,
    left: Number(left_padding ?? 0),
    right: Number(right_padding ?? 2),
    fontFace: window._receiptFontFace?.() ?? window.WK_RECEIPT_FONT_CSS ?? '',
  });
  if (isDesktop())
    printSilently({ html, printerName: String(printer_name || ''), paperWidth: width, silent: true });
  else printByBrowser(html);
}

async function printSilently(request: PrintRequest): Promise<void> {
  try {
    const answer = window.DesktopBridge?.printReceipt?.(request);
    if (answer) await (window._watchPrintResult?.(answer) ?? answer);
  } catch (error) {
    console.error('Чек закрытия смены не напечатан:', error);
  }
}

/** Through the browser's print dialog. */
function printByBrowser(html: string): void {
  const frame = make('iframe', { className: 'print-frame', srcdoc: html });
  frame.onload = () => {
    frame.contentWindow?.print();
    setTimeout(() => frame.remove(), 1000);
  };
  document.body.append(frame);
}
