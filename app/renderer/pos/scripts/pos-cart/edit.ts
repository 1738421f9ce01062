import type { AdminAuth } from '../../../../records/people.ts';
import type { CartLine } from '../../globals.ts';
import { askAdminIfRequired } from '../../lib/admin.ts';
import { findById } from '../../lib/dom.ts';
import { formatWeight, isWeightUnit } from '../../lib/format.ts';
import { discountIdOf, roundToThousandths } from '../../lib/line.ts';
import { markedPackText, stockOrBanText } from '../../lib/line-limits.ts';
import { showReason } from '../../lib/show-reason.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { isSecondTouch } from '../pos-keys/index.ts';
import { renderCart } from './draw.ts';
import { showLineTotalToCustomer, showReceiptTotalToCustomer } from './sums.ts';

const CHOOSE_LINE_FIRST = 'Сначала выберите товар в чеке';

/** Adds 1 to the quantity of the selected line, or 0.1 if the goods are weighed. */
export function increaseQuantity(): void {
  changeCurrentLine((line) => {
    const quantity = roundToThousandths(line.quantity + (isWeightUnit(line.unit) ? 0.1 : 1));
    const refusal = markedPackText(line) ?? stockOrBanText(line, quantity);
    if (refusal) showToast(refusal, 'error');
    else setQuantity(line, quantity);
  });
}

/** Never removes the line. If the quantity is already the smallest possible one, nothing happens. */
export function decreaseQuantity(): void {
  changeCurrentLine((line) => {
    const [step, least] = isWeightUnit(line.unit) ? [0.1, 0.001] : [1, 1];
    if (line.quantity > least) setQuantity(line, Math.max(least, roundToThousandths(line.quantity - step)));
  });
}

function changeCurrentLine(change: (line: CartLine) => void): void {
  forMeantLine((line) => {
    if (line?.is_labelled) showToast('Отсканируйте следующий пакет, а этот убирает «УДАЛИТЬ»', 'error');
    else if (line) change(line);
  });
}

/**
 * Right after a scan, the cashier means the goods that are still being looked up. Then `act` runs at the end
 * of the lookup: with the line of these goods, or without a line if nothing was added.
 */
export function forMeantLine(act: (line?: CartLine) => void): void {
  const lookup = window.goodsUnderWay?.();
  const line = cart[selectedIndex];
  if (lookup) {
    lookup.delayedActions.push(act);
    return;
  }
  if (!line) showReason(cart.length > 0 ? CHOOSE_LINE_FIRST : 'Чек пуст — сначала добавьте товар');
  act(line);
}

/** Sets a quantity that the cashier has chosen. After that, the line no longer counts as unweighed. */
export function setQuantity(line: CartLine, quantity: number): void {
  endToasts('quantity');
  if (quantity > line.quantity) warnOfProductDiscount(line);
  Object.assign(line, { quantity, unweighed: false });
  renderCart();
  showLineTotalToCustomer(line);
}

/**
 * Removes goods that were sold or parked. What was added meanwhile stays: new lines, and the quantity by
 * which an old line has grown.
 */
export function removeFromCart(goods: Map<CartLine, number>): void {
  const selected = cart[selectedIndex];
  cart = cart.filter((line) => {
    const leftQuantity = roundToThousandths(line.quantity - (goods.get(line) ?? 0));
    if (leftQuantity > 0) line.quantity = leftQuantity;
    return leftQuantity > 0;
  });
  selectedIndex = selected ? cart.indexOf(selected) : -1;
}

/** How many touches have followed the first one so quickly that the cashier could not see its result. */
let quickTouchCount = 0;

/**
 * A quick second touch deletes nothing: it may be half of a double touch, which must not delete the next
 * line, too. A quick third touch shows that the cashier means every touch. So it deletes two lines, one of
 * them for the second touch.
 */
export function deleteSelected(touch?: MouseEvent): void {
  quickTouchCount = isSecondTouch(touch) ? quickTouchCount + 1 : 0;
  if (quickTouchCount === 1) return;
  if (quickTouchCount === 2) deleteTickedOrSelected();
  deleteTickedOrSelected();
}

