import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { PrintSystem } from '../system.ts';
import type { GdiCalls } from './gdi-worker.ts';

interface Thread {
  worker: Worker;
  givenUp: Int32Array;
}

/** Drivers are called in workers. One waits ready; a call that finds it taken, or hung, gets another. */
export function windowsPrintSystem(): PrintSystem {
  let ready: Thread | null = null;
  const inDriver = new Set<Worker>();

  // Node.js waits for its threads at the end, and one that hangs in a driver would keep the till from ending.
  process.on('exit', () => {
    if (inDriver.size) process.kill(process.pid);
  });

  function startThread(): Thread {
    const givenUp = new Int32Array(new SharedArrayBuffer(4));
    const worker = new Worker(new URL('./gdi-worker.ts', import.meta.url), { workerData: givenUp });
    worker.on('error', (error) => console.error('Поток печати:', error));
    worker.on('message', () => inDriver.delete(worker));
    worker.on('exit', () => {
      inDriver.delete(worker);
      if (ready?.worker === worker) ready = null;
    });
    return { worker, givenUp };
  }

  async function call<Name extends keyof GdiCalls>(
    call: Name,
    argument: Parameters<GdiCalls[Name]>[0],
    signal: AbortSignal,
  ): Promise<ReturnType<GdiCalls[Name]>> {
    signal.throwIfAborted();
    const thread = ready ?? startThread();
    const { worker, givenUp } = thread;
    ready = null;
    inDriver.add(worker);
    worker.ref();
    worker.postMessage({ call, argument });
    const [{ value, error }] = await once(worker, 'message', { signal })
      .catch((failure) => {
        Atomics.store(givenUp, 0, 1);
        // Not before it is out of the driver, so that it can still take its job back.
        worker.once('message', () => void worker.terminate());
        throw failure;
      })
      .finally(() => worker.unref());
    if (ready) void worker.terminate();
    else ready = thread;
    if (error !== undefined) throw new Error(error);
    return value;
  }

  return {
    listPrinters: (signal) => call('listPrinters', undefined, signal),
    resolution: (printer, signal) => call('resolution', printer, signal),
    printPicture: (job, signal) => call('printPicture', job, signal),
  };
}
