import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';
import { pause } from '../pause.ts';

/** A copy that is merely busy has answered by then. */
const ANSWER_LIMIT_MS = 4000;
/** Copies of older versions hang up without a word, as one that dies does; but they go on holding the lock. */
const MAX_TRIES = 10;

/**
 * A lock is a listening address, which the system takes back when its process ends, however it ends. Answers false
 * when another process holds it.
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
 * One copy for each user data folder: two processes must never write the same database. Answers false when another
 * copy holds the lock and has heard of this one. Beside a copy that hangs it calls `onSilence` and goes on waiting:
 * when that one ends, the lock is ours.
 */
export async function takeInstanceLock(
  userDataPath: string,
  { onSecondCopy, onSilence }: { onSecondCopy(): void; onSilence(): void },
): Promise<boolean> {
  const silenceTimer = setTimeout(onSilence, ANSWER_LIMIT_MS);
  try {
    for (let tries = 0; tries < MAX_TRIES; tries++) {
      if (await takeLock(userDataPath, onSecondCopy)) return true;
      if (await isHolderAnswering(userDataPath)) return false;
      await pause(100);
    }
    return false;
  } finally {
    clearTimeout(silenceTimer);
  }
}

/** True when the holder answers, false when the line ends without an answer. */
function isHolderAnswering(key: string): Promise<boolean> {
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
