import { join } from 'node:path';
import { drawingDpi, TAPE_DPI } from '../../printing/picture.ts';
import { loadPrintSystem, type PrintSystem } from '../../printing/print-system.ts';
import type { Printer } from '../../printing/records.ts';
import type { DevTools } from '../devtools.ts';
import type { HiddenPage } from './hidden-page.ts';
import { createHiddenPageOpener, startHeadlessBrowser } from './hidden-page-opener.ts';

const PRINT_LIMIT_MS = 60_000;
const LIST_LIMIT_MS = 10_000;
/**
 * A hidden page is closed after this many prints. A till runs for weeks, and memory that the
 * page does not free would add up.
 */
const PRINTS_PER_PAGE = 500;

interface DocumentJob {
  html: string;
  /**
   * The printer's name; empty for the system's default printer. The document is drawn
   * while the name is still looked up.
   */
  printer: string | Promise<string>;
  /** Millimetres. */
  paperWidth: number;
  copies: number;
}

/** Both functions have a time limit, and fail with a message for the cashier. */
export interface ShellPrinting {
  listPrinters(): Promise<Printer[]>;
  /** Resolves when the print queue has accepted the job. */
  printDocument(job: DocumentJob): Promise<void>;
}

function limitTime<Result>(ms: number, timeoutText: string, work: (signal: AbortSignal) => Promise<Result>) {
  return new Promise<Result>((resolve, reject) => {
    const deadline = new AbortController();
    const timer = setTimeout(() => {
      reject(new Error(timeoutText));
      deadline.abort();
    }, ms);
    work(deadline.signal)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

export const createBrowserPrinting = (tools: () => DevTools | undefined, userDataPath: string) =>
  createShellPrinting(
    createHiddenPageOpener(tools, () => startHeadlessBrowser(join(userDataPath, 'print-browser'))),
  );

export function createShellPrinting(
  openPage: () => Promise<HiddenPage>,
  loadSystem: () => Promise<PrintSystem> = loadPrintSystem,
): ShellPrinting {
  let loadedSystem: Promise<PrintSystem> | undefined;
  const getPrintSystem = () => {
    loadedSystem ??= loadSystem();
    return loadedSystem;
  };
  /**
   * A page that has drawn without an error is kept for the next print, because opening a
   * page takes longer than drawing.
   */
  let idlePage: { page: HiddenPage; prints: number } | null = null;
  let lastDpi = TAPE_DPI;

  async function drawDocument(
    job: DocumentJob,
    dpi: number,
    signal: AbortSignal,
  ): ReturnType<HiddenPage['draw']> {
    const waiting = idlePage;
    idlePage = null;
    const { page, prints } = waiting ?? { page: await openPage(), prints: 0 };
    signal.addEventListener('abort', page.close);
    try {
      signal.throwIfAborted();
      const drawn = await page.draw(job.html, job.paperWidth, dpi);
      if (idlePage || signal.aborted || prints >= PRINTS_PER_PAGE) page.close();
      else idlePage = { page, prints: prints + 1 };
      return drawn;
    } catch (error) {
      page.close();
      // The system may have ended the page while it was idle. Then a new page draws
      // the paper, so that it is not lost.
      if (prints && !signal.aborted) return drawDocument(job, dpi, signal);
      throw error;
    } finally {
      signal.removeEventListener('abort', page.close);
    }
  }

  return {
    listPrinters: () =>
      limitTime(LIST_LIMIT_MS, 'Система не ответила на запрос списка принтеров', async (signal) =>
        (await getPrintSystem()).listPrinters(signal),
      ),

    printDocument: (job) =>
      limitTime(PRINT_LIMIT_MS, 'Печать не завершилась за минуту', async (signal) => {
        const { resolution, printPicture } = await getPrintSystem();
        // Nearly every print goes to the same printer as the last one. So drawing starts before the
        // printer has told its resolution.
        const drawing = drawDocument(job, lastDpi, signal);
        const asking = Promise.resolve(job.printer).then((printer) => resolution(printer, signal));
        // Wait for both, even if one fails, because the time limit must last as long as the page is drawing.
        await Promise.allSettled([drawing, asking]);
        lastDpi = drawingDpi(await asking);
        const early = await drawing;
        const { title, picture } =
          early.picture.dpi === lastDpi ? early : await drawDocument(job, lastDpi, signal);
        signal.throwIfAborted();
        const printer = await job.printer;
        await printPicture(
          { printer, title: title.slice(0, 80) || 'Чек', copies: job.copies, picture },
          signal,
        );
      }),
  };
}
