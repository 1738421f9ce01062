/** Turns a paid receipt into a sale, and only once. Begin reading at `completeSale`. */
import { watchPageLeave } from './kept-sale.ts';
import { resumeSale } from './resume.ts';

// The imports above are evaluated first, so their top-level code can't read this flag yet.
Object.assign(globalThis, { isProcessingSale: false } satisfies Partial<typeof globalThis>);

export { stopForUnusedCharge } from './charge-card.ts';
export { completeSale } from './complete-sale.ts';
export { keepEarlyScan, keepTypedScan, tellIncomplete, tellNotNoted } from './early-scans.ts';
export { completeSaleWithOfd } from './fiscal-sale.ts';
export { forgetOperation, isPaidAgain } from './operation.ts';
export { saleUnderWay } from './sale-under-way.ts';
export { refuseParkingUnansweredSale } from './unanswered-sale.ts';
export {
  _warnTerminalChargedNoSale,
  addOrphanCharge,
  dropOrphanCharge,
  refuseParkingForCharge,
  turnIntoOrphanCharge,
} from './unrecorded-charge.ts';

// Without this, requests that break off when the page is left would count as a missing answer, and
// the kept sale would be marked or dropped.
watchPageLeave();
// Waits for `load`, when the page's deferred scripts have already run.
window.addEventListener('load', resumeSale);
