/**
 * Downloads an installer. The file gets its real name only when it is complete, so
 * nobody can open half an installer.
 */
import { mkdir, open, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { errorText } from '../records/result.ts';
import type { DownloadResult } from './bridge.ts';
import type { Build } from './channel.ts';
import { createPercentReporter, type FileResponse, fetchFile, type SilenceLimits } from './fetch-file.ts';
import { DAMAGED_FILE_TEXT, fileSize, isTooLong, removeFile, verifyInstallerFile } from './files.ts';

const SILENCE_LIMITS: SilenceLimits = {
  answer: { ms: 75_000, error: 'Нет ответа от сервера (75 сек)' },
  body: { ms: 60_000, error: 'Закачка зависла: нет данных 60 секунд' },
};

type ReportProgress = (percent: number) => void;

/**
 * If a download fails, its data stays for the next try, unless it can't be the beginning
 * of this installer. Never throws.
 */
export async function downloadInstaller(
  build: Build,
  path: string,
  progress: ReportProgress,
): Promise<DownloadResult> {
  const partial = `${path}.partial`;
  const isWhole = (file: string) => verifyInstallerFile(file, build.size, build.sha256);
  try {
    if (await isWhole(path)) {
      progress(100);
      return { success: true, path, reused: true };
    }
    await removeFile(path);
    // The program may have ended after the last byte had arrived, but before the file was renamed.
    const reused = await isWhole(partial);
    if (reused) progress(100);
    else {
      await fetchMissingPart(build, partial, progress);
      if (!(await isWhole(partial))) {
        await removeFile(partial);
        throw new Error(DAMAGED_FILE_TEXT);
      }
    }
    await _finalizeInstallerPartial(partial, path);
    return { success: true, path, ...(reused && { reused }) };
  } catch (error) {
    console.error('Закачка обновления:', errorText(error));
    return { success: false, error: errorText(error) };
  }
}

async function fetchMissingPart(
  { url, size }: Build,
  partial: string,
  progress: ReportProgress,
): Promise<void> {
  const present = await fileSize(partial);
  const offset = size > 0 && present >= size ? 0 : present;
  if (offset === 0) await removeFile(partial);

  await fetchFile(url, offset > 0 ? { Range: `bytes=${offset}-` } : {}, SILENCE_LIMITS, async (response) => {
    const { status, length } = response;
    if (status === 416) {
      await removeFile(partial);
      throw new Error('Сервер отверг докачку — нажмите «Скачать» ещё раз');
    }
    const isContinued = status === 206 && offset > 0;
    if (!isContinued && status !== 200) throw new Error(`Сервер ответил HTTP ${status}`);
    const from = isContinued ? offset : 0;
    const total = size || (length && from + length);

    await writeChunks(response, partial, { from, total }, progress).catch((error) => {
      // If the connection broke, the file is too short. The error for that,
      // below, is clearer for the cashier.
      if (total === 0 || error.code !== 'ECONNRESET') throw error;
    });
    const actual = await fileSize(partial);
    // A file that is too long is not an error here. The caller sees by its digest
    // that it is wrong, and deletes it.
    if (actual >= total) return;
    throw new Error(
      `Файл скачан не полностью: ${actual} из ${total} байт. Нажмите «Скачать» ещё раз — закачка продолжится с этого места`,
    );
  });
}

async function writeChunks(
  { chunks }: FileResponse,
  partial: string,
  { from, total }: { from: number; total: number },
  progress: ReportProgress,
): Promise<void> {
  const reportProgress = createPercentReporter(total, progress);
  const throwWithPrefix = (prefix: string) => (error: unknown) => {
    throw new Error(`${prefix}: ${errorText(error)}`);
  };
  const file = await mkdir(dirname(partial), { recursive: true })
    .then(() => open(partial, from > 0 ? 'a' : 'w'))
    .catch(throwWithPrefix('Не удалось открыть файл для записи'));
  try {
    let received = from;
    for await (const chunk of chunks) {
      await file.appendFile(chunk).catch(throwWithPrefix('Ошибка записи файла'));
      received += chunk.length;
      if (isTooLong(received, total)) return;
      reportProgress(received);
    }
  } finally {
    await file.close();
  }
}

async function _finalizeInstallerPartial(partial: string, path: string): Promise<void> {
  try {
    await rename(partial, path);
  } catch (error) {
    throw new Error(
      `Не удалось сохранить установщик (файл занят другой программой?): ${errorText(error)}. Скачанное сохранено — попробуйте ещё раз через минуту`,
    );
  }
}
