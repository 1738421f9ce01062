/**
 * Shows what the last customer has handed over for a receipt or a debt, and the change. The cashier counts
 * out the change after the receipt has disappeared.
 * Everything that moves money must call `forgetLastSale` as soon as its button is pressed. When the answer
 * comes, the screen may already show another customer's change.
 */
import { tengeNodes } from '../../lib/amounts.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { formatNumber } from '../../lib/format.ts';
import { endToasts } from '../pos-core/index.ts';

/** Goods that are added so soon were scanned before the cashier could read the change. */
const UNSEEN_CHANGE_MS = 2000;

let changeDue = 0;
let changeShownAt = 0;
/**
 * True if the shown change is from a sale. Then new goods belong to the next customer. After a repayment, the
 * same customer is still here.
 */
let isChangeOfSale = false;
/** The next customer's goods were scanned before the change was shown. They must not remove it. */
let hasNextGoods = false;
/** How many of these goods are not in the receipt yet. */
let comingScans = 0;

/** Only a sale passes `scannedAhead`: the number of codes that were scanned before the sale ended. */
export function showLastSale(received: number, change: number, scannedAhead?: number): void {
  forgetLastSale();
  // A notice may still say what to hand out for an earlier refund. The cashier would take it for this change.
  endToasts('refund');
  comingScans = scannedAhead ?? 0;
  const hasNext = comingScans > 0 || cart.length > 0;
  // If there is no change, these sums would only look like sums of the next receipt.
  if (hasNext && change <= 0) return;
  setText('receivedAmount', formatNumber(received));
  setText('changeAmount', formatNumber(change));
  changeDue = change;
  isChangeOfSale = scannedAhead !== undefined;
  hasNextGoods = hasNext;
  noteChangeShown();
  drawChangeDue();
}

/** Call this also after the browser's print dialog, because it has covered the change. */
export function noteChangeShown(): void {
  changeShownAt = performance.now();
}

/**
 * Call this before each product is added. The first product that the cashier scans after reading the change
 * shows that the change was handed out.
 */
export function forgetLastSaleIfSeen(): void {
  if (changeDue > 0 && (comingScans > 0 || performance.now() - changeShownAt < UNSEEN_CHANGE_MS)) {
    comingScans = Math.max(0, comingScans - 1);
    hasNextGoods = true;
    // The cashier is still scanning and has not looked at the change yet.
    noteChangeShown();
  } else if (cart.length === 0 || hasNextGoods) forgetLastSale();
}

export function forgetLastSale(): void {
  setText('receivedAmount', '0');
  setText('changeAmount', '0');
  changeDue = 0;
  comingScans = 0;
  hasNextGoods = false;
  drawChangeDue();
}

/**
 * Shows the change in large digits: instead of the total of an empty receipt, or above the total of goods
 * that were scanned early.
 */
export function drawChangeDue(): void {
  if (cart.length > 0 && !hasNextGoods) changeDue = 0;
  setShown('changeDue', changeDue > 0);
  if (changeDue <= 0) return;
  const isAboveTotal = cart.length > 0;
  // The styles use this class. If they looked into the receipt themselves, every typed key would restyle the
  // page.
  findById('changeDue')?.classList.toggle('ahead', isAboveTotal);
  setText('changeDueWhose', isAboveTotal && isChangeOfSale ? 'СДАЧА ПРОШЛОМУ ПОКУПАТЕЛЮ' : 'СДАЧА');
  const sum = findById('changeDueAmount');
  sum?.replaceChildren(...tengeNodes(changeDue));
  sum?.classList.toggle('long', changeDue >= 1_000_000);
}
