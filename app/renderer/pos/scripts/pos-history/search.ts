import { find, setShown } from '../../lib/dom.ts';
import { barcodeOfPack } from '../../lib/mark-code.ts';
import { keyRun } from '../pos-keys/index.ts';
import { loadSalesHistory } from './load.ts';

const FIELD = 'historySearchInput';
const PAUSE_MS = 350;
/** So many keys at this speed are no hand's. */
const SCAN = { shortest: 6, mostMsPerKey: 50 };

let _historySearchTimer: ReturnType<typeof setTimeout> | undefined;

const field = () => find<HTMLInputElement>(FIELD);
const hasKeyboard = () => window._vkTargetInputId === FIELD;

/** Puts a text into the field without searching for it. */
export function setSearchText(text: string): void {
  clearTimeout(_historySearchTimer);
  const input = field();
  if (input) input.value = text;
  setShown('historySearchClear', text !== '');
  if (!hasKeyboard()) return;
  keyboardValue = text;
  window.updateKeyboardPreview?.();
}

export function onHistorySearch(value: string): void {
  setShown('historySearchClear', value !== '');
  clearTimeout(_historySearchTimer);
  _historySearchTimer = setTimeout(_applyHistorySearch, PAUSE_MS);
}

export function onHistorySearchKeydown(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  event.stopPropagation();
  // With the cursor in the field a code would join the last one.
  const { text, byPlace, perKey } = keyRun();
  const typed = field()?.value ?? '';
  const isScan = text.length >= SCAN.shortest && perKey <= SCAN.mostMsPerKey && typed.includes(text);
  findReceipt(isScan ? (/^\d+$/.test(byPlace) ? byPlace : text) : typed, true);
  // A slow scanner types like a hand: its next code takes the place of this one, too.
  field()?.select();
}

/** Keys that end without Enter are the beginning of a word: the rest of it goes straight into the field. */
export function findReceipt(code: string, isFinished: boolean): void {
  setSearchText(barcodeOfPack(code));
  if (isFinished) _applyHistorySearch();
  else {
    field()?.focus();
    onHistorySearch(code);
  }
}

function _applyHistorySearch(): void {
  historySearchQuery = field()?.value.trim() ?? '';
  historyCurrentPage = 1;
  loadSalesHistory(1);
}

export function clearHistorySearch(): void {
  setSearchText('');
  if (historySearchQuery) _applyHistorySearch();
}

/** The search ends here. The on-screen keyboard types its text once more as it closes, which would load anew. */
export function leaveSearch(): void {
  if (hasKeyboard()) window.closeVirtualKeyboard?.();
  clearTimeout(_historySearchTimer);
}
