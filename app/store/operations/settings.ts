import type { LoyaltyRules } from '../../records/people.ts';
import type { Promotion, ServiceFee, TimeRestriction } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import { isRecord } from '../../records/result.ts';
import { CATALOGUE_MARKS } from '../schema.ts';
import { getSetting, inTransaction, putSetting, type Store } from '../store.ts';
import type { QueueName } from '../unbooked-records.ts';

function saveSetting(db: Store, key: string, value: unknown): IpcResult {
  putSetting(db, key, value);
  return { success: true };
}

export function getTimezone(db: Store): string | null {
  return getSetting(db, 'timezone');
}

export function saveTimezone(db: Store, timezone: string): IpcResult {
  return saveSetting(db, 'timezone', timezone);
}

/** For how many milliseconds the server has answered without booking any record of this queue. */
export function getServerTrouble(db: Store, queue: QueueName): number {
  return getSetting(db, `trouble_${queue}`) ?? 0;
}

export function saveServerTrouble(db: Store, queue: QueueName, troubleMs: number): IpcResult {
  return saveSetting(db, `trouble_${queue}`, troubleMs || null);
}

export function getPosBlockSaleWithoutStock(db: Store): boolean {
  return getSetting(db, 'block_sale_without_stock') ?? false;
}

/**
 * When the shop begins to forbid sales without stock, the stock mark is deleted, so that the next download
 * brings the whole stock list.
 */
export function setPosBlockSaleWithoutStock(
  db: Store,
  on: boolean,
): IpcResult & { transitionToTrue: boolean } {
  const wasOn = getPosBlockSaleWithoutStock(db);
  if (Boolean(on) === wasOn) return { success: true, transitionToTrue: false };
  inTransaction(db, () => {
    putSetting(db, 'block_sale_without_stock', !wasOn);
    if (!wasOn) putSetting(db, 'stock_mark', null);
  });
  return { success: true, transitionToTrue: !wasOn };
}

/** Null until the server has sent this rule. */
export function getServiceFee(db: Store): ServiceFee | null {
  return getSetting(db, 'service_fee');
}

export function setServiceFee(db: Store, enabled: boolean, percent: number, name: string): IpcResult {
  return saveSetting(db, 'service_fee', { enabled, percent, name });
}

export function getLoyaltySettings(db: Store): LoyaltyRules | null {
  return getSetting(db, 'loyalty');
}

/** Every probe brings these rules, so they are written only if they have changed. */
export function setLoyaltySettings(db: Store, rules: LoyaltyRules): IpcResult {
  const isUnchanged = JSON.stringify(getLoyaltySettings(db)) === JSON.stringify(rules);
  return isUnchanged ? { success: true } : saveSetting(db, 'loyalty', rules);
}

/**
 * If `on` is true, the barcode lookup also reads the weight stickers of older scales, which begin with "29".
 */
export function setPosVorlanLegacyScan(db: Store, on: boolean): IpcResult {
  return saveSetting(db, 'legacy_stickers', on);
}

export function getProductsHash(db: Store): string | null {
  return getSetting(db, 'products_hash');
}

export function saveProductsHash(db: Store, hash: string): IpcResult {
  return saveSetting(db, 'products_hash', hash);
}

/**
 * Prices and stock belong to one store of the shop. If the till has moved to another store, the hash and the
 * marks are deleted, so that the server sends everything again.
 */
export function setCatalogueStore(db: Store, storeId: string): IpcResult & { moved: boolean } {
  const previousStore = getSetting<string>(db, 'catalogue_store');
  if (previousStore === storeId) return { success: true, moved: false };
  const moved = previousStore !== null;
  inTransaction(db, () => {
    putSetting(db, 'catalogue_store', storeId);
    if (moved) for (const mark of CATALOGUE_MARKS) putSetting(db, mark, null);
  });
  return { success: true, moved };
}

/**
 * The server's mark of the last catalogue download. Null means that the whole catalogue must be downloaded.
 */
export function getLastSyncTimestamp(db: Store): string | null {
  return getSetting(db, 'products_mark');
}

/** The server's time of the last stock download. Null means that the whole stock list must be downloaded. */
export function getStockLastSyncedAt(db: Store): string | null {
  return getSetting(db, 'stock_mark');
}

/** An empty text deletes the stored time, so that the next download brings the whole stock list. */
export function setStockLastSyncedAt(db: Store, serverTime: string): IpcResult {
  return saveSetting(db, 'stock_mark', serverTime || null);
}

export function syncPromotions(db: Store, promotions: Promotion[]): IpcResult & { count: number } {
  putSetting(db, 'promotions', promotions.filter(isRecord));
  db.promotions = null;
  return { success: true, count: promotions.length };
}

/** Promotions that are switched off stay stored, but no product shows them. */
export function setPromotionsEnabled(db: Store, on: boolean): IpcResult {
  return saveSetting(db, 'promotions_off', on ? null : true);
}

export function syncCategoryRestrictions(
  db: Store,
  restrictions: TimeRestriction[],
): IpcResult & { count: number } {
  putSetting(db, 'restrictions', restrictions);
  return { success: true, count: restrictions.length };
}

export function getCategoryRestrictions(db: Store): TimeRestriction[] {
  return getSetting(db, 'restrictions') ?? [];
}
