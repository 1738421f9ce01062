import type { IpcResult } from '../../records/result.ts';
import type { LocalSale, OfflineSale, OnlineSaleMirror, UnsyncedSale } from '../../records/sale.ts';
import type { Store } from '../store.ts';

/**
 * Stores the sale and takes its goods off stock in one durable transaction: both are on the disk before the
 * answer, or neither. A stock change that fails does not undo the sale; `stock_error` then tells why.
 */
export function saveSaleWithStock(
  _db: Store,
  _sale: OfflineSale,
): IpcResult & { local_id?: number; stock_error?: string } {
  throw new Error('not built');
}

/** Stores the sale alone, not yet sent. */
export function saveOfflineSale(_db: Store, _sale: OfflineSale): IpcResult & { local_id?: number } {
  throw new Error('not built');
}

export function saveOnlineSale(_db: Store, _sale: OnlineSaleMirror): IpcResult {
  throw new Error('not built');
}

/** Oldest first. */
export function getUnsyncedSales(_db: Store): UnsyncedSale[] {
  throw new Error('not built');
}

export function getUnsyncedCount(_db: Store): number {
  throw new Error('not built');
}

export function markSaleSynced(_db: Store, _localId: number, _serverId?: number | null): IpcResult {
  throw new Error('not built');
}

/** The sale stays unsent; the reason and the moment of the first refusal are kept with it. */
export function markSaleRejected(_db: Store, _localId: number, _reason: string): IpcResult {
  throw new Error('not built');
}

/** Newest first by real time, one row for each sale of the server. */
export function getSalesHistory(_db: Store, _limit?: number): LocalSale[] {
  throw new Error('not built');
}

export function getSalesHistoryByProduct(_db: Store, _query: string, _limit?: number): LocalSale[] {
  throw new Error('not built');
}

/** The current shift's sales as the server lists them. */
export function syncShiftSales(_db: Store, _sales: Record<string, unknown>[]): IpcResult & { count: number } {
  throw new Error('not built');
}

/** Removes sent sales older than so many days. */
export function cleanupOldSales(_db: Store, _days: number): IpcResult & { deleted: number } {
  throw new Error('not built');
}

export function clearSyncedSales(_db: Store): IpcResult & { deleted: number } {
  throw new Error('not built');
}
