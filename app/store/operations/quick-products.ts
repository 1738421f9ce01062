import type { ProductRow, QuickCategory, QuickProduct } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

export function syncQuickProducts(
  _db: Store,
  _categories: QuickCategory[],
  _products: QuickProduct[],
): IpcResult & { categories: number; products: number } {
  throw new Error('not built');
}

export function getQuickCategories(
  _db: Store,
  _page?: number,
): { categories: QuickCategory[]; page: number; pages: number } {
  throw new Error('not built');
}

export function getQuickProductsByCategory(
  _db: Store,
  _categoryId: number,
  _page?: number,
): { items: ProductRow[]; page: number; pages: number } {
  throw new Error('not built');
}
