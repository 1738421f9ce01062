import type { Product } from '../../../../records/product.ts';
import type { CartLine } from '../../globals.ts';
import { thousandths } from '../../lib/line.ts';
import { banMessage, stockMessage } from '../../lib/line-limits.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { focusWeightRowAndAskWeight } from './attention.ts';
import { renderCart } from './draw.ts';
import { tellDiscount } from './edit.ts';
import { flashCartRow } from './flash.ts';
import { serveNextCustomer } from './last-sale.ts';
import { asksPrice, asksWeight, needsChoice, noPriceMessage, restToWeigh } from './rules.ts';
import { scrollCartToSelected } from './scroll.ts';
import { showLineTotal } from './sums.ts';
import { askUniversalPrice } from './universal.ts';

/** A product with what its finder asks of the cart. */
export type Incoming = Product & {
  /** The weight printed on a sticker. Every weighing is a purchase of its own, so it never joins a line. */
  weight_from_barcode?: number | null;
  sale_price?: number | null;
  /** The quantity to add instead of 1. */
  _fixed_qty?: number;
  _force_new_line?: boolean;
  /** The caller asks the weight itself. */
  _skip_auto_weight?: boolean;
};

/**
 * Puts a product into the receipt: onto its line, or as a new one. Answers false only when it was refused; a
 * bundle that is still being chosen and a weight or price that is still being asked count as taken.
 */
export function addToCart(product: Incoming): false | undefined {
  if (asksPrice(product)) {
    window._clearPosSearchInput?.();
    askUniversalPrice((price) => addToCart({ ...product, price, is_universal: true, _force_new_line: true }));
    return;
  }
  const unpriced = noPriceMessage(product);
  if (unpriced) {
    showToast(unpriced, 'error');
    return false;
  }
  const ban = banMessage(product);
  if (ban) return refuse(ban);
  serveNextCustomer();

  if (needsChoice(product) && window.openBundleChoiceModal) {
    window.openBundleChoiceModal(product, (chosen) => {
      if (chosen) _addBundleToCart({ ...product, chosen_components: chosen });
    });
    return;
  }

  const sticker = (product.weight_from_barcode ?? 0) > 0;
  const fixed = (product._fixed_qty ?? 0) > 0 ? product._fixed_qty : undefined;
  const mergeable = !sticker && product._force_new_line !== true;
  const present = mergeable ? cart.findIndex((line) => isLineOf(product, line)) : -1;
  const line = cart[present];
  const askWeight = !sticker && asksWeight(product);
  if (askWeight && line) {
    if (product.promo) line.promo = product.promo;
    window._clearPosSearchInput?.();
    focusWeightRowAndAskWeight(present, true);
    return;
  }

  const known = product.weight_from_barcode || fixed;
  const rest = known || line ? null : restToWeigh(product, 0);
  const quantity = known || rest || 1;
  const shortage = stockMessage(product, line?.quantity ?? 0, quantity);
  if (shortage) return refuse(shortage);

  if (line) {
    Object.assign(line, { quantity: thousandths(line.quantity + quantity), unweighed: false });
    if (product.promo) line.promo = product.promo;
    line.service_fee = Boolean(product.service_fee);
    showAdded(present);
  } else {
    const is_labelled = sticker;
    cart.push({ ...lineOf(product), quantity, quick_added: Boolean(product.quick_added), is_labelled });
    showAdded(cart.length - 1);
  }
  if (askWeight || (rest && product._skip_auto_weight !== true)) focusWeightRowAndAskWeight(selectedIndex);
}

/** A marked pack and a labelled bag stand alone, and so does a price that was typed for one thing without a card. */
function isLineOf(product: Incoming, line: CartLine): boolean {
  const isTyped = line.is_universal && (!line.barcode || line.price !== product.price);
  return line.product_id === product.id && !line.mark_code && !line.is_labelled && !isTyped;
}

/** Every bundle is a line of its own: its components were chosen for it alone. */
export function _addBundleToCart(product: Incoming & Pick<CartLine, 'chosen_components'>): void {
  const ban = banMessage(product);
  if (ban) {
    refuse(ban);
    return;
  }
  const bundle = { is_universal: false, is_bundle: true, chosen_components: product.chosen_components ?? [] };
  cart.push({ ...lineOf(product), ...bundle });
  showAdded(cart.length - 1);
}

export function lineOf(product: Incoming): CartLine {
  return {
    product_id: product.id,
    name: product.name,
    barcode: product.barcode,
    ntin: product.ntin ?? null,
    price: product.price,
    quantity: 1,
    unit: product.unit,
    stock_quantity: product.stock_quantity,
    is_universal: Boolean(product.is_universal),
    promo: product.promo ?? null,
    service_fee: Boolean(product.service_fee),
  };
}

/** Empties the search for the next code and shows the line that was made or grown. */
export function showAdded(index: number): void {
  window._clearPosSearchInput?.();
  selectedIndex = index;
  renderCart();
  scrollCartToSelected();
  flashCartRow(index);
  const line = cart[index];
  if (line) {
    showLineTotal(line);
    window.noteScanned?.(line);
    tellDiscount(line);
  }
  focusSearchInput();
}

export function refuse(message: string, kind: 'error' | 'warning' = 'error'): false {
  showToast(message, kind);
  window._clearPosSearchInput?.();
  return false;
}
