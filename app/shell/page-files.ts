import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';

export const BUILT_IN_PAGES = resolve(import.meta.dirname, '../../build/renderer');

/**
 * The folders with the till's own pages. Pages from an update are used before
 * those that came with the program.
 */
export function pageFolders(userDataPath: string): [installed: string, builtIn: string] {
  return [join(userDataPath, 'renderer-override'), BUILT_IN_PAGES];
}

export function pageFile(userDataPath: string, name: string): string {
  const [installed, builtIn] = pageFolders(userDataPath);
  const file = `${name}.html`;
  return join(existsSync(join(installed, file)) ? installed : builtIn, file);
}
