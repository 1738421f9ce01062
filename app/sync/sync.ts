/*
 * Assembles the downloads, the reference marks, the schedule and the fast sales into one `Sync`
 * object, and connects the request handlers to it.
 */
import type { Host, Sync } from '../host.ts';
import { createCatalogueSync } from './catalogue.ts';
import { createFastSalesSync } from './fast-sales.ts';
import { createReferenceLists } from './lists/lists.ts';
import { createReferenceBundle } from './reference-bundle.ts';
import { handleSyncRequests } from './requests.ts';
import { createSchedule } from './schedule.ts';
import { countAsShopWork } from './shop-work.ts';
import { createStockSync } from './stock.ts';

export type SyncHost = Pick<
  Host,
  'state' | 'config' | 'http' | 'database' | 'telemetry' | 'uploads' | 'window' | 'time' | 'handle' | 'sync'
>;

/** Everything that downloads data from the server, and the schedule for downloads and uploads. */
export function createSync(host: SyncHost): Sync {
  const lists = createReferenceLists(host);
  // The remaining functions stay outside the count, because counting would make each of them
  // asynchronous.
  const { syncRefsBundle, ...marks } = createReferenceBundle(host, lists);
  // The schedule must get these counted versions, or its downloads would run unnoticed by
  // `abortShopWork`.
  const pulls = countAsShopWork(host.state, {
    ...createCatalogueSync(host),
    ...createStockSync(host),
    ...lists,
    syncRefsBundle,
  });
  const sync = {
    ...pulls,
    ...marks,
    ...createSchedule(host, pulls),
    ...createFastSalesSync(host),
  };
  // Comes last, because the handlers need the complete object.
  handleSyncRequests(host, sync);
  return sync;
}
