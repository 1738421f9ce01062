import { pathToFileURL } from 'node:url';

/**
 * A local page's address as the browser writes it, for the two are compared: whoever starts the till may name its
 * drive by a small letter, the browser never does.
 */
export function fileAddress(path: string): string {
  return pathToFileURL(path).href.replace(/(?<=^file:\/{3})[a-z](?=:)/, (drive) => drive.toUpperCase());
}

/** The path of an address, or the empty text: ids in queries and folder names must not look like pages. */
function pathOf(address: string): string {
  return URL.parse(address)?.pathname ?? '';
}

export const isLocal = (address: string) => address.startsWith('file:');

/** A local page that leaves for "/logout" asks for a file of that name, on Windows one of its own drive. */
export const leadsTo = (address: string, page: '/login' | '/logout') =>
  isLocal(address) ? pathOf(address).endsWith(page) : pathOf(address).includes(page);

export const isServerPos = (address: string) =>
  !isLocal(address) && /^\/(pos|api\/cashier-app)(\/|$)/.test(pathOf(address));

export const isOwnPos = (address: string) =>
  isLocal(address) && pathOf(address).endsWith('/pos_offline.html');
