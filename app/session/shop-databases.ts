import { createHash } from 'node:crypto';
import type { AppConfig } from '../config/schema.ts';
import { serverKey } from '../records/servers.ts';

type Shop = Pick<AppConfig, 'server_url' | 'shop_code' | 'token'>;

const shopKey = (shop: Shop) => `${shop.shop_code.toLowerCase()}@${serverKey(shop.server_url)}`;

/** Tells one shop's token from another's, and is too short to give it away. */
function tokenKey({ shop_code, token }: Shop): string {
  const digest = createHash('sha256').update(token).digest('hex');
  return `${shop_code.toLowerCase()}#${digest.slice(0, 8)}`;
}

export const currentDatabaseName = (config: AppConfig) =>
  config.database_name ?? config.shop_code.toLowerCase();

/**
 * The settings that give the next shop its database. A code is a shop's own only on its server: a second server
 * with the same code gets another database, or the sales of the first would be sent there and count as done. One that
 * knows the shop's token as well is the same server under a new address, for which the sales wait.
 */
export function databaseFor(
  config: AppConfig,
  next: Shop,
): Pick<AppConfig, 'database_name' | 'shop_databases'> {
  const databaseNames = { ...config.shop_databases };
  // Under its present address, too: the server may have moved the till since it was paired.
  if (config.shop_code) databaseNames[shopKey(config)] = currentDatabaseName(config);
  if (config.token) databaseNames[tokenKey(config)] = currentDatabaseName(config);
  const [nextShopKey, nextTokenKey] = [shopKey(next), tokenKey(next)];
  const code = next.shop_code.toLowerCase();
  const nameOfToken = databaseNames[nextTokenKey];
  if (nameOfToken && databaseNames[nextShopKey] !== nameOfToken) {
    // What answers at its old address from now on is another server.
    for (const key in databaseNames)
      if (key.startsWith(`${code}@`) && databaseNames[key] === nameOfToken) delete databaseNames[key];
  }
  const usedNames = Object.values(databaseNames);
  const freeName = [code, nextShopKey].find((name) => !usedNames.includes(name));
  const name = nameOfToken ?? databaseNames[nextShopKey] ?? freeName ?? nextTokenKey;
  return {
    database_name: name,
    shop_databases: { ...databaseNames, [nextShopKey]: name, [nextTokenKey]: name },
  };
}
