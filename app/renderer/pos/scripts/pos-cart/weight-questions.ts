import { pause } from '../../../lib/pause.ts';
import type { CartLine } from '../../globals.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { openQtyModalForItem, qtyWindowLine } from '../pos-quantity/index.ts';
import { renderCart } from './draw.ts';
import { scrollCartToSelected } from './scroll.ts';
import { showReceiptTotalToCustomer } from './sums.ts';

/** For each bag that came while another one's weight was asked, the line that it joins: every bag gets its question. */
let linesToWeigh: CartLine[] = [];
const QUESTION_DELAY_MS = 100;

/** For a window that adds several goods at once, and calls `askWaitingWeights` as it closes. */
export function queueWeightQuestion(line: CartLine, isExisting: boolean): void {
  linesToWeigh.push(line);
  if (!isExisting) line.unweighed = true;
}

/** A window that closes lets the questions go on that it has held up. The payment waits for them. */
export function askWaitingWeights(): void {
  if (linesToWeigh.length > 0) window.awaitBeforePayment?.(pause(QUESTION_DELAY_MS).then(onQtyModalClosed));
}

/** Selects the line of a weighed product and asks its weight, after the one that is being asked. */
export function focusWeightRowAndAskWeight(index: number, isExisting = false): void {
  const line = cart[index];
  if (!line) return;
  // "КОЛИЧЕСТВО" was quicker, and has this line by now.
  const isAsked = !isExisting && qtyWindowLine() === line;
  if (isWindowOpen('qtyModal') && !isAsked) {
    queueWeightQuestion(line, isExisting);
    // Else nothing is to be seen of the bag, and she would scan it again.
    if (isExisting) showToast(`Потом введите: ${line.name}`, 'info');
    return;
  }
  if (!isExisting) line.unweighed = true;
  openQtyModalForItem(null, index, true);
  scrollCartToSelected();
}

/** "Отмена" at its weight: the bag has never come, and the first of its kind takes its line along. */
export function refuseBag(line: CartLine): void {
  // Another one of it may still get a weight.
  if (linesToWeigh.includes(line)) return;
  showToast(`Не добавлено: ${line.name}`, 'warning');
  // Who presses "УДАЛИТЬ" to be sure must not delete what was weighed before.
  const selectedLine = cart[selectedIndex] === line ? undefined : cart[selectedIndex];
  if (line.unweighed) {
    window.logCancelledItem?.(line, 'Вес не введён').catch(() => undefined);
    cart = cart.filter((other) => other !== line);
  }
  selectedIndex = selectedLine ? cart.indexOf(selectedLine) : -1;
  renderCart();
  showReceiptTotalToCustomer();
}

/** The next question, however the last one ended. Lines that are gone meanwhile need none. */
export function onQtyModalClosed(): void {
  // Whatever takes goods stands below the question. Escape at the weight would close the wizard of a bundle that
  // still loads, too.
  if (isWindowOpen('qtyModal') || window.bundleChoiceUnderWay?.()) return;
  linesToWeigh = linesToWeigh.filter((line) => cart.includes(line));
  const line = linesToWeigh.shift();
  if (line) focusWeightRowAndAskWeight(cart.indexOf(line), true);
}
