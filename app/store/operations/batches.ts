import type { IpcResult } from '../../records/result.ts';
import { flushToDisk, type Store } from '../store.ts';

/**
 * Until a save batch ends, writes do not wait for the disk, except those that must be durable, such as sales.
 * All callers share one counter of open batches.
 */
export function beginSaveBatch(db: Store): IpcResult {
  db.openBatches++;
  return { success: true };
}

/**
 * When the last open batch ends, all its writes are flushed to the disk before the answer. With `force` this
 * also happens while other batches are open.
 */
export function endSaveBatch(db: Store, how?: { force?: boolean }): IpcResult {
  // The caller may have begun this batch before the worker thread was replaced. The new thread has not
  // counted this batch, so the number must not fall below 0.
  db.openBatches = Math.max(0, db.openBatches - 1);
  if (db.openBatches === 0 || how?.force) flushToDisk(db);
  return { success: true };
}
