import type { BundleChoice, Product } from '../../../../records/product.ts';
import { isDesktop } from '../../lib/context.ts';
import { getProductsByIds } from '../pos-search/index.ts';

/** A browser has no catalogue to fall back on, so it gives a slow server longer. */
const BROWSER_TIMEOUT_MS = 4000;

/** What was fetched for one bundle serves every later one. */
export const bcProductCache = new Map<number, Product>();

export function offeredProductIds(slot: BundleChoice): number[] {
  return (slot.allowed_product_ids ?? []).map(Number);
}

/** A product that nobody knows stays missing, and gets no tile. */
export async function _bcLoadProducts(slots: BundleChoice[]): Promise<void> {
  const missing = [...new Set(slots.flatMap(offeredProductIds))].filter((id) => !bcProductCache.has(id));
  const found = await getProductsByIds(missing, isDesktop() ? undefined : BROWSER_TIMEOUT_MS);
  for (const product of found) bcProductCache.set(product.id, product);
}
