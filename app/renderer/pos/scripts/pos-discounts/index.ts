/** Manual discounts in percent: on the whole receipt or on one product, never both. */

import type { CartLine } from '../../globals.ts';
import { askAdminIfWanted } from '../../lib/admin.ts';
import { tenge } from '../../lib/amounts.ts';
import { shopRules } from '../../lib/context.ts';
import { find, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatWeight } from '../../lib/format.ts';
import { discountIdOf, maxDiscountPercent, promoPercent } from '../../lib/line.ts';
import { continued, markOwn, ownOf } from '../../lib/own-number.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { showWindow } from '../../lib/windows.ts';
import {
  forgetLastSale,
  getItemDiscountAmount,
  renderCart,
  showLineTotal,
  showReceiptTotal,
} from '../pos-cart/index.ts';
import { calcItemSum, endToasts, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { _parseDiscountPct, typePercent } from './percent.ts';

export { _parseDiscountPct } from './percent.ts';

/** The line whose discount window is open, wherever its row has moved since. */
let discounted: CartLine | null = null;
/** The receipt's window was opened over goods, not before the first one. */
let hadGoods = false;

const limit = () => maxDiscountPercent(shopRules());

defineWindow('cartDiscountModal', {
  close: closeCartDiscountModal,
  enter: applyCartDiscount,
  number: percentField('cart'),
});
defineWindow('itemDiscountModal', {
  close: closeItemDiscountModal,
  enter: applyItemDiscount,
  number: percentField('item'),
});

export function openCartDiscountModal(): void {
  if (Object.keys(itemDiscounts).length > 0) {
    showToast('Сначала уберите скидки с отдельных товаров', 'warning');
    return;
  }
  askAdminIfWanted('apply_discount_cart', { current_pct: cartDiscountPercent }, () => {
    hadGoods = cart.length > 0;
    markOwn('cartDiscountInput');
    fill('cart', cartDiscountPercent);
    dropFocus();
    showWindow('cartDiscountModal');
  });
}

export function openItemDiscountModal(index: number): void {
  const line = cart[index];
  if (cartDiscountPercent > 0) {
    showToast('Сначала уберите скидку на весь чек', 'warning');
    return;
  }
  if (!line) return;
  const promo = promoPercent(line);
  if (promo > 0) {
    showToast(`На товар действует акция (−${promo}%). Ручная скидка недоступна.`, 'warning');
    return;
  }
  const current = itemDiscounts[discountIdOf(line)] ?? 0;
  askAdminIfWanted('apply_discount_item', { name: line.name, current_pct: current }, () => {
    discounted = line;
    // The universal product stands for different things. A fraction is no product's id.
    if (line.is_universal) line.discount_id ??= Math.random();
    markOwn('itemDiscountInput');
    fill('item', itemDiscounts[discountIdOf(line)] ?? 0);
    dropFocus();
    showWindow('itemDiscountModal');
  });
}

type Kind = 'cart' | 'item';

function percentField(kind: Kind): NumberField {
  return {
    field: `${kind}DiscountInput`,
    press: (key) => discountNumpadPress(key, kind),
    erase: () => discountNumpadClear(kind),
    point: true,
  };
}

function field(kind: Kind): HTMLInputElement | null {
  return find<HTMLInputElement>(kind === 'cart' ? 'cartDiscountInput' : 'itemDiscountInput');
}

function fill(kind: Kind, value: number | string): void {
  const input = field(kind);
  if (!input) return;
  input.value = value ? String(value) : '';
  if (kind === 'cart') updateCartDiscountPreview();
  else updateItemDiscountPreview();
}

export function discountNumpadPress(key: string, kind: Kind): void {
  const id = `${kind}DiscountInput`;
  const before = continued(id, field(kind)?.value ?? '', key);
  if (_parseDiscountPct(before + key) > limit()) markOwn(id, 'most');
  fill(kind, typePercent(before, key, limit()));
}

export function discountNumpadClear(kind: Kind): void {
  fill(kind, continued(`${kind}DiscountInput`, field(kind)?.value ?? '', 'back').slice(0, -1));
}

function typed(kind: Kind): number {
  return Math.min(_parseDiscountPct(field(kind)?.value), limit());
}

/** Enter closes the window over its word, and 15 with a 0 too many would give all that may be given. */
function confirmed(kind: Kind): number {
  const percent = typed(kind);
  if (ownOf(`${kind}DiscountInput`) === 'most')
    showToast(`Записана скидка ${percent}%: больше нельзя`, 'warning');
  return percent;
}

export function updateCartDiscountPreview(): void {
  preview('cart', cart);
}

export function updateItemDiscountPreview(): void {
  const lines = cart.filter((line) => discounted && discountIdOf(line) === discountIdOf(discounted));
  const quantity = lines.reduce((sum, line) => sum + line.quantity, 0);
  setText('itemDiscountProduct', `${discounted?.name}, ${formatWeight(quantity)} ${discounted?.unit || ''}`);
  preview('item', lines);
}

/** As the receipt will have it, with what the member gets off. One line: a second would move the keys. */
function preview(kind: Kind, lines: CartLine[]): void {
  const percent = typed(kind);
  const isCut = ownOf(`${kind}DiscountInput`) === 'most';
  const base = lines.reduce((sum, line) => sum + (calcItemSum(line) || 0), 0);
  const amount = lines.reduce((sum, line) => sum + getItemDiscountAmount(line, percent), 0);
  const off = isCut ? `Не больше ${percent}%` : `−${tenge(amount)}`;
  const shown = percent > 0 && lines.length > 0;
  setText(`${kind}DiscountPreview`, shown ? `${off}  →  итого: ${tenge(base - amount)}` : isCut ? off : '');
}

export function applyCartDiscount(): void {
  if (!field('cart')) return;
  // Parked meanwhile, they were all that it was meant for.
  cartDiscountPercent = hadGoods && cart.length === 0 ? 0 : confirmed('cart');
  closeCartDiscountModal();
  // It stands where the change of the customer before does.
  if (cart.length === 0 && cartDiscountPercent > 0) forgetLastSale();
  renderCart();
  showReceiptTotal();
}

/** The percent belongs to the product: every line of it gets it. */
export function applyItemDiscount(): void {
  if (!discounted || !field('item')) return;
  // A parked receipt may have taken the line along: the next customer's goods must not inherit its discount.
  if (cart.includes(discounted)) {
    const percent = confirmed('item');
    if (percent > 0) itemDiscounts[discountIdOf(discounted)] = percent;
    else delete itemDiscounts[discountIdOf(discounted)];
    showLineTotal(discounted);
  }
  closeItemDiscountModal();
  renderCart();
}

export function closeCartDiscountModal(): void {
  dropFocus();
  showWindow('cartDiscountModal', false);
}

export function closeItemDiscountModal(): void {
  dropFocus();
  discounted = null;
  showWindow('itemDiscountModal', false);
}

/** After every completed sale: the next customer starts without discounts. */
export function resetDiscounts(): void {
  cartDiscountPercent = 0;
  itemDiscounts = {};
  endToasts('discount');
  window.loyaltyReset?.();
}
