import { isCutOff, shopRules } from '../../lib/context.ts';
import { latestOnly } from '../../lib/latest.ts';
import { totalAlone } from '../../lib/line.ts';
import { drawList } from './draw.ts';
import { shelf } from './place.ts';
import { type HeldList, list, listHere, USUAL_MAX } from './shelf/list.ts';
import type { Entry } from './shelf/shelf.ts';

const nextLoad = latestOnly();
let newest = Promise.resolve();

export function loadPendingReceipts(timeoutMs?: number): Promise<void> {
  return isCutOff() ? loadPendingReceiptsOffline() : show(list(shelf, timeoutMs));
}

export function loadPendingReceiptsOffline(): Promise<void> {
  return show(listHere(shelf).then((here) => ({ ...here, max: USUAL_MAX })));
}

/** An older answer may hold a receipt that is in the cart by now. Who waits for it gets the newer one. */
function show(coming: Promise<HeldList>): Promise<void> {
  const isLatest = nextLoad();
  newest = coming.then(({ entries, max, isUnknown }) => {
    if (!isLatest()) return newest;
    pendingReceipts = entries.map(withSumToPay);
    pendingMax = max ?? pendingMax;
    drawList(isUnknown);
  });
  return newest;
}

/** The stored total knows neither promotion nor fee, and who asks for the bill hears what the card says. */
function withSumToPay(entry: Entry): Entry {
  return entry.items?.length ? { ...entry, total_amount: totalAlone(entry.items, shopRules()) } : entry;
}

/** Its card goes at once, not with the next list: a second touch must not find it. */
export function dropEntry({ receipt_number }: Entry): Promise<void> {
  pendingReceipts = pendingReceipts.filter((entry) => entry.receipt_number !== receipt_number);
  drawList();
  return loadPendingReceipts();
}
