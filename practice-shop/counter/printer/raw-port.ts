/** The printer's own network port. All bytes of one connection are one job. */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import type { PrinterCondition } from './troubles.ts';

export const DEFAULT_RAW_PORT = 9100;

const HOST = '127.0.0.1';
const SLOW_ANSWER_MS = 3000;
const BYTES_BEFORE_BREAK = 400;

/** If the `wanted` port is in use, another free port is taken. */
export async function openRawPort(
  wanted: number,
  condition: () => PrinterCondition,
  print: (job: Buffer) => void,
) {
  const sockets = new Set<Socket>();
  /** When the first byte of each job came, in milliseconds since 1970. */
  const firstBytes: number[] = [];
  /** Jobs that the printer has received, but can't print yet. */
  const unprintedJobs: Buffer[] = [];

  function acceptConnection(socket: Socket): void {
    const { networkFault } = condition();
    const parts: Buffer[] = [];
    function finishJob(length?: number): void {
      unprintedJobs.push(Buffer.concat(parts.splice(0)).subarray(0, length));
      applyCondition();
    }
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket)).on('error', () => {});
    socket.once('data', () => firstBytes.push(Date.now()));
    socket.on('data', (part: Buffer) => {
      parts.push(part);
      if (networkFault !== 'closes-early') return;
      finishJob(BYTES_BEFORE_BREAK);
      socket.resetAndDestroy();
    });
    socket.on('end', () => {
      const finishJobAndHangUp = () => {
        finishJob();
        if (networkFault !== 'never-hangs-up') socket.end();
      };
      if (networkFault === 'slow') setTimeout(finishJobAndHangUp, SLOW_ANSWER_MS).unref();
      else finishJobAndHangUp();
    });
  }

  const server = createServer({ allowHalfOpen: true }, acceptConnection);
  await once(server.listen(wanted, HOST), 'listening').catch(() => once(server.listen(0, HOST), 'listening'));
  const { port } = server.address() as AddressInfo;
  server.on('error', (error) => console.error('[practice-printer]', error));
  let isListening = true;

  function close(): void {
    server.close();
    for (const socket of sockets) socket.destroy();
  }

  /**
   * Opens or closes the port and prints waiting jobs, as the printer's condition requires. Call it after
   * every change of the condition.
   */
  function applyCondition(): void {
    const { networkFault, heldJobState } = condition();
    if (isListening === (networkFault === 'dead')) {
      isListening = !isListening;
      if (isListening) server.listen(port, HOST);
      else close();
    }
    if (!heldJobState) for (const job of unprintedJobs.splice(0)) print(job);
  }

  return { address: { host: HOST, port }, firstBytes, applyCondition, close };
}
