import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

/** Writes inside a batch may wait with their flush to the disk; levels count for every caller together. */
export function beginSaveBatch(_db: Store): IpcResult {
  throw new Error('not built');
}

/** The outermost end flushes; `force` flushes before the answer even inside an outer batch. */
export function endSaveBatch(_db: Store, _how?: { force?: boolean }): IpcResult {
  throw new Error('not built');
}
