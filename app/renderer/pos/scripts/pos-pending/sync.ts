/** When this computer's rows go to the shop: as the link comes back, and every half minute. */
import { isCutOff, isDesktop } from '../../lib/context.ts';
import { NO_TIMEOUT } from '../../lib/server.ts';
import { isOpen } from '../../lib/windows.ts';
import { posFlag } from '../pos-core/index.ts';
import { isHolding } from './hold.ts';
import { loadPendingReceipts } from './load.ts';
import { shelf } from './place.ts';
import { restoreUnderWay } from './restore.ts';
import { readRows, waitsForUpload } from './shelf/rows.ts';
import { isRunning } from './shelf/shelf.ts';
import { type Flushed, flush } from './shelf/tombstones.ts';
import { upload } from './shelf/upload.ts';

const TICK_MS = 30_000;
/** A shop that has refused everything is not asked again so soon. */
const PENDING_TIMER_PAUSE_MS = 600_000;

let _tombFlushTimer: ReturnType<typeof setInterval> | undefined;
let _pendingTimerPauseUntil = 0;

export function flushPendingTombstones(reason: string): Promise<Flushed> {
  return flush(shelf, reason);
}

export async function syncOfflinePendingReceipts(): Promise<void> {
  if (!isCutOff() && (await upload(shelf))) await loadPendingReceipts();
}

export function initPendingReceipts(): Promise<void> {
  if (isDesktop()) _tombFlushTimer ??= setInterval(tick, TICK_MS);
  return loadPendingReceipts(NO_TIMEOUT);
}

function tick(): void {
  if (isCutOff()) return;
  flushPendingTombstones('timer');
  _pushOfflinePendingFromTimer();
}

async function _pushOfflinePendingFromTimer(): Promise<void> {
  if (!posFlag('quick_no_offline') || performance.now() < _pendingTimerPauseUntil) return;
  if (isHolding() || restoreUnderWay() || isOpen('pendingModal') || isRunning(shelf, 'upload')) return;
  const waiting = await _countOfflinePendingOff();
  if (waiting <= 0) return;
  await syncOfflinePendingReceipts();
  if ((await _countOfflinePendingOff()) < waiting) return;
  _pendingTimerPauseUntil = performance.now() + PENDING_TIMER_PAUSE_MS;
}

/** -1 when the rows can't be read. */
async function _countOfflinePendingOff(): Promise<number> {
  return (await readRows(shelf))?.filter(waitsForUpload).length ?? -1;
}
