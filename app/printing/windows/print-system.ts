import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { PrintSystem } from '../print-system.ts';
import type { GdiCalls } from './gdi-worker.ts';

interface DriverThread {
  worker: Worker;
  cancelled: Int32Array;
}

/**
 * Calls printer drivers in worker threads, because a driver can hang. One idle thread is kept for the next
 * call. If there is none, the call starts a new one.
 */
export function createWindowsPrintSystem(): PrintSystem {
  let idleThread: DriverThread | null = null;
  const busyWorkers = new Set<Worker>();

  // When the till ends, Node.js waits for its threads. A thread that hangs in a driver would keep the till
  // running, so the process is killed.
  process.on('exit', () => {
    if (busyWorkers.size) process.kill(process.pid);
  });

  function startThread(): DriverThread {
    const cancelled = new Int32Array(new SharedArrayBuffer(4));
    const worker = new Worker(new URL('./gdi-worker.ts', import.meta.url), { workerData: cancelled });
    worker.on('error', (error) => console.error('Поток печати:', error));
    worker.on('message', () => busyWorkers.delete(worker));
    worker.on('exit', () => {
      busyWorkers.delete(worker);
      if (idleThread?.worker === worker) idleThread = null;
    });
    return { worker, cancelled };
  }

  async function callDriver<Name extends keyof GdiCalls>(
    call: Name,
    argument: Parameters<GdiCalls[Name]>[0],
    signal: AbortSignal,
  ): Promise<ReturnType<GdiCalls[Name]>> {
    signal.throwIfAborted();
    const thread = idleThread ?? startThread();
    const { worker, cancelled } = thread;
    idleThread = null;
    busyWorkers.add(worker);
    worker.ref();
    worker.postMessage({ call, argument });
    const [{ value, error }] = await once(worker, 'message', { signal })
      .catch((failure) => {
        Atomics.store(cancelled, 0, 1);
        // Stop the thread only after it has returned from the driver, so that it can still cancel its job.
        worker.once('message', () => void worker.terminate());
        throw failure;
      })
      .finally(() => worker.unref());
    if (idleThread) void worker.terminate();
    else idleThread = thread;
    if (error !== undefined) throw new Error(error);
    return value;
  }

  return {
    listPrinters: (signal) => callDriver('listPrinters', undefined, signal),
    resolution: (printer, signal) => callDriver('resolution', printer, signal),
    printPicture: (job, signal) => callDriver('printPicture', job, signal),
  };
}
