import { readFileSync } from 'node:fs';

/** What this build calls itself to the shop server and to page bundles. */
export const version: string = JSON.parse(
  readFileSync(new URL('../package.json', import.meta.url), 'utf8'),
).version;
