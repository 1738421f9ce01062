import type { IpcResult } from '../../records/result.ts';
import { flushToDisk, type Store } from '../store.ts';

/** Writes inside a batch don't wait for the disk; levels count for every caller together. */
export function beginSaveBatch(db: Store): IpcResult {
  db.openBatches++;
  return { success: true };
}

/** The outermost end brings all of it to the disk before the answer; with `force` an inner one does too. */
export function endSaveBatch(db: Store, how?: { force?: boolean }): IpcResult {
  // A caller may end a batch that it began before the worker was replaced.
  db.openBatches = Math.max(0, db.openBatches - 1);
  if (db.openBatches === 0 || how?.force) flushToDisk(db);
  return { success: true };
}
