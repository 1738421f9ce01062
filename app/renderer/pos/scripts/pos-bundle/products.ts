import type { BundleChoice, Product } from '../../../../records/product.ts';
import { getProductsByIds } from '../pos-search/index.ts';

/** Products that were loaded for one bundle are used again for the next ones. */
export const bcProductCache = new Map<number, Product>();

export function offeredProductIds(slot: BundleChoice): number[] {
  return (slot.allowed_product_ids ?? []).map(Number);
}

/** A product that is not found is left out, and the wizard shows no tile for it. */
export async function _bcLoadProducts(slots: BundleChoice[]): Promise<void> {
  const missing = [...new Set(slots.flatMap(offeredProductIds))].filter((id) => !bcProductCache.has(id));
  const found = await getProductsByIds(missing);
  for (const product of found) bcProductCache.set(product.id, product);
}
