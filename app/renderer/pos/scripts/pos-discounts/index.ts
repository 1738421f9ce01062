/** Manual discounts in percent: on the whole receipt or on one product, never both. */

import type { CartLine } from '../../globals.ts';
import { askAdminIfRequired } from '../../lib/admin.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { shopRules } from '../../lib/context.ts';
import { findById, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatWeight } from '../../lib/format.ts';
import { discountIdOf, maxDiscountPercent, promoPercent } from '../../lib/line.ts';
import { continueOrRestartNumber, numberOriginOf, setNumberOrigin } from '../../lib/number-origin.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import {
  forgetLastSale,
  getItemDiscountAmount,
  renderCart,
  showLineTotalToCustomer,
  showReceiptTotalToCustomer,
} from '../pos-cart/index.ts';
import { calcItemSum, endToasts, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { _parseDiscountPct, applyPercentKey } from './percent.ts';

export { _parseDiscountPct } from './percent.ts';

/** The line whose discount window is open. An index would not be enough, because lines can move. */
let discountedLine: CartLine | null = null;
/** True if there were goods on the receipt when the window for its discount was opened. */
let hadGoodsAtOpening = false;

const percentLimit = () => maxDiscountPercent(shopRules());

defineWindow('cartDiscountModal', {
  close: closeCartDiscountModal,
  enter: applyCartDiscount,
  number: percentFieldRules('cart'),
});
defineWindow('itemDiscountModal', {
  close: closeItemDiscountModal,
  enter: applyItemDiscount,
  number: percentFieldRules('item'),
});

export function openCartDiscountModal(): void {
  if (Object.keys(itemDiscounts).length > 0) {
    showToast('Сначала уберите скидки с отдельных товаров', 'warning');
    return;
  }
  askAdminIfRequired('apply_discount_cart', { current_pct: cartDiscountPercent }, () => {
    hadGoodsAtOpening = cart.length > 0;
    setNumberOrigin('cartDiscountInput');
    fillDiscountField('cart', cartDiscountPercent);
    dropFocus();
    setWindowOpen('cartDiscountModal');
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
  askAdminIfRequired('apply_discount_item', { name: line.name, current_pct: current }, () => {
    discountedLine = line;
    // A universal product stands for different goods, so each line needs its own discount. A fraction can't
    // be the id of a product.
    if (line.is_universal) line.discount_id ??= Math.random();
    setNumberOrigin('itemDiscountInput');
    fillDiscountField('item', itemDiscounts[discountIdOf(line)] ?? 0);
    dropFocus();
    setWindowOpen('itemDiscountModal');
  });
}

type DiscountKind = 'cart' | 'item';

function percentFieldRules(kind: DiscountKind): NumberField {
  return {
    field: `${kind}DiscountInput`,
    press: (key) => discountNumpadPress(key, kind),
    erase: () => discountNumpadClear(kind),
    allowsPoint: true,
  };
}

function discountField(kind: DiscountKind): HTMLInputElement | null {
  return findById<HTMLInputElement>(kind === 'cart' ? 'cartDiscountInput' : 'itemDiscountInput');
}

function fillDiscountField(kind: DiscountKind, value: number | string): void {
  const input = discountField(kind);
  if (!input) return;
  input.value = value ? String(value) : '';
  if (kind === 'cart') updateCartDiscountPreview();
  else updateItemDiscountPreview();
}

export function discountNumpadPress(key: string, kind: DiscountKind): void {
  const id = `${kind}DiscountInput`;
  const before = continueOrRestartNumber(id, discountField(kind)?.value ?? '', key);
  if (_parseDiscountPct(before + key) > percentLimit()) setNumberOrigin(id, 'most');
  fillDiscountField(kind, applyPercentKey(before, key, percentLimit()));
}

export function discountNumpadClear(kind: DiscountKind): void {
  fillDiscountField(
    kind,
    continueOrRestartNumber(`${kind}DiscountInput`, discountField(kind)?.value ?? '', 'back').slice(0, -1),
  );
}

function typedPercent(kind: DiscountKind): number {
  return Math.min(_parseDiscountPct(discountField(kind)?.value), percentLimit());
}

/**
 * Enter closes the window before the cashier can read its hint. If 150 was typed instead of 15, the discount
 * became the highest allowed one, so a notice says so.
 */
function readPercentWithNotice(kind: DiscountKind): number {
  const percent = typedPercent(kind);
  if (numberOriginOf(`${kind}DiscountInput`) === 'most')
    showToast(`Записана скидка ${percent}%: больше нельзя`, 'warning');
  return percent;
}

export function updateCartDiscountPreview(): void {
  showDiscountPreview('cart', cart);
}

export function updateItemDiscountPreview(): void {
  const lines = cart.filter((line) => discountedLine && discountIdOf(line) === discountIdOf(discountedLine));
  const quantity = lines.reduce((sum, line) => sum + line.quantity, 0);
  setText(
    'itemDiscountProduct',
    `${discountedLine?.name}, ${formatWeight(quantity)} ${discountedLine?.unit || ''}`,
  );
  showDiscountPreview('item', lines);
}

/**
 * Shows the amounts as the receipt will have them, with the member's discount. The text has one line, because
 * a second one would move the buttons.
 */
function showDiscountPreview(kind: DiscountKind, lines: CartLine[]): void {
  const percent = typedPercent(kind);
  const isLimited = numberOriginOf(`${kind}DiscountInput`) === 'most';
  const fullSum = lines.reduce((sum, line) => sum + (calcItemSum(line) || 0), 0);
  const amount = lines.reduce((sum, line) => sum + getItemDiscountAmount(line, percent), 0);
  const discountText = isLimited ? `Не больше ${percent}%` : `−${formatTenge(amount)}`;
  const shown = percent > 0 && lines.length > 0;
  setText(
    `${kind}DiscountPreview`,
    shown ? `${discountText}  →  итого: ${formatTenge(fullSum - amount)}` : isLimited ? discountText : '',
  );
}

export function applyCartDiscount(): void {
  if (!discountField('cart')) return;
  // If the goods were parked while the window was open, they don't need their discount any more.
  cartDiscountPercent = hadGoodsAtOpening && cart.length === 0 ? 0 : readPercentWithNotice('cart');
  closeCartDiscountModal();
  // The discount is shown where the previous customer's change is, so remove the change.
  if (cart.length === 0 && cartDiscountPercent > 0) forgetLastSale();
  renderCart();
  showReceiptTotalToCustomer();
}

/** The discount belongs to the product, so every line with this product gets it. */
export function applyItemDiscount(): void {
  if (!discountedLine || !discountField('item')) return;
  // The line may have left with a parked receipt. Then the next customer's goods must not get its discount.
  if (cart.includes(discountedLine)) {
    const percent = readPercentWithNotice('item');
    if (percent > 0) itemDiscounts[discountIdOf(discountedLine)] = percent;
    else delete itemDiscounts[discountIdOf(discountedLine)];
    showLineTotalToCustomer(discountedLine);
  }
  closeItemDiscountModal();
  renderCart();
}

export function closeCartDiscountModal(): void {
  dropFocus();
  setWindowOpen('cartDiscountModal', false);
}

export function closeItemDiscountModal(): void {
  dropFocus();
  discountedLine = null;
  setWindowOpen('itemDiscountModal', false);
}

/** Called when a receipt ends, so that the next customer starts without discounts and without the member. */
export function resetDiscounts(): void {
  cartDiscountPercent = 0;
  itemDiscounts = {};
  endToasts('discount');
  window.loyaltyReset?.();
}
