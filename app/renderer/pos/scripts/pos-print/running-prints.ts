import { pause } from '../../../lib/pause.ts';
import { showReason } from '../../lib/show-reason.ts';

const MAX_WAIT_MS = 5000;

/** Papers that are still being drawn or sent. */
const runningPrints = new Set<Promise<unknown>>();

export function trackRunningPrint(print: Promise<unknown>): void {
  const tracked = print.finally(() => runningPrints.delete(tracked)).catch(() => {});
  runningPrints.add(tracked);
}

/** Call this before the page closes. A paper that is still being drawn or sent would be lost. */
export async function waitForRunningPrints(): Promise<void> {
  if (runningPrints.size > 0) showReason('Чек ещё печатается — подождите', MAX_WAIT_MS);
  await Promise.race([endOfPrints(), pause(MAX_WAIT_MS)]);
}

async function endOfPrints(): Promise<void> {
  // More papers can be added while this waits: if direct printing fails, the driver prints the paper.
  while (runningPrints.size > 0) await Promise.all(runningPrints);
}
