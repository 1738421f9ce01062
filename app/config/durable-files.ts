import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Writes the text and waits until it is on the disk. */
export function writeAndFlush(path: string, text: string, mode = 0o666): void {
  const file = openSync(path, 'w', mode);
  try {
    writeFileSync(file, text);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

/**
 * Replaces a file in one step: after a power cut the file has either the whole old text or the whole new one.
 */
export function writeFileAtomically(path: string, text: string, mode?: number): void {
  const temporaryPath = `${path}.wtmp`;
  try {
    writeAndFlush(temporaryPath, text, mode);
    renameSync(temporaryPath, path);
  } catch (error) {
    rmSync(temporaryPath, { force: true });
    throw error;
  }
  flushFolder(dirname(path));
}

/** Waits until the disk has the latest renames in this folder. */
export function flushFolder(path: string): void {
  try {
    const folder = openSync(path, 'r');
    try {
      fsyncSync(folder);
    } finally {
      closeSync(folder);
    }
  } catch {
    // Windows can't open a folder. There it must be enough that the files themselves are on the disk.
  }
}
