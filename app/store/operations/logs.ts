/*
 * Keeps cancelled items and price checks in the outbox until they are marked as sent. Both follow
 * the same path under their own kind: a save adds a record, the unsynced list returns it with the
 * others still waiting, and the caller then passes back the ids of those that were delivered.
 */
import type { IpcResult } from '../../records/result.ts';
import type {
  CancelledItem,
  PriceCheck,
  UnsyncedCancelledItem,
  UnsyncedPriceCheck,
} from '../../records/sale.ts';
import { addToOutbox, markSent, unsentRecords } from '../outbox.ts';
import type { Store } from '../store.ts';

export function saveCancelledItem(db: Store, item: CancelledItem): IpcResult {
  addToOutbox(db, 'cancelled_item', item);
  return { success: true };
}

export function getUnsyncedCancelledItems(db: Store): UnsyncedCancelledItem[] {
  return unsentRecords<CancelledItem>(db, 'cancelled_item');
}

/**
 * These records are saved without a key, so they are matched by their outbox `id`.
 */
export function markCancelledItemsSynced(db: Store, localIds: number[]): IpcResult {
  markSent(db, 'cancelled_item', 'id', localIds);
  return { success: true };
}

export function savePriceCheck(db: Store, item: PriceCheck): IpcResult {
  addToOutbox(db, 'price_check', item);
  return { success: true };
}

export function getUnsyncedPriceChecks(db: Store): UnsyncedPriceCheck[] {
  return unsentRecords<PriceCheck>(db, 'price_check');
}

export function markPriceChecksSynced(db: Store, localIds: number[]): IpcResult {
  markSent(db, 'price_check', 'id', localIds);
  return { success: true };
}
