import type { IpcResult, UnknownRecord } from '../../records/result.ts';
import { getSetting, inTransaction, putSetting, type Store } from '../store.ts';

/**
 * Stores the sale whose result the page is waiting for, so that the next page can finish it. Null deletes it.
 * Both are on the disk before the answer. Otherwise a refused sale could come back after a power cut.
 */
export function keepSaleUnderWay(db: Store, kept: UnknownRecord | null): IpcResult {
  inTransaction(db, () => putSetting(db, 'sale_under_way', kept), true);
  return { success: true };
}

export function getSaleUnderWay(db: Store): UnknownRecord | null {
  return getSetting(db, 'sale_under_way');
}
