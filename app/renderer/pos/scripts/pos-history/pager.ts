/** What stands under the list: the sum of a chosen day, and the pages. */
import { make } from '../../../lib/elements.ts';
import { tenge } from '../../lib/amounts.ts';
import { find, setShown } from '../../lib/dom.ts';
import { _historyFormatDateRu, getCheckSuffix, pageEntries } from './texts.ts';

export function hidePaging(): void {
  setShown('historyPagination', false);
  setShown('historySummary', false);
}

export function updateHistoryPagination(): void {
  setShown('historyPagination', historyTotalPages > 1);
  const keys = buildPaginationPages(historyCurrentPage, historyTotalPages);
  find('historyPaginationPages')?.replaceChildren(...keys);
}

export function buildPaginationPages(current: number, total: number): HTMLElement[] {
  const key = (page: number, face: Node | string, more: Partial<HTMLButtonElement>) =>
    make(
      'button',
      { type: 'button', className: 'key', onclick: () => window.loadHistoryPage?.(page), ...more },
      face,
    );
  const step = (page: number, side: string, ariaLabel: string) =>
    key(page, make('span', { className: `icon icon-chevron-${side}` }), {
      ariaLabel,
      disabled: page < 1 || page > total,
    });
  return [
    step(current - 1, 'left', 'Предыдущая страница'),
    ...pageEntries(current, total).map((page) =>
      page
        ? key(page, String(page), page === current ? { className: 'key active' } : {})
        : make('span', {}, '...'),
    ),
    step(current + 1, 'right', 'Следующая страница'),
  ];
}

export function updateHistorySummary(): void {
  setShown('historySummary', historyTotalSales > 0 && Boolean(historySelectedDate));
  if (!historySelectedDate) return;
  find('historySummaryText')?.replaceChildren(
    make('b', {}, String(historyTotalSales)),
    ` чек${getCheckSuffix(historyTotalSales)} за ${_historyFormatDateRu(historySelectedDate)} · `,
    make('b', {}, tenge(historyTotalAmount)),
  );
}
