import { searchField } from '../../lib/fields.ts';
import { keyRun, takeScansOfLoading } from '../pos-keys/index.ts';
import { lookUpWaitingScans, noteScanAndCheckRepeat } from './enter-key.ts';
import { noteSearchedText } from './scan-after-text.ts';
import { handleSearch } from './typed-search.ts';

/**
 * Call this when the page has started and knows the shop's rules. Looks up the codes that were scanned while
 * it was loading. Other text in the search field is only searched, and the next scan replaces it.
 */
export function lookUpScansOfLoading(): void {
  const field = searchField();
  const text = field?.value;
  const scans = takeScansOfLoading().filter(({ code, at }) => !noteScanAndCheckRepeat(code, at).isEcho);
  lookUpWaitingScans(scans.map(({ code }) => code));
  if (!field || !text) return;
  field.value = text;
  handleSearch(text);
  // The next code may follow immediately. So count the time from the last key.
  noteSearchedText(text, keyRun().lastAt);
  // So many digits were probably scanned before the first script ran. Nobody knows where each code ends.
  if (/\d{8}/.test(text)) window.tellIncomplete?.();
}
