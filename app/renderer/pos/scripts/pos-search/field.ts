/** The search field and when it may be emptied: the scanner types the next code while this one is looked up. */

import type { CartLine } from '../../globals.ts';
import { find, setShown } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { latestOnly } from '../../lib/latest.ts';
import { openWindows } from '../../lib/windows.ts';
import { renderCart } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { updateKeyboardPreview } from '../pos-keyboard/index.ts';
import { _collectScan } from '../pos-keys/index.ts';

/** What a cashier or a scanner entered. */
export interface Entry {
  query: string;
  scan: boolean;
  /** A short number that a hand types may be a sum, and what is entered while a customer is looked for his phone's. */
  mayCreate: boolean;
  /** The price alone was asked for, whatever she has touched since. */
  isPriceCheck: boolean;
  /** Keys that were pressed before its line was there: if none comes, they change no other. */
  steps: ((line?: CartLine) => void)[];
  /** She has scanned or touched something else since, and means that. */
  isOvertaken?: boolean;
}

/** The entry in whose name the page acts right now; null for everything that a person does. */
let _scanClearExpect: Entry | null = null;
const nextSearch = latestOnly();
/** What has been scanned so far: a product has further codes than the barcode that its line shows. */
const products = new Map<string, number>();

/** Runs what follows a lookup. Whatever it clears, the start of the next code stays. */
export function actFor(entry: Entry, action: () => void): void {
  const meant = entry.isOvertaken ? cart[selectedIndex] : undefined;
  _scanClearExpect = entry;
  try {
    action();
    followNextScan();
  } finally {
    _scanClearExpect = null;
  }
  if (!meant || openWindows().length > 0) return;
  selectedIndex = cart.indexOf(meant);
  renderCart();
}

/** Over a window nobody sees the new line, and would scan the goods again. What a person picks needs no word. */
export function noteScanned(line: CartLine): void {
  if (!_scanClearExpect) return;
  products.set(_scanClearExpect.query, line.product_id);
  if (openWindows().length > 0) showToast(`Добавлено: ${line.name}`);
  for (const step of _scanClearExpect.steps.splice(0)) step(line);
}

/** Whether this code has brought the line's product before. */
export const isCodeOf = (line: CartLine, code: string) => products.get(code) === line.product_id;

/** A window that opened in the middle of the next code would take the rest for a weight: it belongs together. */
function followNextScan(): void {
  const field = searchField();
  if (!field || document.activeElement === field || openWindows().length === 0) return;
  if (!_searchInputTakenByNextScan(field)) return;
  const begun = field.value;
  empty(field);
  _collectScan(begun, true);
}

/** A scan left the field empty, so any text there is the next one's; a typed query is still there itself. */
function _searchInputTakenByNextScan(field: HTMLInputElement): boolean {
  const text = field.value.trim();
  if (!_scanClearExpect || !text) return false;
  return _scanClearExpect.scan || text !== _scanClearExpect.query;
}

/** Empties the field, unless the next code has begun in it. */
export function clearProductSearchInput(): void {
  const field = searchField();
  if (field && !_searchInputTakenByNextScan(field)) empty(field);
}

/** The same, and the list and the on-screen keyboard's text go in any case. */
export function _clearPosSearchInput(): void {
  clearProductSearchInput();
  hideResults();
  emptyKeyboard();
}

/** A typed query stays in sight while it is looked up. */
export function keepInField(text: string): void {
  const field = searchField();
  if (field && field.value !== text) field.value = text;
}

/** The × button. */
export function clearProductSearch(): void {
  const field = searchField();
  if (!field) return;
  empty(field);
  emptyKeyboard();
  hideResults();
  field.focus();
}

function empty(field: HTMLInputElement): void {
  field.value = '';
  setShown('searchClearBtn', false);
  startTypedSearch();
}

export function hideResults(): void {
  find('searchResults')?.classList.remove('show');
}

/** Unless a customer's number is being typed on it. */
function emptyKeyboard(): void {
  if (_vkTargetInputId && _vkTargetInputId !== 'searchInput') return;
  keyboardValue = '';
  updateKeyboardPreview();
}

/** Ends the typed search under way, and answers whether the new one is still the latest when it is asked. */
export function startTypedSearch(): () => boolean {
  clearTimeout(posSearchTimeout);
  return nextSearch();
}
