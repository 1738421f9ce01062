import type { BundleItem, ProductRow } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import type { StoredProduct } from '../product-row.ts';
import { productByBarcode, productById, readBundleParts, withPromotionAndParts } from '../products.ts';
import { inOtherKeyboardLayout, searchWordsOf } from '../search-words.ts';
import { applyStockMoves } from '../stock.ts';
import { getSetting, type Store, selectAll } from '../store.ts';

/** Cashiers do not read through more products than this. A longer query finds the others. */
const MAX_FOUND_PRODUCTS = 50;

/**
 * Finds products whose name or barcode contains every word of the query. The order is: the product with
 * exactly this barcode, names that begin with the first word, then the others by name. A query without
 * results is tried again as if it was typed in the other keyboard layout.
 */
export function searchProducts(db: Store, query: string): ProductRow[] {
  const words = searchWordsOf(query);
  const found = findProductsWithWords(db, words);
  const wordsInOtherLayout = words.map(inOtherKeyboardLayout);
  return found.length > 0 || wordsInOtherLayout.join() === words.join()
    ? found
    : findProductsWithWords(db, wordsInOtherLayout);
}

function findProductsWithWords(db: Store, words: string[]): ProductRow[] {
  const first = words[0];
  if (!first) return [];
  const conditions = words.map((word) =>
    /\d/.test(word) ? '(instr(name_lower, ?) OR instr(barcode, ?))' : 'instr(name_lower, ?)',
  );
  const values = words.flatMap((word) => (/\d/.test(word) ? [word, word] : [word]));
  const bestFirst = 'barcode = ? DESC, instr(name_lower, ?) = 1 DESC, name_lower';
  return selectAll<StoredProduct>(
    db,
    `SELECT * FROM ${db.catalogueTable} WHERE id IN (
       SELECT id FROM ${db.catalogueTable} WHERE ${conditions.join(' AND ')}
       ORDER BY ${bestFirst} LIMIT ${MAX_FOUND_PRODUCTS}
     ) ORDER BY ${bestFirst}`,
    ...values,
    first,
    first,
    first,
    first,
  ).map((row) => withPromotionAndParts(db, row));
}

export function getProductById(db: Store, id: number): ProductRow | null {
  return productById(db, id);
}

export function getProductByBarcode(db: Store, barcode: string): ProductRow | null {
  const product = productByBarcode(db, barcode);
  if (product || !getSetting(db, 'legacy_stickers')) return product;
  return findByLegacySticker(db, barcode);
}

/**
 * Finds a product by a weight sticker of an older scale. These stickers begin with "29", newer ones with
 * "27". Then come five digits for the product, five for the weight in grams and a check digit. The catalogue
 * may have the product under either beginning.
 */
function findByLegacySticker(db: Store, barcode: string): ProductRow | null {
  const [, item, grams] = /^29(\d{5})(\d{5})\d$/.exec(barcode) ?? [];
  if (!Number(grams)) return null;
  const product = productByBarcode(db, `29${item}`) ?? productByBarcode(db, `27${item}`);
  return product && { ...product, weight_from_barcode: Number(grams) / 1000 };
}

/** The fixed components of a bundle, gifts included. */
export function getBundleItems(db: Store, bundleId: number): BundleItem[] {
  return readBundleParts(db, bundleId, 'item');
}

/** Adds `delta` to the product's stock. `delta` can be negative. */
export function updateProductStock(db: Store, productId: number, delta: number): IpcResult {
  applyStockMoves(db, [{ productId, delta: Number(delta) || 0 }]);
  return { success: true };
}
