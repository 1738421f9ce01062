/*
 * Builds a host from plain functions and lets the program's own modules register their request
 * handlers on it, so that tests can call the handlers directly. Settings and the selected cashier
 * live in memory and end with the host, while the database works with `userDataPath`.
 */
import type { Handlers } from '../app/bridge/contract.ts';
import { type AppConfig, defaultConfig } from '../app/config/schema.ts';
import { type Host, startingState } from '../app/host.ts';
import { addModules } from '../app/modules.ts';
import type { SelectedCashier } from '../app/records/people.ts';
import { createDatabase } from '../app/store/proxy.ts';

/** The till's host without its window. Cashier 1 stands at it, and no page is shown. */
export function createHeadlessHost(userDataPath: string, settings: Partial<AppConfig>) {
  const config: AppConfig = { ...defaultConfig, ...settings };
  const handlers: Handlers = {};
  let selected: SelectedCashier | null = { id: 1 };
  const host = {
    version: '3.1.4',
    state: startingState(),
    window: { current: () => null, push() {}, isOnPosOfflinePage: () => false },
    config: {
      // Callers get a copy, so changing it has no effect on the settings until it is saved.
      load: () => ({ ...config }),
      save: (next: AppConfig) => Boolean(Object.assign(config, next)),
      getSelectedCashier: () => selected,
      setSelectedCashier: (cashier: SelectedCashier | null) => {
        selected = cashier;
      },
    },
    handle: (more: Handlers) => void Object.assign(handlers, more),
  } as unknown as Host;
  // The database needs `host.config`, so it is added after the host is made, but before the
  // modules receive the host.
  host.database = createDatabase({ userDataPath, config: host.config });
  addModules(host);
  return { host, handlers: handlers as Required<Handlers> };
}
