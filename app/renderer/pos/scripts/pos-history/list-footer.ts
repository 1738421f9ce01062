/** The part below the list: the sum of a chosen day, and the page numbers. */
import { makeElement } from '../../../lib/elements.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { pagerButtons } from '../../lib/pager.ts';
import { _historyFormatDateRu, getCheckSuffix } from './texts.ts';

/**
 * Only hides both parts. Their old contents stay until the next update replaces them.
 */
export function hideListFooter(): void {
  setShown('historyPagination', false);
  setShown('historySummary', false);
}

export function updateHistoryPagination(): void {
  setShown('historyPagination', historyTotalPages > 1);
  // The buttons look up loadHistoryPage on window when they are used. Importing it from
  // load-list.ts would make a circle, because that module imports this one.
  const pageButtons = pagerButtons(historyCurrentPage, historyTotalPages, (page) =>
    window.loadHistoryPage?.(page),
  );
  findById('historyPaginationPages')?.replaceChildren(...pageButtons);
}

export function updateHistorySummary(): void {
  setShown('historySummary', historyTotalSales > 0 && Boolean(historySelectedDate));
  // For the current shift the summary has just been hidden, so its text needs no update.
  if (!historySelectedDate) return;
  findById('historySummaryText')?.replaceChildren(
    makeElement('b', {}, String(historyTotalSales)),
    ` чек${getCheckSuffix(historyTotalSales)} за ${_historyFormatDateRu(historySelectedDate)} · `,
    makeElement('b', {}, formatTenge(historyTotalAmount)),
  );
}
