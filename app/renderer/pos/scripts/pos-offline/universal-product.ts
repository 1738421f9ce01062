import { shopRules } from '../../lib/context.ts';
import { enableUniversalProductButton } from '../../lib/sale-screen-rules.ts';

/**
 * Enables the button for the universal product, which is disabled at first. The shop's rules name the
 * product. If they don't, the product is searched in the local database.
 */
export async function initOfflineUniversalProduct(): Promise<void> {
  const { universal_product_enabled: enabled, universal_product_id: id } = shopRules();
  if (enabled === false) return;
  if (enabled && id) return setUniversalProduct(id);
  try {
    const found =
      (await findUniversalProduct('универсальный товар')) ?? (await findUniversalProduct('универсальн'));
    if (found) setUniversalProduct(found);
  } catch (error) {
    console.warn('Универсальный продукт: локальный поиск не удался:', error);
  }
}

async function findUniversalProduct(query: string): Promise<number | undefined> {
  const answer = await window.DesktopBridge?.searchProductsOffline?.(query);
  if (answer?.success !== true || !Array.isArray(answer.products)) return undefined;
  return answer.products.find((product) => Number(product.is_universal) === 1)?.id;
}

function setUniversalProduct(productId: number): void {
  window.storeSettings = Object.assign(shopRules(), {
    universal_product_enabled: true,
    universal_product_id: productId,
  });
  enableUniversalProductButton();
}
