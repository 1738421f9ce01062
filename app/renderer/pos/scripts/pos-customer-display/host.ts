import type { DisplayAnswer } from '../../../../devices/display/records.ts';
import type { PortEntry } from '../../../../devices/records.ts';
import type { Host } from '../../../lib/bridge.ts';

export type DisplayBridge = Required<Host['customerDisplay']>;

export const NO_DRIVER = 'Драйвер дисплея не загрузился на этой кассе — напишите в поддержку';
export const PROBE_MAX_PORTS = 16;

export function displayBridge(): DisplayBridge | undefined {
  const group = window.DesktopBridge?.customerDisplay;
  return group?.status ? (group as DisplayBridge) : undefined;
}

/** Ask this before the status: it loads the host's driver, which counts as missing until then. */
export async function availablePorts(host: DisplayBridge): Promise<PortEntry[]> {
  const answer = await host.listPorts().catch(() => undefined);
  return answer?.ports?.filter(({ path }) => path) ?? [];
}

/** How to rebuild a driver is nothing for a cashier. */
export function friendlyError(answer: DisplayAnswer): string {
  if ('load_error' in answer || /serialport/i.test(answer.error ?? '')) return NO_DRIVER;
  return answer.error || 'Не удалось открыть порт';
}

/** The system's own words, without our advice before them. */
export function errorDetails(error = '', length = 100): string {
  return error.split('Подробно: ').at(-1)!.slice(0, length);
}

/** The scanner would lose its port, and a printer would put our bytes on paper. */
export async function portsOfOtherDevices() {
  const scanner = await window.DesktopBridge?.scanner?.getConfig?.().catch(() => undefined);
  const printer = window.escposLoadSettings?.();
  return {
    skipped_scanner_port: (scanner?.mode === 'serial' && scanner.port) || '',
    skipped_printer_port: (printer?.transport === 'serial' && printer.path) || '',
  };
}
