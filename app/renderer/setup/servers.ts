import { PAIR_LEGACY_DOMAIN } from '../../records/servers.ts';

/**
 * Where a new till looks for its shop: the platform's own addresses, a setting of the deployment, tried in their
 * order. The address in the page's own field goes first, whether typed or saved before as `server_url` in
 * `config.json`; that is how a till finds a shop server elsewhere, such as the practice shop of `npm start`.
 */
export const PAIR_DEFAULT_SERVERS = ['https://torvel.example', 'https://kassa.torvel.example'];

/** Host names that a pairing answer may name as the shop's address. */
const PAIR_ALLOWED_HOSTS = [
  'torvel.example',
  'www.torvel.example',
  'kassa.torvel.example',
  'test.torvel.example',
  PAIR_LEGACY_DOMAIN,
  `www.${PAIR_LEGACY_DOMAIN}`,
];

/** The addresses to try, in their order. */
export function pairServers(typed: string): string[] {
  const address = typed.trim().replace(/\/+$/, '');
  const host = URL.canParse(address) ? new URL(address).hostname : '';
  const isUsable = host && host !== PAIR_LEGACY_DOMAIN && !host.endsWith(`.${PAIR_LEGACY_DOMAIN}`);
  return [...new Set([...(isUsable ? [address] : []), ...PAIR_DEFAULT_SERVERS])];
}

/** The address to save: the one that the answer names, if it is the platform's own, else the one that answered. */
export function serverToSave(named: unknown, answered: string): string {
  if (typeof named !== 'string' || !URL.canParse(named)) return answered;
  const { protocol, hostname, origin } = new URL(named);
  return protocol === 'https:' && PAIR_ALLOWED_HOSTS.includes(hostname) ? origin : answered;
}
