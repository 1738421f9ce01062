import type { Host } from '../host.ts';
import { errorText } from '../records/result.ts';
import { type PrintOutcome, printStarted } from './print-report.ts';
import { pickPrinter } from './printer-pick.ts';
import type { WatchQueue } from './queue-watch.ts';
import type { PrintRequest, PrintResult } from './records.ts';
import { testPageHtml } from './test-page.ts';

const HEAL_AFTER_MS = 300;
const MAX_COPIES = 99;
const MAX_PAPER_WIDTH = 330;

type PrintingHost = Pick<Host, 'shell' | 'state' | 'window' | 'focus' | 'telemetry' | 'time' | 'handle'>;

/**
 * Replaces a wrong width by 80 mm. Pages may send any value, and the width decides how
 * much memory the picture takes.
 */
function validPaperWidth(paperWidth: unknown): number {
  const width = Number(paperWidth);
  return width >= 10 && width <= MAX_PAPER_WIDTH ? width : 80;
}

/**
 * Prints HTML documents of the pages without a dialog. The page gets its answer when the
 * print queue has accepted the job.
 */
export function addSilentPrintRequests(host: PrintingHost, watchQueue: WatchQueue): void {
  /** If the list of printers can't be read, the requested name goes to the operating system unchecked. */
  async function resolvePrinter(requested: string) {
    return pickPrinter(requested, requested.trim() ? await host.shell.listPrinters().catch(() => []) : []);
  }

  async function printDocument(kind: PrintOutcome['kind'], request?: PrintRequest): Promise<PrintResult> {
    const timing = printStarted(host);
    const asked = {
      kind,
      printer: String(request?.printerName ?? ''),
      paper: validPaperWidth(request?.paperWidth),
    };
    if (typeof request?.html !== 'string' || !request.html) {
      const error = 'Нет документа для печати';
      timing.finished({ ...asked, error });
      return { success: false, error };
    }

    const match = resolvePrinter(asked.printer);
    const copies = Math.min(MAX_COPIES, Math.max(1, Math.floor(Number(request.copies)) || 1));
    const job = {
      html: request.html,
      printer: match.then(({ name }) => name),
      paperWidth: asked.paper,
      copies,
    };
    const error = await host.shell.printDocument(job).then(
      () => undefined,
      (failure) => errorText(failure) || 'Ошибка печати',
    );

    const { name, fallback } = await match;
    if (fallback && kind === 'receipt') {
      console.warn(`Принтера «${asked.printer}» нет, вместо него «${name || 'по умолчанию'}»`);
    }
    timing.finished({ ...asked, error, fallbackTo: fallback ? name : undefined });
    // The driver may have opened a window of its own. The main window needs the focus back, because the
    // scanner types into the window that has the focus.
    host.focus.refocusMainWindow();
    setTimeout(() => host.focus.heal('print').catch(() => {}), HEAL_AFTER_MS);
    if (error) return { success: false, error, ...(fallback && { fallback_from: asked.printer }) };
    void watchQueue(kind, name, 0, timing.since);
    return { success: true, ...(fallback && { fallback_from: asked.printer, printed_on: name }) };
  }

  host.handle({
    'print-receipt': (request) => printDocument('receipt', request),

    'test-print': (request) => {
      const { printerName, paperWidth } =
        typeof request === 'string' ? { printerName: request, paperWidth: 80 } : (request ?? {});
      const html = testPageHtml(
        validPaperWidth(paperWidth),
        host.time.formatDateWithTimezone(new Date()) ?? '',
      );
      return printDocument('test', { html, printerName, paperWidth });
    },

    'get-printers': async () => {
      try {
        const printers = await host.shell.listPrinters();
        return {
          success: true,
          printers: printers.map((printer) => ({
            ...printer,
            displayName: printer.displayName || printer.name,
          })),
        };
      } catch (error) {
        console.error('Список принтеров не получен:', error);
        return { success: false, error: errorText(error), printers: [] };
      }
    },
  });
}
