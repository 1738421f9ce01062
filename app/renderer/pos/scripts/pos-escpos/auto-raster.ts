/**
 * Switches a till that still prints through the driver to sending pictures directly to the printer
 * ("raster"). The till does this once, by itself. A cashier can do the same in the printer's window.
 */
import { _resolvePaperWidth } from '../../lib/papers.ts';
import { trackEvent } from '../../lib/track-event.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { posFlag } from '../pos-core/index.ts';
import {
  escposHydrate,
  escposLoadSettings,
  escposSaveSettings,
  initEscposUI,
  printerPaddingVisibility,
} from '../pos-print/index.ts';
import { escposRasterVerdict } from './raster-verdict.ts';

let _rsAutoBusy = false;

function isModeDecided(): boolean {
  const { autoRasterDone, raster, enabled } = escposLoadSettings();
  return Boolean(autoRasterDone || raster || enabled);
}

export async function escposAutoRaster(): Promise<void> {
  // The offline page can't ask the server for the flag `auto_raster`, and can't report the result.
  if (_rsAutoBusy || window.isOfflineMode) return;
  await escposHydrate();
  const host = window.DesktopBridge;
  const queue = window.printerSettings?.printer_name;
  if (!posFlag('auto_raster') || !host?.escpos?.raw || !host.printer?.census || isModeDecided() || !queue)
    return;
  _rsAutoBusy = true;
  try {
    await chooseAndSavePrintMode(queue);
  } catch (error) {
    console.warn('Перевод на чёткую печать:', error);
  } finally {
    _rsAutoBusy = false;
  }
}

async function chooseAndSavePrintMode(queue: string): Promise<void> {
  const census = await window.DesktopBridge!.printer!.census!({});
  // The cashier may have chosen a mode in the meantime.
  if (!census?.success || !census.data || isModeDecided()) return;
  const printer = census.data.printers?.find(({ name }) => name === queue);
  const port = printer?.port?.toUpperCase() ?? '';
  const device = census.data.usb?.find((usb) => usb.port?.toUpperCase() === port);
  const { ok, why, retry } = escposRasterVerdict(queue, printer, device?.cmd, _resolvePaperWidth());
  if (!retry) saveDecision(ok, queue);
  trackEvent('pos.print.auto_raster', {
    switched: ok ? 1 : 0,
    why,
    printer: queue.slice(0, 40),
    port: port.slice(0, 20),
    drv: (printer?.driver ?? '').slice(0, 40),
    offline: 0,
  });
}

function saveDecision(usesRaster: boolean, queue: string): void {
  const settings = escposLoadSettings();
  const raster = usesRaster && {
    raster: true,
    enabled: false,
    autoRaster: { at: new Date().toISOString().slice(0, 10), from: 0 },
    printerName: settings.printerName || queue,
  };
  escposSaveSettings({ ...settings, autoRasterDone: 1, modeChosen: true, ...raster });
  if (!usesRaster || !isWindowOpen('printerSettingsModal')) return;
  // The window is open and still shows the old mode.
  initEscposUI();
  printerPaddingVisibility();
}
