/**
 * The pages that an update has installed. Their folder is replaced only by renaming, and the new folder
 * already contains the file with its version. So after a power cut, the next start finds the complete old
 * pages or the complete new ones, and knows which.
 * The till loads this file before it opens its main window, so the file imports as little as possible.
 */
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { flushFolder, writeAndFlush } from '../config/durable-files.ts';
import { pageFolders } from '../shell/page-files.ts';

const RECORD_NAME = 'renderer-version.json';

export interface RendererVersion {
  version: string;
  /** The program version that installed these pages. Another version may have another bridge. */
  app_version?: string;
  updated_at: string;
}

export function bundlePaths(userDataPath: string) {
  const [installed, builtIn] = pageFolders(userDataPath);
  return {
    installed,
    builtIn,
    record: join(userDataPath, RECORD_NAME),
    archive: join(userDataPath, 'renderer-bundle.zip'),
    /** The new pages while they are unpacked. */
    next: `${installed}.next`,
    /** The complete old pages, moved away to make room for the new ones. */
    previous: `${installed}.previous`,
    /** Pages that are being deleted. */
    gone: `${installed}.gone`,
  };
}

export function installedVersion(userDataPath: string): Partial<RendererVersion> | null {
  const { installed, record } = bundlePaths(userDataPath);
  const recordInBundle = join(installed, RECORD_NAME);
  try {
    return JSON.parse(readFileSync(existsSync(recordInBundle) ? recordInBundle : record, 'utf8'));
  } catch {
    return null;
  }
}

/** Replaces the installed pages by those in the folder `next`. If that fails, the old pages stay. */
export function installNextBundle(userDataPath: string, version: RendererVersion): void {
  const { installed, next, previous } = bundlePaths(userDataPath);
  writeAndFlush(join(next, RECORD_NAME), JSON.stringify(version, null, 2));
  flushFolder(next);
  if (existsSync(installed)) renameSync(installed, previous);
  try {
    renameSync(next, installed);
  } catch (error) {
    if (existsSync(previous)) renameSync(previous, installed);
    throw error;
  }
  flushFolder(userDataPath);
}

/** Completes or undoes a replacement that was interrupted. Returns the paths that can be deleted. */
export function finishBundleSwap(userDataPath: string): string[] {
  const { installed, record, archive, next, previous, gone } = bundlePaths(userDataPath);
  if (!existsSync(installed) && existsSync(previous)) renameSync(previous, installed);
  if (existsSync(join(installed, RECORD_NAME))) renameSync(join(installed, RECORD_NAME), record);
  return [archive, next, previous, gone];
}

/**
 * Deletes pages that another version of the program has installed. Runs before the main window opens, even
 * without a network, so that such pages are never shown.
 */
export function validateRendererOverride(userDataPath: string, running: string): void {
  const { installed, record, gone } = bundlePaths(userDataPath);
  const removePath = (path: string) => rmSync(path, { recursive: true, force: true });
  try {
    for (const leftover of finishBundleSwap(userDataPath)) removePath(leftover);
    const installedBy = installedVersion(userDataPath)?.app_version;
    if (!installedBy || installedBy === running) return;
    if (existsSync(installed)) renameSync(installed, gone);
    removePath(record);
    removePath(gone);
    console.log(`Страницы, установленные версией ${installedBy}, удалены`);
  } catch (error) {
    console.error('Проверка установленных страниц:', error);
  }
}
