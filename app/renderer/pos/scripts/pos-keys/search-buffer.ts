/**
 * Makes scans into the search field faster. The browser needs as long to show one character as the scanner
 * needs to send the next, so the line would appear late. Therefore characters that come faster than a hand
 * types are only collected. Enter takes them from here. Before anything else happens, they go into the field
 * in one piece.
 * If the cursor leaves the field in the middle of a code, or a window opens, `scanner.ts` gets the part of
 * the code that the field already has.
 */
import { searchField } from '../../lib/fields.ts';
import { HAND_KEY_MS, isCharacterKey, SCANNER_KEY_MS } from '../../lib/keys.ts';
import { withoutSeparators } from '../../lib/mark-code.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { isTyping, KEY_PAUSE_MS, keyRun } from './key-run.ts';
import { markNumberComplete } from './number-keys.ts';
import { _collectScan, _deliverScannedValue } from './scanner.ts';

/** While typing an amount, a cashier may need this long to find the next digit. */
const AMOUNT_PAUSE_MS = 500;
/** Goods that lie in front of a scanner are read again within this time. */
const READ_AGAIN_MS = 1000;

/**
 * True if the last character was typed into the search field. Then `_scannerBuffer` continues the field's
 * text.
 */
let isForSearchField = false;
let typingTimer: ReturnType<typeof setTimeout> | undefined;
let lastDelivered = { code: '', at: 0 };

/** Returns true if only the search field's own listeners may handle this key. */
export function bufferSearchKey(event: KeyboardEvent): boolean {
  if (event.key === 'Shift') return false;
  const field = searchField();
  if (!field || !hasCursor(field)) {
    if (isForSearchField) followCodeAfterFocusLoss(event);
    return false;
  }
  if (_scannerBuffer && !isForSearchField) return false;
  if (event.key === 'Enter' && _scannerBuffer) return true;
  const isQuick = isCharacterKey(event) && keyRun(SCANNER_KEY_MS).text.length > 1;
  const isBuffered = isQuick && field.value !== '' && field.selectionStart === field.value.length;
  if (!isBuffered) typeBufferedText();
  if (isCharacterKey(event)) isForSearchField = true;
  if (!isBuffered) return false;
  _scannerBuffer += event.key;
  // The beginning of a code must not start a search.
  clearTimeout(posSearchTimeout);
  clearTimeout(typingTimer);
  typingTimer = setTimeout(typeBufferedText, 2 * SCANNER_KEY_MS);
  event.preventDefault();
  return true;
}

/** The end of the search field's text, which the field doesn't show yet. */
export function bufferedSearchText(): string {
  return isForSearchField ? _scannerBuffer : '';
}

export function takeBufferedSearchText(): string {
  const text = bufferedSearchText();
  if (text) _scannerBuffer = '';
  return text;
}

export function watchSearchField(): void {
  const field = searchField();
  // Otherwise the browser may restore an old text when it opens the page again.
  if (field) field.autocomplete = 'off';
  field?.addEventListener('beforeinput', bufferInput);
  field?.addEventListener('blur', typeBufferedText);
  document.addEventListener('pointerdown', typeBufferedText, { capture: true });
}

/**
 * The payment window must not open while this is true. A code that is being typed has no line yet. And if the
 * cashier is typing an amount, the window would get only its end: 5 000 instead of 25 000.
 */
export function isCodeBeingTyped(): boolean {
  const pauseMs = window.isPaymentWaiting?.() ? AMOUNT_PAUSE_MS : HAND_KEY_MS;
  return (isForSearchField && isTyping(pauseMs)) || _scannerBuffer !== '';
}

/**
 * Handles a complete code that was not typed, for example from a scanner at the serial port. If another code
 * is being typed into the search field, its beginning first moves to `scanner.ts`: this scan empties the
 * field.
 */
export function posDeliverScannedCode(code: unknown, source = 'external'): void {
  const value = String(code ?? '').trim();
  if (!value) return;
  if (isForSearchField && isTyping()) moveCodeOutOfField(keyRun().text);
  const at = performance.now();
  const isReadAgain = value === lastDelivered.code && at - lastDelivered.at < READ_AGAIN_MS;
  lastDelivered = { code: value, at };
  // Goods in front of the scanner may be read while the cashier types. They must not end the typed number.
  if (!isReadAgain && !isTyping(AMOUNT_PAUSE_MS)) markNumberComplete();
  _deliverScannedValue(value, true, source);
}

/**
 * Some characters come without a key event, such as the separator in a marking code. They must keep their
 * place.
 */
function bufferInput(input: InputEvent): void {
  if (!bufferedSearchText() || input.inputType !== 'insertText') return;
  _scannerBuffer += input.data ?? '';
  input.preventDefault();
}

/** True if typed characters go into the search field. */
function hasCursor(field: HTMLInputElement): boolean {
  return document.activeElement === field && document.hasFocus() && listOpenWindows().length === 0;
}

/**
 * The cursor has left the field before this key. If the key belongs to the same code, the code moves to
 * `scanner.ts`. Otherwise a hand has begun to type something else.
 */
function followCodeAfterFocusLoss(event: KeyboardEvent): void {
  const isEnter = event.key === 'Enter';
  if (!isEnter && !isCharacterKey(event)) return;
  const { text, lastAt } = keyRun();
  const isSameCode = isEnter ? event.timeStamp - lastAt < KEY_PAUSE_MS : text.length > 1;
  if (isSameCode) moveCodeOutOfField(isEnter ? text : text.slice(0, -1));
  else typeBufferedText();
  isForSearchField = false;
}

function moveCodeOutOfField(begun: string): void {
  const field = searchField()!;
  const text = field.value + takeBufferedSearchText();
  isForSearchField = false;
  // The separators of a marking code come without key events, so `begun` doesn't contain them.
  const isWholeText = withoutSeparators(text) === begun;
  field.value = isWholeText ? '' : text.endsWith(begun) ? text.slice(0, -begun.length) : text;
  clearTimeout(posSearchTimeout);
  _collectScan(isWholeText ? text : begun, true);
}

function typeBufferedText(): void {
  const text = takeBufferedSearchText();
  const field = searchField();
  if (!text || !field) return;
  field.value += text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}
