/** What stands under the list: the sum of a chosen day, and the pages. */
import { make } from '../../../lib/elements.ts';
import { tenge } from '../../lib/amounts.ts';
import { find, setShown } from '../../lib/dom.ts';
import { pageKeys } from '../../lib/pager.ts';
import { _historyFormatDateRu, getCheckSuffix } from './texts.ts';

export function hidePaging(): void {
  setShown('historyPagination', false);
  setShown('historySummary', false);
}

export function updateHistoryPagination(): void {
  // One page needs no keys, so the bar appears from two pages on. The keys are still rebuilt while
  // it is hidden, so that none from an earlier list stay in it.
  setShown('historyPagination', historyTotalPages > 1);
  const keys = pageKeys(historyCurrentPage, historyTotalPages, (page) => window.loadHistoryPage?.(page));
  find('historyPaginationPages')?.replaceChildren(...keys);
}

export function updateHistorySummary(): void {
  setShown('historySummary', historyTotalSales > 0 && Boolean(historySelectedDate));
  // Without a day the block was just hidden, so its old text can stay, and the date formatter
  // below is reached only with a day.
  if (!historySelectedDate) return;
  find('historySummaryText')?.replaceChildren(
    make('b', {}, String(historyTotalSales)),
    ` чек${getCheckSuffix(historyTotalSales)} за ${_historyFormatDateRu(historySelectedDate)} · `,
    make('b', {}, tenge(historyTotalAmount)),
  );
}
