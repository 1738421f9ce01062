/** How the next receipt is printed. Read afresh each time, so a change in the window holds at once. */
import { escposGuessCodepage, escposLooksNotReceipt } from '../../../../printing/escpos/models.ts';
import type { EscposSettings } from '../../../../printing/escpos/records.ts';
import { _resolvePaperWidth, type DrawerOpts } from '../../lib/papers.ts';
import { posFlag } from '../pos-core/index.ts';
import { escposCodepageFor, escposLoadSettings } from '../pos-print/index.ts';

const queueOf = (settings: EscposSettings) =>
  window.printerSettings?.printer_name || settings.printerName || '';

/** In the printer's own font. Never on by itself: the right table can only be found on paper. */
export function escposEnabled(): boolean {
  return Boolean(window.DesktopBridge?.escpos?.printDoc) && escposLoadSettings().enabled === true;
}

export function escposRasterEnabled(): boolean {
  const settings = escposLoadSettings();
  if (!window.DesktopBridge?.escpos?.raw || settings.raster !== true) return false;
  // A cashier's own choice is never overruled: a queue can have any name.
  return !settings.autoRaster || (posFlag('auto_raster') && !escposLooksNotReceipt(queueOf(settings)));
}

export function escposPrintOpts(extra?: DrawerOpts) {
  const settings = escposLoadSettings();
  const printerName = queueOf(settings);
  const guess = escposGuessCodepage(printerName);
  return {
    transport: settings.transport || 'spooler',
    printerName,
    host: settings.host || '',
    port: settings.port || 9100,
    path: settings.path || '',
    baudRate: settings.baudRate || 9600,
    paperWidth: _resolvePaperWidth(),
    font: settings.font || 0,
    codepage: escposCodepageFor(settings, printerName) ?? guess.codepage,
    encoding: settings.encoding || guess.encoding,
    cut: settings.cut !== false,
    drawer: false,
    ...extra,
  };
}

export function escposDrawerWanted(extra?: DrawerOpts): boolean {
  return extra?.cashDrawer === true && Boolean(escposLoadSettings().drawer);
}
