/** The search field and when it may be emptied: the scanner types the next code while this one is looked up. */

import type { CartLine } from '../../globals.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { renderCart } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { updateKeyboardPreview } from '../pos-keyboard/index.ts';
import { _collectScan } from '../pos-keys/index.ts';

/** What a cashier or a scanner entered. */
export interface SearchEntry {
  query: string;
  isScan: boolean;
  /** A short number that a hand types may be a sum, and what is entered while a customer is looked for his phone's. */
  mayCreate: boolean;
  /** The price alone was asked for, whatever she has touched since. */
  isPriceCheck: boolean;
  /** Keys that were pressed before its line was there: if none comes, they change no other. */
  delayedActions: ((line?: CartLine) => void)[];
  /** She has scanned or touched something else since, and means that. */
  isOvertaken?: boolean;
}

/** The entry in whose name the page acts right now; null for everything that a person does. */
let _scanClearExpect: SearchEntry | null = null;
const nextSearch = createLatestTracker();
/** What has been scanned so far: a product has further codes than the barcode that its line shows. */
const productIdsByCode = new Map<string, number>();

/** Runs what follows a lookup. Whatever it clears, the start of the next code stays. */
export function runForEntry(entry: SearchEntry, action: () => void): void {
  const selectedLine = entry.isOvertaken ? cart[selectedIndex] : undefined;
  _scanClearExpect = entry;
  try {
    action();
    collectNextScan();
  } finally {
    _scanClearExpect = null;
  }
  if (!selectedLine || listOpenWindows().length > 0) return;
  selectedIndex = cart.indexOf(selectedLine);
  renderCart();
}

/** Over a window nobody sees the new line, and would scan the goods again. What a person picks needs no word. */
export function noteScanned(line: CartLine): void {
  if (!_scanClearExpect) return;
  productIdsByCode.set(_scanClearExpect.query, line.product_id);
  if (listOpenWindows().length > 0) showToast(`Добавлено: ${line.name}`);
  for (const step of _scanClearExpect.delayedActions.splice(0)) step(line);
}

/** Whether this code has brought the line's product before. */
export const isCodeOfLine = (line: CartLine, code: string) => productIdsByCode.get(code) === line.product_id;

/** A window that opened in the middle of the next code would take the rest for a weight: it belongs together. */
function collectNextScan(): void {
  const field = searchField();
  if (!field || document.activeElement === field || listOpenWindows().length === 0) return;
  if (!_searchInputTakenByNextScan(field)) return;
  const begun = field.value;
  emptyField(field);
  _collectScan(begun, true);
}

/** A scan left the field empty, so any text there is the next one's; a typed query is still there itself. */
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

/** The same, and the list and the on-screen keyboard's text go in any case. */
export function _clearPosSearchInput(): void {
  clearProductSearchInput();
  hideSearchResults();
  clearKeyboardText();
}

/** A typed query stays in sight while it is looked up. */
export function keepTypedQuery(text: string): void {
  const field = searchField();
  if (field && field.value !== text) field.value = text;
}

/** The × button. */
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
  startTypedSearch();
}

export function hideSearchResults(): void {
  findById('searchResults')?.classList.remove('show');
}

/** Unless a customer's number is being typed on it. */
function clearKeyboardText(): void {
  if (_vkTargetInputId && _vkTargetInputId !== 'searchInput') return;
  keyboardValue = '';
  updateKeyboardPreview();
}

/** Ends the typed search under way, and answers whether the new one is still the latest when it is asked. */
export function startTypedSearch(): () => boolean {
  clearTimeout(posSearchTimeout);
  return nextSearch();
}
