/** A paid receipt becomes a sale, once: see `completeSale`. */
import { watchLeaving } from './kept.ts';
import { resumeSale } from './resume.ts';

Object.assign(globalThis, { isProcessingSale: false } satisfies Partial<typeof globalThis>);

export { stoppedByUnusedCharge } from './charge.ts';
export {
  _warnTerminalChargedNoSale,
  addOrphanCharge,
  dropOrphanOf,
  orphanCharge,
  refusedForUnrecordedCharge,
} from './charge-memory.ts';
export { completeSale } from './complete.ts';
export { keepEarlyScan, keepTypedScan, tellIncomplete, tellNotNoted } from './early-scans.ts';
export { completeSaleWithOfd } from './fiscal.ts';
export { refusedForUnansweredSale } from './in-doubt.ts';
export { forgetOperation, isPaidAgain } from './operation.ts';
export { saleUnderWay } from './under-way.ts';

watchLeaving();
window.addEventListener('load', resumeSale);
