import { onTestFinished, vi } from 'vitest';
import { createComPorts } from '../../practice-shop/counter/com-ports.ts';
import type { RequestHandlers } from '../bridge/contract.ts';
import type { AppConfig } from '../config/schema.ts';
import { createTestHost } from '../test-host.ts';
import { createDevices } from './devices.ts';
import { type Ports, systemPorts } from './ports.ts';

/**
 * The devices of a test host. The computer's ports are those of the practice devices. Everything is closed at
 * the end of the test.
 */
export function createTestDevices(settings: Partial<AppConfig>, ports: Ports = systemPorts) {
  const sockets = createComPorts();
  vi.stubEnv('TORVEL_PORTS', sockets.folder);
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const { host, pushed } = createTestHost({ settings });
  host.database = { getProductByBarcode: async (name: string) => ({ name }) } as never;
  const ask = {} as Required<RequestHandlers>;
  const devices = createDevices({ ...host, handle: (part) => Object.assign(ask, part) }, ports);
  onTestFinished(async () => {
    vi.useRealTimers();
    await devices.close();
    sockets.close();
  });
  return { devices, ask, sockets, pushed, config: host.config, database: host.database };
}

export const portsWithoutDriver: Ports = {
  load: async () => 'no such module',
  list: async () => [],
  open: () => Promise.reject(new Error('no such module')),
};

/** Waits for up to ten seconds, because the machine may be busy. */
export const waitUntil = (check: () => unknown) => vi.waitFor(check, { timeout: 10_000, interval: 10 });
