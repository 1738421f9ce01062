import { setImmediate as nextTurn } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { isUnread } from '../records/long-list.ts';
import type { FromWorker, ToWorker } from './messages.ts';
import { inSlices, isLong, rowsOf } from './transfer.ts';

export const workerFile = new URL('./worker.ts', import.meta.url);

interface Waiting {
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
}

/** One worker thread with the database open in it. */
export interface DatabaseThread {
  /** Fails when the thread could not start or could not open the database. */
  ready: Promise<void>;
  call(method: string, args: unknown[]): Promise<unknown>;
  stop(): Promise<void>;
}

/** `onExit` hears of every exit; calls that still wait for their answer fail by then. */
export function startDatabaseThread(
  file: string,
  log: Pick<Console, 'error'>,
  onExit: (code: number) => void,
): DatabaseThread {
  const worker = new Worker(workerFile, { workerData: { file } });
  const start = Promise.withResolvers<void>();
  const waiting = new Map<number, Waiting>();
  let nextId = 1;

  const tell = (message: ToWorker, moved: ArrayBuffer[] = []) => worker.postMessage(message, moved);

  worker.on('message', (message: FromWorker) => {
    if (message.type === 'ready') start.resolve();
    else if (message.type === 'init-error') start.reject(new Error(`db-worker init: ${message.error}`));
    else if (message.type === 'rpc-result') settle(message);
  });
  worker.on('error', (error) => {
    log.error('[db-worker] ошибка потока:', error);
    start.reject(error);
  });
  worker.on('exit', (code) => {
    start.reject(new Error(`db-worker вышел до готовности, code=${code}`));
    for (const { reject } of waiting.values()) reject(new Error(`db-worker завершился (code=${code})`));
    waiting.clear();
    onExit(code);
  });

  function settle(message: FromWorker & { type: 'rpc-result' }): void {
    const call = waiting.get(message.id);
    waiting.delete(message.id);
    if (!call) return;
    if (message.error) {
      const error = new Error(message.error.message || 'db-worker error');
      if (message.error.stack) error.stack = message.error.stack;
      call.reject(error);
    } else if (message.slices) {
      call.resolve(joined(message.slices));
    } else {
      call.resolve(message.result);
    }
  }

  async function call(method: string, args: unknown[]): Promise<unknown> {
    const id = nextId++;
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    waiting.set(id, { resolve, reject });
    // The thread may end while a list is still being sent, before anybody waits for the answer.
    promise.catch(() => {});
    try {
      for (const [arg, value] of args.entries()) {
        if (!isLong(value)) continue;
        for await (const slice of inSlices(value)) tell({ type: 'rpc-slice', id, arg, slice });
      }
      const short = args.map((value) => (isLong(value) ? null : value));
      const moved = args.filter(isUnread).flatMap(({ unread }) => unread.map(({ buffer }) => buffer));
      tell({ type: 'rpc', id, method, args: short }, moved);
    } catch (error) {
      waiting.delete(id);
      throw error;
    }
    return promise;
  }

  return {
    ready: start.promise,
    call,
    async stop() {
      await worker.terminate();
    },
  };
}

async function joined(slices: Uint8Array[]): Promise<unknown[]> {
  const rows: unknown[] = [];
  for (const slice of slices) {
    for (const row of rowsOf(slice)) rows.push(row);
    await nextTurn();
  }
  return rows;
}
