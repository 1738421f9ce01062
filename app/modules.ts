import type { Host } from './host.ts';
import { createLink } from './link/link.ts';
import { createShopTime } from './link/shop-time.ts';
import { createTelemetry } from './link/telemetry.ts';
import { createLocalData } from './local-data/local-data.ts';
import { createHttp } from './server/http.ts';
import { createBinding } from './session/binding.ts';
import { createSession } from './session/session.ts';
import { createSync } from './sync/sync.ts';
import { createUploads } from './sync/uploads/uploads.ts';

/**
 * Adds everything that works without a window, so that it can be tried without one, too. The settings and the
 * database are there already.
 */
export function addModules(host: Host): void {
  host.telemetry = createTelemetry(host);
  host.http = createHttp(host);
  host.time = createShopTime(host);
  host.link = createLink(host);
  host.uploads = createUploads(host);
  host.sync = createSync(host);
  host.session = createSession(host);
  createBinding(host);
  createLocalData(host);
}
