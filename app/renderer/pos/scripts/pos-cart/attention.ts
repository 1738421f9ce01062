import { pause } from '../../../lib/pause.ts';
import type { CartLine } from '../../globals.ts';
import { setText } from '../../lib/dom.ts';
import { formatWeight } from '../../lib/format.ts';
import { isOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { openQtyModalForItem } from '../pos-quantity/index.ts';
import { renderCart } from './draw.ts';
import { flashCartRow } from './flash.ts';
import { scrollCartToSelected } from './scroll.ts';

/** The line whose weight is being asked, and those that came meanwhile: none may stay at its first kilogram. */
let asked: CartLine | undefined;
/** True for a line that was in the receipt before: the cashier is told so. */
const unweighed = new Map<CartLine, boolean>();
/** Their first kilogram is the till's own: nobody has weighed it. With what it was, for "+" changes it, too. */
const fresh = new WeakMap<CartLine, number>();
const QUESTION_DELAY_MS = 100;

/** For a window that adds several goods at once, and calls `askWaitingWeights` as it closes. */
export function queueWeightQuestion(line: CartLine, existing: boolean): void {
  unweighed.set(line, existing);
  if (!existing) fresh.set(line, line.quantity);
}

/** Not at Escape: the same bag comes again then, and nobody would add it to a kilogram that isn't there. */
export function noteWeighed(line: CartLine): void {
  fresh.delete(line);
}

/** A window that closes lets the questions go on that it has held up. The payment waits for them. */
export function askWaitingWeights(): void {
  if (unweighed.size > 0) window.awaitBeforePayment?.(pause(QUESTION_DELAY_MS).then(onQtyModalClosed));
}

/** Selects the line of a weighed product and asks its weight, after the one that is being asked. */
export function focusWeightRowAndAskWeight(index: number, showHint?: boolean): void {
  const line = cart[index];
  if (!line) return;
  if (isOpen('qtyModal') && line !== asked) {
    queueWeightQuestion(line, Boolean(showHint));
    return;
  }
  asked = line;
  if (!showHint) fresh.set(line, line.quantity);
  selectedIndex = index;
  renderCart();
  scrollCartToSelected();
  if (showHint) {
    flashCartRow(index);
    showToast(`${line.name} уже в корзине — измените вес`, 'info');
  }
  openQtyModalForItem(null, index);
  if (showHint) askForAll(line);
}

/** The scales show the second bag alone, and its weight would take the place of the first one's. */
function askForAll(line: CartLine): void {
  // Labelled bags are lines of their own: counted into this one, they would be paid twice.
  const hasLabels = cart.some((one) => one.is_labelled && one.product_id === line.product_id);
  const [where, whose] = hasLabels ? ['Без этикеток в', ' их'] : ['В', ''];
  const known =
    fresh.get(line) === line.quantity
      ? 'Введите'
      : `${where} чеке уже ${formatWeight(line.quantity)} ${line.unit}, введите${whose}`;
  setText('qtyModalTitle', `${known} общий ${/^л/i.test(line.unit ?? '') ? 'объём' : 'вес'}`);
}

/** The next question, however the last one ended. Lines that are gone meanwhile need none. */
export function onQtyModalClosed(): void {
  // Whatever takes goods stands below the question. Escape at the weight would close the wizard of a bundle that
  // still loads, too.
  if (isOpen('qtyModal') || window.bundleChoiceUnderWay?.()) return;
  asked = undefined;
  for (const [line, existing] of unweighed) {
    unweighed.delete(line);
    if (!cart.includes(line)) continue;
    focusWeightRowAndAskWeight(cart.indexOf(line), existing);
    return;
  }
}
