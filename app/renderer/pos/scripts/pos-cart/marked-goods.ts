/** Goods with mandatory marking. Every pack has its own code, which its line takes into the sale. */

import { isWeightUnit } from '../../lib/format.ts';
import { saleBanText, stockLimitText } from '../../lib/line-limits.ts';
import { type MarkCode, withoutSeparators } from '../../lib/mark-code.ts';
import { showToast } from '../pos-core/index.ts';
import { addToCart, createCartLine, type ProductToAdd, refuseProduct, showAddedLine } from './add.ts';
import { renderCart } from './draw.ts';
import { forgetLastSaleIfSeen } from './last-sale.ts';
import { needsWeightQuestion, noPriceMessage, remainingStockBelowOne } from './product-rules.ts';
import { isOfdEnabled } from './sums.ts';
import { focusWeightRowAndAskWeight } from './weight-questions.ts';

/** Adds the product that a scanned marking code belongs to. */
export function addScannedMarkedProduct(product: ProductToAdd, mark: MarkCode): void {
  if (mark.markSafe) {
    addToCartWithMarkCode(product, mark.fullCode);
    return;
  }
  _addToCartMarkUnreadable(product);
  showToast(
    'Код маркировки не распознан — товар добавлен без марки. Проверьте раскладку клавиатуры, нужна английская.',
    'warning',
  );
}

/** Always adds a new line. Returns false if the pack was refused. */
export function addToCartWithMarkCode(product: ProductToAdd, code: string): false | undefined {
  // Everything that is poured from one keg has the code of this keg, so this code may be sold many times.
  const isPoured = isWeightUnit(product.unit);
  if (code && !isPoured && cart.some((line) => line.mark_code && isSamePack(line.mark_code, code))) {
    return refuseProduct(`«${product.name || 'Товар'}»: эта пачка уже в чеке`, 'warning');
  }
  const inCart = cart
    .filter((line) => line.product_id === product.id)
    .reduce((sum, line) => sum + line.quantity, 0);
  const remainingStock = remainingStockBelowOne(product, inCart);
  const quantity = remainingStock ?? 1;
  const refusal =
    noPriceMessage(product) ?? stockLimitText(product, inCart, quantity) ?? saleBanText(product);
  if (refusal) return refuseProduct(refusal);

  forgetLastSaleIfSeen();
  cart.push({ ...createCartLine(product), quantity, mark_code: code });
  showAddedLine(cart.length - 1);
  if (!isOfdEnabled()) showToast('Маркировка: OFD не настроен', 'warning');
  if (remainingStock || needsWeightQuestion(product)) focusWeightRowAndAskWeight(selectedIndex);
}

/** Ignores the separators within a code: some scanners send them, others don't. */
export function isSamePack(firstCode: string, secondCode: string): boolean {
  return withoutSeparators(firstCode) === withoutSeparators(secondCode);
}

/** Sells the pack without its code. A new line shows that. */
export function _addToCartMarkUnreadable(product: ProductToAdd): void {
  const linesBefore = new Set(cart);
  addToCart(product);
  const newLine = cart.find(
    (line) => !linesBefore.has(line) && line.product_id === product.id && !line.mark_code,
  );
  if (!newLine) return;
  newLine.mark_unreadable = true;
  renderCart();
}
