import type { BundleItem, ProductRow } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

/** Products whose name, barcode or short name holds every word of the query, the best matches first. */
export function searchProducts(_db: Store, _query: string): ProductRow[] {
  throw new Error('not built');
}

export function getProductByBarcode(_db: Store, _barcode: string): ProductRow | null {
  throw new Error('not built');
}

/** The fixed components of a bundle, gifts included. */
export function getBundleItems(_db: Store, _bundleId: number): BundleItem[] {
  throw new Error('not built');
}

/** Adds the signed amount to the stock figure. */
export function updateProductStock(_db: Store, _productId: number, _delta: number): IpcResult {
  throw new Error('not built');
}
