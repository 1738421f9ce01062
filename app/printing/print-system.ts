import type { Picture } from './picture.ts';
import type { Printer } from './records.ts';

export interface PictureJob {
  /** The printer's name. Empty means the system's default printer. */
  printer: string;
  title: string;
  copies: number;
  picture: Picture;
}

/**
 * Prints pictures through the printer's driver, on one operating system. The messages of
 * its errors are for the cashier.
 */
export interface PrintSystem {
  listPrinters(signal: AbortSignal): Promise<Printer[]>;
  /** In dots per inch; 0 if the printer does not report it. */
  resolution(printer: string, signal: AbortSignal): Promise<number>;
  /** Resolves when the print queue has accepted the job. */
  printPicture(job: PictureJob, signal: AbortSignal): Promise<void>;
}

/**
 * `TORVEL_CUPS` names a CUPS print server, such as the practice printer. The
 * till then uses it on Windows too.
 */
export const printsThroughWindows = (env = process.env) => process.platform === 'win32' && !env.TORVEL_CUPS;

export async function loadPrintSystem(): Promise<PrintSystem> {
  if (printsThroughWindows()) return (await import('./windows/print-system.ts')).createWindowsPrintSystem();
  return (await import('./cups/print-system.ts')).createCupsPrintSystem();
}
