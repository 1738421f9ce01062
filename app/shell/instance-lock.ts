import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';
import { pause } from '../pause.ts';

/** If the other copy has not answered after this time, it hangs. A copy that is only busy answers sooner. */
const ANSWER_LIMIT_MS = 4000;
/**
 * A copy that is just ending closes the connection without an answer, and then frees the lock. Copies of
 * older versions do not answer either, but keep the lock. So the number of tries is limited.
 */
const MAX_TRIES = 10;

/**
 * Takes a lock by listening on an address. The system frees the address when the process ends, even after a
 * crash. Returns false if another process has the lock.
 */
export function takeLock(key: string, onSecondCopy = () => {}): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((caller) => {
      caller.on('error', () => {});
      caller.end('here');
      onSecondCopy();
    });
    server.unref();
    server.on('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    server.listen(lockAddress(key), () => resolve(true));
  });
}

/**
 * Allows one copy of the till for each data folder, because two processes must never write the same database.
 * Returns false if another copy has the lock and knows of this one. If that copy hangs, calls `onSilence` and
 * waits: when that copy ends, this one gets the lock.
 */
export async function takeInstanceLock(
  userDataPath: string,
  { onSecondCopy, onSilence }: { onSecondCopy(): void; onSilence(): void },
): Promise<boolean> {
  const silenceTimer = setTimeout(onSilence, ANSWER_LIMIT_MS);
  try {
    for (let tries = 0; tries < MAX_TRIES; tries++) {
      if (await takeLock(userDataPath, onSecondCopy)) return true;
      if (await notifyOtherCopy(userDataPath)) return false;
      await pause(100);
    }
    return false;
  } finally {
    clearTimeout(silenceTimer);
  }
}

/** True if the other copy answers, false if the connection ends without an answer. */
function notifyOtherCopy(key: string): Promise<boolean> {
  return new Promise((resolve) => {
    connect(lockAddress(key))
      .on('data', () => resolve(true))
      .on('error', () => {})
      .on('close', () => resolve(false));
  });
}

function lockAddress(key: string): string {
  const name = `torvel-till-${createHash('sha256').update(key).digest('hex').slice(0, 16)}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : `\0${name}`;
}
