/**
 * A scanner types like a keyboard. Characters that go into no field are collected here until the code is
 * complete. Every code, whatever its source, is then delivered in the same way: into the receipt, unless an
 * open window has another rule.
 */
import { chooseScannedCode } from '../../lib/barcode.ts';
import { isDesktop } from '../../lib/context.ts';
import { isVisible } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { isEditableTextField } from '../../lib/focus.ts';
import { consumeEvent, HAND_KEY_MS, isCharacterKey, SCANNER_KEY_MS } from '../../lib/keys.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { showIgnoredScanNotice } from './ignored-scans.ts';
import { KEY_PAUSE_MS, keyRun, keyRunFrom } from './key-run.ts';
import { _nfRequestHeal, isPageUnfocused } from './no-focus.ts';
import { scanTargetFor } from './window-registry.ts';

/**
 * In the Kazakh layout, the digit keys type letters. They are read as digits if at least `shortest` of them
 * came at a scanner's speed, or at least `shortestIfSlow` came more slowly. Fewer may be the start of a word.
 */
const DIGIT_ROW_LIMITS = { shortest: 3, mostMsPerKey: 50, shortestIfSlow: 6 };
/**
 * The first limit is the shortest text that can be a scan. From the second limit on, the text may also come
 * more slowly. On a page without focus, all other text is added to the search field as typed by hand.
 */
const NF_SCAN_MIN_LENGTH = 3;
const SURE_CODE_LENGTH = 8;

window._scannerBuffer = '';
let _scannerBufferTimeout: ReturnType<typeof setTimeout> | undefined;
/** The code began while no window was open. So it is for the receipt, even if a window has opened since. */
let isForGoods = false;
let wasUnfocused = false;

/**
 * Collects a character that would go into no field, and then the rest of its code up to Enter. Repeated
 * events of one key count, too: some drivers send a doubled digit as a key that is held down.
 */
export function collectScanKey(event: KeyboardEvent): boolean {
  const isUnfocused = isPageUnfocused(event);
  if (event.key === 'Enter' && _scannerBuffer) _flushScannerBuffer(true);
  else if (event.key === 'Backspace' && isUnfocused) eraseLastCharacter();
  else if (
    isCharacterKey(event) &&
    (_scannerBuffer || isUnfocused || !isEditableTextField(document.activeElement))
  ) {
    _collectScan(event.key);
    wasUnfocused ||= isUnfocused;
  } else return false;
  consumeEvent(event);
  return true;
}

export function _collectScan(characters: string, forGoods = listOpenWindows().length === 0): void {
  if (!_scannerBuffer) {
    isForGoods = forGoods;
    wasUnfocused = false;
  }
  _scannerBuffer += characters;
  clearTimeout(_scannerBufferTimeout);
  _scannerBufferTimeout = setTimeout(() => _flushScannerBuffer(false), KEY_PAUSE_MS);
}

export function _flushScannerBuffer(triggerEnter: boolean): void {
  const value = _scannerBuffer;
  _scannerBuffer = '';
  clearTimeout(_scannerBufferTimeout);
  if (!value) return;
  if (wasUnfocused) _nfRequestHeal();
  const field = searchField();
  if (wasUnfocused && field && !isScanSpeed(value)) {
    typeIntoSearch(field, field.value + value, triggerEnter);
    return;
  }
  const code = readDigitRow(value);
  // If the scanner has paused, the beginning of the code was taken for typed text.
  const run = keyRunFrom(0);
  const mayBeCut = triggerEnter && run.text.length > value.length;
  const wholeCode = mayBeCut ? chooseScannedCode(run.textByKeyPosition, code) : code;
  const end = triggerEnter ? 'enter' : 'timeout';
  _deliverScannedValue(wholeCode, triggerEnter, `keyboard+${wasUnfocused ? 'nofocus' : end}`, isForGoods);
}

function isScanSpeed(value: string): boolean {
  const { perKey } = keyRun();
  return value.length >= SURE_CODE_LENGTH
    ? perKey < HAND_KEY_MS
    : value.length >= NF_SCAN_MIN_LENGTH && perKey <= SCANNER_KEY_MS;
}

/** On a page without focus, the browser doesn't handle Backspace either. */
function eraseLastCharacter(): void {
  const field = searchField()!;
  if (_scannerBuffer) _scannerBuffer = _scannerBuffer.slice(0, -1);
  else if (field.value) typeIntoSearch(field, field.value.slice(0, -1), false);
}

function typeIntoSearch(field: HTMLInputElement, text: string, triggerEnter: boolean): void {
  field.value = text;
  if (triggerEnter) submitSearch(text);
  else window.handleSearch?.(text);
}

/**
 * Some keyboard layouts have letters on the digit row. Returns the number that a scanner has typed with such
 * a layout, or any other text unchanged.
 */
function readDigitRow(value: string): string {
  const { text, textByKeyPosition, perKey } = keyRun();
  const shortest =
    perKey <= DIGIT_ROW_LIMITS.mostMsPerKey ? DIGIT_ROW_LIMITS.shortest : DIGIT_ROW_LIMITS.shortestIfSlow;
  return text === value && text.length >= shortest && /^\d+$/.test(textByKeyPosition)
    ? textByKeyPosition
    : value;
}

/** A complete code (`triggerEnter`) is looked up as a barcode. Otherwise it is searched like typed text. */
export function _deliverScannedValue(
  value: string,
  triggerEnter: boolean,
  source = 'keyboard',
  forGoods = false,
): void {
  const isTyped = source.startsWith('keyboard');
  const target = forGoods ? 'goods' : scanTargetFor(isTyped ? 'scan' : 'serial');
  if (target === 'ignored') showIgnoredScanNotice(isTyped && !isScanSpeed(value) ? '' : value);
  if (isStrayKey(value) || target === 'ignored') return;
  try {
    window.posScannerHwNote?.(value, source);
  } catch {
    // An error in the statistics must never stop a sale.
  }
  if (target === 'goods') searchScannedGoods(value, triggerEnter);
  else target(value, triggerEnter);
}

/**
 * Searches for the goods of a code, even if an open window has another rule for scans. A window calls this
 * for a code that it has kept, or that was not meant for it.
 */
export function searchScannedGoods(value: string, triggerEnter = true): void {
  const field = searchField();
  if (!isVisible(field)) return;
  if (isDesktop() && listOpenWindows().length === 0) field.focus();
  // A complete code is not shown in the field first, because its line would then appear one frame later.
  if (triggerEnter) submitSearch(value);
  // Replaces the whole text of the field, so that no old text becomes part of the code.
  else typeIntoSearch(field, value, false);
}

function submitSearch(value: string): void {
  window.handleSearchKeydown?.({ key: 'Enter', target: { value }, preventDefault() {} });
}

/** A single character that is neither a digit nor a letter is a wrong key, not a code. */
function isStrayKey(value: string): boolean {
  return value.length === 1 && !/\d/.test(value) && value.toLowerCase() === value.toUpperCase();
}
