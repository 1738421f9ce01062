import type { AppConfig } from '../config/schema.ts';
import { serverName } from '../records/servers.ts';

type Shop = Pick<AppConfig, 'server_url' | 'shop_code'>;

const keyOf = (shop: Shop) => `${shop.shop_code.toLowerCase()}@${serverName(shop.server_url)}`;

export const databaseOf = (config: AppConfig) => config.database_name ?? config.shop_code.toLowerCase();

/**
 * The settings that give the next shop its database. A code is a shop's own only on its server: a second server
 * with the same code gets another database, or the sales of the first would be sent there and count as done.
 */
export function databaseFor(
  config: AppConfig,
  next: Shop,
): Pick<AppConfig, 'database_name' | 'shop_databases'> {
  const known = { ...config.shop_databases };
  // Under its present address, too: the server may have moved the till since it was paired.
  if (config.shop_code) known[keyOf(config)] = databaseOf(config);
  const code = next.shop_code.toLowerCase();
  const name = known[keyOf(next)] ?? (Object.values(known).includes(code) ? keyOf(next) : code);
  return { database_name: name, shop_databases: { ...known, [keyOf(next)]: name } };
}
