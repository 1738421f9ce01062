import { findById, setShown } from '../../lib/dom.ts';
import { barcodeFromMarkCode } from '../../lib/mark-code.ts';
import { keyRun } from '../pos-keys/index.ts';
import { loadSalesHistory } from './load-list.ts';

const FIELD_ID = 'historySearchInput';
const SEARCH_DELAY_MS = 350;
/** This many keys at this speed come from a scanner, not from a person. */
const SCAN_LIMITS = { shortest: 6, mostMsPerKey: 50 };

let _historySearchTimer: ReturnType<typeof setTimeout> | undefined;

const searchField = () => findById<HTMLInputElement>(FIELD_ID);
const hasOnScreenKeyboard = () => window._vkTargetInputId === FIELD_ID;

/** Puts a text into the field without searching for it. */
export function setSearchText(text: string): void {
  clearTimeout(_historySearchTimer);
  const input = searchField();
  if (input) input.value = text;
  setShown('historySearchClear', text !== '');
  if (!hasOnScreenKeyboard()) return;
  keyboardValue = text;
  window.updateKeyboardPreview?.();
}

export function onHistorySearch(value: string): void {
  setShown('historySearchClear', value !== '');
  clearTimeout(_historySearchTimer);
  _historySearchTimer = setTimeout(_applyHistorySearch, SEARCH_DELAY_MS);
}

export function onHistorySearchKeydown(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  event.stopPropagation();
  // If the cursor is in the field, a scanned code is added to the old text. So search
  // only for the scanned keys.
  const { text, textByKeyPosition, perKey } = keyRun();
  const typedText = searchField()?.value ?? '';
  const isScan =
    text.length >= SCAN_LIMITS.shortest && perKey <= SCAN_LIMITS.mostMsPerKey && typedText.includes(text);
  findReceipt(isScan ? (/^\d+$/.test(textByKeyPosition) ? textByKeyPosition : text) : typedText, true);
  // Select the text. The next code of a slow scanner looks like typed text, and would otherwise be added to
  // this one.
  searchField()?.select();
}

/**
 * Searches for a scanned code. Without an Enter at its end (`isFinished` is false) the keys are the beginning
 * of a typed word, so the field gets the focus for the rest of it.
 */
export function findReceipt(code: string, isFinished: boolean): void {
  setSearchText(barcodeFromMarkCode(code));
  if (isFinished) _applyHistorySearch();
  else {
    searchField()?.focus();
    onHistorySearch(code);
  }
}

function _applyHistorySearch(): void {
  historySearchQuery = searchField()?.value.trim() ?? '';
  historyCurrentPage = 1;
  loadSalesHistory(1);
}

export function clearHistorySearch(): void {
  setSearchText('');
  if (historySearchQuery) _applyHistorySearch();
}

/**
 * Closes the on-screen keyboard. The keyboard enters its text again while it closes, so the
 * new search must be stopped.
 */
export function endSearchInput(): void {
  if (hasOnScreenKeyboard()) window.closeVirtualKeyboard?.();
  clearTimeout(_historySearchTimer);
}
