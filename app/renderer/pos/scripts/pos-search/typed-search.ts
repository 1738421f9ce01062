import { setShown } from '../../lib/dom.ts';
import { cancelEarlierSearch, hideSearchResults } from './field.ts';
import { searchProducts } from './lookup.ts';
import { showSearchResults } from './results.ts';
import { noteSearchedText } from './scan-after-text.ts';

const TYPING_PAUSE_MS = 200;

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
      const products = await searchProducts(query);
      if (isLatest()) showSearchResults(products);
    } catch (error) {
      console.error('[search]', error);
    }
  }, TYPING_PAUSE_MS);
}
