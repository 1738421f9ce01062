/** The shop's rules for a product that is about to be added to the receipt. */

import type { Product } from '../../../../records/product.ts';
import { shopRules } from '../../lib/context.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { roundToThousandths, sellableQuantity } from '../../lib/line.ts';
import type { ProductToAdd } from './add.ts';
import { _isZeroPrice } from './sums.ts';

/**
 * The shop's settings name the universal product, too, because some sources of products leave out its flag.
 */
export function needsTypedPrice({ id, is_universal, price }: ProductToAdd): boolean {
  return _isZeroPrice(price) && Boolean(is_universal || id === shopRules().universal_product_id);
}

/**
 * Why the product can't be added, or null if it can. Universal products and products that were created at the
 * till may lack a price, because the cashier enters it.
 */
export function noPriceMessage(product: ProductToAdd): string | null {
  if (product.is_universal || product.quick_added) return null;
  if (!_isZeroPrice(product.price)) return null;
  const name = product.name || '«без названия»';
  return `У товара «${name}» не задана цена. Откройте карточку и поставьте продажную цену.`;
}

/**
 * What is left of weighed goods, if it is less than 1 kg. Normally a line of weighed goods begins with 1 kg,
 * but then it begins with this rest. The quantity window checks the weight that the customer wants.
 */
export function remainingStockBelowOne(product: ProductToAdd, inCart: number): number | null {
  const rest = roundToThousandths(sellableQuantity(product, shopRules()) - inCart);
  return rest > 0 && rest < 1 && !product.is_bundle && isWeightUnit(product.unit) ? rest : null;
}

export function needsWeightQuestion(product: ProductToAdd): boolean {
  if (shopRules().pos_ask_weight_on_add !== true || product._skip_auto_weight === true) return false;
  return !product.is_bundle && !product.is_universal && isWeightUnit(product.unit);
}

/** True if the cashier must choose what the bundle contains, or which of its gifts the customer takes. */
export function needsBundleChoice({
  is_bundle,
  bundle_choices,
  bonus_components,
  components,
}: Product): boolean {
  if (!is_bundle) return false;
  return Boolean(
    bundle_choices?.length || bonus_components?.length || components?.some((component) => component.is_bonus),
  );
}
