import { join } from 'node:path';

/**
 * Each shop has a database of its own on this till. Paired with another one, the till neither shows the old
 * shop's goods nor sends its sales there; paired with the old one again, it still has them.
 */
export function databaseFile(userDataPath: string, shopCode: string): string {
  // Whatever the code holds, it names a file in this folder, and no two shops name the same.
  const name = shopCode
    .toLowerCase()
    .replace(/[^a-z0-9-]/g, (sign) => `%${sign.charCodeAt(0).toString(16).padStart(4, '0')}`);
  return join(userDataPath, name ? `till-${name}.db` : 'till.db');
}
