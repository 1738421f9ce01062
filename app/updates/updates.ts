/*
 * Registers the handlers for installers and for pages with the host, both working from the same
 * update bases, and schedules one cleanup of the downloads folder.
 */
import type { Host } from '../host.ts';
import { updateBases } from './channel.ts';
import { installerHandlers } from './installer.ts';
import { cleanupOldInstallers, downloadsFolder } from './installer-files.ts';
import { openFile } from './open-file.ts';
import { pageHandlers } from './pages.ts';

/** Old installers are deleted after this time, because the start needs the disk for itself. */
const CLEANUP_AFTER_MS = 15_000;

export function addUpdateRequests(
  host: Pick<Host, 'version' | 'http' | 'window' | 'shell' | 'handle'>,
): void {
  const bases = updateBases();
  const downloads = downloadsFolder();
  host.handle(installerHandlers(host, { bases, downloads, arch: process.arch, open: openFile }));
  host.handle(pageHandlers(host, { bases, userDataPath: host.shell.userDataPath }));
  // `unref` keeps this timer from holding the process open, so a run that ends within 15 seconds
  // deletes nothing here.
  setTimeout(() => cleanupOldInstallers(downloads, host.version), CLEANUP_AFTER_MS).unref();
}
