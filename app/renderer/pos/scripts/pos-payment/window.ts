/** The payment window: how the receipt is paid, and what change there is. The sale reads it when it starts. */

import type { PaymentMethod } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { fieldText } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import {
  addBanknote,
  clearOverlongSum,
  continueOrRestartNumber,
  endNumberEntry,
  type NumberOrigin,
  numberOriginOf,
  setNumberOrigin,
} from '../../lib/number-origin.ts';
import { showReason } from '../../lib/show-reason.ts';
import { markActive } from '../../lib/small-elements.ts';
import { isWindowOpen, listOpenWindows, showWindow } from '../../lib/windows.ts';
import {
  forgetLastSale,
  getCartTotal,
  isOfdEnabled,
  refuseUnpayableCart,
  showReceiptTotalToCustomer,
} from '../pos-cart/index.ts';
import { endToasts } from '../pos-core/index.ts';
import { resetPaymentScanGuard } from '../pos-keys/index.ts';
import type { Payment, Sale } from '../pos-sale/records.ts';
import { _clearPosSearchInput, scansUnderWay } from '../pos-search/index.ts';
import {
  amountInputs,
  applyNumpadKey,
  drawAmountFields,
  setTypedText,
  showSum,
  typedAmount,
  typedText,
  warnOfShortage,
} from './amounts.ts';
import { hideBankSelect, showBankSelectIfNeeded, showLeftBankDropdownIfNeeded } from './bank-accounts.ts';
import {
  _mixedRefill,
  calculateMixedRemaining,
  clearMixedAmounts,
  fillWithRemainder,
  setExactMixedAmount,
  startMixedPayment,
} from './mixed.ts';
import { enablePayButton } from './pay-button.ts';

let isWaitingForScans = false;

/** Goods scanned a moment before belong to this customer: the window opens with their lines in its total. */
export function openPaymentModal(): void {
  if (!isWaitingForScans) openAfterScans();
}

function openAfterScans(): void {
  const scans = scansUnderWay();
  if (!isWaitingForScans) setNumberOrigin('receivedInput', null);
  // A sum that she has typed too early is lost, and Enter would pay as if it had never been there.
  const mayBeSum = isWaitingForScans ? /^\d+$/ : /^\d{3,7}$/;
  if (!scans && mayBeSum.test(fieldText('searchInput'))) setNumberOrigin('receivedInput', 'taken');
  setWaitingForScans(scans !== undefined);
  if (!scans) showPaymentWindow();
  // A scan may have asked something first, such as a weight.
  else scans.then(() => (listOpenWindows().length > 0 ? setWaitingForScans(false) : openAfterScans()));
}

/** For whatever a hand types now: she believes the window open. */
export function isPaymentWaiting(): boolean {
  return isWaitingForScans;
}

function setWaitingForScans(waiting: boolean): void {
  isWaitingForScans = waiting;
  findById('payBtn')?.setAttribute('aria-busy', String(waiting));
}

function showPaymentWindow(): void {
  if (_shiftLockActive || refuseUnpayableCart()) return;
  forgetLastSale();
  // Over the next customer's payment it would speak of the one after him.
  if (!window.isPaidAgain?.()) endToasts('paid');
  window.cdShowCartTotal?.(getCartTotal());
  setTypedText('received', '0');
  resetPaymentScanGuard();
  clearMixedAmounts();
  selectPaymentMethod('cash');
  updateOfdButtonVisibility();
  window.loyaltyOnPaymentOpen?.();
  // Typed digits are the amount from now on, not a search.
  dropFocus();
  showWindow('paymentModal');
}

/** The window as it stood when this payment was made, for a sale that another page began. */
export function showResumedPayment(payment: Payment & Pick<Sale, 'total' | 'customer'>): void {
  const { payment_method: method, total, received, card_amount, change } = payment;
  showPaymentTab(method);
  setText('paymentDebtor', payment.customer?.name ?? '');
  setTypedText('received', String(received));
  setTypedText('mixedCash', String(received));
  setTypedText('mixedCard', String(card_amount));
  drawAmountFields();
  showSum('paymentTotal', total);
  showSum('paymentReceived', received + card_amount);
  showSum('paymentChange', change);
  dropFocus();
}

/** Behind a hidden window a sale would run unseen, and its receipt would look as if nobody had paid. */
export function isPaymentLocked(): boolean {
  if (!window.saleUnderWay?.()) return false;
  showReason('Идёт оплата — дождитесь её завершения');
  return true;
}

export function closePaymentModal(): void {
  const wasOpen = isWindowOpen('paymentModal');
  if (wasOpen && isPaymentLocked()) return;
  hidePaymentWindow();
  // Bonuses are given back with the window, and the customer still saw his sum without them.
  if (wasOpen) showReceiptTotalToCustomer();
}

/** The sale's own way out. The amounts and the method stay until the next opening. */
export function hidePaymentWindow(): void {
  dropFocus();
  endToasts('payment');
  // A serial scanner's code that came meanwhile waits in the search, where the next scan would join it.
  if (isWindowOpen('paymentModal')) _clearPosSearchInput();
  showWindow('paymentModal', false);
  window.loyaltyOnPaymentClose?.();
}

