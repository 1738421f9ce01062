/** A till that still prints through the driver changes to raster by itself, once, as a cashier would in the window. */
import { _resolvePaperWidth } from '../../lib/papers.ts';
import { track } from '../../lib/track.ts';
import { isOpen } from '../../lib/windows.ts';
import { posFlag } from '../pos-core/index.ts';
import {
  escposHydrate,
  escposLoadSettings,
  escposSaveSettings,
  initEscposUI,
  printerPaddingVisibility,
} from '../pos-print/index.ts';
import { escposRasterVerdict } from './verdict.ts';

let _rsAutoBusy = false;

function isDecided(): boolean {
  const { autoRasterDone, raster, enabled } = escposLoadSettings();
  return Boolean(autoRasterDone || raster || enabled);
}

export async function escposAutoRaster(): Promise<void> {
  // The offline page has neither the server's switch nor anybody to tell.
  if (_rsAutoBusy || window.isOfflineMode) return;
  await escposHydrate();
  const host = window.DesktopBridge;
  const queue = window.printerSettings?.printer_name;
  if (!posFlag('auto_raster') || !host?.escpos?.raw || !host.printer?.census || isDecided() || !queue) return;
  _rsAutoBusy = true;
  try {
    await decide(queue);
  } catch (error) {
    console.warn('Перевод на чёткую печать:', error);
  } finally {
    _rsAutoBusy = false;
  }
}

async function decide(queue: string): Promise<void> {
  const census = await window.DesktopBridge!.printer!.census!({});
  // The cashier may have chosen a mode meanwhile.
  if (!census?.success || !census.data || isDecided()) return;
  const printer = census.data.printers?.find(({ name }) => name === queue);
  const port = printer?.port?.toUpperCase() ?? '';
  const device = census.data.usb?.find((usb) => usb.port?.toUpperCase() === port);
  const { ok, why, retry } = escposRasterVerdict(queue, printer, device?.cmd, _resolvePaperWidth());
  if (!retry) store(ok, queue);
  track('pos.print.auto_raster', {
    switched: ok ? 1 : 0,
    why,
    printer: queue.slice(0, 40),
    port: port.slice(0, 20),
    drv: (printer?.driver ?? '').slice(0, 40),
    offline: 0,
  });
}

function store(toRaster: boolean, queue: string): void {
  const settings = escposLoadSettings();
  const raster = toRaster && {
    raster: true,
    enabled: false,
    autoRaster: { at: new Date().toISOString().slice(0, 10), from: 0 },
    printerName: settings.printerName || queue,
  };
  escposSaveSettings({ ...settings, autoRasterDone: 1, modeChosen: true, ...raster });
  if (!toRaster || !isOpen('printerSettingsModal')) return;
  // The window would go on showing the old mode.
  initEscposUI();
  printerPaddingVisibility();
}
