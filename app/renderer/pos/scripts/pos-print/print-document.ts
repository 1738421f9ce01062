/** Three ways to print: directly, through the host and the driver, or with the browser's print dialog. */
import type { PrintRequest, PrintResult } from '../../../../printing/records.ts';
import type { PaperLine } from '../../../../receipts/blocks.ts';
import { makeElement } from '../../../lib/elements.ts';
import type { DrawerOpts } from '../../lib/papers.ts';
import { noteChangeShown } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { trackRunningPrint } from './running-prints.ts';

/** The font and the QR code must be drawn before the print dialog copies the page. */
const DRAWING_DELAY_MS = 250;
const FRAME_LIFETIME_MS = 1000;
const PRINT_FAILED_TEXT = 'Ошибка печати';
/** Errors stay visible for long, because the cashier first looks at the printer and then at the screen. */
export const PRINT_ERROR_SHOWN_MS = 12_000;

let _printFallbackToastShown = false;

/**
 * Offers a paper to direct printing. If direct printing is off, or fails before its first byte, `printPage`
 * is called. With `wasOffered` direct printing has already failed, so `printPage` is called immediately.
 */
export function printDirectlyOrAsPage(
  lines: () => PaperLine[],
  printPage: () => void,
  wasOffered = false,
  drawer?: DrawerOpts,
): void {
  if (wasOffered || !window.escposHandled?.(lines, printPage, drawer)) printPage();
}

export const canHostPrint = () => typeof window.DesktopBridge?.printReceipt === 'function';

/**
 * Prints a document, on this till's printer if no other one is named. The notice
 * doesn't wait for the printer.
 */
export function _printHtmlDocument(
  html: string,
  paperWidth: number,
  { sent = 'Чек отправлен на печать', printerName }: { sent?: string; printerName?: string } = {},
): void {
  printWithoutSuccessNotice(html, paperWidth, printerName);
  if (canHostPrint()) showToast(sent, 'success');
}

/** Shows a notice only if printing fails. Resolves when the host has answered, and never rejects. */
export async function printWithoutSuccessNotice(
  html: string,
  paperWidth: number,
  printerName = window.printerSettings?.printer_name || '',
): Promise<void> {
  if (canHostPrint()) await printThroughHost({ html, printerName, paperWidth, silent: true });
  else printInFrame(html);
}

/** For papers that stay with the staff. No printer is named, so the system's default printer prints them. */
export function printOnDefaultPrinter(html: string, paperWidth: number): void {
  if (canHostPrint()) printThroughHost({ html, paperWidth });
  else printInWindow(html, 'width=400,height=600');
}

async function printThroughHost(request: PrintRequest): Promise<void> {
  try {
    const { success, error } = await _watchPrintResult(window.DesktopBridge!.printReceipt!(request));
    if (success) return;
    console.error(PRINT_FAILED_TEXT, error);
    showPrintError(error);
  } catch (error) {
    // Show no reason, because errors of the bridge are written for developers.
    console.error(PRINT_FAILED_TEXT, error);
    showPrintError();
  }
}

/**
 * A host that knows no reason returns `PRINT_FAILED_TEXT` as the reason. This text must not be shown twice.
 */
export function showPrintError(why?: string): void {
  showToast(
    why && why !== PRINT_FAILED_TEXT ? `${PRINT_FAILED_TEXT}: ${why}` : PRINT_FAILED_TEXT,
    'error',
    PRINT_ERROR_SHOWN_MS,
  );
}

/** Tells the cashier once that the saved printer is missing, and which printer was used instead. */
export function _watchPrintResult(answer: Promise<PrintResult>): Promise<PrintResult> {
  trackRunningPrint(Promise.resolve(answer).then(warnOfOtherPrinter));
  return answer;
}

function warnOfOtherPrinter(result: PrintResult | undefined): void {
  // After a failure no other printer has printed the paper.
  if (!result?.success || !result.fallback_from || _printFallbackToastShown) return;
  _printFallbackToastShown = true;
  const usedPrinter = result.printed_on ? `«${result.printed_on}»` : 'принтер по умолчанию';
  const missingText = `Принтер «${result.fallback_from}» на этой кассе не найден`;
  showToast(`${missingText} — чек ушёл на ${usedPrinter}. Проверьте Доп. функции → Печать`, 'warning', 9000);
}

function printInFrame(html: string): void {
  const frame = makeElement('iframe', { className: 'print-frame', srcdoc: html });
  frame.onload = () =>
    setTimeout(() => {
      try {
        // `print` returns when the dialog is closed. Until then the dialog has covered the change, so the
        // cashier can read the change only now.
        frame.contentWindow?.print();
        noteChangeShown();
      } catch (error) {
        console.error('Ошибка печати:', error);
      }
      setTimeout(() => frame.remove(), FRAME_LIFETIME_MS);
    }, DRAWING_DELAY_MS);
  document.body.append(frame);
}

export function printInWindow(html: string, size: string): void {
  const printWindow = window.open('', '_blank', size);
  if (!printWindow) {
    showPrintError('браузер не открыл окно печати');
    return;
  }
  printWindow.document.write(html);
  printWindow.document.close();
  printWindow.focus();
  setTimeout(() => {
    printWindow.print();
    printWindow.close();
  }, DRAWING_DELAY_MS);
}
