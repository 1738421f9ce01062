/**
 * A scanner types like a keyboard. What no field takes of it is collected here until its code is whole; every code,
 * whatever its source, then takes the one way: into the receipt, unless an open window says otherwise.
 */
import { codeAtEnd } from '../../lib/barcode.ts';
import { isDesktop } from '../../lib/context.ts';
import { isVisible } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { takesText } from '../../lib/focus.ts';
import { HAND_MS, isCharacter, SCANNER_MS, take } from '../../lib/keys.ts';
import { openWindows } from '../../lib/windows.ts';
import { tellIgnored } from './ignored.ts';
import { _nfRequestHeal, isDeaf } from './no-focus.ts';
import { wayOf } from './registry.ts';
import { keyRun, keyRunFrom, PAUSE_MS } from './run.ts';

/** Fewer keys of the digits' row, or slower ones, may be the beginning of a Kazakh word. */
const BY_PLACE = { shortest: 3, mostMsPerKey: 50, surely: 6 };
/** On a deaf page a hand's text goes on where the field's ends. Of fewer keys nobody can tell; many are no word. */
const NF_SCAN_MIN_LENGTH = 3;
const SURELY_A_CODE = 8;

window._scannerBuffer = '';
let _scannerBufferTimeout: ReturnType<typeof setTimeout> | undefined;
/** The code began while no window was open: none that has opened since has a claim on it. */
let isForGoods = false;
let wasDeaf = false;

/**
 * Collects a character that no field would take, and the rest of its code up to Enter. Repeats count too: some
 * drivers send a doubled digit as a held key.
 */
export function trapKey(event: KeyboardEvent): boolean {
  const deaf = isDeaf(event);
  if (event.key === 'Enter' && _scannerBuffer) _flushScannerBuffer(true);
  else if (event.key === 'Backspace' && deaf) eraseDeaf();
  else if (isCharacter(event) && (_scannerBuffer || deaf || !takesText(document.activeElement))) {
    _collectScan(event.key);
    wasDeaf ||= deaf;
  } else return false;
  take(event);
  return true;
}

export function _collectScan(characters: string, forGoods = openWindows().length === 0): void {
  if (!_scannerBuffer) {
    isForGoods = forGoods;
    wasDeaf = false;
  }
  _scannerBuffer += characters;
  clearTimeout(_scannerBufferTimeout);
  _scannerBufferTimeout = setTimeout(() => _flushScannerBuffer(false), PAUSE_MS);
}

export function _flushScannerBuffer(triggerEnter: boolean): void {
  const value = _scannerBuffer;
  _scannerBuffer = '';
  clearTimeout(_scannerBufferTimeout);
  if (!value) return;
  if (wasDeaf) _nfRequestHeal();
  const field = searchField();
  if (wasDeaf && field && !isScan(value)) {
    typeInto(field, field.value + value, triggerEnter);
    return;
  }
  const code = inDigits(value);
  // After a pause the beginning was taken for a typed text.
  const typed = keyRunFrom(0);
  const mayBeCut = triggerEnter && typed.text.length > value.length;
  const whole = mayBeCut ? codeAtEnd(typed.byPlace, code) : code;
  const end = triggerEnter ? 'enter' : 'timeout';
  _deliverScannedValue(whole, triggerEnter, `keyboard+${wasDeaf ? 'nofocus' : end}`, isForGoods);
}

function isScan(value: string): boolean {
  const { perKey } = keyRun();
  return value.length >= SURELY_A_CODE
    ? perKey < HAND_MS
    : value.length >= NF_SCAN_MIN_LENGTH && perKey <= SCANNER_MS;
}

/** On a deaf page not even the browser's own editing works. */
function eraseDeaf(): void {
  const field = searchField()!;
  if (_scannerBuffer) _scannerBuffer = _scannerBuffer.slice(0, -1);
  else if (field.value) typeInto(field, field.value.slice(0, -1), false);
}

function typeInto(field: HTMLInputElement, text: string, triggerEnter: boolean): void {
  field.value = text;
  if (triggerEnter) pressEnter(text);
  else window.handleSearch?.(text);
}

/** The number that a scanner typed through a layout with letters on the digits' row; any other text as it is. */
function inDigits(value: string): string {
  const { text, byPlace, perKey } = keyRun();
  const shortest = perKey <= BY_PLACE.mostMsPerKey ? BY_PLACE.shortest : BY_PLACE.surely;
  return text === value && text.length >= shortest && /^\d+$/.test(byPlace) ? byPlace : value;
}

/** A finished code (`triggerEnter`) is looked up as a barcode; an unfinished one is searched as typed text. */
export function _deliverScannedValue(
  value: string,
  triggerEnter: boolean,
  source = 'keyboard',
  forGoods = false,
): void {
  const isTyped = source.startsWith('keyboard');
  const way = forGoods ? 'goods' : wayOf(isTyped ? 'scan' : 'serial');
  if (way === 'ignored') tellIgnored(isTyped && !isScan(value) ? '' : value);
  if (isStrayKey(value) || way === 'ignored') return;
  try {
    window.posScannerHwNote?.(value, source);
  } catch {
    // Statistics never stop a sale.
  }
  if (way === 'goods') searchScannedGoods(value, triggerEnter);
  else way(value, triggerEnter);
}

/** The way to the goods itself, for a window that has kept a code or finds that it is not its own. */
export function searchScannedGoods(value: string, triggerEnter = true): void {
  const field = searchField();
  if (!isVisible(field)) return;
  if (isDesktop() && openWindows().length === 0) field.focus();
  // A finished code is not shown first: its line would come one frame of the screen later.
  if (triggerEnter) pressEnter(value);
  // The whole text: a stale tail must never join the code.
  else typeInto(field, value, false);
}

function pressEnter(value: string): void {
  window.handleSearchKeydown?.({ key: 'Enter', target: { value }, preventDefault() {} });
}

/** One sign that is neither digit nor letter is a missed key, not a code. */
function isStrayKey(value: string): boolean {
  return value.length === 1 && !/\d/.test(value) && value.toLowerCase() === value.toUpperCase();
}
