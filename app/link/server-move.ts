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

/** The new base address when the server may move the till there, else null. */
export function acceptedServerUrl(sent: unknown, current: string): string | null {
  if (typeof sent !== 'string') return null;
  const address = sent.replace(/\/+$/, '');
  const url = URL.parse(address);
  if (url?.protocol !== 'https:') return null;
  if (!ALLOWED_SERVER_HOSTS.includes(url.host)) {
    console.warn('Адрес сервера отклонён — нет в белом списке:', url.host);
    return null;
  }
  return address === current ? null : address;
}
