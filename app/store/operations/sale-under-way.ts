import type { IpcResult, UnknownRecord } from '../../records/result.ts';
import { getSetting, inTransaction, putSetting, type Store } from '../store.ts';

/** The sale that a page is waiting for; null ends it. A refused one must not come back after a power cut. */
export function keepSaleUnderWay(db: Store, kept: UnknownRecord | null): IpcResult {
  inTransaction(db, () => putSetting(db, 'sale_under_way', kept), true);
  return { success: true };
}

export function getSaleUnderWay(db: Store): UnknownRecord | null {
  return getSetting(db, 'sale_under_way');
}
