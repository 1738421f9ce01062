/**
 * The search field. While a code is being looked up, the scanner may already type the next one into the
 * field. Then the end of the lookup must not empty the field.
 */

import type { CartLine } from '../../globals.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { createLatestTracker, type LatestCheck } from '../../lib/latest-tracker.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { renderCart } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { updateKeyboardPreview } from '../pos-keyboard/index.ts';
import { _collectScan } from '../pos-keys/index.ts';

/** What a cashier or a scanner entered. */
export interface SearchEntry {
  query: string;
  isScan: boolean;
  /**
   * False if no new product may be created for this code. A short number that was typed by hand may be a sum
   * of money. A number that was entered while the cashier looks for a customer may be a phone number.
   */
  mayCreate: boolean;
  /** The code was entered to see the price only. Later touches don't change that. */
  isPriceCheck: boolean;
  /**
   * What the cashier wants to do with these goods, for example "+", although their line doesn't exist yet. If
   * no line is added, these actions get no line, so that they don't change other goods.
   */
  delayedActions: ((line?: CartLine) => void)[];
  /** True if the cashier has scanned or touched something else since this entry. */
  isOvertaken?: boolean;
}

/** The entry whose result is being handled at this moment. Null while the page handles a touch or a key. */
let _scanClearExpect: SearchEntry | null = null;
const nextSearch = createLatestTracker();
/** The products of all codes scanned so far. A product can have more codes than the barcode on its line. */
const productIdsByCode = new Map<string, number>();

/**
 * Calls `action`, which handles the result of a lookup. If the next code has already begun in the search
 * field, `clearProductSearchInput` doesn't delete it.
 */
export function runForEntry(entry: SearchEntry, action: () => void): void {
  const selectedLine = entry.isOvertaken ? cart[selectedIndex] : undefined;
  _scanClearExpect = entry;
  try {
    action();
    moveNextScanToBuffer();
  } finally {
    _scanClearExpect = null;
  }
  if (!selectedLine || listOpenWindows().length > 0) return;
  selectedIndex = cart.indexOf(selectedLine);
  renderCart();
}

/**
 * Runs the actions that have waited for the line of the scanned goods. If a window is open, also names the
 * goods: otherwise the cashier would not see the new line, and would scan them again. Does nothing for goods
 * that the cashier has picked by hand.
 */
export function noteScanned(line: CartLine): void {
  if (!_scanClearExpect) return;
  productIdsByCode.set(_scanClearExpect.query, line.product_id);
  if (listOpenWindows().length > 0) showToast(`Добавлено: ${line.name}`);
  // The payment waits for a lookup only for some seconds. Its sum lacks goods that are found later.
  window.closeOutdatedPayment?.();
  for (const step of _scanClearExpect.delayedActions.splice(0)) step(line);
}

/** True if this code has already added the line's product before. */
export const isCodeOfLine = (line: CartLine, code: string) => productIdsByCode.get(code) === line.product_id;

/**
 * A window may have opened while the scanner was typing the next code. It would take the rest of the code for
 * a weight. So the beginning moves from the search field to `_scannerBuffer`, where the rest will follow.
 */
function moveNextScanToBuffer(): void {
  const field = searchField();
  if (!field || document.activeElement === field || listOpenWindows().length === 0) return;
  if (!_searchInputTakenByNextScan(field)) return;
  const begun = field.value;
  emptyField(field);
  _collectScan(begun, true);
}

/**
 * True if the field contains the beginning of the next code. A scan leaves the field empty, so after a scan
 * this is true for any text. A typed query stays in the field, so then it is true for any other text.
 */
function _searchInputTakenByNextScan(field: HTMLInputElement): boolean {
  const text = field.value.trim();
  if (!_scanClearExpect || !text) return false;
  return _scanClearExpect.isScan || text !== _scanClearExpect.query;
}

/** Empties the field, unless the next code has begun in it. */
export function clearProductSearchInput(): void {
  const field = searchField();
  if (field && !_searchInputTakenByNextScan(field)) emptyField(field);
}

/**
 * Like `clearProductSearchInput`. Also hides the list of results and clears the text of the on-screen
 * keyboard.
 */
export function _clearPosSearchInput(): void {
  clearProductSearchInput();
  hideSearchResults();
  clearKeyboardText();
}

/** Keeps a typed query visible while it is being looked up. */
export function putQueryInSearchField(text: string): void {
  const field = searchField();
  if (field && field.value !== text) field.value = text;
}

/** For the button "×" in the search field. */
export function clearProductSearch(): void {
  const field = searchField();
  if (!field) return;
  emptyField(field);
  clearKeyboardText();
  hideSearchResults();
  field.focus();
}

function emptyField(field: HTMLInputElement): void {
  field.value = '';
  setShown('searchClearBtn', false);
  cancelEarlierSearch();
}

export function hideSearchResults(): void {
  findById('searchResults')?.classList.remove('show');
}

/** The text stays while the on-screen keyboard is used for another field, such as a customer's number. */
function clearKeyboardText(): void {
  if (_vkTargetInputId && _vkTargetInputId !== 'searchInput') return;
  keyboardValue = '';
  updateKeyboardPreview();
}

/**
 * Cancels the search for typed text that is waiting or running. The returned function returns true until the
 * next search begins.
 */
export function cancelEarlierSearch(): LatestCheck {
  clearTimeout(posSearchTimeout);
  return nextSearch();
}
