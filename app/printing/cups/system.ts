/*
 * Lists printers, reads a printer's resolution and prints pictures through CUPS. Each operation
 * opens clients that carry the caller's abort signal. An empty printer name is first resolved to
 * the default queue, and a picture travels as a PDF on paper of its own size.
 */
import { millimetres } from '../picture.ts';
import type { PrintSystem } from '../system.ts';
import { cupsAddress } from './address.ts';
import { cupsClient } from './client.ts';
import { textOf } from './ipp.ts';
import { pdfOf } from './pdf.ts';

/**
 * The address is a function that is called for each new client, so a changed address counts from
 * the next client on.
 */
export function cupsPrintSystem(address = cupsAddress): PrintSystem {
  const connect = (signal: AbortSignal) => cupsClient(address(), signal);

  async function queueOf(printer: string, signal: AbortSignal): Promise<string> {
    const queue = printer || (await connect(signal).defaultPrinter());
    if (!queue) throw new Error('Принтер не выбран, и принтера по умолчанию нет');
    return queue;
  }

  return {
    async listPrinters(signal) {
      const cups = connect(signal);
      const [printers, usual] = await Promise.all([
        cups.printers(['printer-name', 'printer-info', 'printer-state']),
        cups.defaultPrinter(),
      ]);
      return printers.map((printer) => ({
        name: textOf(printer['printer-name']),
        displayName: textOf(printer['printer-info']),
        isDefault: printer['printer-name'] === usual,
        status: Number(printer['printer-state'] ?? 0),
      }));
    },

    async resolution(printer, signal) {
      const wanted = 'printer-resolution-default';
      const attributes = await connect(signal).printer(await queueOf(printer, signal), [wanted]);
      // A missing attribute gives `NaN`, which becomes 0. So 0 means that no resolution is known.
      return Number(attributes[wanted]) || 0;
    },

    async printPicture({ printer, title, copies, picture }, signal) {
      // One decimal is kept, so a picture of 58 by 100 mm asks for the media
      // `Custom.58.0x100.0mm`.
      const [wide, long] = [picture.width, picture.height].map((dots) =>
        millimetres(dots, picture.dpi).toFixed(1),
      );
      // Neither step needs the other, so they run together. If one fails, nothing is sent to the
      // printer.
      const [queue, pdf] = await Promise.all([queueOf(printer, signal), pdfOf(picture)]);
      const job = { copies, media: `Custom.${wide}x${long}mm`, 'print-scaling': 'none' };
      await connect(signal).print(queue, title, 'application/pdf', pdf, job);
    },
  };
}
