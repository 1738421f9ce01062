import { parentPort, workerData } from 'node:worker_threads';
import { errorText } from '../../records/result.ts';
import type { PictureJob } from '../system.ts';
import { listPrinters, printPicture, resolution } from './gdi.ts';

/** Set by the host when it has stopped waiting. A thread inside a driver hears no messages. */
const givenUp: Int32Array = workerData;

const calls = {
  listPrinters,
  resolution,
  printPicture: (job: PictureJob) => printPicture(job, () => !Atomics.load(givenUp, 0)),
};
export type GdiCalls = typeof calls;

parentPort!.on('message', ({ call, argument }: { call: keyof GdiCalls; argument: never }) => {
  try {
    parentPort!.postMessage({ value: calls[call](argument) });
  } catch (error) {
    parentPort!.postMessage({ error: errorText(error) });
  }
});
