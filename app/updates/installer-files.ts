/** The downloads folder is the user's. Only files with the names below are the till's own. */
import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { removeFile } from './files.ts';
import { compareVersions } from './versions.ts';

const LEGACY_NAME = 'Torvel-Cashier-Setup.exe';
const TILL_INSTALLER = /^Torvel[^\\/:*?"<>|\p{Cc}]*\.exe$/iu;
const VERSIONED_INSTALLER =
  /^Torvel-Cashier-(\d+\.\d+\.\d+)(?:-(?:x64|ia32|arm64))?(?: \(\d+\))?\.exe(\.partial)?$/i;
const LEGACY_INSTALLER = /^Torvel-Cashier-Setup(?: \(\d+\))?\.exe$/i;
const WEEK_MS = 7 * 24 * 3600 * 1000;

/** `TORVEL_DOWNLOADS` moves it. */
export function downloadsFolder(env = process.env): string {
  return env.TORVEL_DOWNLOADS || join(homedir(), 'Downloads');
}

/** A download replaces the file of its name, so an address can name neither a path nor somebody else's file. */
export function installerFileNameFromUrl(address: string): string {
  try {
    const name = decodeURIComponent(new URL(address).pathname.split('/').at(-1) ?? '');
    return TILL_INSTALLER.test(name) ? name : LEGACY_NAME;
  } catch {
    return LEGACY_NAME;
  }
}

/** Never fails. A finished installer of a later version stays: it may be meant for another machine. */
export async function cleanupOldInstallers(folder: string, running: string): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const path = join(folder, name);
    const [, version, isPartial] = VERSIONED_INSTALLER.exec(name) ?? [];
    const isInstalled = version && compareVersions(running, version) >= 0;
    const isStale =
      isInstalled || ((isPartial || LEGACY_INSTALLER.test(name)) && (await isOlderThanWeek(path)));
    if (isStale && (await removeFile(path))) console.log('Удалён старый установщик:', name);
  }
}

async function isOlderThanWeek(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null);
  return found !== null && Date.now() - found.mtimeMs > WEEK_MS;
}