/** Removes the ticked lines, or the selected line if none is ticked. */
function deleteTickedOrSelected(): void {
  const ticked = cart.filter((line) => line.selected);
  const selected = cart[selectedIndex];
  const targets = ticked.length === 0 && selected ? [selected] : ticked;
  if (cart.length === 0) {
    // The customer has left before the first product was scanned.
    clearMemberAndDiscounts();
    renderCart();
  }
  if (targets.length === 0) {
    if (cart.length > 0) showReason(CHOOSE_LINE_FIRST);
    return;
  }
  const names = targets.map((line) => line.name).filter(Boolean);
  const details = { name: names.join(', ').slice(0, 60), count: targets.length };
  askAdminIfRequired('delete_item', details, (admin) => _doDeleteSelected(admin, targets));
}

/**
 * The cashier can go on scanning while an administrator enters the PIN. So this deletes the lines that the
 * administrator has allowed, even if another line is selected by then.
 */
function _doDeleteSelected(admin: AdminAuth | null, targets: CartLine[]): void {
  const deletedLines = targets.filter((line) => cart.includes(line));
  if (deletedLines.length === 0) return;
  // Log this before `renderCart`. If the cart is empty, `renderCart` removes the link to the parked receipt,
  // but the log needs this link.
  for (const line of deletedLines) {
    window.logCancelledItem?.(line, 'Удалено из корзины', admin).catch(() => undefined);
  }
  showDeletedNotice(deletedLines);
  const selected = cart[selectedIndex];
  cart = cart.filter((line) => !deletedLines.includes(line));
  if (deletedLines.some((line) => line.selected)) {
    selectedIndex = cart.length > 0 ? 0 : -1;
    const selectAllBox = findById<HTMLInputElement>('selectAll');
    if (selectAllBox) selectAllBox.checked = false;
  } else if (selected && cart.includes(selected)) selectedIndex = cart.indexOf(selected);
  else selectedIndex = Math.min(selectedIndex, cart.length - 1);
  if (cart.length === 0) clearMemberAndDiscounts();
  for (const line of deletedLines) endProductDiscount(line);
  renderCart();
  showReceiptTotalToCustomer();
}

/**
 * Removes a product's discount together with the last line of the product. The next piece may not have the
 * flaw for which the discount was given. The discount would also prevent one on the whole receipt.
 */
function endProductDiscount(deletedLine: CartLine): void {
  const id = discountIdOf(deletedLine);
  if (!itemDiscounts[id] || cart.some((line) => discountIdOf(line) === id)) return;
  delete itemDiscounts[id];
  showToast(`Скидка снята: ${deletedLine.name}`);
}

/** The cashier may have given the discount for a flaw that the added piece doesn't have. */
export function warnOfProductDiscount(line: CartLine): void {
  const percent = itemDiscounts[discountIdOf(line)];
  if (!percent) return;
  endToasts('discount');
  showToast(`Скидка ${percent}% действует и на это: ${line.name}`, 'warning', 5000, 'discount');
}

/**
 * Names the deleted lines, because the cashier may have ticked other lines than the selected one. Replaces
 * the notice of the last deletion, because several notices would cover the buttons.
 */
function showDeletedNotice(lines: CartLine[]): void {
  endToasts('deleted');
  const countsByName = new Map<string, number>();
  for (const { name, unit, quantity } of lines) {
    // A weighed bag counts as 1, whatever its weight is.
    countsByName.set(name, (countsByName.get(name) ?? 0) + (isWeightUnit(unit) ? 1 : quantity));
  }
  const names = [...countsByName].map(([name, count]) =>
    count === 1 ? name : `${name} × ${formatWeight(count)}`,
  );
  const restCount = [...countsByName.values()].slice(3).reduce((sum, count) => sum + count, 0);
  const more = restCount > 0 ? ` и ещё ${formatWeight(restCount)}` : '';
  showToast(`Удалено: ${names.slice(0, 3).join(', ')}${more}`, 'success', 3000, 'deleted');
}

/**
 * The receipt ends with its last line. The next customer must not get the loyalty card or discounts of this
 * customer.
 */
function clearMemberAndDiscounts(): void {
  window.clearLoyaltyMember?.();
  const hadDiscount = cartDiscountPercent > 0 || Object.keys(itemDiscounts).length > 0;
  window.resetDiscounts?.();
  if (hadDiscount) showToast('Скидка снята с чека');
}
