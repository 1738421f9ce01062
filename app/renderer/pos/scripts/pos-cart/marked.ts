/** Goods under mandatory marking: every pack carries a code of its own, which goes with its line into the sale. */

import { isWeightUnit } from '../../lib/format.ts';
import { banMessage, stockMessage } from '../../lib/line-limits.ts';
import { type MarkCode, withoutSeparators } from '../../lib/mark-code.ts';
import { showToast } from '../pos-core/index.ts';
import { addToCart, type Incoming, lineOf, refuse, showAdded } from './add.ts';
import { focusWeightRowAndAskWeight } from './attention.ts';
import { renderCart } from './draw.ts';
import { serveNextCustomer } from './last-sale.ts';
import { asksWeight, noPriceMessage, restToWeigh } from './rules.ts';
import { isOfdEnabled } from './sums.ts';

/** Adds the product that a scanned marking code belongs to. */
export function addScannedMarkedProduct(product: Incoming, mark: MarkCode): void {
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

/** Always a line of its own. Answers false when the pack was refused. */
export function addToCartWithMarkCode(product: Incoming, code: string): false | undefined {
  // One keg bears one code for everything that is poured from it.
  const poured = isWeightUnit(product.unit);
  if (code && !poured && cart.some((line) => line.mark_code && isSamePack(line.mark_code, code))) {
    return refuse(`«${product.name || 'Товар'}»: эта пачка уже в чеке`, 'warning');
  }
  const inCart = cart
    .filter((line) => line.product_id === product.id)
    .reduce((sum, line) => sum + line.quantity, 0);
  const rest = restToWeigh(product, inCart);
  const quantity = rest ?? 1;
  const refusal = noPriceMessage(product) ?? stockMessage(product, inCart, quantity) ?? banMessage(product);
  if (refusal) return refuse(refusal);

  serveNextCustomer();
  cart.push({ ...lineOf(product), quantity, mark_code: code });
  showAdded(cart.length - 1);
  if (!isOfdEnabled()) showToast('Маркировка: OFD не настроен', 'warning');
  if (rest || asksWeight(product)) focusWeightRowAndAskWeight(selectedIndex);
}

/** One scanner sends the separators within a code, another drops them. */
export function isSamePack(one: string, other: string): boolean {
  return withoutSeparators(one) === withoutSeparators(other);
}

/** The pack is sold without its code; a new line says so. */
export function _addToCartMarkUnreadable(product: Incoming): void {
  const before = new Set(cart);
  addToCart(product);
  const fresh = cart.find((line) => !before.has(line) && line.product_id === product.id && !line.mark_code);
  if (!fresh) return;
  fresh.mark_unreadable = true;
  renderCart();
}
