import { ALLOWED_SERVER_HOSTS } from '../records/servers.ts';

const withoutWww = (name: string) => name.replace(/^www\./, '');

/**
 * Whether an address belongs to the shop's server: under its own name, with or without "www", moved from http to
 * https, or on one of the platform's domains. Such pages get the bridge, so never from https down to http.
 */
export function isSameServer(address: string, server: string | null): boolean {
  const target = URL.parse(address);
  const shopServer = URL.parse(server ?? '');
  if (!target || !shopServer) return false;
  if (target.protocol === 'https:' && ALLOWED_SERVER_HOSTS.includes(target.host)) return true;
  if (withoutWww(target.hostname) !== withoutWww(shopServer.hostname)) return false;
  if (target.protocol === shopServer.protocol) return target.port === shopServer.port;
  return shopServer.protocol === 'http:' && target.protocol === 'https:';
}
