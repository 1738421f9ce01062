/**
 * A scanner types like a keyboard. While no text field has the focus its characters are collected here; every
 * code, whatever its source, then takes the one way into the receipt.
 */

import { isDesktop } from '../../lib/context.ts';
import { find, isVisible } from '../../lib/dom.ts';
import { takesText } from '../../lib/focus.ts';
import { isCharacter, take } from '../../lib/keys.ts';
import { isOpen } from '../../lib/windows.ts';

/** Slow scanners leave more than 150 ms between two characters. */
const PAUSE_MS = 300;

window._scannerBuffer = '';
let _scannerBufferTimeout: ReturnType<typeof setTimeout> | undefined;

/**
 * Collects a character that no field would take. Repeats count too: some drivers send a doubled digit as a held
 * key.
 */
export function trapCharacter(event: KeyboardEvent): boolean {
  if (!isCharacter(event) || takesText(document.activeElement)) return false;
  take(event);
  _collectScan(event.key);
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
  if (value) _deliverScannedValue(value, triggerEnter, triggerEnter ? 'keyboard+enter' : 'keyboard+timeout');
}

/** A finished code (`triggerEnter`) is looked up as a barcode; an unfinished one is searched as typed text. */
export function _deliverScannedValue(value: string, triggerEnter: boolean, source = 'keyboard'): void {
  if (isStrayKey(value)) return;
  try {
    window.posScannerHwNote?.(value, source);
  } catch {
    // Statistics never stop a sale.
  }
  const receiptSearch = find<HTMLInputElement>('historySearchInput');
  if (isOpen('historyModal') && isVisible(receiptSearch)) searchReceipts(receiptSearch, value);
  else searchProduct(value, triggerEnter);
}

function searchProduct(value: string, triggerEnter: boolean): void {
  const field = find<HTMLInputElement>('searchInput');
  if (!isVisible(field)) return;
  if (isDesktop()) field.focus();
  // The whole text: a stale tail must never join the code.
  field.value = value;
  if (triggerEnter) pressEnter(field);
  else window.handleSearch?.(value);
}

/** For codes that did not come from the keyboard. */
export function posDeliverScannedCode(code: unknown, source = 'external'): void {
  const value = String(code ?? '').trim();
  if (value) _deliverScannedValue(value, true, source);
}

export function pressEnter(field: HTMLInputElement): void {
  window.handleSearchKeydown?.({ key: 'Enter', target: field, preventDefault() {} });
}

/** While the sales history is open a scan looks for a receipt and leaves the cart alone. */
function searchReceipts(field: HTMLInputElement, value: string): void {
  if (isDesktop()) field.focus();
  field.value = value;
  const clear = find('historySearchClear');
  if (clear) clear.hidden = false;
  window.onHistorySearchKeydown?.({ key: 'Enter', preventDefault() {}, stopPropagation() {} });
}

/** One sign that is neither digit nor letter is a missed key, not a code. */
function isStrayKey(value: string): boolean {
  return value.length === 1 && !/\d/.test(value) && value.toLowerCase() === value.toUpperCase();
}
