import { pause } from '../../../lib/pause.ts';
import type { CartLine } from '../../globals.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { openQtyModalForItem, qtyWindowLine } from '../pos-quantity/index.ts';
import { renderCart } from './draw.ts';
import { scrollCartToSelected } from './scroll.ts';
import { showReceiptTotalToCustomer } from './sums.ts';

/**
 * Bags whose weight must still be asked. For each bag this has the line that it belongs to, so a line can be
 * here several times.
 */
let linesToWeigh: CartLine[] = [];
const QUESTION_DELAY_MS = 100;

/** For windows in which the cashier adds several goods. They call `askWaitingWeights` when they close. */
export function queueWeightQuestion(line: CartLine, isExisting: boolean): void {
  linesToWeigh.push(line);
  if (!isExisting) line.unweighed = true;
}

/**
 * A window that has delayed questions about weights calls this when it closes. The payment window does not
 * open before the first question.
 */
export function askWaitingWeights(): void {
  if (linesToWeigh.length > 0) window.awaitBeforePayment?.(pause(QUESTION_DELAY_MS).then(onQtyModalClosed));
}

/**
 * Selects the line of a weighed product and asks for the weight. While another weight is being entered, this
 * waits.
 */
export function focusWeightRowAndAskWeight(index: number, isExisting = false): void {
  const line = cart[index];
  if (!line) return;
  // The cashier may already have opened the quantity window for this line with the button "КОЛИЧЕСТВО".
  const isAsked = !isExisting && qtyWindowLine() === line;
  if (isWindowOpen('qtyModal') && !isAsked) {
    queueWeightQuestion(line, isExisting);
    // The receipt doesn't show this bag yet. Without a notice the cashier would scan it again.
    if (isExisting) showToast(`Потом введите: ${line.name}`, 'info');
    return;
  }
  if (!isExisting) line.unweighed = true;
  openQtyModalForItem(null, index, true);
  scrollCartToSelected();
}

/**
 * The cashier has pressed "Отмена" instead of entering a weight, so this bag is not added. If it was the
 * first bag of its line, the line is deleted.
 */
export function refuseBag(line: CartLine): void {
  // Another bag of this line still waits for its weight.
  if (linesToWeigh.includes(line)) return;
  showToast(`Не добавлено: ${line.name}`, 'warning');
  // If this line was selected, select none. A cashier who presses "УДАЛИТЬ" to be sure must not delete goods
  // that were weighed before.
  const selectedLine = cart[selectedIndex] === line ? undefined : cart[selectedIndex];
  if (line.unweighed) {
    window.logCancelledItem?.(line, 'Вес не введён').catch(() => undefined);
    cart = cart.filter((other) => other !== line);
  }
  selectedIndex = selectedLine ? cart.indexOf(selectedLine) : -1;
  renderCart();
  showReceiptTotalToCustomer();
}

/** Asks for the next weight, however the last question has ended. Skips lines that are no longer there. */
export function onQtyModalClosed(): void {
  // This question can open above other windows, but not while a bundle is being chosen: Escape would close
  // the window of the bundle, too. That window calls `askWaitingWeights` when it closes.
  if (isWindowOpen('qtyModal') || window.bundleChoiceUnderWay?.()) return;
  linesToWeigh = linesToWeigh.filter((line) => cart.includes(line));
  const line = linesToWeigh.shift();
  if (line) focusWeightRowAndAskWeight(cart.indexOf(line), true);
}
