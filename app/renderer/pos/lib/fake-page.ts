/** Replaces the page in unit tests: a storage, network events, and a clock that the test moves. */
import { vi } from 'vitest';

export interface FakePage {
  storage: Map<string, string>;
  /** Connects or disconnects the network, as the operating system reports it. */
  setNetwork(on: boolean): void;
}

export function fakePage(globals: Record<string, unknown> = {}, time = '2026-12-21T12:00:00'): FakePage {
  const storage = new Map<string, string>();
  const page = new EventTarget();
  const device = { onLine: true, userAgent: 'till' };
  vi.useFakeTimers({ now: new Date(time) });
  const scope = {
    window: page,
    document: new EventTarget(),
    navigator: device,
    localStorage: {
      getItem: (key: string) => storage.get(key) ?? null,
      setItem: (key: string, value: string) => storage.set(key, value),
      removeItem: (key: string) => storage.delete(key),
    },
    isOnline: true,
    ...globals,
  };
  for (const [name, value] of Object.entries(scope)) vi.stubGlobal(name, value);
  Object.assign(page, globals);
  return {
    storage,
    setNetwork(on) {
      device.onLine = on;
      page.dispatchEvent(new Event(on ? 'online' : 'offline'));
    },
  };
}

export function restorePage(): void {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.resetModules();
}
