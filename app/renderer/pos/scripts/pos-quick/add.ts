/** From the chosen products to the lines of the receipt. */
import type { Product } from '../../../../records/product.ts';
import { shopRules } from '../../lib/context.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { bundleChoiceUnderWay } from '../pos-bundle/index.ts';
import { addToCart, needsChoice, queueWeightQuestion, serveNextCustomer } from '../pos-cart/index.ts';

/** The wizard holds one bundle at a time, so bundles follow each other after the plain goods. */
export async function addChosen(chosen: Product[]): Promise<void> {
  // A scan would bring the same promotion, fee and codes. Only the right to set a price stays behind.
  const products = chosen.map((product) => ({
    ...product,
    barcode: product.barcode ?? '',
    quick_added: false,
  }));
  for (const product of products) if (!needsChoice(product)) addPlain(product);
  for (const bundle of products.filter((product) => needsChoice(product))) {
    addToCart(bundle);
    await bundleChoiceUnderWay();
  }
}

function addPlain(product: Product): void {
  const rules = shopRules();
  const separately = rules.pos_quick_weighted_separate_lines === true;
  const portion = Number(rules.pos_liter_quick_qty) || 0;
  const unit = (product.unit ?? '').toLowerCase();
  const unasked = { ...product, _skip_auto_weight: true };

  if (portion > 0 && /^л\.?$/.test(unit) && !product.is_bundle && !product.is_universal) {
    addToCart({ ...unasked, _fixed_qty: portion, _force_new_line: separately });
    return;
  }

  const isWeighed = rules.pos_ask_weight_on_add === true ? isWeightUnit(unit) : /^к?г\.?$/.test(unit);
  const present = cart.find((line) => line.product_id === product.id && !line.mark_code && !line.is_labelled);
  if (isWeighed && !separately && present) {
    if (product.promo) present.promo = product.promo;
    serveNextCustomer();
    queueWeightQuestion(present, true);
    return;
  }

  if (addToCart({ ...unasked, _force_new_line: separately && isWeighed }) === false) return;
  const line = cart[selectedIndex];
  // Less than a litre is the rest of the keg, not what the customer asked for.
  if (line?.product_id === product.id && (isWeighed || line.quantity < 1)) queueWeightQuestion(line, false);
}
