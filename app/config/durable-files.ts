import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Writes the text and waits until the disk has it. */
export function writeAndFlush(path: string, text: string, mode = 0o666): void {
  const file = openSync(path, 'w', mode);
  try {
    writeFileSync(file, text);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** Replaces a file in one step: after a power cut it holds either the old text or the new one, whole. */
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

/** Makes renames last. */
export function flushFolder(path: string): void {
  try {
    const folder = openSync(path, 'r');
    try {
      fsyncSync(folder);
    } finally {
      closeSync(folder);
    }
  } catch {
    // Windows can't open a folder; there the flush of the files has to do.
  }
}
