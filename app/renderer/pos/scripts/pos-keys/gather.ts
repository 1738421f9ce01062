/**
 * A scanner types into the product search, and the browser needs as long to show one character there as the scanner
 * to send the next: the line would wait behind them all. So what comes faster than a hand is only collected. Enter
 * takes it from here, and before anything else happens it goes into the field in one piece. When the cursor leaves in
 * the middle of a code, or a window opens, the trap gets what the field has of it.
 */
import { searchField } from '../../lib/fields.ts';
import { HAND_MS, isCharacter, SCANNER_MS } from '../../lib/keys.ts';
import { withoutSeparators } from '../../lib/mark-code.ts';
import { openWindows } from '../../lib/windows.ts';
import { completeNumber } from './number.ts';
import { isTyping, keyRun, PAUSE_MS } from './run.ts';
import { _collectScan, _deliverScannedValue } from './scanner.ts';

/** A cashier may look for the next digit of an amount so long. */
const AMOUNT_PAUSE_MS = 500;
/** Goods that lie before a scanner are read again sooner than this. */
const READ_AGAIN_MS = 1000;

/** The latest character went into the search, and what is collected follows it there. */
let isInField = false;
let timer: ReturnType<typeof setTimeout> | undefined;
let last = { code: '', at: 0 };

/** True when the key is left to the field's own listeners. */
export function gatherKey(event: KeyboardEvent): boolean {
  if (event.key === 'Shift') return false;
  const field = searchField();
  if (!field || !hasCursor(field)) {
    if (isInField) followCode(event);
    return false;
  }
  if (_scannerBuffer && !isInField) return false;
  if (event.key === 'Enter' && _scannerBuffer) return true;
  const isQuick = isCharacter(event) && keyRun(SCANNER_MS).text.length > 1;
  const gathers = isQuick && field.value !== '' && field.selectionStart === field.value.length;
  if (!gathers) typeGathered();
  if (isCharacter(event)) isInField = true;
  if (!gathers) return false;
  _scannerBuffer += event.key;
  // The beginning of a code is no question.
  clearTimeout(posSearchTimeout);
  clearTimeout(timer);
  timer = setTimeout(typeGathered, 2 * SCANNER_MS);
  event.preventDefault();
  return true;
}

/** The end of the search field's text that it does not show yet. */
export function gatheredText(): string {
  return isInField ? _scannerBuffer : '';
}

export function takeGathered(): string {
  const text = gatheredText();
  if (text) _scannerBuffer = '';
  return text;
}

export function watchGathered(): void {
  searchField()?.addEventListener('beforeinput', gatherInput);
  searchField()?.addEventListener('blur', typeGathered);
  document.addEventListener('pointerdown', typeGathered, { capture: true });
}

/**
 * A code that is being typed has no line yet. And a payment window that opened in the middle of an amount would take
 * only the end of it: 5 000 instead of 25 000.
 */
export function isCodeUnderWay(): boolean {
  const pauseMs = window.isPaymentWaiting?.() ? AMOUNT_PAUSE_MS : HAND_MS;
  return (isInField && isTyping(pauseMs)) || _scannerBuffer !== '';
}

/** For codes that did not come from the keyboard. One that is being typed meanwhile goes on after them. */
export function posDeliverScannedCode(code: unknown, source = 'external'): void {
  const value = String(code ?? '').trim();
  if (!value) return;
  if (isInField && isTyping()) moveToTrap(keyRun().text);
  const at = performance.now();
  const isReadAgain = value === last.code && at - last.at < READ_AGAIN_MS;
  last = { code: value, at };
  // The goods may lie before the scanner while she types.
  if (!isReadAgain && !isTyping(AMOUNT_PAUSE_MS)) completeNumber();
  _deliverScannedValue(value, true, source);
}

/** A character may come without a key, as the separator in a marking code does. It must not overtake the others. */
function gatherInput(input: InputEvent): void {
  if (!gatheredText() || input.inputType !== 'insertText') return;
  _scannerBuffer += input.data ?? '';
  input.preventDefault();
}

/** Whether typed characters go into the search. */
function hasCursor(field: HTMLInputElement): boolean {
  return document.activeElement === field && document.hasFocus() && openWindows().length === 0;
}

/** This key finds the cursor gone. A hand has begun something else; a scanner types on. */
function followCode(event: KeyboardEvent): void {
  const isEnter = event.key === 'Enter';
  if (!isEnter && !isCharacter(event)) return;
  const { text, lastAt } = keyRun();
  const goesOn = isEnter ? event.timeStamp - lastAt < PAUSE_MS : text.length > 1;
  if (goesOn) moveToTrap(isEnter ? text : text.slice(0, -1));
  else typeGathered();
  isInField = false;
}

function moveToTrap(begun: string): void {
  const field = searchField()!;
  const text = field.value + takeGathered();
  isInField = false;
  // The separators of a marking code came without a key.
  const isAll = withoutSeparators(text) === begun;
  field.value = isAll ? '' : text.endsWith(begun) ? text.slice(0, -begun.length) : text;
  clearTimeout(posSearchTimeout);
  _collectScan(isAll ? text : begun, true);
}

function typeGathered(): void {
  const text = takeGathered();
  const field = searchField();
  if (!text || !field) return;
  field.value += text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}
