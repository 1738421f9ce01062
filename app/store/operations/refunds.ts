import type { IpcResult } from '../../records/result.ts';
import type { RefundRecord } from '../../records/sale.ts';
import type { Store } from '../store.ts';

/**
 * Stores the refund and puts its bundles' components back in one durable transaction, as `saveSaleWithStock`
 * does for a sale. Plain goods are put back by the refund page itself.
 */
export function saveRefundWithStock(_db: Store, _refund: RefundRecord): IpcResult & { stock_error?: string } {
  throw new Error('not built');
}

export function saveOfflineRefund(_db: Store, _refund: RefundRecord): IpcResult {
  throw new Error('not built');
}

/** Each refund as it was saved, with `synced`. */
export function getOfflineRefunds(_db: Store): RefundRecord[] {
  throw new Error('not built');
}

/** Oldest first. */
export function getUnsyncedRefunds(_db: Store): RefundRecord[] {
  throw new Error('not built');
}

export function markRefundSynced(_db: Store, _localId: string, _serverId?: number | null): IpcResult {
  throw new Error('not built');
}
