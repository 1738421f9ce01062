import { parentPort, workerData } from 'node:worker_threads';
import { errorText } from '../../records/result.ts';
import type { PictureJob } from '../print-system.ts';
import { listPrinters, printPicture, resolution } from './gdi.ts';

/**
 * The host sets this flag when it stops waiting. A message would not arrive while
 * the thread is busy in a driver.
 */
const cancelled: Int32Array = workerData;

const gdiCalls = {
  listPrinters,
  resolution,
  printPicture: (job: PictureJob) => printPicture(job, () => !Atomics.load(cancelled, 0)),
};
export type GdiCalls = typeof gdiCalls;

parentPort!.on('message', ({ call, argument }: { call: keyof GdiCalls; argument: never }) => {
  try {
    parentPort!.postMessage({ value: gdiCalls[call](argument) });
  } catch (error) {
    parentPort!.postMessage({ error: errorText(error) });
  }
});
