import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { takeInstanceLock } from './instance-lock.ts';

/**
 * Makes this process the only copy of the till. Returns false if another copy is running, which then has
 * shown its main window. If that copy hangs, the cashier gets a message and can end it.
 */
export async function becomeOnlyCopy(userDataPath: string, onSecondCopy: () => void): Promise<boolean> {
  /** Contains the process id of the running copy, because a copy that hangs can't tell it. */
  const pidFile = join(userDataPath, 'till.pid');
  let hangMessage: Promise<() => void> | undefined;

  function killHangingCopy(): void {
    const pid = Number(readFileSync(pidFile, 'utf8'));
    if (!(pid > 0)) throw new Error('The copy that hangs has left no number');
    process.kill(pid, 'SIGKILL');
  }

  function warnOfHangingCopy(): void {
    console.warn('Касса уже запущена, но не отвечает. Ждём, пока она ответит или завершится');
    hangMessage = import('./hang-message.ts')
      .then(({ showHangMessage }) => showHangMessage(userDataPath, killHangingCopy))
      .catch((error) => {
        console.error('Не удалось показать окно:', error);
        return () => {};
      });
  }

  const isOnlyCopy = await takeInstanceLock(userDataPath, { onSecondCopy, onSilence: warnOfHangingCopy });
  if (isOnlyCopy) writePidFile();
  (await hangMessage)?.();
  return isOnlyCopy;

  function writePidFile(): void {
    try {
      mkdirSync(userDataPath, { recursive: true });
      // Delete the old id first. It may belong to another program by now, so it
      // must not stay if the write fails.
      rmSync(pidFile, { force: true });
      writeFileSync(pidFile, String(process.pid));
    } catch {
      // A full disk must not keep the till from starting.
    }
  }
}
