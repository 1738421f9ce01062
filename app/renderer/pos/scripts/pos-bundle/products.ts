import type { BundleChoice, Product } from '../../../../records/product.ts';
import { isDesktop } from '../../lib/context.ts';
import { getProductsByIds } from '../pos-search/index.ts';

/** A browser has no local catalogue to fall back on, so it waits longer for a slow server. */
const BROWSER_TIMEOUT_MS = 4000;

/** Products that were loaded for one bundle are used again for the next ones. */
export const bcProductCache = new Map<number, Product>();

export function offeredProductIds(slot: BundleChoice): number[] {
  return (slot.allowed_product_ids ?? []).map(Number);
}

/** A product that is not found is left out, and the wizard shows no tile for it. */
export async function _bcLoadProducts(slots: BundleChoice[]): Promise<void> {
  const missing = [...new Set(slots.flatMap(offeredProductIds))].filter((id) => !bcProductCache.has(id));
  const found = await getProductsByIds(missing, isDesktop() ? undefined : BROWSER_TIMEOUT_MS);
  for (const product of found) bcProductCache.set(product.id, product);
}
