import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';

/**
 * One copy for each user data folder: two processes must never write the same database. The lock is a
 * listening address, which the system takes back when its process ends, however it ends. Answers false when
 * another copy holds it; that copy has then been told.
 */
export function takeInstanceLock(userDataPath: string, onSecondCopy: () => void): Promise<boolean> {
  const name = `torvel-till-${createHash('sha256').update(userDataPath).digest('hex').slice(0, 16)}`;
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : `\0${name}`;
  return new Promise((resolve, reject) => {
    const server = createServer((caller) => {
      caller.on('error', () => {});
      caller.end();
      onSecondCopy();
    });
    server.unref();
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EADDRINUSE') return reject(error);
      const notice = connect(address);
      notice.on('error', () => {});
      notice.on('close', () => resolve(false));
    });
    server.listen(address, () => resolve(true));
  });
}
