import { createHash } from 'node:crypto';
import type { AppConfig } from '../config/schema.ts';
import { serverKey } from '../records/servers.ts';

type Shop = Pick<AppConfig, 'server_url' | 'shop_code' | 'token'>;

const shopKey = (shop: Shop) => `${shop.shop_code.toLowerCase()}@${serverKey(shop.server_url)}`;

/** Distinguishes the tokens of different shops. The hash is too short to reveal the token. */
function tokenKey({ shop_code, token }: Shop): string {
  const digest = createHash('sha256').update(token).digest('hex');
  return `${shop_code.toLowerCase()}#${digest.slice(0, 8)}`;
}

export const currentDatabaseName = (config: AppConfig) =>
  config.database_name ?? config.shop_code.toLowerCase();

/**
 * Returns the settings that choose the database for the shop `next`. Shops on different servers can have the
 * same code, so each server gets its own database. Otherwise the sales of one shop would be sent to the
 * other, and the till would count them as sent. If the token is known, the same server has only got a new
 * address. It keeps its database, because the unsent sales belong to it.
 */
export function databaseFor(
  config: AppConfig,
  next: Shop,
): Pick<AppConfig, 'database_name' | 'shop_databases'> {
  const databaseNames = { ...config.shop_databases };
  // Store the name under the current address, too: since the pairing, the server may have got a new address.
  if (config.shop_code) databaseNames[shopKey(config)] = currentDatabaseName(config);
  if (config.token) databaseNames[tokenKey(config)] = currentDatabaseName(config);
  const [nextShopKey, nextTokenKey] = [shopKey(next), tokenKey(next)];
  const code = next.shop_code.toLowerCase();
  const nameOfToken = databaseNames[nextTokenKey];
  if (nameOfToken && databaseNames[nextShopKey] !== nameOfToken) {
    // The server has moved. Another server may now use its old address, so forget this address.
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
