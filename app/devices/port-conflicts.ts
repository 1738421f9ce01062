/** Finds devices that are set to the same port. Only one of them could open it. */
import type { AppConfig } from '../config/schema.ts';
import { getRecord } from '../printing/escpos/escpos-store.ts';
import { displayConfig } from './display/settings.ts';
import { isSamePort } from './records.ts';
import { scannerConfig } from './scanner/settings.ts';

interface UsedPort {
  port: string;
  /** The device's name for the message "COM3 занят …". */
  name: string;
}

/** The ports that are used by the other devices of this till. */
export function portsOfOtherDevices(device: 'display' | 'scanner', config: AppConfig): UsedPort[] {
  const { mode, port } = scannerConfig(config);
  const display = displayConfig(config);
  const printer = getRecord(config)?.data;
  // The settings keep the port of a printer that prints through its driver again. This port is free.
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

/** Returns why the device can't use the port. Undefined if it can. */
export function describePortConflict(
  device: 'display' | 'scanner',
  port: string,
  config: AppConfig,
): string | undefined {
  const conflict = portsOfOtherDevices(device, config).find((used) => isSamePort(used.port, port));
  const deviceText = device === 'display' ? 'дисплея' : 'сканера';
  return conflict && `${port} занят ${conflict.name}. Выберите другой порт ${deviceText}.`;
}
