import type { Picture } from './picture.ts';
import type { Printer } from './records.ts';

export interface PictureJob {
  /** The empty text leaves the choice to the system. */
  printer: string;
  title: string;
  copies: number;
  picture: Picture;
}

/** How one operating system puts a picture on paper. Each call fails with a text that a cashier can read. */
export interface PrintSystem {
  listPrinters(signal: AbortSignal): Promise<Printer[]>;
  /** Dots an inch; 0 when the printer doesn't tell. */
  resolution(printer: string, signal: AbortSignal): Promise<number>;
  /** Ends when the queue has the job. */
  printPicture(job: PictureJob, signal: AbortSignal): Promise<void>;
}

/** `TORVEL_CUPS` names a print server that is used on Windows too: that is how the practice printer is reached. */
export const printsThroughWindows = (env = process.env) => process.platform === 'win32' && !env.TORVEL_CUPS;

export async function loadPrintSystem(): Promise<PrintSystem> {
  if (printsThroughWindows()) return (await import('./windows/print-system.ts')).createWindowsPrintSystem();
  return (await import('./cups/print-system.ts')).createCupsPrintSystem();
}
