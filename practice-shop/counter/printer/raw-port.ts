/** The printer's own socket: a job is what comes over one connection. */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import type { Condition } from './troubles.ts';

export const USUAL_RAW_PORT = 9100;

const HOST = '127.0.0.1';
const SLOW_MS = 3000;
const EARLY_BYTES = 400;

/** Takes a free port where the wanted one is taken. */
export async function openRawPort(wanted: number, condition: () => Condition, print: (job: Buffer) => void) {
  const sockets = new Set<Socket>();
  /** When each job's first byte came, in milliseconds since 1970. */
  const firstBytes: number[] = [];
  /** What the printer has taken and can't print yet. */
  const held: Buffer[] = [];

  function take(socket: Socket): void {
    const { line } = condition();
    const parts: Buffer[] = [];
    function finish(length?: number): void {
      held.push(Buffer.concat(parts.splice(0)).subarray(0, length));
      follow();
    }
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket)).on('error', () => {});
    socket.once('data', () => firstBytes.push(Date.now()));
    socket.on('data', (part: Buffer) => {
      parts.push(part);
      if (line !== 'closes-early') return;
      finish(EARLY_BYTES);
      socket.resetAndDestroy();
    });
    socket.on('end', () => {
      const done = () => {
        finish();
        if (line !== 'never-hangs-up') socket.end();
      };
      if (line === 'slow') setTimeout(done, SLOW_MS).unref();
      else done();
    });
  }

  const server = createServer({ allowHalfOpen: true }, take);
  await once(server.listen(wanted, HOST), 'listening').catch(() => once(server.listen(0, HOST), 'listening'));
  const { port } = server.address() as AddressInfo;
  server.on('error', (error) => console.error('[practice-printer]', error));
  let isOn = true;

  function close(): void {
    server.close();
    for (const socket of sockets) socket.destroy();
  }

  /** After every change of the printer's condition. */
  function follow(): void {
    const { line, holds } = condition();
    if (isOn === (line === 'dead')) {
      isOn = !isOn;
      if (isOn) server.listen(port, HOST);
      else close();
    }
    if (!holds) for (const job of held.splice(0)) print(job);
  }

  return { address: { host: HOST, port }, firstBytes, follow, close };
}
