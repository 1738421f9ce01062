import { readFileSync } from 'node:fs';

/**
 * The program's version. The till sends it to the server, and deletes pages that another version has
 * installed.
 */
export const version: string = JSON.parse(
  readFileSync(new URL('../package.json', import.meta.url), 'utf8'),
).version;
