/*
 * Passes the same host to each handler factory and registers the table of requests that comes
 * back. No value is returned and no state is kept here, and the parameter type names the parts of
 * the host that the factories may use.
 */
import type { Host } from '../host.ts';
import { cashierHandlers } from './cashiers.ts';
import { catalogueHandlers } from './catalogue.ts';
import { customerHandlers } from './customers.ts';
import { moneyRecordHandlers } from './money-records.ts';
import { parkedReceiptHandlers } from './parked-receipts.ts';
import { shopSettingsHandlers } from './shop-settings.ts';

/** Registers the requests by which pages use the local database. */
export function createLocalData(
  host: Pick<Host, 'state' | 'config' | 'database' | 'time' | 'sync' | 'uploads' | 'session' | 'handle'>,
): void {
  host.handle(catalogueHandlers(host));
  host.handle(shopSettingsHandlers(host));
  host.handle(cashierHandlers(host));
  host.handle(customerHandlers(host));
  host.handle(parkedReceiptHandlers(host));
  host.handle(moneyRecordHandlers(host));
}
