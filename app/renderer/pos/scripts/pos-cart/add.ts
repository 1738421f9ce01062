import type { Product } from '../../../../records/product.ts';
import type { CartLine } from '../../globals.ts';
import { roundToThousandths } from '../../lib/line.ts';
import { saleBanText, stockLimitText } from '../../lib/line-limits.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { renderCart } from './draw.ts';
import { warnOfProductDiscount } from './edit.ts';
import { flashCartRow } from './flash.ts';
import { forgetLastSaleIfSeen } from './last-sale.ts';
import {
  needsBundleChoice,
  needsTypedPrice,
  needsWeightQuestion,
  noPriceMessage,
  remainingStockBelowOne,
} from './product-rules.ts';
import { scrollCartToSelected } from './scroll.ts';
import { showLineTotalToCustomer } from './sums.ts';
import { askUniversalPrice } from './universal-product-window.ts';
import { focusWeightRowAndAskWeight } from './weight-questions.ts';

/** A product, with options that tell how to add it to the cart. */
export type ProductToAdd = Product & {
  /**
   * The weight from the label on a bag. Every weighing is a separate purchase, so such a bag never joins
   * another line.
   */
  weight_from_barcode?: number | null;
  /** The quantity to add instead of 1. */
  _fixed_qty?: number;
  _force_new_line?: boolean;
  /** The caller asks for the weight itself. */
  _skip_auto_weight?: boolean;
};

/**
 * Puts a product into the receipt, on an existing line or on a new one. Returns false only if the product was
 * refused. A product also counts as accepted while the cashier still has to choose the parts of a bundle, or
 * to enter a weight or a price.
 */
export function addToCart(product: ProductToAdd): false | undefined {
  if (needsTypedPrice(product)) {
    window._clearPosSearchInput?.();
    askUniversalPrice((price) => addToCart({ ...product, price, is_universal: true, _force_new_line: true }));
    return;
  }
  const priceMessage = noPriceMessage(product);
  if (priceMessage) {
    showToast(priceMessage, 'error');
    return false;
  }
  const banText = saleBanText(product);
  if (banText) return refuseProduct(banText);
  forgetLastSaleIfSeen();

  if (needsBundleChoice(product) && window.openBundleChoiceModal) {
    window.openBundleChoiceModal(product, (chosen) => {
      if (chosen) _addBundleToCart({ ...product, chosen_components: chosen });
    });
    return;
  }

  const hasWeightSticker = (product.weight_from_barcode ?? 0) > 0;
  const fixedQuantity = (product._fixed_qty ?? 0) > 0 ? product._fixed_qty : undefined;
  const mayJoin = !hasWeightSticker && product._force_new_line !== true;
  const lineIndex = mayJoin ? cart.findIndex((line) => mayJoinLine(product, line)) : -1;
  const line = cart[lineIndex];
  const needsWeight = !hasWeightSticker && needsWeightQuestion(product);
  if (needsWeight && line) {
    if (product.promo) line.promo = product.promo;
    window._clearPosSearchInput?.();
    focusWeightRowAndAskWeight(lineIndex, true);
    return;
  }

  const knownQuantity = product.weight_from_barcode || fixedQuantity;
  const remainingStock = knownQuantity || line ? null : remainingStockBelowOne(product, 0);
  const quantity = knownQuantity || remainingStock || 1;
  const shortage = stockLimitText(product, line?.quantity ?? 0, quantity);
  if (shortage) return refuseProduct(shortage);

  if (line) {
    Object.assign(line, { quantity: roundToThousandths(line.quantity + quantity), unweighed: false });
    if (product.promo) line.promo = product.promo;
    line.service_fee = Boolean(product.service_fee);
    showAddedLine(lineIndex);
  } else {
    const is_labelled = hasWeightSticker;
    cart.push({
      ...createCartLine(product),
      quantity,
      quick_added: Boolean(product.quick_added),
      is_labelled,
    });
    showAddedLine(cart.length - 1);
  }
  if (needsWeight || (remainingStock && product._skip_auto_weight !== true))
    focusWeightRowAndAskWeight(selectedIndex);
}

/**
 * A marked pack and a labelled bag never share a line. Goods of the universal product share one only if they
 * have a barcode and the same price, because a typed price belongs to one thing only.
 */
function mayJoinLine(product: ProductToAdd, line: CartLine): boolean {
  const hasOwnPrice = line.is_universal && (!line.barcode || line.price !== product.price);
  return line.product_id === product.id && !line.mark_code && !line.is_labelled && !hasOwnPrice;
}

/**
 * The cashier has chosen the parts of this bundle. Another one may have other parts, so each gets its own
 * line.
 */
export function _addBundleToCart(product: ProductToAdd & Pick<CartLine, 'chosen_components'>): void {
  const ban = saleBanText(product);
  if (ban) {
    refuseProduct(ban);
    return;
  }
  const bundle = { is_universal: false, is_bundle: true, chosen_components: product.chosen_components ?? [] };
  cart.push({ ...createCartLine(product), ...bundle });
  showAddedLine(cart.length - 1);
}

export function createCartLine(product: ProductToAdd): CartLine {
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

/** Empties the search field for the next code, and shows the line that was added or has grown. */
export function showAddedLine(index: number): void {
  window._clearPosSearchInput?.();
  selectedIndex = index;
  renderCart();
  scrollCartToSelected();
  flashCartRow(index);
  const line = cart[index];
  if (line) {
    showLineTotalToCustomer(line);
    window.noteScanned?.(line);
    warnOfProductDiscount(line);
  }
  focusSearchInput();
}

export function refuseProduct(message: string, kind: 'error' | 'warning' = 'error'): false {
  showToast(message, kind);
  window._clearPosSearchInput?.();
  return false;
}
