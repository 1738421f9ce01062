import { join } from 'node:path';

/**
 * Each shop has its own database file on this till. After the till is paired with another shop, it does not
 * show the old shop's products and does not send the old shop's sales to the new shop. If it is paired with
 * the old shop again, the old data are still there.
 */
export function databaseFile(userDataPath: string, shopCode: string): string {
  // `shopCode` is escaped, so that the file is always in this folder and two shops never share a file.
  const name = shopCode
    .toLowerCase()
    .replace(/[^a-z0-9-]/g, (sign) => `%${sign.charCodeAt(0).toString(16).padStart(4, '0')}`);
  return join(userDataPath, name ? `till-${name}.db` : 'till.db');
}
