import type {
  BundleChoice,
  BundleItem,
  Product,
  Promotion,
  StockRow,
  TimeRestriction,
} from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

/**
 * Replaces the whole catalogue or, on any failure, leaves the previous one as it was. Never throws.
 * `serverTime`, the time of the answer that brought the catalogue, is where the next delta starts.
 */
export function syncProducts(
  _db: Store,
  _products: Product[],
  _bundleItems: BundleItem[],
  _bundleChoices: BundleChoice[],
  _serverTime?: string | null,
): Promise<IpcResult & { count: number; bundles: number; choices: number }> {
  throw new Error('not built');
}

/** Applies a delta. Without the list of all ids nothing is deleted. Never throws. */
export function syncProductsIncremental(
  _db: Store,
  _changed: Product[],
  _allProductIds: number[] | null | undefined,
  _syncMark: string | null | undefined,
): Promise<IpcResult & { inserted: number; updated: number; deleted: number }> {
  throw new Error('not built');
}

/** Products that the server knows and a scan missed here. */
export function upsertProductsFromServer(
  _db: Store,
  _products: Product[],
): Promise<IpcResult & { count: number }> {
  throw new Error('not built');
}

/** Each bundle named ends with exactly the components listed for it, possibly none. */
export function replaceBundleItemsForBundles(
  _db: Store,
  _bundleIds: number[],
  _items: BundleItem[],
): Promise<IpcResult> {
  throw new Error('not built');
}

export function replaceBundleChoicesForBundles(
  _db: Store,
  _bundleIds: number[],
  _choices: BundleChoice[],
): Promise<IpcResult> {
  throw new Error('not built');
}

export function updateStockBatch(_db: Store, _rows: StockRow[]): Promise<IpcResult & { count: number }> {
  throw new Error('not built');
}

export function syncPromotions(_db: Store, _promotions: Promotion[]): IpcResult & { count: number } {
  throw new Error('not built');
}

export function syncCategoryRestrictions(
  _db: Store,
  _restrictions: TimeRestriction[],
): IpcResult & { count: number } {
  throw new Error('not built');
}

export function getCategoryRestrictions(_db: Store): TimeRestriction[] {
  throw new Error('not built');
}
