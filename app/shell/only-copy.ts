import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { takeInstanceLock } from './instance-lock.ts';

/**
 * Makes this process the one copy of the till, or answers false when another one runs and has shown its window.
 * Where that one hangs, the cashier is told so, and may end it.
 */
export async function becomeOnlyCopy(userDataPath: string, onSecondCopy: () => void): Promise<boolean> {
  /** Names the holder of the lock, which can't say it itself once it hangs. */
  const pidFile = join(userDataPath, 'till.pid');
  let hangMessage: Promise<() => void> | undefined;

  function killHangingCopy(): void {
    const pid = Number(readFileSync(pidFile, 'utf8'));
    if (!(pid > 0)) throw new Error('The copy that hangs has left no number');
    process.kill(pid, 'SIGKILL');
  }

  function showMessage(): void {
    console.warn('Касса уже запущена, но не отвечает. Ждём, пока она ответит или завершится');
    hangMessage = import('./hang-message.ts')
      .then(({ showHangMessage }) => showHangMessage(userDataPath, killHangingCopy))
      .catch((error) => {
        console.error('Не удалось показать окно:', error);
        return () => {};
      });
  }

  const isOnlyCopy = await takeInstanceLock(userDataPath, { onSecondCopy, onSilence: showMessage });
  if (isOnlyCopy) writePidFile();
  (await hangMessage)?.();
  return isOnlyCopy;

  function writePidFile(): void {
    try {
      mkdirSync(userDataPath, { recursive: true });
      // The number of a copy long gone may be another program's by now: it must not outlast a failed write.
      rmSync(pidFile, { force: true });
      writeFileSync(pidFile, String(process.pid));
    } catch {
      // A full disk must not keep the till from starting.
    }
  }
}
