import { pathToFileURL } from 'node:url';

/**
 * The address of a local page, written as the browser writes it, because the two are compared. The path may
 * begin with a small drive letter, but the browser always writes a capital one.
 */
export function fileAddress(path: string): string {
  return pathToFileURL(path).href.replace(/(?<=^file:\/{3})[a-z](?=:)/, (drive) => drive.toUpperCase());
}

/**
 * The path of an address, or the empty text. Queries are left out, because an id
 * in them could look like a page.
 */
function addressPath(address: string): string {
  return URL.parse(address)?.pathname ?? '';
}

export const isLocalPage = (address: string) => address.startsWith('file:');

/**
 * A local page that opens "/logout" asks for a file of that name, on Windows "C:/logout". So only
 * the end of its path is compared.
 */
export const leadsTo = (address: string, page: '/login' | '/logout') =>
  isLocalPage(address) ? addressPath(address).endsWith(page) : addressPath(address).includes(page);

export const isServerPosPage = (address: string) =>
  !isLocalPage(address) && /^\/(pos|api\/cashier-app)(\/|$)/.test(addressPath(address));

export const isOfflinePosPage = (address: string) =>
  isLocalPage(address) && addressPath(address).endsWith('/pos_offline.html');
