/**
 * Sends parked receipts and tombstones to the server: when the connection comes back, and every 30 seconds.
 */
import { isDesktop, isTillOffline } from '../../lib/context.ts';
import { NO_TIMEOUT } from '../../lib/server.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { posFlag } from '../pos-core/index.ts';
import { loadPendingReceipts } from './load-list.ts';
import { parkedStore } from './page-store.ts';
import { isHolding } from './park-receipt.ts';
import { restoreUnderWay } from './restore.ts';
import { isWorkRunning } from './shelf/parked-store.ts';
import { needsUpload, readRows } from './shelf/rows.ts';
import { type FlushResult, sendTombstones } from './shelf/tombstones.ts';
import { uploadParkedReceipts } from './shelf/upload.ts';

const TICK_MS = 30_000;
/** How long the timer pauses after an upload that has not brought a single receipt to the server. */
const PENDING_TIMER_PAUSE_MS = 600_000;

/**
 * `??=` in `initPendingReceipts` keeps this to one timer, however often the page is initialised.
 */
let _tombFlushTimer: ReturnType<typeof setInterval> | undefined;
/**
 * On the clock of `performance.now()`, so changing the system time can't stretch the pause. 0
 * means no pause.
 */
let _pendingTimerPauseUntil = 0;

export function flushPendingTombstones(reason: string): Promise<FlushResult> {
  return sendTombstones(parkedStore, reason);
}

export async function syncOfflinePendingReceipts(): Promise<void> {
  // The list is loaded again only if the upload may have changed it. If another upload is running,
  // the answer is false and nothing is reloaded.
  if (!isTillOffline() && (await uploadParkedReceipts(parkedStore))) await loadPendingReceipts();
}

export function initPendingReceipts(): Promise<void> {
  if (isDesktop()) _tombFlushTimer ??= setInterval(syncOnTimer, TICK_MS);
  return loadPendingReceipts(NO_TIMEOUT);
}

function syncOnTimer(): void {
  if (isTillOffline()) return;
  // Not awaited. Tombstones are tried on every online tick, while the upload below has further
  // conditions of its own.
  flushPendingTombstones('timer');
  _pushOfflinePendingFromTimer();
}

async function _pushOfflinePendingFromTimer(): Promise<void> {
  if (!posFlag('quick_no_offline') || performance.now() < _pendingTimerPauseUntil) return;
  // The timer keeps out of the way while the cashier is parking, restoring or looking at the list.
  // This sets no pause, so the next tick tries again.
  if (
    isHolding() ||
    restoreUnderWay() ||
    isWindowOpen('pendingModal') ||
    isWorkRunning(parkedStore, 'upload')
  )
    return;
  // Counted before and after the upload, because `syncOfflinePendingReceipts` doesn't report how
  // many receipts got through.
  const waitingCount = await _countOfflinePendingOff();
  if (waitingCount <= 0) return;
  await syncOfflinePendingReceipts();
  // With 3 waiting before and 2 after, the next tick carries on. With 3 still waiting, the timer
  // pauses for ten minutes. An unreadable count of -1 is also lower, so it starts no pause.
  if ((await _countOfflinePendingOff()) < waitingCount) return;
  _pendingTimerPauseUntil = performance.now() + PENDING_TIMER_PAUSE_MS;
}

/** Returns -1 if the rows can't be read. */
async function _countOfflinePendingOff(): Promise<number> {
  // Unreadable rows give null and so -1, while an empty list gives 0. The timer stops at either.
  return (await readRows(parkedStore))?.filter(needsUpload).length ?? -1;
}
