import { PAIR_LEGACY_DOMAIN } from '../../records/servers.ts';

/**
 * The servers that a new till asks for its shop, in this order. Each company that runs its own
 * servers changes this list.
 * The address in the page's address field is asked before them, so a till can also find another server,
 * such as the practice shop of `npm start`. That field contains what the user has typed, or
 * `server_url` from `config.json`.
 */
export const PAIR_DEFAULT_SERVERS = ['https://torvel.example', 'https://kassa.torvel.example'];

/** The host names that the till accepts when a pairing answer names the shop's address. */
const PAIR_ALLOWED_HOSTS = [
  'torvel.example',
  'www.torvel.example',
  'kassa.torvel.example',
  'test.torvel.example',
  PAIR_LEGACY_DOMAIN,
  `www.${PAIR_LEGACY_DOMAIN}`,
];

/** The servers to which the pairing code is sent, one after the other, until one answers. */
export function pairServers(typed: string): string[] {
  const address = typed.trim().replace(/\/+$/, '');
  const host = URL.canParse(address) ? new URL(address).hostname : '';
  const isUsable = host && host !== PAIR_LEGACY_DOMAIN && !host.endsWith(`.${PAIR_LEGACY_DOMAIN}`);
  return [...new Set([...(isUsable ? [address] : []), ...PAIR_DEFAULT_SERVERS])];
}

/**
 * Returns the address to save: the address in the answer if it is allowed, otherwise
 * the server that answered.
 */
export function serverToSave(named: unknown, answered: string): string {
  if (typeof named !== 'string' || !URL.canParse(named)) return answered;
  const { protocol, hostname, origin } = new URL(named);
  return protocol === 'https:' && PAIR_ALLOWED_HOSTS.includes(hostname) ? origin : answered;
}
