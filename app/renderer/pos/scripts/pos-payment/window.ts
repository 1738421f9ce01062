/** The payment window: the way of paying, the amounts, the change. A sale reads them when it starts. */

import type { CartLine, PaymentMethod } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { fieldText } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import {
  addBanknote,
  clearOverlongSum,
  continueOrRestartNumber,
  endNumberEntry,
  endTypedNumber,
  type NumberOrigin,
  numberOriginOf,
  setNumberOrigin,
} from '../../lib/number-origin.ts';
import { showReason } from '../../lib/show-reason.ts';
import { markActive } from '../../lib/small-elements.ts';
import { isWindowOpen, listOpenWindows, setWindowOpen } from '../../lib/windows.ts';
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
  updateShortageWarning,
} from './amounts.ts';
import { hideBankSelect, showBankSelectIfNeeded, showLeftBankDropdownIfNeeded } from './bank-accounts.ts';
import {
  _mixedRefill,
  calculateMixedRemaining,
  clearMixedAmounts,
  fillWithRemainder,
  resetMixedTab,
  setExactMixedAmount,
} from './mixed.ts';
import { setPayButtonEnabled } from './pay-button.ts';

let isWaitingForScans = false;
/** The lines of a receipt whose typed received sum is lost, because the till has closed the window. */
let linesOfLostSum: CartLine[] = [];

/** Opens the window only after the last scans are in the total, because those goods are this customer's. */
export function openPaymentModal(): void {
  if (!isWaitingForScans) openPaymentAfterScans();
}

function openPaymentAfterScans(): void {
  const scans = scansUnderWay();
  if (!isWaitingForScans) setNumberOrigin('receivedInput', null);
  // If the cashier has typed the received sum too early, it went into the search and is lost. Because of the
  // origin `taken`, the till asks for the sum again. Otherwise Enter would pay the exact total.
  const mayBeSum = isWaitingForScans ? /^\d+$/ : /^\d{3,7}$/;
  const isSumLost = cart.some((line) => linesOfLostSum.includes(line));
  if (isSumLost || (!scans && mayBeSum.test(fieldText('searchInput'))))
    setNumberOrigin('receivedInput', 'taken');
  setWaitingForScans(scans !== undefined);
  if (!scans) showPaymentWindow();
  // A scan may have opened another window meanwhile, for example to ask for a weight.
  else scans.then(() => (listOpenWindows().length > 0 ? setWaitingForScans(false) : openPaymentAfterScans()));
}

/** Whether the window is about to open. The cashier thinks that it is already open, and types into it. */
export function isPaymentWaiting(): boolean {
  return isWaitingForScans;
}

function setWaitingForScans(waiting: boolean): void {
  isWaitingForScans = waiting;
  findById('payBtn')?.setAttribute('aria-busy', String(waiting));
}

function showPaymentWindow(): void {
  if (_shiftLockActive || refuseUnpayableCart()) return;
  linesOfLostSum = [];
  forgetLastSale();
  // The notice `paid` asks to check the new customer's receipt. That receipt is being paid now. If the notice
  // stayed, the cashier would think that it is about the customer after this one.
  if (!window.isPaidAgain?.()) endToasts('paid');
  showReceiptTotalToCustomer();
  setTypedText('received', '0');
  resetPaymentScanGuard();
  clearMixedAmounts();
  selectPaymentMethod('cash');
  updateOfdButtonVisibility();
  window.loyaltyOnPaymentOpen?.();
  // From now on typed digits are the amount, not a search.
  dropFocus();
  setWindowOpen('paymentModal');
}

/** Shows a payment that the previous page has begun, with the amounts of that time. */
export function fillResumedPayment(payment: Payment & Pick<Sale, 'total' | 'customer'>): void {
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

/** A running sale keeps its window open. If the window were hidden, the receipt would look unpaid. */
export function refuseDuringSale(): boolean {
  if (!window.saleUnderWay?.()) return false;
  showReason('Идёт оплата — дождитесь её завершения');
  return true;
}

export function closePaymentModal(): void {
  const wasOpen = isWindowOpen('paymentModal');
  if (wasOpen && refuseDuringSale()) return;
  hidePaymentWindow();
  // Closing the window gives the bonuses back, so the customer must see the higher total again.
  if (wasOpen) showReceiptTotalToCustomer();
}

/** Closes the window because the cart has changed. Returns false if it was not open, or if a sale is running. */
export function closeOutdatedPayment(): boolean {
  if (!isWindowOpen('paymentModal') || isProcessingSale) return false;
  const origin = numberOriginOf('receivedInput');
  const isSumLost = origin === 'taken' || (typedAmount('received') > 0 && origin !== 'exact');
  // Remember all lines, because the cashier may delete some of them before the next payment.
  linesOfLostSum = isSumLost ? [...cart] : [];
  closePaymentModal();
  // The list of debtors lies above this window, and would still sell the old receipt.
  window.closeDebtConfirm?.();
  window.closeCustomerSelectModal?.();
  return true;
}

/** Closes the window even during a sale. The amounts and the method stay until it is opened again. */
export function hidePaymentWindow(): void {
  dropFocus();
  endToasts('payment');
  // A serial scanner's code may have arrived in the search meanwhile. The next scan would be added to it.
  if (isWindowOpen('paymentModal')) _clearPosSearchInput();
  setWindowOpen('paymentModal', false);
  window.loyaltyOnPaymentClose?.();
}

/**
 * The parts that each tab shows. The debt tab has no amounts, because nobody hands over money. Its customers
 * are listed in another window.
 */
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
    setPayButtonEnabled(true);
  },
  mixed() {
    selectPaymentInput('mixedCash');
    showBankSelectIfNeeded(true);
    showLeftBankDropdownIfNeeded();
    resetMixedTab();
  },
  debt() {
    hideBankSelect();
    showSum('paymentReceived', 0);
    showSum('paymentChange', 0);
    setShown('paymentWarning', false);
    setPayButtonEnabled(true);
    window.openCustomerSelectModal?.();
  },
};

