import { isTillOffline, shopRules } from '../../lib/context.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { totalWithPromotionsOnly } from '../../lib/line.ts';
import { drawParkedList } from './draw-list.ts';
import { parkedStore } from './page-store.ts';
import { DEFAULT_MAX_PARKED, listOnTill, type ParkedList, syncParkedList } from './shelf/list.ts';
import type { ParkedEntry } from './shelf/parked-store.ts';

const startLoad = createLatestTracker();
let newestLoad = Promise.resolve();

export function loadPendingReceipts(timeoutMs?: number): Promise<void> {
  return isTillOffline()
    ? loadPendingReceiptsOffline()
    : showLoadedList(syncParkedList(parkedStore, timeoutMs));
}

export function loadPendingReceiptsOffline(): Promise<void> {
  return showLoadedList(listOnTill(parkedStore).then((here) => ({ ...here, max: DEFAULT_MAX_PARKED })));
}

/**
 * Ignores the list if a newer one was requested meanwhile: the older list may contain a receipt that is now
 * in the cart. The returned promise then waits for the newest list.
 */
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

/**
 * Cashiers read the sum on the card to a customer who asks what to pay. The stored total contains neither
 * promotions nor the service fee, so the sum is calculated anew.
 */
function withSumToPay(entry: ParkedEntry): ParkedEntry {
  return entry.items?.length
    ? { ...entry, total_amount: totalWithPromotionsOnly(entry.items, shopRules()) }
    : entry;
}

/** Removes the card before the new list arrives. Otherwise a second touch could hit the card again. */
export function removeEntryAndReloadList({ receipt_number }: ParkedEntry): Promise<void> {
  pendingReceipts = pendingReceipts.filter((entry) => entry.receipt_number !== receipt_number);
  drawParkedList();
  return loadPendingReceipts();
}
