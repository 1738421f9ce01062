/**
 * Parks the open receipt. The cashier can scan the next customer's goods before the server answers. So the
 * answer removes only the goods that were in the cart when the cashier pressed "Отложить чек".
 */
import { isTillOffline } from '../../lib/context.ts';
import { parkingLossText } from '../../lib/parking-loss.ts';
import { showReason } from '../../lib/show-reason.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { forgetLastSale, removeFromCart, renderCart, showReceiptTotalToCustomer } from '../pos-cart/index.ts';
import { posFlag, setOnlineStatus, showToast } from '../pos-core/index.ts';
import { closeOutdatedPayment } from '../pos-payment/index.ts';
import { refuseParkingForCharge, refuseParkingUnansweredSale, saleUnderWay } from '../pos-sale/index.ts';
import { scansUnderWay } from '../pos-search/index.ts';
import { _isLocalShiftMode, replaceClosedShift } from '../pos-shifts/index.ts';
import { _pendingClosePaymentOnCartChange } from './cart-changed.ts';
import { closePendingModal, isParkingFull, setParkingBusy } from './draw-list.ts';
import { loadPendingReceipts } from './load-list.ts';
import { parkedStore } from './page-store.ts';
import {
  _ensureHoldIdentity,
  endParkingAttempt,
  type ParkingAttempt,
  takeBackHoldsOf,
  takeBackParkingAndReloadList,
} from './parking-attempts.ts';
import { parkOnServer, parkOnTill } from './shelf/park.ts';

/**
 * The desktop program waits as long as for a sale, and then parks the receipt on the till. A browser can't
 * store it, so it waits without this limit.
 */
const PARKING_TIMEOUT_MS = 5000;
/** After this time the cashier can press "Отложить чек" again, even if there is still no answer. */
const HOLD_LOCK_MS = 30_000;
const LONG_NOTICE_MS = 5000;
const MIXED_CART_MS = 10_000;

let currentParking: ParkingAttempt | 'starting' | null = null;
let latestParking = Promise.resolve();

export const isHolding = () =>
  currentParking === 'starting' || (currentParking !== null && !currentParking.isEnded);

/** True while the cart contains both goods that are being parked and goods that were added later. */
export function hasParkedAndNewGoods(): boolean {
  if (currentParking === null || currentParking === 'starting' || currentParking.isEnded) return false;
  const { lines } = currentParking;
  const hasNew = cart.some((line) => line.quantity > (lines.get(line) ?? 0));
  return hasNew && cart.some((line) => lines.has(line));
}

/**
 * If the receipt is already being parked, the caller waits for that result. For example, the cashier can
 * press "Отложить и выйти" while the first parking is still running.
 */
export function holdCurrentReceipt(): Promise<void> {
  if (!isHolding()) latestParking = startParking();
  return latestParking;
}

async function startParking(): Promise<void> {
  if (saleUnderWay() || refuseParkingForCharge() || refuseParkingUnansweredSale()) return;
  // Goods or a loyalty card that were scanned a moment ago still belong to this customer, so wait for them.
  const scans = scansUnderWay();
  if (scans) {
    currentParking = 'starting';
    await scans;
    // A scanned bundle joins the receipt only after the cashier has chosen its parts. Then the till may ask
    // for the parts of the next bundle, and for weights.
    while (window.bundleChoiceUnderWay?.()) {
      await window.bundleChoiceUnderWay();
      await scansUnderWay();
    }
    currentParking = null;
    // If the receipt were parked now, goods without a weight would stay in it as a whole kilogram, and goods
    // without a price would get into the next customer's receipt.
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
    // The parking has failed or has no answer, so the cart still contains the goods of both customers. If the
    // payment window stayed open, an impatient Enter would sell them together.
    if (hasParkedAndNewGoods()) {
      closeOutdatedPayment();
      showToast('Товары прошлого чека ещё в корзине — проверьте её перед оплатой', 'warning', MIXED_CART_MS);
    }
    currentParking = null;
    setParkingBusy(false);
  };
  const timer = setTimeout(unlock, HOLD_LOCK_MS);
  currentParking = attempt;
  // Remove the last sale's change, which may still be shown above goods that were scanned early. Otherwise it
  // would still be there when these goods are parked and the receipt is empty.
  forgetLastSale();
  attempt.runningPresses++;
  setParkingBusy(true);
  try {
    await parkAttempt(attempt);
  } finally {
    attempt.runningPresses--;
    clearTimeout(timer);
    unlock();
  }
}

async function parkAttempt(attempt: ParkingAttempt): Promise<void> {
  const clearDiscountsAndMember = noteDiscountsAndMember();
  const loss = parkingLossText();
  // The server doesn't know a local shift, so it would refuse to park the receipt.
  const onTill = isTillOffline() || (parkedStore.host && _isLocalShiftMode());
  const parking = onTill
    ? parkOnTill(parkedStore, attempt)
    : parkOnServer(parkedStore, attempt, parkedStore.host && PARKING_TIMEOUT_MS);
  const { number, chain_id, isHere, isUnanswered, error } = await parking;
  // If a sale is running, wait for its end: the customer may have paid for these goods after all.
  while (saleUnderWay()) await saleUnderWay();
  if (attempt.isTakenBack) return takeBackParkingAndReloadList(attempt);
  if (attempt.isEnded) return;
  // The server may have booked the sale of these goods. If they stayed parked, they could be paid and booked
  // again.
  if (refuseParkingUnansweredSale()) return takeBackHoldsOf(attempt.lines);
  if (!number) {
    showToast(String(error), 'error');
    if (!onTill) replaceClosedShift('Отложите чек ещё раз');
    return;
  }

  endParkingAttempt(attempt);
  takeBackHoldsOf(attempt.lines);
  if (isUnanswered) setOnlineStatus(false);
  // If none of these lines is left in the cart, the open receipt already belongs to another customer, and was
  // not parked.
  if (cart.some((line) => attempt.lines.has(line)))
    window.terminalReceiptParked?.(number, attempt.row.client_token, chain_id);
  _pendingDropHeld(attempt);
  clearDiscountsAndMember();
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

/**
 * Notes the discounts, the loyalty card and the link to an earlier parked receipt. The returned function
 * removes them, but keeps what the next customer has got meanwhile.
 */
function noteDiscountsAndMember(): () => void {
  const [percent, products] = [cartDiscountPercent, { ...itemDiscounts }];
  const [member, link] = [window.loyaltyMember, window._restoredPendingNumber];
  return () => {
    // If no goods are left, a discount that was given after the press was meant for the parked goods.
    const isEmpty = cart.length === 0;
    if (isEmpty || cartDiscountPercent === percent) cartDiscountPercent = 0;
    const isNew = ([id, own]: [string, number]) => !isEmpty && products[Number(id)] !== own;
    itemDiscounts = Object.fromEntries(Object.entries(itemDiscounts).filter(isNew));
    if (member && window.loyaltyMember?.id === member.id) window.loyaltyDropMember?.();
    if (window._restoredPendingNumber === link) window.resetRestoredPendingLink?.();
  };
}
