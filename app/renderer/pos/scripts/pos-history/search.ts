import { findById, setShown } from '../../lib/dom.ts';
import { barcodeFromMarkCode } from '../../lib/mark-code.ts';
import { keyRun } from '../pos-keys/index.ts';
import { loadSalesHistory } from './load-list.ts';

const FIELD_ID = 'historySearchInput';
const SEARCH_DELAY_MS = 350;
/** So many keys at this speed are no hand's. */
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
  // With the cursor in the field a code would join the last one.
  const { text, textByKeyPosition, perKey } = keyRun();
  const typedText = searchField()?.value ?? '';
  const isScan =
    text.length >= SCAN_LIMITS.shortest && perKey <= SCAN_LIMITS.mostMsPerKey && typedText.includes(text);
  findReceipt(isScan ? (/^\d+$/.test(textByKeyPosition) ? textByKeyPosition : text) : typedText, true);
  // A slow scanner types like a hand: its next code takes the place of this one, too.
  searchField()?.select();
}

/** Keys that end without Enter are the beginning of a word: the rest of it goes straight into the field. */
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

/** The search ends here. The on-screen keyboard types its text once more as it closes, which would load anew. */
export function endSearchInput(): void {
  if (hasOnScreenKeyboard()) window.closeVirtualKeyboard?.();
  clearTimeout(_historySearchTimer);
}
