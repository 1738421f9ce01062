import { shopRules } from '../../lib/context.ts';
import { enableUniversalProduct } from '../../lib/rules.ts';

/** The button starts disabled; the shop's rule decides, and while there is none, the local catalogue. */
export async function initOfflineUniversalProduct(): Promise<void> {
  const { universal_product_enabled: enabled, universal_product_id: id } = shopRules();
  if (enabled === false) return;
  if (enabled && id) return enableFor(id);
  try {
    const found = (await search('универсальный товар')) ?? (await search('универсальн'));
    if (found) enableFor(found);
  } catch (error) {
    console.warn('Универсальный продукт: локальный поиск не удался:', error);
  }
}

async function search(query: string): Promise<number | undefined> {
  const answer = await window.DesktopBridge?.searchProductsOffline?.(query);
  if (answer?.success !== true || !Array.isArray(answer.products)) return undefined;
  return answer.products.find((product) => Number(product.is_universal) === 1)?.id;
}

function enableFor(productId: number): void {
  window.storeSettings = Object.assign(shopRules(), {
    universal_product_enabled: true,
    universal_product_id: productId,
  });
  enableUniversalProduct();
}
