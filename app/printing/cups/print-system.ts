/*
 * Lists printers, finds their resolution and prints pictures through CUPS. A picture becomes a PDF
 * of its own size and goes to the chosen queue, or to the default one if the name is empty. Each
 * operation creates its clients with the caller's signal, so an abort reaches their requests.
 */
import { dotsToMillimetres } from '../picture.ts';
import type { PrintSystem } from '../print-system.ts';
import { cupsAddress } from './address.ts';
import { createCupsClient } from './client.ts';
import { firstText } from './ipp.ts';
import { pictureToPdf } from './pdf.ts';

export function createCupsPrintSystem(address = cupsAddress): PrintSystem {
  // `address` is called for each new client, so a change of the setting or socket takes effect
  // without a restart.
  const createClient = (signal: AbortSignal) => createCupsClient(address(), signal);

  async function queueOrDefault(printer: string, signal: AbortSignal): Promise<string> {
    const queue = printer || (await createClient(signal).defaultPrinter());
    if (!queue) throw new Error('Принтер не выбран, и принтера по умолчанию нет');
    return queue;
  }

  return {
    async listPrinters(signal) {
      const cups = createClient(signal);
      // Both requests run at once, and if either fails, the whole list fails.
      const [printers, defaultPrinter] = await Promise.all([
        cups.printers(['printer-name', 'printer-info', 'printer-state']),
        cups.defaultPrinter(),
      ]);
      return printers.map((printer) => ({
        name: firstText(printer['printer-name']),
        displayName: firstText(printer['printer-info']),
        isDefault: printer['printer-name'] === defaultPrinter,
        status: Number(printer['printer-state'] ?? 0),
      }));
    },

    async resolution(printer, signal) {
      const wanted = 'printer-resolution-default';
      const attributes = await createClient(signal).printerAttributes(await queueOrDefault(printer, signal), [
        wanted,
      ]);
      // A missing or unreadable resolution gives NaN, which becomes 0.
      return Number(attributes[wanted]) || 0;
    },

    async printPicture({ printer, title, copies, picture }, signal) {
      const [wide, long] = [picture.width, picture.height].map((dots) =>
        dotsToMillimetres(dots, picture.dpi).toFixed(1),
      );
      const [queue, pdf] = await Promise.all([queueOrDefault(printer, signal), pictureToPdf(picture)]);
      // The media size repeats the page size of the PDF, and `print-scaling` is `none`, so that
      // the dots keep their size on paper.
      const job = { copies, media: `Custom.${wide}x${long}mm`, 'print-scaling': 'none' };
      await createClient(signal).print(queue, title, 'application/pdf', pdf, job);
    },
  };
}
