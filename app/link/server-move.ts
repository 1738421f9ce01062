import { ALLOWED_SERVER_HOSTS } from '../records/servers.ts';

/** Returns the new address if the server may move the till there, otherwise null. */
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
