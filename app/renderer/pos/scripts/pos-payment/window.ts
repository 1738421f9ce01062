/** The payment window: how the receipt is paid, and what change there is. The sale reads it when it starts. */

import type { PaymentMethod } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { fieldText } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { continued, markLeft, markOwn, type Own, ownOf, sumInReach, withNote } from '../../lib/own-number.ts';
import { markActive } from '../../lib/parts.ts';
import { sayWhy } from '../../lib/say-why.ts';
import { isOpen, openWindows, showWindow } from '../../lib/windows.ts';
import {
  forgetLastSale,
  getCartTotal,
  isOfdEnabled,
  refuseUnpayable,
  showReceiptTotal,
} from '../pos-cart/index.ts';
import { endToasts } from '../pos-core/index.ts';
import { resetPaymentScanGuard } from '../pos-keys/index.ts';
import type { Payment, Sale } from '../pos-sale/records.ts';
import { _clearPosSearchInput, scansUnderWay } from '../pos-search/index.ts';
import {
  drawFields,
  inputs,
  setTyped,
  showSum,
  typedAmount,
  typedText,
  typeKey,
  warnOfShortage,
} from './amounts.ts';
import { hideBankSelect, showBankSelectIfNeeded, showLeftBankDropdownIfNeeded } from './bank-accounts.ts';
import {
  _mixedRefill,
  calculateMixedRemaining,
  emptyMixed,
  fillWithRest,
  setExactMixed,
  startMixed,
} from './mixed.ts';
import { enablePay } from './pay-button.ts';

let isWaiting = false;

/** Goods scanned a moment before belong to this customer: the window opens with their lines in its total. */
export function openPaymentModal(): void {
  if (!isWaiting) openAfterScans();
}

function openAfterScans(): void {
  const scans = scansUnderWay();
  if (!isWaiting) markOwn('receivedInput', null);
  // A sum that she has typed too early is lost, and Enter would pay as if it had never been there.
  const mayBeSum = isWaiting ? /^\d+$/ : /^\d{3,7}$/;
  if (!scans && mayBeSum.test(fieldText('searchInput'))) markOwn('receivedInput', 'taken');
  showWaiting(scans !== undefined);
  if (!scans) openWithReceipt();
  // A scan may have asked something first, such as a weight.
  else scans.then(() => (openWindows().length > 0 ? showWaiting(false) : openAfterScans()));
}

/** For whatever a hand types now: she believes the window open. */
export function isPaymentWaiting(): boolean {
  return isWaiting;
}

function showWaiting(waiting: boolean): void {
  isWaiting = waiting;
  find('payBtn')?.setAttribute('aria-busy', String(waiting));
}

function openWithReceipt(): void {
  if (_shiftLockActive || refuseUnpayable()) return;
  forgetLastSale();
  // Over the next customer's payment it would speak of the one after him.
  if (!window.isPaidAgain?.()) endToasts('paid');
  window.cdShowCartTotal?.(getCartTotal());
  setTyped('received', '0');
  resetPaymentScanGuard();
  emptyMixed();
  selectPaymentMethod('cash');
  updateOfdButtonVisibility();
  window.loyaltyOnPaymentOpen?.();
  // Typed digits are the amount from now on, not a search.
  dropFocus();
  showWindow('paymentModal');
}

/** The window as it stood when this payment was made, for a sale that another page began. */
export function showFixedPayment(payment: Payment & Pick<Sale, 'total' | 'customer'>): void {
  const { payment_method: method, total, received, card_amount, change } = payment;
  showTab(method);
  setText('paymentDebtor', payment.customer?.name ?? '');
  setTyped('received', String(received));
  setTyped('mixedCash', String(received));
  setTyped('mixedCard', String(card_amount));
  drawFields();
  showSum('paymentTotal', total);
  showSum('paymentReceived', received + card_amount);
  showSum('paymentChange', change);
  dropFocus();
}

/** Behind a hidden window a sale would run unseen, and its receipt would look as if nobody had paid. */
export function paymentStays(): boolean {
  if (!window.saleUnderWay?.()) return false;
  sayWhy('Идёт оплата — дождитесь её завершения');
  return true;
}

export function closePaymentModal(): void {
  const wasOpen = isOpen('paymentModal');
  if (wasOpen && paymentStays()) return;
  closePaidWindow();
  // Bonuses are given back with the window, and the customer still saw his sum without them.
  if (wasOpen) showReceiptTotal();
}

/** The sale's own way out. The amounts and the method stay until the next opening. */
export function closePaidWindow(): void {
  dropFocus();
  endToasts('payment');
  // A serial scanner's code that came meanwhile waits in the search, where the next scan would join it.
  if (isOpen('paymentModal')) _clearPosSearchInput();
  showWindow('paymentModal', false);
  window.loyaltyOnPaymentClose?.();
}

/** What each tab shows. The customers of the debt tab have a window of their own, and nobody hands money over. */
const parts: Record<PaymentMethod, string[]> = {
  cash: ['cashInputGroup', 'paymentQuickAmounts', 'paymentNumpad', 'paymentBody'],
  card: [],
  mixed: ['mixedInputGroup', 'paymentNumpad', 'paymentBody'],
  debt: ['debtorGroup'],
};
const allParts = new Set(Object.values(parts).flat());

