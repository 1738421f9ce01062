/**
 * A scanner types like a keyboard. What no field takes of it is collected here until its code is whole; every code,
 * whatever its source, then takes the one way: into the receipt, unless an open window says otherwise.
 */
import { codeAtEndOfText } from '../../lib/barcode.ts';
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

/** Fewer keys of the digits' row, or slower ones, may be the beginning of a Kazakh word. */
const DIGIT_ROW_LIMITS = { shortest: 3, mostMsPerKey: 50, surely: 6 };
/** On a deaf page a hand's text goes on where the field's ends. Of fewer keys nobody can tell; many are no word. */
const NF_SCAN_MIN_LENGTH = 3;
const SURE_CODE_LENGTH = 8;

window._scannerBuffer = '';
let _scannerBufferTimeout: ReturnType<typeof setTimeout> | undefined;
/** The code began while no window was open: none that has opened since has a claim on it. */
let isForGoods = false;
let wasUnfocused = false;

/**
 * Collects a character that no field would take, and the rest of its code up to Enter. Repeats count too: some
 * drivers send a doubled digit as a held key.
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
  // After a pause the beginning was taken for a typed text.
  const run = keyRunFrom(0);
  const mayBeCut = triggerEnter && run.text.length > value.length;
  const wholeCode = mayBeCut ? codeAtEndOfText(run.textByKeyPosition, code) : code;
  const end = triggerEnter ? 'enter' : 'timeout';
  _deliverScannedValue(wholeCode, triggerEnter, `keyboard+${wasUnfocused ? 'nofocus' : end}`, isForGoods);
}

function isScanSpeed(value: string): boolean {
  const { perKey } = keyRun();
  return value.length >= SURE_CODE_LENGTH
    ? perKey < HAND_KEY_MS
    : value.length >= NF_SCAN_MIN_LENGTH && perKey <= SCANNER_KEY_MS;
}

/** On a deaf page not even the browser's own editing works. */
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

/** The number that a scanner typed through a layout with letters on the digits' row; any other text as it is. */
function readDigitRow(value: string): string {
  const { text, textByKeyPosition, perKey } = keyRun();
  const shortest =
    perKey <= DIGIT_ROW_LIMITS.mostMsPerKey ? DIGIT_ROW_LIMITS.shortest : DIGIT_ROW_LIMITS.surely;
  return text === value && text.length >= shortest && /^\d+$/.test(textByKeyPosition)
    ? textByKeyPosition
    : value;
}

/** A finished code (`triggerEnter`) is looked up as a barcode; an unfinished one is searched as typed text. */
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
    // Statistics never stop a sale.
  }
  if (target === 'goods') searchScannedGoods(value, triggerEnter);
  else target(value, triggerEnter);
}

/** The way to the goods itself, for a window that has kept a code or finds that it is not its own. */
export function searchScannedGoods(value: string, triggerEnter = true): void {
  const field = searchField();
  if (!isVisible(field)) return;
  if (isDesktop() && listOpenWindows().length === 0) field.focus();
  // A finished code is not shown first: its line would come one frame of the screen later.
  if (triggerEnter) submitSearch(value);
  // The whole text: a stale tail must never join the code.
  else typeIntoSearch(field, value, false);
}

function submitSearch(value: string): void {
  window.handleSearchKeydown?.({ key: 'Enter', target: { value }, preventDefault() {} });
}

/** One sign that is neither digit nor letter is a missed key, not a code. */
function isStrayKey(value: string): boolean {
  return value.length === 1 && !/\d/.test(value) && value.toLowerCase() === value.toUpperCase();
}
