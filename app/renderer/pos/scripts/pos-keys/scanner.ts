/**
 * A scanner types like a keyboard. While no field takes its characters they are collected here; every code,
 * whatever its source, then takes the one way: into the receipt, unless an open window says otherwise.
 */
import { isDesktop } from '../../lib/context.ts';
import { find, isVisible } from '../../lib/dom.ts';
import { takesText } from '../../lib/focus.ts';
import { isCharacter, take } from '../../lib/keys.ts';
import { openWindows } from '../../lib/windows.ts';
import { takeGathered } from './gather.ts';
import { wayOf } from './registry.ts';
import { keyRun, PAUSE_MS } from './run.ts';

/** Fewer keys of the digits' row, or slower ones, may be the beginning of a Kazakh word. */
const BY_PLACE = { shortest: 3, mostMsPerKey: 50, surely: 6 };

window._scannerBuffer = '';
let _scannerBufferTimeout: ReturnType<typeof setTimeout> | undefined;

/**
 * Collects a character that no field would take, and the rest of its code up to Enter. Repeats count too: some
 * drivers send a doubled digit as a held key.
 */
export function trapKey(event: KeyboardEvent): boolean {
  if (event.key === 'Enter' && _scannerBuffer) _flushScannerBuffer(true);
  else if (isCharacter(event) && (_scannerBuffer || !takesText(document.activeElement)))
    _collectScan(event.key);
  else return false;
  take(event);
  return true;
}

export function _collectScan(characters: string): void {
  _scannerBuffer += characters;
  clearTimeout(_scannerBufferTimeout);
  _scannerBufferTimeout = setTimeout(() => _flushScannerBuffer(false), PAUSE_MS);
}

export function _flushScannerBuffer(triggerEnter: boolean): void {
  const value = _scannerBuffer;
  _scannerBuffer = '';
  clearTimeout(_scannerBufferTimeout);
  if (!value) return;
  _deliverScannedValue(inDigits(value), triggerEnter, triggerEnter ? 'keyboard+enter' : 'keyboard+timeout');
}

/** The number that a scanner typed through a layout with letters on the digits' row; any other text as it is. */
function inDigits(value: string): string {
  const { text, byPlace, perKey } = keyRun();
  const shortest = perKey <= BY_PLACE.mostMsPerKey ? BY_PLACE.shortest : BY_PLACE.surely;
  return text === value && text.length >= shortest && /^\d+$/.test(byPlace) ? byPlace : value;
}

/** A finished code (`triggerEnter`) is looked up as a barcode; an unfinished one is searched as typed text. */
export function _deliverScannedValue(value: string, triggerEnter: boolean, source = 'keyboard'): void {
  const way = wayOf(source.startsWith('keyboard') ? 'scan' : 'serial');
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
  const field = find<HTMLInputElement>('searchInput');
  if (!isVisible(field)) return;
  if (isDesktop() && openWindows().length === 0) field.focus();
  // The whole text: a stale tail must never join the code.
  takeGathered();
  // A finished code is not shown first: its line would come one frame of the screen later.
  if (triggerEnter) pressEnter(value);
  else {
    field.value = value;
    window.handleSearch?.(value);
  }
}

/** For codes that did not come from the keyboard. */
export function posDeliverScannedCode(code: unknown, source = 'external'): void {
  const value = String(code ?? '').trim();
  if (value) _deliverScannedValue(value, true, source);
}

export function pressEnter(value: string): void {
  window.handleSearchKeydown?.({ key: 'Enter', target: { value }, preventDefault() {} });
}

/** One sign that is neither digit nor letter is a missed key, not a code. */
function isStrayKey(value: string): boolean {
  return value.length === 1 && !/\d/.test(value) && value.toLowerCase() === value.toUpperCase();
}
