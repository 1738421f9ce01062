/** "Отложить чек". The cashier scans on while the shop is asked, so its answer takes only what was there at the press. */
import { isCutOff } from '../../lib/context.ts';
import { parkingLoss } from '../../lib/parking-loss.ts';
import { sayWhy } from '../../lib/say-why.ts';
import { isOpen } from '../../lib/windows.ts';
import { forgetLastSale, renderCart, showReceiptTotal, takeOut } from '../pos-cart/index.ts';
import { posFlag, setOnlineStatus, showToast } from '../pos-core/index.ts';
import { refusedForUnansweredSale, refusedForUnrecordedCharge, saleUnderWay } from '../pos-sale/index.ts';
import { scansUnderWay } from '../pos-search/index.ts';
import { _isLocalShiftMode, renewShift } from '../pos-shifts/index.ts';
import { _ensureHoldIdentity, type Attempt, endAttempt, takeBackHoldsOf, withdraw } from './attempts.ts';
import { closePendingModal, isFull, showWaiting } from './draw.ts';
import { _pendingClosePaymentOnCartChange } from './late.ts';
import { loadPendingReceipts } from './load.ts';
import { shelf } from './place.ts';
import { park, parkHere } from './shelf/park.ts';

/** As long as a sale waits: then the program has a place of its own for the receipt. A browser has none. */
const ANSWER_MS = 5000;
/** After so long the key may be pressed again. */
const HOLD_LOCK_MS = 30_000;
const LONG_NOTICE_MS = 5000;

let holding: Attempt | 'starting' | null = null;
let latest = Promise.resolve();

export const isHolding = () => holding === 'starting' || (holding !== null && !holding.isOver);

/** True while the cart has goods that are being parked, and goods that were added after the press. */
export function hasHeldAndNewGoods(): boolean {
  if (holding === null || holding === 'starting' || holding.isOver) return false;
  const { lines } = holding;
  const hasNew = cart.some((line) => line.quantity > (lines.get(line) ?? 0));
  return hasNew && cart.some((line) => lines.has(line));
}

/** Who presses "Отложить и выйти" while it is under way waits for the same end. */
export function holdCurrentReceipt(): Promise<void> {
  if (!isHolding()) latest = startHold();
  return latest;
}

async function startHold(): Promise<void> {
  if (saleUnderWay() || refusedForUnrecordedCharge() || refusedForUnansweredSale()) return;
  // What was scanned a moment ago, goods or a card, is still this customer's.
  const scans = scansUnderWay();
  if (scans) {
    holding = 'starting';
    await scans;
    // A bundle among them is in the receipt only once it is chosen, and then the next one and the weights are asked.
    while (window.bundleChoiceUnderWay?.()) {
      await window.bundleChoiceUnderWay();
      await scansUnderWay();
    }
    holding = null;
    // Parked now, it would keep a whole kilogram, and leave what has no price yet to the next customer.
    if (isOpen('qtyModal') || isOpen('universalProductModal')) {
      return sayWhy('Чек не отложен: введите вес или цену товара и нажмите ещё раз');
    }
  }
  if (cart.length === 0) showToast('Корзина пуста', 'error');
  else if (isFull()) showToast(`Достигнут лимит отложек (${pendingMax})`, 'error');
  else await whileHolding(_ensureHoldIdentity());
}

async function whileHolding(attempt: Attempt): Promise<void> {
  const release = () => {
    if (holding !== attempt) return;
    // The parking has failed or has no answer. An impatient Enter would now sell the goods of both customers.
    if (hasHeldAndNewGoods()) _pendingClosePaymentOnCartChange();
    holding = null;
    showWaiting(false);
  };
  const timer = setTimeout(release, HOLD_LOCK_MS);
  holding = attempt;
  // Change above goods that were scanned ahead would fill the screen again.
  forgetLastSale();
  attempt.running++;
  showWaiting(true);
  try {
    await hold(attempt);
  } finally {
    attempt.running--;
    clearTimeout(timer);
    release();
  }
}

async function hold(attempt: Attempt): Promise<void> {
  const endTerms = noteTerms();
  const loss = parkingLoss();
  // The shop does not know a shift of the register's own, and would refuse.
  const onTill = isCutOff() || (shelf.host && _isLocalShiftMode());
  const parking = onTill ? parkHere(shelf, attempt) : park(shelf, attempt, shelf.host && ANSWER_MS);
  const { number, chain_id, isHere, isUnanswered, error } = await parking;
  // Only its end tells whether the customer has paid after all.
  while (saleUnderWay()) await saleUnderWay();
  if (attempt.isTakenBack) return withdraw(attempt);
  if (attempt.isOver) return;
  if (!number) {
    showToast(String(error), 'error');
    if (!onTill) renewShift('Отложите чек ещё раз');
    return;
  }

  endAttempt(attempt);
  takeBackHoldsOf(attempt.lines);
  if (isUnanswered) setOnlineStatus(false);
  // Once its lines are gone the open receipt is another customer's.
  if (cart.some((line) => attempt.lines.has(line)))
    window.terminalReceiptParked?.(number, attempt.row.client_token, chain_id);
  _pendingDropHeld(attempt);
  endTerms();
  renderCart();
  showReceiptTotal();
  _pendingClosePaymentOnCartChange();
  const kept = cart.length > 0 ? '. Товары, добавленные позже, остались в корзине' : '';
  const text = `Чек отложен${isHere ? ' локально' : ''}: ${number}${kept}`;
  if (loss) showToast(`${text}. Вернётся без ${loss}`, 'warning', LONG_NOTICE_MS);
  else showToast(text);
  closePendingModal();
  loadPendingReceipts();
}

function _pendingDropHeld({ lines }: Attempt): void {
  if (!posFlag('pending_cart_guard')) cart = [];
  takeOut(lines);
  if (cart.length > 0) shelf.track('pos.pending.cart_guard', { action: 'hold', kept: cart.length });
}

/** Discounts, card and link end with the parked receipt; what the next customer has got meanwhile stays. */
function noteTerms(): () => void {
  const [percent, products] = [cartDiscountPercent, { ...itemDiscounts }];
  const [member, link] = [window.loyaltyMember, window._restoredPendingNumber];
  return () => {
    // With no goods left, a discount that came after the press was for those that are parked.
    const isEmpty = cart.length === 0;
    if (isEmpty || cartDiscountPercent === percent) cartDiscountPercent = 0;
    const isNew = ([id, own]: [string, number]) => !isEmpty && products[Number(id)] !== own;
    itemDiscounts = Object.fromEntries(Object.entries(itemDiscounts).filter(isNew));
    if (member && window.loyaltyMember?.id === member.id) window.loyaltyDropMember?.();
    if (window._restoredPendingNumber === link) window.resetRestoredPendingLink?.();
  };
}
