import { isTillOffline, shopRules } from '../../lib/context.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { totalWithPromotionsOnly } from '../../lib/line.ts';
import { drawParkedList } from './draw-list.ts';
import { parkedStore } from './page-store.ts';
import { DEFAULT_MAX_PARKED, listOnTill, listParkedReceipts, type ParkedList } from './shelf/list.ts';
import type { ParkedEntry } from './shelf/parked-store.ts';

const startLoad = createLatestTracker();
let newestLoad = Promise.resolve();

export function loadPendingReceipts(timeoutMs?: number): Promise<void> {
  return isTillOffline()
    ? loadPendingReceiptsOffline()
    : showLoadedList(listParkedReceipts(parkedStore, timeoutMs));
}

export function loadPendingReceiptsOffline(): Promise<void> {
  return showLoadedList(listOnTill(parkedStore).then((here) => ({ ...here, max: DEFAULT_MAX_PARKED })));
}

/** An older answer may hold a receipt that is in the cart by now. Who waits for it gets the newer one. */
function showLoadedList(loading: Promise<ParkedList>): Promise<void> {
  const isLatest = startLoad();
  newestLoad = loading.then(({ entries, max, isUnknown }) => {
    if (!isLatest()) return newestLoad;
    pendingReceipts = entries.map(withSumToPay);
    pendingMax = max ?? pendingMax;
    drawParkedList(isUnknown);
  });
  return newestLoad;
}

/** The stored total knows neither promotion nor fee, and who asks for the bill hears what the card says. */
function withSumToPay(entry: ParkedEntry): ParkedEntry {
  return entry.items?.length
    ? { ...entry, total_amount: totalWithPromotionsOnly(entry.items, shopRules()) }
    : entry;
}

/** Its card goes at once, not with the next list: a second touch must not find it. */
export function removeEntryFromList({ receipt_number }: ParkedEntry): Promise<void> {
  pendingReceipts = pendingReceipts.filter((entry) => entry.receipt_number !== receipt_number);
  drawParkedList();
  return loadPendingReceipts();
}
