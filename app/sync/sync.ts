import type { Host, Sync } from '../host.ts';
import { createReferenceBundle } from './bundle.ts';
import { createCatalogueSync } from './catalogue.ts';
import { createFastSales } from './fast-sales.ts';
import { createReferenceLists } from './lists/lists.ts';
import { handleSyncRequests } from './requests.ts';
import { createSchedule } from './schedule.ts';
import { asShopWork } from './shop-work.ts';
import { createStockSync } from './stock.ts';

export type SyncHost = Pick<
  Host,
  'state' | 'config' | 'http' | 'database' | 'telemetry' | 'uploads' | 'window' | 'time' | 'handle' | 'sync'
>;

/** Everything that keeps this till's data and its shop's the same. */
export function createSync(host: SyncHost): Sync {
  const lists = createReferenceLists(host);
  const { syncRefsBundle, ...marks } = createReferenceBundle(host, lists);
  const pulls = asShopWork(host.state, {
    ...createCatalogueSync(host),
    ...createStockSync(host),
    ...lists,
    syncRefsBundle,
  });
  const sync = {
    ...pulls,
    ...marks,
    ...createSchedule(host, pulls),
    ...createFastSales(host),
  };
  handleSyncRequests(host, sync);
  return sync;
}
