/**
 * What the customer before handed over for a receipt or a debt, and gets back. The cashier counts the change out after the
 * receipt is gone. Whatever moves money next ends it (`forgetLastSale`), at the press: a late answer may meet another
 * customer's change.
 */
import { tengeNodes } from '../../lib/amounts.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { formatNumber } from '../../lib/format.ts';
import { endToasts } from '../pos-core/index.ts';

/** A product that comes so soon was on its way before she could read the change. */
const UNSEEN_CHANGE_MS = 2000;

let changeDue = 0;
let changeShownAt = 0;
/** Who repays a debt still stands here, whatever is scanned; who has bought gives way to the next customer. */
let isChangeOfSale = false;
/** Goods of the next customer came before the change was shown: they must not wipe it. */
let hasNextGoods = false;
/** So many of them are still on their way into the receipt. */
let comingScans = 0;

/** `scannedAhead` comes with a sale alone. */
export function showLastSale(received: number, change: number, scannedAhead?: number): void {
  forgetLastSale();
  // What to hand out for a refund before would be taken for this one's.
  endToasts('refund');
  comingScans = scannedAhead ?? 0;
  const hasNext = comingScans > 0 || cart.length > 0;
  // Without change to hand out these sums would only be read as those of the next receipt.
  if (hasNext && change <= 0) return;
  setText('receivedAmount', formatNumber(received));
  setText('changeAmount', formatNumber(change));
  changeDue = change;
  isChangeOfSale = scannedAhead !== undefined;
  hasNextGoods = hasNext;
  noteChangeShown();
  drawChangeDue();
}

/** Also after the browser's print dialog, which has covered it. */
export function noteChangeShown(): void {
  changeShownAt = performance.now();
}

/** Before each product. The first one that the cashier takes after the sale tells that the change is paid out. */
export function forgetLastSaleIfSeen(): void {
  if (changeDue > 0 && (comingScans > 0 || performance.now() - changeShownAt < UNSEEN_CHANGE_MS)) {
    comingScans = Math.max(0, comingScans - 1);
    hasNextGoods = true;
    // Who scans on has not looked yet.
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

/** Large, in place of the total of an empty receipt, or above that of goods scanned ahead. */
export function drawChangeDue(): void {
  if (cart.length > 0 && !hasNextGoods) changeDue = 0;
  setShown('changeDue', changeDue > 0);
  if (changeDue <= 0) return;
  const isAboveTotal = cart.length > 0;
  // Told by a class: styles that looked into the receipt themselves would restyle the page at every key.
  findById('changeDue')?.classList.toggle('ahead', isAboveTotal);
  setText('changeDueWhose', isAboveTotal && isChangeOfSale ? 'СДАЧА ПРОШЛОМУ ПОКУПАТЕЛЮ' : 'СДАЧА');
  const sum = findById('changeDueAmount');
  sum?.replaceChildren(...tengeNodes(changeDue));
  sum?.classList.toggle('long', changeDue >= 1_000_000);
}
