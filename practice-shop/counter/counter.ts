import type { AppConfig } from '../../app/config/schema.ts';
import type { Shop } from '../server.ts';
import { createComPorts } from './com-ports.ts';
import type { Device } from './device.ts';
import { createDisplay } from './display/display.ts';
import { counterRoutes } from './page.ts';
import { createPrinter } from './printer/printer.ts';
import { createScanner } from './scanner/scanner.ts';
import { createHalyk } from './terminals/halyk.ts';
import { createKaspi } from './terminals/kaspi.ts';
import { createUpdates } from './updates/updates.ts';

export type Counter = Awaited<ReturnType<typeof openCounter>>;

/**
 * Opens the practice devices and the shop's page `/counter`, which shows them. They close together
 * with the shop.
 */
export async function openCounter(shop: Shop, { rawPort = 0 } = {}) {
  const comPorts = createComPorts();
  // One line for each device. The page shows them in this order.
  const devices = {
    printer: await createPrinter(rawPort),
    display: createDisplay(comPorts),
    scanner: createScanner(comPorts, shop.db),
    kaspi: await createKaspi(),
    halyk: await createHalyk(),
    updates: await createUpdates(shop),
  } satisfies Record<string, Device>;

  const allDevices: Device[] = Object.values(devices);
  shop.add(counterRoutes(devices), () =>
    Promise.all(allDevices.map((device) => device.close())).finally(comPorts.close),
  );
  return {
    ...devices,
    url: `${shop.url}/counter`,
    env: Object.assign({}, ...allDevices.map((device) => device.env)) as Record<string, string>,
    config: Object.assign({}, ...allDevices.map((device) => device.config)) as Partial<AppConfig>,
    /**
     * Settings for the devices that this till does not know yet. What was chosen on the till for known
     * devices stays.
     */
    newTo(till: AppConfig): Partial<AppConfig> {
      const isUnset = (key: string) => (till[key as keyof AppConfig] ?? '') === '';
      const unmet = allDevices.filter(({ config = {} }) => Object.keys(config).some(isUnset));
      return Object.assign({}, ...unmet.map(({ config }) => config));
    },
  };
}
