import type { AppConfig } from '../../app/config/schema.ts';
import type { Shop } from '../server.ts';
import type { Device } from './device.ts';
import { counterRoutes } from './page.ts';
import { createPrinter } from './printer/printer.ts';
import { createHalyk } from './terminals/halyk.ts';
import { createKaspi } from './terminals/kaspi.ts';

export type Counter = Awaited<ReturnType<typeof openCounter>>;

/** Puts the practice devices on the shop's counter, `/counter`. They end with the shop. */
export async function openCounter(shop: Shop, { rawPort = 0 } = {}) {
  // One line for each device, in the order of the page.
  const devices = {
    printer: await createPrinter(rawPort),
    kaspi: await createKaspi(),
    halyk: await createHalyk(),
  } satisfies Record<string, Device>;

  const all: Device[] = Object.values(devices);
  shop.add(counterRoutes(devices), () => Promise.all(all.map((device) => device.close())));
  return {
    ...devices,
    url: `${shop.url}/counter`,
    env: Object.assign({}, ...all.map((device) => device.env)) as Record<string, string>,
    config: Object.assign({}, ...all.map((device) => device.config)) as Partial<AppConfig>,
  };
}
