/**
 * The page bundle on the disk. Its folder changes by renaming alone and brings its record along, so whenever
 * the power goes, the next start finds the old pages or the new ones, whole, and knows which.
 * The start waits for this file: it imports next to nothing.
 */
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { flushFolder, writeAndFlush } from '../config/durable-files.ts';
import { pageFolders } from '../shell/page-files.ts';

const RECORD_NAME = 'renderer-version.json';

export interface RendererVersion {
  version: string;
  /** The program that installed it. Another one may have another bridge. */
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
    /** Being unpacked. */
    next: `${installed}.next`,
    /** Whole, and out of the way of the next. */
    previous: `${installed}.previous`,
    /** Being deleted. */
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

/** Puts the folder `next` in the place of the installed one; when that fails, the old pages stand as before. */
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

/** Ends a swap, forwards or backwards, and answers what is left to delete. */
export function finishBundleSwap(userDataPath: string): string[] {
  const { installed, record, archive, next, previous, gone } = bundlePaths(userDataPath);
  if (!existsSync(installed) && existsSync(previous)) renameSync(previous, installed);
  if (existsSync(join(installed, RECORD_NAME))) renameSync(join(installed, RECORD_NAME), record);
  return [archive, next, previous, gone];
}

/** Before the window opens, with a network or without: no page made for another program is ever shown. */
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
