/** What the shop's rules say to a product before it enters the receipt. */

import type { Product } from '../../../../records/product.ts';
import { shopRules } from '../../lib/context.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { sellable, thousandths } from '../../lib/line.ts';
import type { Incoming } from './add.ts';
import { _isZeroPrice } from './sums.ts';

/** The shop's settings name the universal product, too: some sources of products leave out its flag. */
export function asksPrice({ id, is_universal, price }: Incoming): boolean {
  return _isZeroPrice(price) && Boolean(is_universal || id === shopRules().universal_product_id);
}

/** A universal product gets its price by hand, and so does one that was made on the spot. */
export function noPriceMessage(product: Incoming): string | null {
  if (product.is_universal || product.quick_added) return null;
  if (!_isZeroPrice(product.price ?? product.sale_price)) return null;
  const name = product.name || '«без названия»';
  return `У товара «${name}» не задана цена. Откройте карточку и поставьте продажную цену.`;
}

/**
 * What is left of weighed goods when that is less than the kilogram with which their line would begin. It begins
 * with this rest instead, and the quantity window checks the weight that the customer wants.
 */
export function restToWeigh(product: Incoming, inCart: number): number | null {
  const rest = thousandths(sellable(product, shopRules()) - inCart);
  return rest > 0 && rest < 1 && !product.is_bundle && isWeightUnit(product.unit) ? rest : null;
}

export function asksWeight(product: Incoming): boolean {
  if (shopRules().pos_ask_weight_on_add !== true || product._skip_auto_weight === true) return false;
  return !product.is_bundle && !product.is_universal && isWeightUnit(product.unit);
}

/** Whether the cashier chooses what the bundle holds, or which of its gifts the customer takes. */
export function needsChoice({ is_bundle, bundle_choices, bonus_components, components }: Product): boolean {
  if (!is_bundle) return false;
  return Boolean(
    bundle_choices?.length || bonus_components?.length || components?.some((component) => component.is_bonus),
  );
}
