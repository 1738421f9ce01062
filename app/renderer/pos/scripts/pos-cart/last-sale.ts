/**
 * What the customer before handed over for a receipt or a debt, and gets back. The cashier counts the change out after the
 * receipt is gone. Whatever moves money next ends it (`forgetLastSale`), at the press: a late answer may meet another
 * customer's change.
 */
import { tengeNodes } from '../../lib/amounts.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { formatNumber } from '../../lib/format.ts';
import { endToasts } from '../pos-core/index.ts';

/** A product that comes so soon was on its way before she could read the change. */
const ON_ITS_WAY_MS = 2000;

let changeDue = 0;
let shownAt = 0;
/** Who repays a debt still stands here, whatever is scanned; who has bought gives way to the next customer. */
let isOfSale = false;
/** Goods of the next customer came before the change was shown: they must not wipe it. */
let isAhead = false;
/** So many of them are still on their way into the receipt. */
let coming = 0;

/** `scannedAhead` comes with a sale alone. */
export function showLastSale(received: number, change: number, scannedAhead?: number): void {
  forgetLastSale();
  // What to hand out for a refund before would be taken for this one's.
  endToasts('refund');
  coming = scannedAhead ?? 0;
  const hasNext = coming > 0 || cart.length > 0;
  // Without change to hand out these sums would only be read as those of the next receipt.
  if (hasNext && change <= 0) return;
  setText('receivedAmount', formatNumber(received));
  setText('changeAmount', formatNumber(change));
  changeDue = change;
  isOfSale = scannedAhead !== undefined;
  isAhead = hasNext;
  changeJustShown();
  drawChange();
}

/** Also after the browser's print dialog, which has covered it. */
export function changeJustShown(): void {
  shownAt = performance.now();
}

/** Before each product. The first one that the cashier takes after the sale tells that the change is paid out. */
export function serveNextCustomer(): void {
  if (changeDue > 0 && (coming > 0 || performance.now() - shownAt < ON_ITS_WAY_MS)) {
    coming = Math.max(0, coming - 1);
    isAhead = true;
    // Who scans on has not looked yet.
    changeJustShown();
  } else if (cart.length === 0 || isAhead) forgetLastSale();
}

export function forgetLastSale(): void {
  setText('receivedAmount', '0');
  setText('changeAmount', '0');
  changeDue = 0;
  coming = 0;
  isAhead = false;
  drawChange();
}

/** Large, in place of the total of an empty receipt, or above that of goods scanned ahead. */
export function drawChange(): void {
  if (cart.length > 0 && !isAhead) changeDue = 0;
  setShown('changeDue', changeDue > 0);
  if (changeDue <= 0) return;
  const isAbove = cart.length > 0;
  // Told by a class: styles that looked into the receipt themselves would restyle the page at every key.
  find('changeDue')?.classList.toggle('ahead', isAbove);
  setText('changeDueWhose', isAbove && isOfSale ? 'СДАЧА ПРОШЛОМУ ПОКУПАТЕЛЮ' : 'СДАЧА');
  const sum = find('changeDueAmount');
  sum?.replaceChildren(...tengeNodes(changeDue));
  sum?.classList.toggle('long', changeDue >= 1_000_000);
}