/**
 * Called after a touch on a field or a failed payment, so that the next digit begins a new amount. If the
 * amount was entered with the banknote buttons, the next banknote is still added.
 */
export function endAmountEntry(): void {
  for (const input of amountInputs) endTypedNumber(`${input}Input`);
}

/**
 * After the notice that the amount is too small, the cashier types the right one without erasing the old one.
 * So a new amount begins: otherwise 200 and then 2000 would make 2 002 000.
 */
export function markShort(): void {
  const field = `${currentPaymentInput}Input`;
  if (!numberOriginOf(field)) setNumberOrigin(field, 'short');
}

/** Chooses the field for typed digits. */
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
  // Banknotes and sums of the till were not typed digit by digit. So "Стереть" removes the whole amount.
  const origin = numberOriginOf(field);
  const isClearedWhole = input === 'received' && key === 'backspace' && /exact|notes|till/.test(origin ?? '');
  const typed = applyNumpadKey(
    continueOrRestartNumber(field, typedText(input), key),
    isClearedWhole ? 'clear' : key,
  );
  const text = clearOverlongSum(typed);
  // Nobody hands over 0. So if a 0 has replaced the received sum, the till asks for the sum again.
  const isSumLost = input === 'received' && key === '0' && typedAmount(input) > 0;
  setTypedText(input, text || '0');
  if (!text || ((isSumLost || origin === 'taken') && !Number(text))) setNumberOrigin(field, 'taken');
  if (input === 'received') {
    updatePaymentDisplay();
    return;
  }
  const isManual = Number(text) > 0 || text.includes('.');
  if (input === 'mixedCash') _mixedCashManual = isManual;
  else _mixedCardManual = isManual;
  if (input === 'mixedCash') _mixedNote = '';
  _mixedExact = null;
  // If the typed amount was too long, it is unknown. Then the other part must not become the whole total.
  if (text) _mixedRefill(input);
  calculateMixedRemaining();
}

/**
 * For the buttons with banknotes. They must lose the focus: otherwise the Enter that should pay would press
 * the button again.
 */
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
  if (refuseDuringSale()) return;
  if (paymentMethod === 'mixed') setExactMixedAmount();
  else setReceivedAmount(getCartTotal(), 'exact');
}

/** Called when bonuses have changed the total. The exact amount changes with it. */
export function renewExactAmount(): void {
  if (numberOriginOf('receivedInput') === 'exact')
    setTypedText('received', String(Math.round(getCartTotal())));
  if (_mixedExact) fillWithRemainder(_mixedExact);
}

/**
 * Call this when the total has changed because the server has refused the sale. If the cashier had typed no
 * received sum, the customer has handed over `amount` for the old total. Without this, the till would put in
 * the new total by itself, and the next Enter would record it as received.
 */
export function keepReceivedAmount(amount: number): void {
  const origin = numberOriginOf('receivedInput');
  if (origin === 'exact') setReceivedAmount(amount, 'notes');
  else if (typedAmount('received') === 0) setReceivedAmount(amount, 'till');
  // The cashier has typed it for the old total. So "Стереть" should remove all of it.
  else if (origin !== 'notes') setNumberOrigin('receivedInput');
}

function setReceivedAmount(amount: number, origin: NumberOrigin | null): void {
  setTypedText('received', String(Math.round(amount)));
  setNumberOrigin('receivedInput', origin);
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
  updateShortageWarning(isShort, received);
  setPayButtonEnabled(!isShort, 'Сумма недостаточна для оплаты покупки');
}

/**
 * For shops that send only cashless sales to the fiscal operator. There, a customer who pays in cash can
 * still ask for a fiscal receipt.
 */
export function updateOfdButtonVisibility(): void {
  setShown('btnPayWithOfd', isOfdEnabled() && shopRules().ofd_fiscal_mode === 'card');
}
