import type { IpcResult } from '../../records/result.ts';
import type {
  CancelledItem,
  PriceCheck,
  UnsyncedCancelledItem,
  UnsyncedPriceCheck,
} from '../../records/sale.ts';
import type { Store } from '../store.ts';

export function saveCancelledItem(_db: Store, _item: CancelledItem): IpcResult {
  throw new Error('not built');
}

export function getUnsyncedCancelledItems(_db: Store): UnsyncedCancelledItem[] {
  throw new Error('not built');
}

export function markCancelledItemsSynced(_db: Store, _localIds: number[]): IpcResult {
  throw new Error('not built');
}

export function savePriceCheck(_db: Store, _item: PriceCheck): IpcResult {
  throw new Error('not built');
}

export function getUnsyncedPriceChecks(_db: Store): UnsyncedPriceCheck[] {
  throw new Error('not built');
}

export function markPriceChecksSynced(_db: Store, _localIds: number[]): IpcResult {
  throw new Error('not built');
}
