import { ALLOWED_SERVER_HOSTS } from '../records/servers.ts';

const withoutWww = (name: string) => name.replace(/^www\./, '');

/**
 * Whether an address belongs to the shop's server: under its own name, with or without "www", moved from http to
 * https, or on one of the platform's domains. Such pages get the bridge, so never from https down to http.
 */
export function isSameServer(address: string, server: string | null): boolean {
  const there = URL.parse(address);
  const known = URL.parse(server ?? '');
  if (!there || !known) return false;
  if (there.protocol === 'https:' && ALLOWED_SERVER_HOSTS.includes(there.host)) return true;
  if (withoutWww(there.hostname) !== withoutWww(known.hostname)) return false;
  if (there.protocol === known.protocol) return there.port === known.port;
  return known.protocol === 'http:' && there.protocol === 'https:';
}
