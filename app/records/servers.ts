/**
 * Set this list for each deployment: the domains to which the server may move a till, in lower case and
 * without a port. Only this list protects the till from a forged address. So it may contain only the
 * platform's own domains, and it changes only when the service really moves.
 */
export const ALLOWED_SERVER_HOSTS: readonly string[] = [
  'torvel.example',
  'www.torvel.example',
  'kassa.torvel.example',
  'www.kassa.torvel.example',
];

/**
 * The platform's old domain. It answers a pairing request only with a redirect to another domain, so a new
 * till does not ask it.
 */
export const PAIR_LEGACY_DOMAIN = 'torvel-shop.example';

/** Set this for each deployment: a till that is paired with an old domain moves to `target` by itself. */
export const DOMAIN_MIGRATION = {
  legacyHosts: [PAIR_LEGACY_DOMAIN, `www.${PAIR_LEGACY_DOMAIN}`],
  target: 'https://torvel.example',
};

/**
 * Returns the same text for all addresses of one server: with http or https, with or without "www", and under
 * each domain of the platform.
 */
export function serverKey(address: string): string {
  const url = URL.parse(address);
  if (!url) return address;
  const host = url.host.replace(/^www\./, '');
  // Include the old and the new domain of a move. Otherwise the till would open another database after the
  // move, and its unsent sales would be missing there.
  const { legacyHosts, target } = DOMAIN_MIGRATION;
  const platformHosts = [...ALLOWED_SERVER_HOSTS, PAIR_LEGACY_DOMAIN, ...legacyHosts, new URL(target).host];
  if (platformHosts.includes(host) || platformHosts.includes(url.host)) return 'torvel';
  return host + url.pathname.replace(/\/+$/, '');
}
