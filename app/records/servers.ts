/**
 * Deployment setting: the hosts to which the server may move a till, in lower case and without a port.
 * The list is the only protection against a forged address, so it holds nothing but the platform's own
 * service domains and changes only together with a real move of the service.
 */
export const ALLOWED_SERVER_HOSTS: readonly string[] = [
  'torvel.example',
  'www.torvel.example',
  'kassa.torvel.example',
  'www.kassa.torvel.example',
];

/** The platform's former domain answers with a redirect, which a pairing request can't follow. */
export const PAIR_LEGACY_DOMAIN = 'torvel-shop.example';

/** Deployment setting: a till that is still paired with one of these hosts moves to the target by itself. */
export const DOMAIN_MIGRATION = {
  legacyHosts: [PAIR_LEGACY_DOMAIN, `www.${PAIR_LEGACY_DOMAIN}`],
  target: 'https://torvel.example',
};

/** The same text for all addresses of one server: with http or https, with "www", under any of the platform's domains. */
export function serverKey(address: string): string {
  const url = URL.parse(address);
  if (!url) return address;
  const host = url.host.replace(/^www\./, '');
  // Both ends of a move too: under another name the till would open another database, and leave its sales behind.
  const { legacyHosts, target } = DOMAIN_MIGRATION;
  const platformHosts = [...ALLOWED_SERVER_HOSTS, PAIR_LEGACY_DOMAIN, ...legacyHosts, new URL(target).host];
  if (platformHosts.includes(host) || platformHosts.includes(url.host)) return 'torvel';
  return host + url.pathname.replace(/\/+$/, '');
}
