/** "Отложить чек". The cashier scans on while the shop is asked, so its answer takes only what was there at the press. */
import { isTillOffline } from '../../lib/context.ts';
import { parkingLoss } from '../../lib/parking-loss.ts';
import { showReason } from '../../lib/show-reason.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { forgetLastSale, removeFromCart, renderCart, showReceiptTotalToCustomer } from '../pos-cart/index.ts';
import { posFlag, setOnlineStatus, showToast } from '../pos-core/index.ts';
import { refuseParkingForCharge, refuseParkingUnansweredSale, saleUnderWay } from '../pos-sale/index.ts';
import { scansUnderWay } from '../pos-search/index.ts';
import { _isLocalShiftMode, replaceClosedShift } from '../pos-shifts/index.ts';
import { _pendingClosePaymentOnCartChange } from './cart-changed.ts';
import { closePendingModal, isParkingFull, showParkingBusy } from './draw-list.ts';
import { loadPendingReceipts } from './load-list.ts';
import { parkedStore } from './page-store.ts';
import {
  _ensureHoldIdentity,
  endParkingAttempt,
  type ParkingAttempt,
  takeBackHoldsOf,
  withdrawParking,
} from './parking-attempts.ts';
import { parkOnServer, parkOnTill } from './shelf/park.ts';

/** As long as a sale waits: then the program has a place of its own for the receipt. A browser has none. */
const PARKING_TIMEOUT_MS = 5000;
/** After so long the key may be pressed again. */
const HOLD_LOCK_MS = 30_000;
const LONG_NOTICE_MS = 5000;

let currentParking: ParkingAttempt | 'starting' | null = null;
let latestParking = Promise.resolve();

export const isHolding = () =>
  currentParking === 'starting' || (currentParking !== null && !currentParking.isEnded);

/** True while the cart has goods that are being parked, and goods that were added after the press. */
export function hasParkedAndNewGoods(): boolean {
  if (currentParking === null || currentParking === 'starting' || currentParking.isEnded) return false;
  const { lines } = currentParking;
  const hasNew = cart.some((line) => line.quantity > (lines.get(line) ?? 0));
  return hasNew && cart.some((line) => lines.has(line));
}

/** Who presses "Отложить и выйти" while it is under way waits for the same end. */
export function holdCurrentReceipt(): Promise<void> {
  if (!isHolding()) latestParking = startParking();
  return latestParking;
}

async function startParking(): Promise<void> {
  if (saleUnderWay() || refuseParkingForCharge() || refuseParkingUnansweredSale()) return;
  // What was scanned a moment ago, goods or a card, is still this customer's.
  const scans = scansUnderWay();
  if (scans) {
    currentParking = 'starting';
    await scans;
    // A bundle among them is in the receipt only once it is chosen, and then the next one and the weights are asked.
    while (window.bundleChoiceUnderWay?.()) {
      await window.bundleChoiceUnderWay();
      await scansUnderWay();
    }
    currentParking = null;
    // Parked now, it would keep a whole kilogram, and leave what has no price yet to the next customer.
    if (isWindowOpen('qtyModal') || isWindowOpen('universalProductModal')) {
      return showReason('Чек не отложен: введите вес или цену товара и нажмите ещё раз');
    }
  }
  if (cart.length === 0) showToast('Корзина пуста', 'error');
  else if (isParkingFull()) showToast(`Достигнут лимит отложек (${pendingMax})`, 'error');
  else await parkWithLock(_ensureHoldIdentity());
}

async function parkWithLock(attempt: ParkingAttempt): Promise<void> {
  const unlock = () => {
    if (currentParking !== attempt) return;
    // The parking has failed or has no answer. An impatient Enter would now sell the goods of both customers.
    if (hasParkedAndNewGoods()) _pendingClosePaymentOnCartChange('Товары прошлого чека ещё в корзине');
    currentParking = null;
    showParkingBusy(false);
  };
  const timer = setTimeout(unlock, HOLD_LOCK_MS);
  currentParking = attempt;
  // Change above goods that were scanned ahead would fill the screen again.
  forgetLastSale();
  attempt.runningPresses++;
  showParkingBusy(true);
  try {
    await parkAttempt(attempt);
  } finally {
    attempt.runningPresses--;
    clearTimeout(timer);
    unlock();
  }
}

async function parkAttempt(attempt: ParkingAttempt): Promise<void> {
  const clearReceiptTerms = noteReceiptTerms();
  const loss = parkingLoss();
  // The shop does not know a shift of the register's own, and would refuse.
  const onTill = isTillOffline() || (parkedStore.host && _isLocalShiftMode());
  const parking = onTill
    ? parkOnTill(parkedStore, attempt)
    : parkOnServer(parkedStore, attempt, parkedStore.host && PARKING_TIMEOUT_MS);
  const { number, chain_id, isHere, isUnanswered, error } = await parking;
  // Only its end tells whether the customer has paid after all.
  while (saleUnderWay()) await saleUnderWay();
  if (attempt.isTakenBack) return withdrawParking(attempt);
  if (attempt.isEnded) return;
  // The server may have booked the sale of these goods. A parked receipt would be booked again when it is paid.
  if (refuseParkingUnansweredSale()) return takeBackHoldsOf(attempt.lines);
  if (!number) {
    showToast(String(error), 'error');
    if (!onTill) replaceClosedShift('Отложите чек ещё раз');
    return;
  }

  endParkingAttempt(attempt);
  takeBackHoldsOf(attempt.lines);
  if (isUnanswered) setOnlineStatus(false);
  // Once its lines are gone the open receipt is another customer's.
  if (cart.some((line) => attempt.lines.has(line)))
    window.terminalReceiptParked?.(number, attempt.row.client_token, chain_id);
  _pendingDropHeld(attempt);
  clearReceiptTerms();
  renderCart();
  showReceiptTotalToCustomer();
  _pendingClosePaymentOnCartChange();
  const kept = cart.length > 0 ? '. Товары, добавленные позже, остались в корзине' : '';
  const text = `Чек отложен${isHere ? ' локально' : ''}: ${number}${kept}`;
  if (loss) showToast(`${text}. Вернётся без ${loss}`, 'warning', LONG_NOTICE_MS);
  else showToast(text);
  closePendingModal();
  loadPendingReceipts();
}

function _pendingDropHeld({ lines }: ParkingAttempt): void {
  if (!posFlag('pending_cart_guard')) cart = [];
  removeFromCart(lines);
  if (cart.length > 0) parkedStore.track('pos.pending.cart_guard', { action: 'hold', kept: cart.length });
}

/** Discounts, card and link end with the parked receipt; what the next customer has got meanwhile stays. */
function noteReceiptTerms(): () => void {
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
