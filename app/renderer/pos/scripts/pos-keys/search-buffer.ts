/**
 * A scanner types into the product search, and the browser needs as long to show one character there as the scanner
 * to send the next: the line would wait behind them all. So what comes faster than a hand is only collected. Enter
 * takes it from here, and before anything else happens it goes into the field in one piece. When the cursor leaves in
 * the middle of a code, or a window opens, the trap gets what the field has of it.
 */
import { searchField } from '../../lib/fields.ts';
import { HAND_KEY_MS, isCharacterKey, SCANNER_KEY_MS } from '../../lib/keys.ts';
import { withoutSeparators } from '../../lib/mark-code.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { isTyping, KEY_PAUSE_MS, keyRun } from './key-run.ts';
import { markNumberComplete } from './number-keys.ts';
import { _collectScan, _deliverScannedValue } from './scanner.ts';

/** A cashier may look for the next digit of an amount so long. */
const AMOUNT_PAUSE_MS = 500;
/** Goods that lie before a scanner are read again sooner than this. */
const READ_AGAIN_MS = 1000;

/** The latest character went into the search, and what is collected follows it there. */
let isForSearchField = false;
let typingTimer: ReturnType<typeof setTimeout> | undefined;
let lastDelivered = { code: '', at: 0 };

/** True when the key is left to the field's own listeners. */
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
  // The beginning of a code is no question.
  clearTimeout(posSearchTimeout);
  clearTimeout(typingTimer);
  typingTimer = setTimeout(typeBufferedText, 2 * SCANNER_KEY_MS);
  event.preventDefault();
  return true;
}

/** The end of the search field's text that it does not show yet. */
export function bufferedSearchText(): string {
  return isForSearchField ? _scannerBuffer : '';
}

export function takeBufferedSearchText(): string {
  const text = bufferedSearchText();
  if (text) _scannerBuffer = '';
  return text;
}

export function watchSearchField(): void {
  searchField()?.addEventListener('beforeinput', bufferInput);
  searchField()?.addEventListener('blur', typeBufferedText);
  document.addEventListener('pointerdown', typeBufferedText, { capture: true });
}

/**
 * A code that is being typed has no line yet. And a payment window that opened in the middle of an amount would take
 * only the end of it: 5 000 instead of 25 000.
 */
export function isCodeBeingTyped(): boolean {
  const pauseMs = window.isPaymentWaiting?.() ? AMOUNT_PAUSE_MS : HAND_KEY_MS;
  return (isForSearchField && isTyping(pauseMs)) || _scannerBuffer !== '';
}

/** For codes that did not come from the keyboard. One that is being typed meanwhile goes on after them. */
export function posDeliverScannedCode(code: unknown, source = 'external'): void {
  const value = String(code ?? '').trim();
  if (!value) return;
  if (isForSearchField && isTyping()) moveCodeOutOfField(keyRun().text);
  const at = performance.now();
  const isReadAgain = value === lastDelivered.code && at - lastDelivered.at < READ_AGAIN_MS;
  lastDelivered = { code: value, at };
  // The goods may lie before the scanner while she types.
  if (!isReadAgain && !isTyping(AMOUNT_PAUSE_MS)) markNumberComplete();
  _deliverScannedValue(value, true, source);
}

/** A character may come without a key, as the separator in a marking code does. It must not overtake the others. */
function bufferInput(input: InputEvent): void {
  if (!bufferedSearchText() || input.inputType !== 'insertText') return;
  _scannerBuffer += input.data ?? '';
  input.preventDefault();
}

/** Whether typed characters go into the search. */
function hasCursor(field: HTMLInputElement): boolean {
  return document.activeElement === field && document.hasFocus() && listOpenWindows().length === 0;
}

/** This key finds the cursor gone. A hand has begun something else; a scanner types on. */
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
  // The separators of a marking code came without a key.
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
