/*
 * Builds the `host` object that the modules share and the table of handlers for the requests of
 * the pages. The modules are created one after another, and each gets the same `host`, which gains
 * a field with nearly every step. `handle` puts a module's handlers into the table, which is
 * returned next to the host.
 */
import type { RequestHandlers, RequestName } from './bridge/contract.ts';
import type { Protection } from './config/protection.ts';
import { createDevices } from './devices/devices.ts';
import { addTerminals } from './devices/terminals/terminals.ts';
import { type ConfigStore, type Host, initialHostState } from './host.ts';
import { createLink } from './link/link.ts';
import { createShopTime } from './link/shop-time.ts';
import { createTelemetry } from './link/telemetry.ts';
import { createLocalData } from './local-data/local-data.ts';
import { createHttp } from './server/http.ts';
import { withEncryptedSession } from './session/saved-session.ts';
import { createSession } from './session/session.ts';
import { createDatabase } from './store/proxy.ts';
import { createSync } from './sync/sync.ts';
import { createUploads } from './sync/uploads/uploads.ts';

interface HostOptions {
  version: string;
  userDataPath: string;
  config: ConfigStore;
  protection: Protection;
}

/**
 * Creates the host's modules without the main window, for the program and for tests. `run.ts` then adds the
 * real main window, and `test-host.ts` a fake one.
 */
export function buildHost({ version, userDataPath, config, protection }: HostOptions) {
  const handlers: RequestHandlers = {};
  const host = {
    version,
    state: initialHostState(),
    config,
    handle(part: RequestHandlers) {
      for (const name of Object.keys(part) as RequestName[]) {
        // All names are checked before the first handler is stored, so a refused part leaves the
        // table as it was.
        if (handlers[name]) throw new Error(`Two modules answer the bridge request "${name}"`);
      }
      Object.assign(handlers, part);
    },
  } as Partial<Host> as Host;

  // The cast to `Host` hides fields that are not set yet. A module that reads `host.link` during
  // its own creation gets undefined if it is created before the link, so the order of these lines
  // matters.
  host.database = withEncryptedSession(createDatabase({ userDataPath, config }), protection);
  host.telemetry = createTelemetry(host);
  host.http = createHttp(host);
  host.time = createShopTime(host);
  host.link = createLink(host);
  host.uploads = createUploads(host);
  host.sync = createSync(host);
  host.session = createSession(host);
  createLocalData(host);
  addTerminals(host);
  host.devices = createDevices(host);
  return { host, handlers };
}