/** What each tab shows. The customers of the debt tab have a window of their own, and nobody hands money over. */
const tabParts: Record<PaymentMethod, string[]> = {
  cash: ['cashInputGroup', 'paymentQuickAmounts', 'paymentNumpad', 'paymentBody'],
  card: [],
  mixed: ['mixedInputGroup', 'paymentNumpad', 'paymentBody'],
  debt: ['debtorGroup'],
};
const allTabParts = new Set(Object.values(tabParts).flat());

export function selectPaymentMethod(method: PaymentMethod): void {
  paymentMethod = method;
  endToasts('payment');
  showPaymentTab(method);
  startTab[method]();
  window._loyRefreshPayment?.();
}

function showPaymentTab(method: PaymentMethod): void {
  markActive('.payment-tabs .tab, .payment-method-btn', (button) => button.dataset.method === method);
  for (const id of allTabParts) setShown(id, tabParts[method].includes(id));
  for (const id of ['paymentReceivedRow', 'paymentChangeRow', 'exactAmountBtn']) {
    setShown(id, tabParts[method].includes('paymentBody'));
  }
}

const startTab: Record<PaymentMethod, () => void> = {
  cash() {
    selectPaymentInput('received');
    endNumberEntry('receivedInput');
    hideBankSelect();
    updatePaymentDisplay();
  },
  card() {
    showBankSelectIfNeeded();
    setShown('paymentWarning', false);
    enablePayButton(true);
  },
  mixed() {
    selectPaymentInput('mixedCash');
    showBankSelectIfNeeded(true);
    showLeftBankDropdownIfNeeded();
    startMixedPayment();
  },
  debt() {
    hideBankSelect();
    showSum('paymentReceived', 0);
    showSum('paymentChange', 0);
    setShown('paymentWarning', false);
    enablePayButton(true);
    window.openCustomerSelectModal?.();
  },
};

/** After a touch on a field or a try that has failed, the next digit begins a new sum. Notes still add up. */
export function endAmountEntry(): void {
  const fields = amountInputs.map((input) => `${input}Input`);
  for (const field of fields) if ([null, 'short'].includes(numberOriginOf(field))) setNumberOrigin(field);
}

/** Told that it is too little, she types the right sum and erases nothing: 200, then 2000, was 2 002 000. */
export function markShort(): void {
  const field = `${currentPaymentInput}Input`;
  if (!numberOriginOf(field)) setNumberOrigin(field, 'short');
}

/** The field that typed digits go into. */
export function selectPaymentInput(input: typeof currentPaymentInput): void {
  endAmountEntry();
  currentPaymentInput = input;
  const active = findById(`${input}Input`);
  for (const field of document.querySelectorAll('#paymentModal .amount-field')) {
    field.classList.toggle('active-input', field === active);
  }
  markActive('.mixed-half', (half) => half.contains(active));
}

export function paymentNumpadPress(key: string): void {
  const input = currentPaymentInput;
  const field = `${input}Input`;
  if (!findById(field)) return;
  // Notes and an exact sum go as they have come: whole.
  const own = numberOriginOf(field);
  const isClearedWhole = input === 'received' && key === 'backspace' && /exact|notes/.test(own ?? '');
  const typed = applyNumpadKey(
    continueOrRestartNumber(field, typedText(input), key),
    isClearedWhole ? 'clear' : key,
  );
  const text = clearOverlongSum(typed);
  setTypedText(input, text || '0');
  if (!text || (own === 'taken' && !Number(text))) setNumberOrigin(field, 'taken');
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
  setReceivedAmount(addBanknote('receivedInput', typedAmount('received'), amount), 'notes');
}

export function clearPaymentAmount(): void {
  dropFocus();
  setReceivedAmount(0, numberOriginOf('receivedInput') === 'taken' ? 'taken' : null);
}

export function setExactAmount(): void {
  dropFocus();
  if (isPaymentLocked()) return;
  if (paymentMethod === 'mixed') setExactMixedAmount();
  else setReceivedAmount(getCartTotal(), 'exact');
}

/** She has changed the total in this window, and the customer hands over what is due by now. */
export function renewExactAmount(): void {
  if (numberOriginOf('receivedInput') === 'exact')
    setTypedText('received', String(Math.round(getCartTotal())));
  if (_mixedExact) fillWithRemainder(_mixedExact);
}

function setReceivedAmount(amount: number, own: NumberOrigin | null): void {
  setTypedText('received', String(Math.round(amount)));
  setNumberOrigin('receivedInput', own);
  updatePaymentDisplay();
}

export function updatePaymentDisplay(): void {
  const total = getCartTotal();
  const received = typedAmount('received');
  drawAmountFields();
  showSum('paymentTotal', total);
  showSum('paymentReceived', received);
  showSum('paymentChange', Math.max(0, received - total));
  const isShort = paymentMethod === 'cash' && received < total;
  warnOfShortage(isShort, received);
  enablePayButton(!isShort, 'Сумма недостаточна для оплаты покупки');
}

/** Where only cashless sales go to the fiscal operator, a customer who pays cash may still ask for it. */
export function updateOfdButtonVisibility(): void {
  setShown('btnPayWithOfd', isOfdEnabled() && shopRules().ofd_fiscal_mode === 'card');
}
