/**
 * Where a new till looks for its shop. This is the deployment's setting: put the platform's own addresses
 * here, or name others for one build:
 *
 *     TORVEL_SERVERS="http://localhost:8080" npm run build
 *
 * Several addresses are separated by blanks and tried in their order. An address that stands in the page's
 * own field, as typed or saved before, always goes first.
 */
declare const TORVEL_SERVERS: string;

const named = typeof TORVEL_SERVERS === 'string' ? TORVEL_SERVERS.split(/\s+/).filter(Boolean) : [];

export const PAIR_DEFAULT_SERVERS = named.length
  ? named
  : ['https://torvel.example', 'https://kassa.torvel.example'];

/** The platform's former domain answers with a redirect, which a pairing request can't follow. */
const PAIR_LEGACY_DOMAIN = 'torvel-shop.example';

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
  const usable = host && host !== PAIR_LEGACY_DOMAIN && !host.endsWith(`.${PAIR_LEGACY_DOMAIN}`);
  return [...new Set([...(usable ? [address] : []), ...PAIR_DEFAULT_SERVERS])];
}

/** The address to save: the one that the answer names, if it is the platform's own, else the one that answered. */
export function serverToSave(named: unknown, answered: string): string {
  if (typeof named !== 'string' || !URL.canParse(named)) return answered;
  const { protocol, hostname, origin } = new URL(named);
  return protocol === 'https:' && PAIR_ALLOWED_HOSTS.includes(hostname) ? origin : answered;
}
