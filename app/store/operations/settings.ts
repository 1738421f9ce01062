import type { LoyaltyRules } from '../../records/people.ts';
import type { ServiceFee } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

export function getTimezone(_db: Store): string | null {
  throw new Error('not built');
}

export function saveTimezone(_db: Store, _timezone: string): IpcResult {
  throw new Error('not built');
}

export function getPosBlockSaleWithoutStock(_db: Store): boolean {
  throw new Error('not built');
}

/** Turning it on clears the stock mark, so that the next pull brings the whole list. */
export function setPosBlockSaleWithoutStock(
  _db: Store,
  _on: boolean,
): IpcResult & { transitionToTrue: boolean } {
  throw new Error('not built');
}

/** Null until the server sent the rule. */
export function getServiceFee(_db: Store): ServiceFee | null {
  throw new Error('not built');
}

export function setServiceFee(_db: Store, _enabled: boolean, _percent: number, _name: string): IpcResult {
  throw new Error('not built');
}

export function getLoyaltySettings(_db: Store): LoyaltyRules | null {
  throw new Error('not built');
}

/** Writes only when the rules changed. */
export function setLoyaltySettings(_db: Store, _rules: LoyaltyRules): IpcResult {
  throw new Error('not built');
}

/** On: the barcode lookup also knows the older weight stickers, which begin with "29". */
export function setPosVorlanLegacyScan(_db: Store, _on: boolean): IpcResult {
  throw new Error('not built');
}

export function getProductsHash(_db: Store): string | null {
  throw new Error('not built');
}

export function saveProductsHash(_db: Store, _hash: string): IpcResult {
  throw new Error('not built');
}

/** The server's mark of the last catalogue delta; null: the whole catalogue has to come. */
export function getLastSyncTimestamp(_db: Store): string | null {
  throw new Error('not built');
}

/** The server time up to which the local stock is current; null: the whole stock list has to come. */
export function getStockLastSyncedAt(_db: Store): string | null {
  throw new Error('not built');
}

/** The empty text clears the mark. */
export function setStockLastSyncedAt(_db: Store, _serverTime: string): IpcResult {
  throw new Error('not built');
}
