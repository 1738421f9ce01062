import type { Host } from '../host.ts';
import { cashierHandlers } from './cashiers.ts';
import { catalogueHandlers } from './catalogue.ts';
import { customerHandlers } from './customers.ts';
import { moneyRecordHandlers } from './money-records.ts';
import { parkedReceiptHandlers } from './parked-receipts.ts';
import { shopSettingsHandlers } from './shop-settings.ts';

/** Registers the requests by which pages use the local database. */
export function createLocalData(
  host: Pick<Host, 'state' | 'config' | 'database' | 'time' | 'sync' | 'uploads' | 'session' | 'addHandlers'>,
): void {
  host.addHandlers(catalogueHandlers(host));
  host.addHandlers(shopSettingsHandlers(host));
  host.addHandlers(cashierHandlers(host));
  host.addHandlers(customerHandlers(host));
  host.addHandlers(parkedReceiptHandlers(host));
  host.addHandlers(moneyRecordHandlers(host));
}
