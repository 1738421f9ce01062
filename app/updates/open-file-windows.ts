import { promisify } from 'node:util';
import koffi from 'koffi';

const SW_SHOWNORMAL = 1;
const ACCESS_DENIED = 5;
/** Any result above this number means success. */
const HIGHEST_ERROR_CODE = 32;

const ShellExecuteW = koffi
  .load('shell32.dll')
  .func('__stdcall', 'ShellExecuteW', 'intptr_t', ['void *', 'str16', 'str16', 'str16', 'str16', 'int']);

/**
 * Only the Windows shell can ask for an administrator's consent. The call waits for that
 * answer, so it runs in another thread.
 */
export async function openWithWindows(path: string): Promise<string> {
  const code = Number(await promisify(ShellExecuteW.async)(null, 'open', path, null, null, SW_SHOWNORMAL));
  if (code > HIGHEST_ERROR_CODE) return '';
  return code === ACCESS_DENIED
    ? 'Windows не разрешила запустить установщик'
    : `Windows не открыла установщик (код ${code})`;
}
