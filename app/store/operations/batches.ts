import type { IpcResult } from '../../records/result.ts';
import { flush, type Store } from '../store.ts';

/** Writes inside a batch don't wait for the disk; levels count for every caller together. */
export function beginSaveBatch(db: Store): IpcResult {
  db.batches++;
  return { success: true };
}

/** The outermost end brings all of it to the disk before the answer; with `force` an inner one does too. */
export function endSaveBatch(db: Store, how?: { force?: boolean }): IpcResult {
  // A caller may end a batch that it began before the worker was replaced.
  db.batches = Math.max(0, db.batches - 1);
  if (db.batches === 0 || how?.force) flush(db);
  return { success: true };
}
