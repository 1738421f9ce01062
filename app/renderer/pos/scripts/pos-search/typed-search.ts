import { decodeKazakhDigits } from '../../lib/barcode.ts';
import { setShown } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { hasMissedCode, keyRun } from '../pos-keys/index.ts';
import { cancelEarlierSearch, hideSearchResults } from './field.ts';
import { searchProducts } from './lookup.ts';
import { showSearchResults } from './results.ts';
import { noteSearchedText } from './scan-after-text.ts';

const TYPING_PAUSE_MS = 200;

/**
 * Text that was already in the search field when the page had loaded may be several codes, or goods of the
 * last customer. So it is only searched, and the next scan replaces it. The offline page hides the field
 * while it loads, so there only the keys tell of a scan.
 */
export function searchTextTypedWhileLoading(): void {
  const text = searchField()?.value ?? '';
  if (text) {
    handleSearch(text);
    noteSearchedText(text, Number.NEGATIVE_INFINITY);
  }
  // A code that is still being typed gets onto the receipt when it ends.
  const { text: typed } = keyRun();
  const earlier = typed.includes(text) ? '' : text.replace(typed, '');
  if (hasMissedCode() || /\d{8}/.test(decodeKazakhDigits(earlier))) window.tellIncomplete?.();
}

/** Shows the matching products when the cashier stops typing for a moment. */
export function handleSearch(query: string): void {
  const isLatest = cancelEarlierSearch();
  noteSearchedText(query);
  setShown('searchClearBtn', query !== '');
  if (!query) {
    hideSearchResults();
    return;
  }
  posSearchTimeout = setTimeout(async () => {
    try {
      const products = await searchProducts(query, isLatest.signal);
      if (isLatest()) showSearchResults(products);
    } catch (error) {
      console.error('[search]', error);
    }
  }, TYPING_PAUSE_MS);
}
