import { ALLOWED_SERVER_HOSTS } from '../records/servers.ts';

const withoutWww = (name: string) => name.replace(/^www\./, '');

/**
 * Whether an address belongs to the shop's server. It may differ by "www", it may have changed from http to
 * https, or it may be one of the platform's domains. A change from https to http is refused, because the
 * server's pages may use the bridge.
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
