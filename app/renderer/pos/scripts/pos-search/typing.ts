/*
 * Searches the catalogue after a 200 ms wait and passes the matches to the results list; an empty
 * text hides the list at once.
 */
import { setShown } from '../../lib/dom.ts';
import { hideResults, startTypedSearch } from './field.ts';
import { searchProducts } from './lookup.ts';
import { showResults } from './results.ts';
import { noteSearched } from './scan-after-text.ts';

const TYPING_PAUSE_MS = 200;

/** The live search: shows what matches the text once the typing rests. */
export function handleSearch(query: string): void {
  const isLatest = startTypedSearch();
  noteSearched(query);
  setShown('searchClearBtn', query !== '');
  if (!query) {
    hideResults();
    return;
  }
  posSearchTimeout = setTimeout(async () => {
    try {
      const products = await searchProducts(query);
      // A slow answer may arrive after a newer search has begun, and must not replace its list.
      if (isLatest()) showResults(products);
    } catch (error) {
      console.error('[search]', error);
    }
  }, TYPING_PAUSE_MS);
}
