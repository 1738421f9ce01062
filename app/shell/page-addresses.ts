import { pathToFileURL } from 'node:url';

/**
 * A local page's address as the browser writes it, for the two are compared: whoever starts the till may name its
 * drive by a small letter, the browser never does.
 */
export function fileAddress(path: string): string {
  return pathToFileURL(path).href.replace(/(?<=^file:\/{3})[a-z](?=:)/, (drive) => drive.toUpperCase());
}

/** The path of an address, or the empty text: ids in queries and folder names must not look like pages. */
function addressPath(address: string): string {
  return URL.parse(address)?.pathname ?? '';
}

export const isLocalPage = (address: string) => address.startsWith('file:');

/** A local page that leaves for "/logout" asks for a file of that name, on Windows one of its own drive. */
export const leadsTo = (address: string, page: '/login' | '/logout') =>
  isLocalPage(address) ? addressPath(address).endsWith(page) : addressPath(address).includes(page);

export const isServerPosPage = (address: string) =>
  !isLocalPage(address) && /^\/(pos|api\/cashier-app)(\/|$)/.test(addressPath(address));

export const isOfflinePosPage = (address: string) =>
  isLocalPage(address) && addressPath(address).endsWith('/pos_offline.html');
