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

/**
 * Call this before `status`. It loads the host's serial driver, which `status` reports as missing until then.
 */
export async function availablePorts(host: DisplayBridge): Promise<PortEntry[]> {
  const answer = await host.listPorts().catch(() => undefined);
  return answer?.ports?.filter(({ path }) => path) ?? [];
}

/** The host's message explains how to rebuild a missing driver. A cashier gets a simpler text. */
export function friendlyError(answer: DisplayAnswer): string {
  if ('load_error' in answer || /serialport/i.test(answer.error ?? '')) return NO_DRIVER;
  return answer.error || 'Не удалось открыть порт';
}

/** The operating system's own message, without the advice that the host has put before it. */
export function errorDetails(error = '', length = 100): string {
  return error.split('Подробно: ').at(-1)!.slice(0, length);
}

/**
 * The ports that the display must not use. Otherwise the scanner would lose its port, or a printer would
 * print the prices for the display.
 */
export async function portsOfOtherDevices() {
  const scanner = await window.DesktopBridge?.scanner?.getConfig?.().catch(() => undefined);
  const printer = window.escposLoadSettings?.();
  return {
    skipped_scanner_port: (scanner?.mode === 'serial' && scanner.port) || '',
    skipped_printer_port: (printer?.transport === 'serial' && printer.path) || '',
  };
}
