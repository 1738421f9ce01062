import type { Host } from '../host.ts';
import { errorText } from '../records/result.ts';
import { addDisplay } from './display/display.ts';
import { type Ports, systemPorts } from './ports.ts';
import { addScanner } from './scanner/scanner.ts';

/** The customer display and the serial scanner. Neither method throws. */
export interface Devices {
  /** Opens the devices that are switched on in the settings of this machine. */
  open(): Promise<void>;
  /** Clears the customer display, and frees the ports for the next start. */
  close(): Promise<void>;
}

export function createDevices(
  host: Pick<Host, 'config' | 'database' | 'handle' | 'window'>,
  ports: Ports = systemPorts,
): Devices {
  const display = addDisplay(host, ports, () => scanner.retryFreedPort());
  const scanner = addScanner(host, ports);

  async function openDisplay(): Promise<void> {
    const { ok, port, error } = await display.applyCustomerDisplaySettings();
    const state = port ? `открыт ${port}` : 'выключен';
    console.log('Дисплей покупателя:', ok ? state : `не открылся — ${error}`);
  }

  async function openScanner(): Promise<void> {
    const { ok, enabled, port, baud, error } = await scanner.applyScannerSettings();
    if (enabled) console.log('Сканер (COM):', ok ? `открыт ${port} ${baud}` : `не открылся — ${error}`);
  }

  const errorLogger = (name: string) => (error: unknown) =>
    console.error(`${name} exception:`, errorText(error));
  return {
    async open() {
      await openDisplay().catch(errorLogger('applyCustomerDisplaySettings'));
      await openScanner().catch(errorLogger('applyScannerSettings'));
    },
    async close() {
      await Promise.allSettled([display.clear().then(display.close), scanner.close()]);
    },
  };
}
