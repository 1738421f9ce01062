/** A port can be open only once: of two devices on it, the one that comes second stays dumb. */
import type { AppConfig } from '../config/schema.ts';
import { getRecord } from '../printing/escpos/escpos-store.ts';
import { displayConfig } from './display/settings.ts';
import { isSamePort } from './records.ts';
import { scannerConfig } from './scanner/settings.ts';

interface Neighbour {
  port: string;
  /** As in "COM3 занят …". */
  name: string;
}

/** The ports that this till's other devices use. */
export function neighboursOf(device: 'display' | 'scanner', config: AppConfig): Neighbour[] {
  const { mode, port } = scannerConfig(config);
  const display = displayConfig(config);
  const printer = getRecord(config)?.data;
  // Its path stays written down when receipts go through the driver again.
  const isPrinterOnCable = (printer?.enabled || printer?.raster) && printer.transport === 'serial';
  const all = [
    { device: 'scanner', port: mode === 'serial' && port, name: 'сканером' },
    { device: 'display', port: display.enabled && display.port, name: 'дисплеем покупателя' },
    { device: 'printer', port: isPrinterOnCable && printer.path, name: 'принтером чеков' },
  ];
  return all.flatMap((own) =>
    own.device !== device && own.port ? [{ port: own.port, name: own.name }] : [],
  );
}

/** Why this device can't have the port; nothing when it can. */
export function whyTaken(device: 'display' | 'scanner', port: string, config: AppConfig): string | undefined {
  const neighbour = neighboursOf(device, config).find((own) => isSamePort(own.port, port));
  const whose = device === 'display' ? 'дисплея' : 'сканера';
  return neighbour && `${port} занят ${neighbour.name}. Выберите другой порт ${whose}.`;
}
