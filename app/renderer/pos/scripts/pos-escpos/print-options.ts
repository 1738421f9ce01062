/**
 * Settings for direct printing. They are read for each paper, so a change in the printer's window takes
 * effect immediately.
 */
import { escposGuessCodepage, escposLooksNotReceipt } from '../../../../printing/escpos/printer-models.ts';
import type { EscposSettings } from '../../../../printing/escpos/records.ts';
import { _resolvePaperWidth, type DrawerOpts } from '../../lib/papers.ts';
import { posFlag } from '../pos-core/index.ts';
import { escposCodepageFor, escposLoadSettings } from '../pos-print/index.ts';

const printerNameFrom = (settings: EscposSettings) =>
  window.printerSettings?.printer_name || settings.printerName || '';

/**
 * True if papers are printed with the printer's own font. The till never switches this on by itself, because
 * only a printed test shows which character table is right.
 */
export function escposEnabled(): boolean {
  return Boolean(window.DesktopBridge?.escpos?.printDoc) && escposLoadSettings().enabled === true;
}

export function escposRasterEnabled(): boolean {
  const settings = escposLoadSettings();
  if (!window.DesktopBridge?.escpos?.raw || settings.raster !== true) return false;
  // If the cashier has chosen this mode, the printer's name is not checked: a queue can have any name.
  return (
    !settings.autoRaster || (posFlag('auto_raster') && !escposLooksNotReceipt(printerNameFrom(settings)))
  );
}

export function escposPrintOpts(extraOptions?: DrawerOpts) {
  const settings = escposLoadSettings();
  const printerName = printerNameFrom(settings);
  const guessedTable = escposGuessCodepage(printerName);
  return {
    transport: settings.transport || 'spooler',
    printerName,
    host: settings.host || '',
    port: settings.port || 9100,
    path: settings.path || '',
    baudRate: settings.baudRate || 9600,
    paperWidth: _resolvePaperWidth(),
    font: settings.font || 0,
    codepage: escposCodepageFor(settings, printerName) ?? guessedTable.codepage,
    encoding: settings.encoding || guessedTable.encoding,
    cut: settings.cut !== false,
    drawer: false,
    ...extraOptions,
  };
}

export function escposDrawerWanted(extraOptions?: DrawerOpts): boolean {
  return extraOptions?.cashDrawer === true && Boolean(escposLoadSettings().drawer);
}
