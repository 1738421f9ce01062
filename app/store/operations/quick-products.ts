/*
 * Replaces the stored lists of quick categories and quick products, and reads them back one page
 * at a time. A sync writes both lists in one transaction, so they change together. Of a stored
 * quick product, the reader uses only the id and takes the rest from the catalogue.
 */
import type { ProductRow, QuickCategory, QuickProduct } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import { readList, replaceList } from '../lists.ts';
import { type PageInfo, paginate } from '../pagination.ts';
import { productById } from '../products.ts';
import { inTransaction, type Store } from '../store.ts';
import { isListRow, selectUsableRows, type UnusableField, unusableField } from '../unusable-rows.ts';

/** 24 tiles fill complete rows, whether a row has 3, 4, 6 or 8 tiles. */
const TILES_PER_PAGE = 24;

export function syncQuickProducts(
  db: Store,
  groups: QuickCategory[],
  products: QuickProduct[] | null | undefined,
): IpcResult & UnusableField & { categories: number; products: number } {
  const { rows: categories, unusable: unusableCategories } = selectUsableRows(groups);
  // A null or undefined list counts as empty, so `replaceList` still runs and gets no products.
  const quickProducts = (products ?? []).filter(isListRow);
  const unusableProducts = (products?.length ?? 0) - quickProducts.length;
  inTransaction(db, () => {
    replaceList(
      db,
      'quick_category',
      categories.map((record) => ({ id: record.id, record })),
    );
    // `getQuickProductsByCategory` looks rows up by this code, so both must turn the category id
    // into text alike: 7 becomes "7".
    replaceList(
      db,
      'quick_product',
      quickProducts.map((record) => ({ id: record.id, code: String(record.category_id), record })),
    );
  });
  return {
    success: true,
    categories: categories.length,
    products: quickProducts.length,
    ...unusableField(unusableCategories + unusableProducts),
  };
}

export function getQuickCategories(db: Store, page = 1): PageInfo & { categories: QuickCategory[] } {
  const { items, ...place } = paginate(readList<QuickCategory>(db, 'quick_category'), page, TILES_PER_PAGE);
  return { categories: items, ...place };
}

/** Prices and stock come from the catalogue. A product that is no longer in the catalogue is left out. */
export function getQuickProductsByCategory(
  db: Store,
  categoryId: number,
  page = 1,
): PageInfo & { items: ProductRow[] } {
  const products = readList<QuickProduct>(db, 'quick_product', String(categoryId))
    .map(({ id }) => productById(db, id))
    .filter((product) => product !== null);
  // Paging comes after the missing products are dropped: if 5 of 30 ids are gone, 25 products are
  // paged, one more than a page holds.
  return paginate(products, page, TILES_PER_PAGE);
}
