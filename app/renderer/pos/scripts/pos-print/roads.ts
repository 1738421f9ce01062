/** The roads to paper: past the driver, through the host's silent print, or through the browser's dialog. */
import type { PrintRequest, PrintResult } from '../../../../printing/records.ts';
import type { Line } from '../../../../receipts/blocks.ts';
import { make } from '../../../lib/elements.ts';
import type { DrawerOpts } from '../../lib/papers.ts';
import { changeJustShown } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';

/** The embedded font and the QR picture need a moment before the dialog takes its copy of the page. */
const DRAWN_MS = 250;
const FRAME_STAYS_MS = 1000;
const FAILED = 'Ошибка печати';
/** The cashier looks at the printer first, and only then at the screen. */
export const NO_PAPER_SHOWN_MS = 12_000;

let _printFallbackToastShown = false;

/**
 * Offers a paper to direct printing, and prints its page when that declines or fails before its first byte.
 * `isOffered` says that it has failed already: no paper is offered twice.
 */
export function printEitherWay(
  lines: () => Line[],
  printPage: () => void,
  isOffered = false,
  drawer?: DrawerOpts,
): void {
  if (isOffered || !window.escposHandled?.(lines, printPage, drawer)) printPage();
}

export const hostPrints = () => typeof window.DesktopBridge?.printReceipt === 'function';

/** Prints a whole document, on this till's printer unless another is named, and says so at once. */
export function _printHtmlDocument(
  html: string,
  paperWidth: number,
  { sent = 'Чек отправлен на печать', printerName }: { sent?: string; printerName?: string } = {},
): void {
  printQuietly(html, paperWidth, printerName);
  if (hostPrints()) showToast(sent, 'success');
}

/** Speaks only when the print fails. Ends when the host has answered, and never rejects. */
export async function printQuietly(
  html: string,
  paperWidth: number,
  printerName = window.printerSettings?.printer_name || '',
): Promise<void> {
  if (hostPrints()) await askHost({ html, printerName, paperWidth, silent: true });
  else printInFrame(html);
}

/** The staff's own papers name no printer: they go to the system's default one. */
export function printOnDefault(html: string, paperWidth: number): void {
  if (hostPrints()) askHost({ html, paperWidth });
  else printInWindow(html, 'width=400,height=600');
}

async function askHost(request: PrintRequest): Promise<void> {
  try {
    const { success, error } = await _watchPrintResult(window.DesktopBridge!.printReceipt!(request));
    if (success) return;
    console.error(FAILED, error);
    sayNotPrinted(error);
  } catch (error) {
    // What the bridge throws is no text for a cashier.
    console.error(FAILED, error);
    sayNotPrinted();
  }
}

/** A host that knows no reason gives these very words for one. */
export function sayNotPrinted(why?: string): void {
  showToast(why && why !== FAILED ? `${FAILED}: ${why}` : FAILED, 'error', NO_PAPER_SHOWN_MS);
}

/** Tells the cashier, once, that the saved printer is missing and where the paper went instead. */
export function _watchPrintResult(answer: Promise<PrintResult>): Promise<PrintResult> {
  Promise.resolve(answer).then(warnOfOtherPrinter, () => {});
  return answer;
}

function warnOfOtherPrinter(result: PrintResult | undefined): void {
  // After a failure no paper went anywhere.
  if (!result?.success || !result.fallback_from || _printFallbackToastShown) return;
  _printFallbackToastShown = true;
  const to = result.printed_on ? `«${result.printed_on}»` : 'принтер по умолчанию';
  const missing = `Принтер «${result.fallback_from}» на этой кассе не найден`;
  showToast(`${missing} — чек ушёл на ${to}. Проверьте Доп. функции → Печать`, 'warning', 9000);
}

function printInFrame(html: string): void {
  const frame = make('iframe', { className: 'print-frame', srcdoc: html });
  frame.onload = () =>
    setTimeout(() => {
      try {
        // Returns when the dialog is closed.
        frame.contentWindow?.print();
        changeJustShown();
      } catch (error) {
        console.error('Ошибка печати:', error);
      }
      setTimeout(() => frame.remove(), FRAME_STAYS_MS);
    }, DRAWN_MS);
  document.body.append(frame);
}

export function printInWindow(html: string, size: string): void {
  const sheet = window.open('', '_blank', size);
  if (!sheet) {
    sayNotPrinted('браузер не открыл окно печати');
    return;
  }
  sheet.document.write(html);
  sheet.document.close();
  sheet.focus();
  setTimeout(() => {
    sheet.print();
    sheet.close();
  }, DRAWN_MS);
}
