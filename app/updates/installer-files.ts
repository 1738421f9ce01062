/** The installers in the user's downloads folder. Only files with the names below belong to the till. */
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

/** `TORVEL_DOWNLOADS` names another folder. */
export function downloadsFolder(env = process.env): string {
  return env.TORVEL_DOWNLOADS || join(homedir(), 'Downloads');
}

/**
 * The file name for a download. It replaces any file of the same name, so the address must not be able to
 * name a path or a file that does not belong to the till.
 */
export function installerFileNameFromUrl(address: string): string {
  try {
    const name = decodeURIComponent(new URL(address).pathname.split('/').at(-1) ?? '');
    return TILL_INSTALLER.test(name) ? name : LEGACY_NAME;
  } catch {
    return LEGACY_NAME;
  }
}

/**
 * Deletes old installers, and never fails. A complete installer of a later version stays, because somebody
 * may want to install it on another computer.
 */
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
