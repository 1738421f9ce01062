/**
 * While the payment window is open, typed digits are the amount received. A scan fired into it would become an
 * absurd amount that its closing Enter pays: such a burst is recognised, taken back and swallowed to its end.
 */
import { find, isVisible } from '../../lib/dom.ts';
import { takesText } from '../../lib/focus.ts';
import { isCharacter, numberKey, take } from '../../lib/keys.ts';
import { isOpen, openWindows } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';

/** Two keys closer than this belong to one fast run. */
const _PAY_SCAN_GAP_MS = 50;
/** The amount to go back to is the one before a pause this long. */
const _PAY_QUIET_MS = 400;
const _PAY_SCAN_MIN_RUN = 5;
/** No receipt is paid with ten million and more; barcodes have 8 digits or 13. */
const _PAY_MAX_INT_DIGITS = 7;
const _PAY_SCAN_ENTER_MS = 80;
/** After a key that no amount takes, an Enter is a slow scanner's too. */
const STRAY_ENTER_MS = 400;
const BLOCK_MS = 800;
const TOAST_EVERY_MS = 1500;

interface Snapshot {
  value: string;
  cardManual: boolean;
  cashManual: boolean;
  input: string;
}

let _payKeyLastTs = Number.NEGATIVE_INFINITY;
let _payKeyRun = 0;
/** The latest key was no part of an amount: a letter, or a digit while no amount is shown. */
let _payKeyStray = false;
let _payQuiet: Snapshot | null = null;
let _payScanBlockUntil = 0;
let _payScanToastTs = 0;

/** Called at every opening of the window: nothing carries over from one receipt to the next. */
export function resetPaymentScanGuard(): void {
  _payKeyLastTs = Number.NEGATIVE_INFINITY;
  _payKeyRun = 0;
  _payQuiet = null;
  _payScanBlockUntil = 0;
}

/** True when the key was taken. */
export function _handlePaymentModalKeydown(event: KeyboardEvent): boolean {
  if (!isOpen('paymentModal') || !window.paymentNumpadPress) return false;
  // Keys belong to the upper window, or to a field that the cashier edits.
  if (openWindows().length > 1) return false;
  const focused = document.activeElement;
  if (takesText(focused) && focused?.closest('.modal-overlay.show')) return false;

  if (event.key === 'Enter') return isScannersEnter(event);
  const key = numberKey(event);
  const isAmount = /^([0-9.,]|Backspace)$/.test(key);
  if (!isAmount && !isCharacter(event)) return false;
  // A product added now would not change the sum that the window shows, so even letters end here.
  take(event);
  const field = _payTarget();
  if (field) typed(key, field, isAmount && isVisible(field));
  return true;
}

function typed(key: string, field: HTMLInputElement, isAmount: boolean): void {
  const now = performance.now();
  if (now < _payScanBlockUntil) {
    _payKeyLastTs = now;
    _payScanBlockUntil = now + BLOCK_MS;
    return;
  }
  if (key === 'Backspace') {
    resetPaymentScanGuard();
    if (isAmount) window.paymentNumpadPress?.('backspace');
    return;
  }
  if (!_payQuiet || _payQuiet.input !== activeInput() || now - _payKeyLastTs >= _PAY_QUIET_MS) {
    _payQuiet = {
      value: field.value,
      cardManual: Boolean(window._mixedCardManual),
      cashManual: Boolean(window._mixedCashManual),
      input: activeInput(),
    };
  }
  _payKeyRun = now - _payKeyLastTs < _PAY_SCAN_GAP_MS ? _payKeyRun + 1 : 1;
  _payKeyLastTs = now;
  _payKeyStray = !isAmount;
  const isFast = _payKeyRun >= _PAY_SCAN_MIN_RUN;
  if (isAmount && !isFast) window.paymentNumpadPress?.(key === ',' ? '.' : key);
  if (isFast || (isAmount && isAbsurd(field.value))) _payRestoreQuiet(field, now);
}

/** Slow scanners type no faster than a hand: there the length tells. */
function isAbsurd(amount: string): boolean {
  const [whole = ''] = amount.replace(/\s/g, '').split('.');
  return whole.replace(/^0+/, '').length > _PAY_MAX_INT_DIGITS;
}

/** Nobody presses Enter that soon after a key: it would pay what the customer never gave. */
function isScannersEnter(event: KeyboardEvent): boolean {
  const now = performance.now();
  if (now < _payScanBlockUntil) {
    take(event);
    return true;
  }
  if (now - _payKeyLastTs >= (_payKeyStray ? STRAY_ENTER_MS : _PAY_SCAN_ENTER_MS)) return false;
  take(event);
  const field = _payTarget();
  if (field) _payRestoreQuiet(field, now);
  return true;
}

function activeInput(): string {
  return window.currentPaymentInput ?? 'received';
}

function _payTarget(): HTMLInputElement | null {
  const input = activeInput();
  const id = input === 'mixedCash' || input === 'mixedCard' ? `${input}Input` : 'receivedInput';
  return find<HTMLInputElement>(id);
}

/** Back to the amount before the burst, and deaf until the scanner has finished. */
function _payRestoreQuiet(field: HTMLInputElement, now: number): void {
  _payScanBlockUntil = now + BLOCK_MS;
  _payKeyRun = 0;
  if (isVisible(field) && _payQuiet?.input === activeInput()) {
    field.value = _payQuiet.value;
    // The scan's first digits had marked the field as typed by hand.
    window._mixedCardManual = _payQuiet.cardManual;
    window._mixedCashManual = _payQuiet.cashManual;
    if (_payQuiet.input === 'received') window.updatePaymentDisplay?.();
    else {
      window._mixedRefill?.();
      window.calculateMixedRemaining?.();
    }
  }
  _payScanToast();
}

function _payScanToast(): void {
  const now = Date.now();
  if (now - _payScanToastTs < TOAST_EVERY_MS) return;
  _payScanToastTs = now;
  showToast(
    'Похоже, отсканирован штрихкод — сумма «Получено» вернулась к прежней. Чтобы добавить товар, закройте окно оплаты',
    'warning',
  );
}
