import type { AdminAuth } from '../../../../records/people.ts';
import type { CartLine } from '../../globals.ts';
import { askAdminIfWanted } from '../../lib/admin.ts';
import { find } from '../../lib/dom.ts';
import { formatWeight, isWeightUnit } from '../../lib/format.ts';
import { discountIdOf, thousandths } from '../../lib/line.ts';
import { limitMessage, packMessage } from '../../lib/line-limits.ts';
import { sayWhy } from '../../lib/say-why.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { isSecondTouch } from '../pos-keys/index.ts';
import { renderCart } from './draw.ts';
import { showLineTotal, showReceiptTotal } from './sums.ts';

const CHOOSE = 'Сначала выберите товар в чеке';

/** One more of the selected line, or a tenth more of what is weighed. */
export function increaseQuantity(): void {
  stepMeantLine((line) => {
    const quantity = thousandths(line.quantity + (isWeightUnit(line.unit) ? 0.1 : 1));
    const refusal = packMessage(line) ?? limitMessage(line, quantity);
    if (refusal) showToast(refusal, 'error');
    else setQuantity(line, quantity);
  });
}

/** Never removes the line: at its smallest quantity nothing happens. */
export function decreaseQuantity(): void {
  stepMeantLine((line) => {
    const [step, least] = isWeightUnit(line.unit) ? [0.1, 0.001] : [1, 1];
    if (line.quantity > least) setQuantity(line, Math.max(least, thousandths(line.quantity - step)));
  });
}

function stepMeantLine(change: (line: CartLine) => void): void {
  forMeantLine((line) => {
    if (line?.is_labelled) showToast('Отсканируйте следующий пакет, а этот убирает «УДАЛИТЬ»', 'error');
    else if (line) change(line);
  });
}

/** Right after a scan she means the goods that are still being looked up: without a line, should none come. */
export function forMeantLine(act: (line?: CartLine) => void): void {
  const coming = window.goodsUnderWay?.();
  const line = cart[selectedIndex];
  if (coming) {
    coming.steps.push(act);
    return;
  }
  if (!line) sayWhy(cart.length > 0 ? CHOOSE : 'Чек пуст — сначала добавьте товар');
  act(line);
}

/** For whoever knows it: nothing of it is the till's own any more. */
export function setQuantity(line: CartLine, quantity: number): void {
  endToasts('quantity');
  if (quantity > line.quantity) tellDiscount(line);
  Object.assign(line, { quantity, unweighed: false });
  renderCart();
  showLineTotal(line);
}

/** Sold or parked goods leave the receipt. Lines that came meanwhile stay, and so does what a line has grown by. */
export function takeOut(goods: Map<CartLine, number>): void {
  const selected = cart[selectedIndex];
  cart = cart.filter((line) => {
    const left = thousandths(line.quantity - (goods.get(line) ?? 0));
    if (left > 0) line.quantity = left;
    return left > 0;
  });
  selectedIndex = selected ? cart.indexOf(selected) : -1;
}

/** So many touches followed the first one before anybody could see what it did. */
let quickTouches = 0;

/**
 * The second half of a double touch would take the next line along. Only a third touch tells that each was meant: a
 * quick cashier takes line after line.
 */
export function deleteSelected(touch?: MouseEvent): void {
  quickTouches = isSecondTouch(touch) ? quickTouches + 1 : 0;
  if (quickTouches === 1) return;
  if (quickTouches === 2) deleteOnce();
  deleteOnce();
}

/** Removes the ticked lines, or the selected one when none is ticked. */
function deleteOnce(): void {
  const ticked = cart.filter((line) => line.selected);
  const selected = cart[selectedIndex];
  const targets = ticked.length === 0 && selected ? [selected] : ticked;
  if (cart.length === 0) {
    // He has left before his first product.
    endTerms();
    renderCart();
  }
  if (targets.length === 0) {
    if (cart.length > 0) sayWhy(CHOOSE);
    return;
  }
  const names = targets.map((line) => line.name).filter(Boolean);
  const details = { name: names.join(', ').slice(0, 60), count: targets.length };
  askAdminIfWanted('delete_item', details, (admin) => _doDeleteSelected(admin, targets));
}

/** Scans go on while the PIN is asked, so what was allowed is these lines, not whatever is selected by then. */
function _doDeleteSelected(admin: AdminAuth | null, targets: CartLine[]): void {
  const gone = targets.filter((line) => cart.includes(line));
  if (gone.length === 0) return;
  // Before the redraw: an emptied cart forgets its held receipt, and the log must still name it.
  for (const line of gone) {
    window.logCancelledItem?.(line, 'Удалено из корзины', admin).catch(() => undefined);
  }
  sayDeleted(gone);
  const selected = cart[selectedIndex];
  cart = cart.filter((line) => !gone.includes(line));
  if (gone.some((line) => line.selected)) {
    selectedIndex = cart.length > 0 ? 0 : -1;
    const all = find<HTMLInputElement>('selectAll');
    if (all) all.checked = false;
  } else if (selected && cart.includes(selected)) selectedIndex = cart.indexOf(selected);
  else selectedIndex = Math.min(selectedIndex, cart.length - 1);
  if (cart.length === 0) endTerms();
  for (const line of gone) endDiscount(line);
  renderCart();
  showReceiptTotal();
}

/** With its product's last line: the next one may have no flaw, and one on the whole receipt would be kept out. */
function endDiscount(gone: CartLine): void {
  const id = discountIdOf(gone);
  if (!itemDiscounts[id] || cart.some((line) => discountIdOf(line) === id)) return;
  delete itemDiscounts[id];
  showToast(`Скидка снята: ${gone.name}`);
}

/** It may have been given for a flaw that the next piece doesn't have. */
export function tellDiscount(line: CartLine): void {
  const percent = itemDiscounts[discountIdOf(line)];
  if (!percent) return;
  endToasts('discount');
  showToast(`Скидка ${percent}% действует и на это: ${line.name}`, 'warning', 5000, 'discount');
}

/** A ticked line is not the highlighted one. After quick touches the last notice alone stays: they would hide the keys. */
function sayDeleted(lines: CartLine[]): void {
  endToasts('deleted');
  const packs = new Map<string, number>();
  for (const { name, unit, quantity } of lines) {
    // A weighed bag is one, whatever it weighs.
    packs.set(name, (packs.get(name) ?? 0) + (isWeightUnit(unit) ? 1 : quantity));
  }
  const names = [...packs].map(([name, count]) => (count === 1 ? name : `${name} × ${formatWeight(count)}`));
  const rest = [...packs.values()].slice(3).reduce((sum, count) => sum + count, 0);
  const more = rest > 0 ? ` и ещё ${formatWeight(rest)}` : '';
  showToast(`Удалено: ${names.slice(0, 3).join(', ')}${more}`, 'success', 3000, 'deleted');
}

/** The receipt ends with its last line: the next customer must buy neither on this one's card nor at his discount. */
function endTerms(): void {
  window.clearLoyaltyMember?.();
  const isDiscounted = cartDiscountPercent > 0 || Object.keys(itemDiscounts).length > 0;
  window.resetDiscounts?.();
  if (isDiscounted) showToast('Скидка снята с чека');
}
