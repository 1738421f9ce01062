import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat, unlink } from 'node:fs/promises';

export const DAMAGED_FILE_TEXT = 'Файл повреждён при закачке — попробуйте скачать ещё раз';

/** Null when the file can't be read. */
async function sha256File(path: string): Promise<string | null> {
  const hash = createHash('sha256');
  try {
    for await (const chunk of createReadStream(path)) hash.update(chunk);
    return hash.digest('hex');
  } catch {
    return null;
  }
}

/** Returns 0 if there is no file at this path. */
export async function fileSize(path: string): Promise<number> {
  const found = await stat(path).catch(() => null);
  return found?.isFile() ? found.size : 0;
}

/**
 * Whether the file is the one that the manifest describes. A size of 0 means that the size is unknown.
 * The digest is always required.
 */
export async function verifyInstallerFile(path: string, size: number, sha256: string): Promise<boolean> {
  const actual = await fileSize(path);
  if (actual === 0 || (size > 0 && actual !== size) || !sha256) return false;
  return (await sha256File(path)) === sha256.toLowerCase();
}

/**
 * True if a download is longer than it should be. Without this check, it could fill the disk on which the
 * sales are saved. A size of 0 means that the size is unknown.
 */
export const isTooLong = (received: number, size: number) => size > 0 && received > size;

/**
 * Deletes a file, but never a folder. Returns false if that fails, for example because an antivirus program
 * is using the file.
 */
export function removeFile(path: string): Promise<boolean> {
  return unlink(path).then(
    () => true,
    () => false,
  );
}
