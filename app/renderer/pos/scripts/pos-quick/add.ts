/** From the chosen products to the lines of the receipt. */
import type { Product } from '../../../../records/product.ts';
import { shopRules } from '../../lib/context.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { bundleChoiceUnderWay } from '../pos-bundle/index.ts';
import {
  addToCart,
  forgetLastSaleIfSeen,
  needsBundleChoice,
  queueWeightQuestion,
} from '../pos-cart/index.ts';

/** The wizard holds one bundle at a time, so bundles follow each other after the plain goods. */
export async function addChosenProducts(chosen: Product[]): Promise<void> {
  // A scan would bring the same promotion, fee and codes. Only the right to set a price stays behind.
  const products = chosen.map((product) => ({
    ...product,
    barcode: product.barcode ?? '',
    quick_added: false,
  }));
  for (const product of products) if (!needsBundleChoice(product)) addPlainProduct(product);
  for (const bundle of products.filter((product) => needsBundleChoice(product))) {
    addToCart(bundle);
    await bundleChoiceUnderWay();
  }
}

function addPlainProduct(product: Product): void {
  const rules = shopRules();
  const onOwnLine = rules.pos_quick_weighted_separate_lines === true;
  const portion = Number(rules.pos_liter_quick_qty) || 0;
  const unit = (product.unit ?? '').toLowerCase();
  const withoutQuestion = { ...product, _skip_auto_weight: true };

  if (portion > 0 && /^л\.?$/.test(unit) && !product.is_bundle && !product.is_universal) {
    addToCart({ ...withoutQuestion, _fixed_qty: portion, _force_new_line: onOwnLine });
    return;
  }

  const isWeighed = rules.pos_ask_weight_on_add === true ? isWeightUnit(unit) : /^к?г\.?$/.test(unit);
  const presentLine = cart.find(
    (line) => line.product_id === product.id && !line.mark_code && !line.is_labelled,
  );
  if (isWeighed && !onOwnLine && presentLine) {
    if (product.promo) presentLine.promo = product.promo;
    forgetLastSaleIfSeen();
    queueWeightQuestion(presentLine, true);
    return;
  }

  if (addToCart({ ...withoutQuestion, _force_new_line: onOwnLine && isWeighed }) === false) return;
  const line = cart[selectedIndex];
  // Less than a litre is the rest of the keg, not what the customer asked for.
  if (line?.product_id === product.id && (isWeighed || line.quantity < 1)) queueWeightQuestion(line, false);
}
