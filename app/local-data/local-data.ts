import type { Host } from '../host.ts';
import { cashierHandlers } from './cashiers.ts';
import { catalogueHandlers } from './catalogue.ts';
import { customerHandlers } from './customers.ts';
import { heldReceiptHandlers } from './held-receipts.ts';
import { moneyRecordHandlers } from './money-records.ts';
import { shopSettingsHandlers } from './shop-settings.ts';

/** The pages' way to the local database. */
export function createLocalData(
  host: Pick<Host, 'state' | 'config' | 'database' | 'time' | 'sync' | 'uploads' | 'session' | 'handle'>,
): void {
  host.handle(catalogueHandlers(host));
  host.handle(shopSettingsHandlers(host));
  host.handle(cashierHandlers(host));
  host.handle(customerHandlers(host));
  host.handle(heldReceiptHandlers(host));
  host.handle(moneyRecordHandlers(host));
}
