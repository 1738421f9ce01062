/** Fills the list: from the server, from this computer, or from both. */
import { make } from '../../../lib/elements.ts';
import { isDesktop } from '../../lib/context.ts';
import { latestOnly } from '../../lib/latest.ts';
import { setOnlineStatus } from '../pos-core/index.ts';
import { putCardAway } from './card/open.ts';
import { showInList, showRows } from './list.ts';
import { hidePaging, updateHistoryPagination, updateHistorySummary } from './pager.ts';
import { localView, mergedView, serverView, type View, type Wanted } from './views.ts';

const startLoad = latestOnly();

/** Never throws. */
export async function loadSalesHistory(page = 1): Promise<void> {
  // Each load gets its own check. An outdated load isn't stopped: it runs to its end, and its
  // result is dropped below.
  const isNewest = startLoad();
  const wanted = { page, day: historySelectedDate, query: historySearchQuery };
  putCardAway();
  const view =
    isDesktop() && !isOnline
      ? await localView(wanted).catch(failed('Ошибка загрузки локальной истории'))
      : await viewWithServer(wanted, isNewest);
  if (isNewest() && view) draw(view);
}

export function loadHistoryPage(page: number): void {
  // The limit is the page count of the last view drawn with paging. Pages outside it are ignored.
  if (page >= 1 && page <= historyTotalPages) loadSalesHistory(page);
}

async function viewWithServer(wanted: Wanted, isNewest: () => boolean): Promise<View | null> {
  showNotice(make('span', { className: 'spinner' }), 'Загрузка истории...');
  if (isDesktop() && !wanted.day) {
    try {
      return await mergedView(wanted);
    } catch (error) {
      // A failed merge isn't final. The server's list is tried alone before the till is declared
      // offline.
      console.warn('Мерж оффлайн-истории не удался, fallback на серверную:', error);
    }
  }
  try {
    return isNewest() ? await serverView(wanted) : null;
  } catch (error) {
    console.error('Ошибка загрузки истории:', error);
  }
  if (!isNewest()) return null;
  // Outside the desktop app there is no local database to fall back on, so the list stays empty
  // with an error text.
  if (!isDesktop()) return { rows: [], empty: 'Ошибка загрузки' };
  // With this flag off, the next load on the desktop goes straight to the local database.
  isOnline = false;
  setOnlineStatus(false);
  return localView(wanted).catch(failed('Ошибка загрузки'));
}

/**
 * Takes the text first and returns the handler for catch, so a failed local load becomes an empty
 * view and loadSalesHistory doesn't reject.
 */
function failed(empty: string): (error: unknown) => View {
  return (error) => {
    console.error('Ошибка загрузки истории:', error);
    return { rows: [], empty };
  };
}

function draw({ rows, empty, local, paging }: View): void {
  // Returns before the cache and the page numbers are touched, so they keep the values of the
  // previous view.
  if (rows.length === 0) {
    showNotice(empty);
    return;
  }
  if (local) offlineSalesCache = local;
  showRows(rows, Boolean(paging));
  if (!paging) {
    hidePaging();
    return;
  }
  historyCurrentPage = paging.page;
  historyTotalPages = paging.pages;
  historyTotalSales = paging.count;
  historyTotalAmount = paging.amount;
  updateHistoryPagination();
  updateHistorySummary();
}

function showNotice(...content: (Node | string)[]): void {
  // showInList also disconnects the observer of the last row, so no rows of the old list are added
  // below the notice.
  showInList(make('p', { className: 'list-notice' }, ...content));
  hidePaging();
}
