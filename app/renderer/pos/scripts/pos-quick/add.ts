/** Adds the chosen quick products to the receipt. */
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

/** Bundles come after the other products, one by one, because the wizard can show only one. */
export async function addChosenProducts(chosen: Product[]): Promise<void> {
  // Keep everything that a scanned product has, too: the promotion, the fee and the codes. Only `quick_added`
  // is switched off, because it lets the cashier change the price.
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
  // If less than 1 is left in stock, the line has this rest, for example the rest of a keg. The customer may
  // want less, so ask for the quantity.
  if (line?.product_id === product.id && (isWeighed || line.quantity < 1)) queueWeightQuestion(line, false);
}
