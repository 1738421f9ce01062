import { createHash } from 'node:crypto';
import type { AppConfig } from '../config/schema.ts';
import { serverName } from '../records/servers.ts';

type Shop = Pick<AppConfig, 'server_url' | 'shop_code' | 'token'>;

const keyOf = (shop: Shop) => `${shop.shop_code.toLowerCase()}@${serverName(shop.server_url)}`;

/** Tells one shop's token from another's, and is too short to give it away. */
function markOf({ shop_code, token }: Shop): string {
  const digest = createHash('sha256').update(token).digest('hex');
  return `${shop_code.toLowerCase()}#${digest.slice(0, 8)}`;
}

export const databaseOf = (config: AppConfig) => config.database_name ?? config.shop_code.toLowerCase();

/**
 * The settings that give the next shop its database. A code is a shop's own only on its server: a second server
 * with the same code gets another database, or the sales of the first would be sent there and count as done. One that
 * knows the shop's token as well is the same server under a new address, for which the sales wait.
 */
export function databaseFor(
  config: AppConfig,
  next: Shop,
): Pick<AppConfig, 'database_name' | 'shop_databases'> {
  const known = { ...config.shop_databases };
  // Under its present address, too: the server may have moved the till since it was paired.
  if (config.shop_code) known[keyOf(config)] = databaseOf(config);
  if (config.token) known[markOf(config)] = databaseOf(config);
  const [address, mark] = [keyOf(next), markOf(next)];
  const code = next.shop_code.toLowerCase();
  const own = known[mark];
  if (own && known[address] !== own) {
    // What answers at its old address from now on is another server.
    for (const key in known) if (key.startsWith(`${code}@`) && known[key] === own) delete known[key];
  }
  const taken = Object.values(known);
  const free = [code, address].find((name) => !taken.includes(name));
  const name = own ?? known[address] ?? free ?? mark;
  return { database_name: name, shop_databases: { ...known, [address]: name, [mark]: name } };
}
