/** A port can be open only once: of two devices on it, the one that comes second stays dumb. */
import type { AppConfig } from '../config/schema.ts';
import { getRecord } from '../printing/escpos/escpos-store.ts';
import { displayConfig } from './display/settings.ts';
import { isSamePort } from './records.ts';
import { scannerConfig } from './scanner/settings.ts';

interface UsedPort {
  port: string;
  /** As in "COM3 занят …". */
  name: string;
}

/** The ports that this till's other devices use. */
export function portsOfOtherDevices(device: 'display' | 'scanner', config: AppConfig): UsedPort[] {
  const { mode, port } = scannerConfig(config);
  const display = displayConfig(config);
  const printer = getRecord(config)?.data;
  // Its path stays written down when receipts go through the driver again.
  const isPrinterOnCable = (printer?.enabled || printer?.raster) && printer.transport === 'serial';
  const devicePorts = [
    { device: 'scanner', port: mode === 'serial' && port, name: 'сканером' },
    { device: 'display', port: display.enabled && display.port, name: 'дисплеем покупателя' },
    { device: 'printer', port: isPrinterOnCable && printer.path, name: 'принтером чеков' },
  ];
  return devicePorts.flatMap((used) =>
    used.device !== device && used.port ? [{ port: used.port, name: used.name }] : [],
  );
}

/** Why this device can't have the port; nothing when it can. */
export function describePortConflict(
  device: 'display' | 'scanner',
  port: string,
  config: AppConfig,
): string | undefined {
  const conflict = portsOfOtherDevices(device, config).find((used) => isSamePort(used.port, port));
  const deviceText = device === 'display' ? 'дисплея' : 'сканера';
  return conflict && `${port} занят ${conflict.name}. Выберите другой порт ${deviceText}.`;
}