export function selectPaymentMethod(method: PaymentMethod): void {
  paymentMethod = method;
  endToasts('payment');
  showTab(method);
  start[method]();
  window._loyRefreshPayment?.();
}

function showTab(method: PaymentMethod): void {
  markActive('.payment-tabs .tab, .payment-method-btn', (button) => button.dataset.method === method);
  for (const id of allParts) setShown(id, parts[method].includes(id));
  for (const id of ['paymentReceivedRow', 'paymentChangeRow', 'exactAmountBtn']) {
    setShown(id, parts[method].includes('paymentBody'));
  }
}

const start: Record<PaymentMethod, () => void> = {
  cash() {
    selectPaymentInput('received');
    markLeft('receivedInput');
    hideBankSelect();
    updatePaymentDisplay();
  },
  card() {
    showBankSelectIfNeeded();
    setShown('paymentWarning', false);
    enablePay(true);
  },
  mixed() {
    selectPaymentInput('mixedCash');
    showBankSelectIfNeeded(true);
    showLeftBankDropdownIfNeeded();
    startMixed();
  },
  debt() {
    hideBankSelect();
    showSum('paymentReceived', 0);
    showSum('paymentChange', 0);
    setShown('paymentWarning', false);
    enablePay(true);
    window.openCustomerSelectModal?.();
  },
};

/** After a touch on a field or a try that has failed, the next digit begins a new sum. Notes still add up. */
export function leaveAmounts(): void {
  const fields = inputs.map((input) => `${input}Input`);
  for (const field of fields) if ([null, 'short'].includes(ownOf(field))) markOwn(field);
}

/** Told that it is too little, she types the right sum and erases nothing: 200, then 2000, was 2 002 000. */
export function markShort(): void {
  const field = `${currentPaymentInput}Input`;
  if (!ownOf(field)) markOwn(field, 'short');
}

/** The field that typed digits go into. */
export function selectPaymentInput(input: typeof currentPaymentInput): void {
  leaveAmounts();
  currentPaymentInput = input;
  const active = find(`${input}Input`);
  for (const field of document.querySelectorAll('#paymentModal .amount-field')) {
    field.classList.toggle('active-input', field === active);
  }
  markActive('.mixed-half', (half) => half.contains(active));
}

export function paymentNumpadPress(key: string): void {
  const input = currentPaymentInput;
  const field = `${input}Input`;
  if (!find(field)) return;
  // Notes and an exact sum go as they have come: whole.
  const own = ownOf(field);
  const goesWhole = input === 'received' && key === 'backspace' && /exact|notes/.test(own ?? '');
  const typed = typeKey(continued(field, typedText(input), key), goesWhole ? 'clear' : key);
  const text = sumInReach(typed);
  setTyped(input, text || '0');
  if (!text || (own === 'taken' && !Number(text))) markOwn(field, 'taken');
  if (input === 'received') {
    updatePaymentDisplay();
    return;
  }
  const isManual = Number(text) > 0 || text.includes('.');
  if (input === 'mixedCash') _mixedCashManual = isManual;
  else _mixedCardManual = isManual;
  if (input === 'mixedCash') _mixedNote = '';
  _mixedExact = null;
  // Of a sum that was too long nothing is known, and the other way of paying must not take it all.
  if (text) _mixedRefill(input);
  calculateMixedRemaining();
}

/** Buttons drop the focus, or the Enter that pays would press them again. */
export function setPaymentQuickAmount(amount: number): void {
  dropFocus();
  setReceived(withNote('receivedInput', typedAmount('received'), amount), 'notes');
}

export function clearPaymentAmount(): void {
  dropFocus();
  setReceived(0, ownOf('receivedInput') === 'taken' ? 'taken' : null);
}

export function setExactAmount(): void {
  dropFocus();
  if (paymentStays()) return;
  if (paymentMethod === 'mixed') setExactMixed();
  else setReceived(getCartTotal(), 'exact');
}

/** She has changed the total in this window, and the customer hands over what is due by now. */
export function renewExactAmount(): void {
  if (ownOf('receivedInput') === 'exact') setTyped('received', String(Math.round(getCartTotal())));
  if (_mixedExact) fillWithRest(_mixedExact);
}

function setReceived(amount: number, own: Own | null): void {
  setTyped('received', String(Math.round(amount)));
  markOwn('receivedInput', own);
  updatePaymentDisplay();
}

export function updatePaymentDisplay(): void {
  const total = getCartTotal();
  const received = typedAmount('received');
  drawFields();
  showSum('paymentTotal', total);
  showSum('paymentReceived', received);
  showSum('paymentChange', Math.max(0, received - total));
  const short = paymentMethod === 'cash' && received < total;
  warnOfShortage(short, received);
  enablePay(!short, 'Сумма недостаточна для оплаты покупки');
}

/** Where only cashless sales go to the fiscal operator, a customer who pays cash may still ask for it. */
export function updateOfdButtonVisibility(): void {
  setShown('btnPayWithOfd', isOfdEnabled() && shopRules().ofd_fiscal_mode === 'card');
}
