import type { Handlers } from '../app/bridge/contract.ts';
import { type AppConfig, defaultConfig } from '../app/config/schema.ts';
import { type Host, startingState } from '../app/host.ts';
import { createHttp } from '../app/link/http.ts';
import { createLink } from '../app/link/link.ts';
import { createShopTime } from '../app/link/shop-time.ts';
import { createTelemetry } from '../app/link/telemetry.ts';
import { createLocalData } from '../app/local-data/local-data.ts';
import type { SelectedCashier } from '../app/records/people.ts';
import { createBinding } from '../app/session/binding.ts';
import { createSession } from '../app/session/session.ts';
import { createDatabase } from '../app/store/proxy.ts';
import { createSync } from '../app/sync/sync.ts';
import { createUploads } from '../app/sync/uploads/uploads.ts';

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
      load: () => ({ ...config }),
      save: (next: AppConfig) => Boolean(Object.assign(config, next)),
      getSelectedCashier: () => selected,
      setSelectedCashier: (cashier: SelectedCashier | null) => {
        selected = cashier;
      },
    },
    handle: (more: Handlers) => void Object.assign(handlers, more),
  } as unknown as Host;
  host.telemetry = createTelemetry(host);
  host.http = createHttp(host);
  host.time = createShopTime(host);
  host.database = createDatabase({ userDataPath, config: host.config });
  host.link = createLink(host);
  host.uploads = createUploads(host);
  host.sync = createSync(host);
  host.session = createSession(host);
  createBinding(host);
  createLocalData(host);
  return { host, handlers: handlers as Required<Handlers> };
}
