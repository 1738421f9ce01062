/*
 * Runs the database in a worker thread and turns the messages to and from it into promises. A call
 * gets an id and waits in `pendingCalls` until a result with the same id settles it, so answers
 * may come in any order. Long lists travel in slices, ahead of the call or inside its answer.
 * Startup has a promise of its own, and `call` does not wait for it.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { isUnparsedList } from '../records/long-list.ts';
import { isLongList, readSlice, serializeInSlices } from './list-slices.ts';
import type { MessageFromWorker, MessageToWorker } from './worker-messages.ts';

export const workerFile = new URL('./worker.ts', import.meta.url);

interface PendingCall {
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

/**
 * `onExit` is called when the thread has ended, whether it was stopped or has crashed. Calls without an
 * answer are rejected before that.
 */
export function startDatabaseThread(
  file: string,
  log: Pick<Console, 'error'>,
  onExit: (code: number) => void,
): DatabaseThread {
  const worker = new Worker(workerFile, { workerData: { file } });
  const startup = Promise.withResolvers<void>();
  const pendingCalls = new Map<number, PendingCall>();
  let nextId = 1;

  const sendToWorker = (message: MessageToWorker, transferred: ArrayBuffer[] = []) =>
    worker.postMessage(message, transferred);

  worker.on('message', (message: MessageFromWorker) => {
    if (message.type === 'ready') startup.resolve();
    else if (message.type === 'init-error') startup.reject(new Error(`db-worker init: ${message.error}`));
    else if (message.type === 'rpc-result') settleCall(message);
  });
  worker.on('error', (error) => {
    // Open calls are not rejected here. The 'exit' event follows an uncaught error and does that.
    log.error('[db-worker] ошибка потока:', error);
    startup.reject(error);
  });
  worker.on('exit', (code) => {
    // This has no effect once the thread has reported 'ready' or failed, because a promise settles
    // only once.
    startup.reject(new Error(`db-worker вышел до готовности, code=${code}`));
    for (const { reject } of pendingCalls.values()) reject(new Error(`db-worker завершился (code=${code})`));
    pendingCalls.clear();
    onExit(code);
  });

  function settleCall(message: MessageFromWorker & { type: 'rpc-result' }): void {
    const pending = pendingCalls.get(message.id);
    pendingCalls.delete(message.id);
    if (!pending) return;
    if (message.error) {
      const error = new Error(message.error.message || 'db-worker error');
      if (message.error.stack) error.stack = message.error.stack;
      pending.reject(error);
    } else if (message.slices) {
      // Resolving with a promise makes the caller wait until all slices are joined.
      pending.resolve(joinSlices(message.slices));
    } else {
      pending.resolve(message.result);
    }
  }

  async function callWorker(method: string, args: unknown[]): Promise<unknown> {
    const id = nextId++;
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    pendingCalls.set(id, { resolve, reject });
    // The thread may end while a list is still being sent. Nobody awaits the promise at that time, so its
    // rejection would count as unhandled.
    promise.catch(() => {});
    try {
      // Without a long list, the message is posted before `callWorker` first yields, so such calls
      // keep their order. A call that is still sending slices can be overtaken by a later one.
      for (const [arg, value] of args.entries()) {
        if (!isLongList(value)) continue;
        for await (const slice of serializeInSlices(value))
          sendToWorker({ type: 'rpc-slice', id, arg, slice });
      }
      // The null keeps the argument's place, so the `arg` index sent with the slices still fits.
      // Messages arrive in the order of posting, so the slices are there before the call.
      const shortArgs = args.map((value) => (isLongList(value) ? null : value));
      // Transferred buffers are moved, not copied: the caller can't read these lists afterwards.
      // No two parts may share a buffer, because a duplicate in the transfer list throws.
      const transferred = args
        .filter(isUnparsedList)
        .flatMap(({ jsonParts }) => jsonParts.map(({ buffer }) => buffer));
      sendToWorker({ type: 'rpc', id, method, args: shortArgs }, transferred);
    } catch (error) {
      pendingCalls.delete(id);
      throw error;
    }
    return promise;
  }

  return {
    ready: startup.promise,
    call: callWorker,
    async stop() {
      // Does not wait for open calls. They are rejected when the thread exits.
      await worker.terminate();
    },
  };
}

async function joinSlices(slices: Uint8Array[]): Promise<unknown[]> {
  const rows: unknown[] = [];
  for (const slice of slices) {
    for (const row of readSlice(slice)) rows.push(row);
    // Lets other events of this thread run between two slices, so a long list does not block it in
    // one go.
    await nextTurn();
  }
  return rows;
}
