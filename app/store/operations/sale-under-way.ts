import type { IpcResult, Loose } from '../../records/result.ts';
import { change, getSetting, putSetting, type Store } from '../store.ts';

/** The sale that a page is waiting for; null ends it. A refused one must not come back after a power cut. */
export function keepSaleUnderWay(db: Store, kept: Loose | null): IpcResult {
  change(db, () => putSetting(db, 'sale_under_way', kept), true);
  return { success: true };
}

export function getSaleUnderWay(db: Store): Loose | null {
  return getSetting(db, 'sale_under_way');
}
