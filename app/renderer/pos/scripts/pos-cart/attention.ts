import { pause } from '../../../lib/pause.ts';
import type { CartLine } from '../../globals.ts';
import { isOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { askedLine, openQtyModalForItem } from '../pos-quantity/index.ts';
import { renderCart } from './draw.ts';
import { scrollCartToSelected } from './scroll.ts';
import { showReceiptTotal } from './sums.ts';

/** For each bag that came while another one's weight was asked, the line that it joins: every bag gets its question. */
let unweighed: CartLine[] = [];
const QUESTION_DELAY_MS = 100;

/** For a window that adds several goods at once, and calls `askWaitingWeights` as it closes. */
export function queueWeightQuestion(line: CartLine, existing: boolean): void {
  unweighed.push(line);
  if (!existing) line.unweighed = true;
}

/** A window that closes lets the questions go on that it has held up. The payment waits for them. */
export function askWaitingWeights(): void {
  if (unweighed.length > 0) window.awaitBeforePayment?.(pause(QUESTION_DELAY_MS).then(onQtyModalClosed));
}

/** Selects the line of a weighed product and asks its weight, after the one that is being asked. */
export function focusWeightRowAndAskWeight(index: number, existing = false): void {
  const line = cart[index];
  if (!line) return;
  // "КОЛИЧЕСТВО" was quicker, and has this line by now.
  const isAsked = !existing && askedLine() === line;
  if (isOpen('qtyModal') && !isAsked) {
    queueWeightQuestion(line, existing);
    // Else nothing is to be seen of the bag, and she would scan it again.
    if (existing) showToast(`Потом введите: ${line.name}`, 'info');
    return;
  }
  if (!existing) line.unweighed = true;
  openQtyModalForItem(null, index, true);
  scrollCartToSelected();
}

/** "Отмена" at its weight: the bag has never come, and the first of its kind takes its line along. */
export function refuseBag(line: CartLine): void {
  // Another one of it may still get a weight.
  if (unweighed.includes(line)) return;
  showToast(`Не добавлено: ${line.name}`, 'warning');
  // Who presses "УДАЛИТЬ" to be sure must not delete what was weighed before.
  const selected = cart[selectedIndex] === line ? undefined : cart[selectedIndex];
  if (line.unweighed) {
    window.logCancelledItem?.(line, 'Вес не введён').catch(() => undefined);
    cart = cart.filter((one) => one !== line);
  }
  selectedIndex = selected ? cart.indexOf(selected) : -1;
  renderCart();
  showReceiptTotal();
}

/** The next question, however the last one ended. Lines that are gone meanwhile need none. */
export function onQtyModalClosed(): void {
  // Whatever takes goods stands below the question. Escape at the weight would close the wizard of a bundle that
  // still loads, too.
  if (isOpen('qtyModal') || window.bundleChoiceUnderWay?.()) return;
  unweighed = unweighed.filter((line) => cart.includes(line));
  const line = unweighed.shift();
  if (line) focusWeightRowAndAskWeight(cart.indexOf(line), true);
}
