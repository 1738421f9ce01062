import type { ProductRow, QuickCategory, QuickProduct } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import { readList, replaceList } from '../lists.ts';
import { isListed, sift, type Unusable, unusable } from '../odd-rows.ts';
import { type Page, pageOf } from '../pages.ts';
import { productById } from '../products.ts';
import { change, type Store } from '../store.ts';

/** Fills whole rows of tiles, whether 3, 4, 6 or 8 stand side by side. */
const TILES_A_PAGE = 24;

export function syncQuickProducts(
  db: Store,
  groups: QuickCategory[],
  products: QuickProduct[] | null | undefined,
): IpcResult & Unusable & { categories: number; products: number } {
  const { rows: categories, odd } = sift(groups);
  const places = (products ?? []).filter(isListed);
  const oddPlaces = (products?.length ?? 0) - places.length;
  change(db, () => {
    replaceList(
      db,
      'quick_category',
      categories.map((record) => ({ id: record.id, record })),
    );
    replaceList(
      db,
      'quick_product',
      places.map((record) => ({ id: record.id, code: String(record.category_id), record })),
    );
  });
  return {
    success: true,
    categories: categories.length,
    products: places.length,
    ...unusable(odd + oddPlaces),
  };
}

export function getQuickCategories(db: Store, page = 1): Page & { categories: QuickCategory[] } {
  const { items, ...place } = pageOf(readList<QuickCategory>(db, 'quick_category'), page, TILES_A_PAGE);
  return { categories: items, ...place };
}

/** Price and stock are the catalogue's; a product that has left it is no longer offered. */
export function getQuickProductsByCategory(
  db: Store,
  categoryId: number,
  page = 1,
): Page & { items: ProductRow[] } {
  const products = readList<QuickProduct>(db, 'quick_product', String(categoryId))
    .map(({ id }) => productById(db, id))
    .filter((product) => product !== null);
  return pageOf(products, page, TILES_A_PAGE);
}
