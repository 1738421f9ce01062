/** Fills the list from the server, from the local database, or from both. */
import { makeElement } from '../../../lib/elements.ts';
import { isDesktop } from '../../lib/context.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { setOnlineStatus } from '../pos-core/index.ts';
import { hideDetails } from './card/open-details.ts';
import { hideListFooter, updateHistoryPagination, updateHistorySummary } from './list-footer.ts';
import {
  type ListRequest,
  type ListView,
  loadLocalView,
  loadMergedView,
  loadServerView,
} from './list-views.ts';
import { setListContent, showRows } from './sale-list.ts';

const startListLoad = createLatestTracker();

/** Never rejects. */
export async function loadSalesHistory(page = 1): Promise<void> {
  // Must come before the first await, so that the order of the calls decides which load is the
  // latest, and not the order of the answers.
  const isLatestLoad = startListLoad();
  // The day and the search are copied here, because the cashier can change both while the load is
  // waiting.
  const request = { page, day: historySelectedDate, query: historySearchQuery, signal: isLatestLoad.signal };
  hideDetails();
  const view =
    isDesktop() && !isOnline
      ? await loadLocalView(request).catch(emptyViewOnError('Ошибка загрузки локальной истории'))
      : await loadViewWithServer(request, isLatestLoad);
  // A null view means that a newer load has taken over, so nothing is drawn.
  if (isLatestLoad() && view) drawView(view);
}

export function loadHistoryPage(page: number): void {
  if (page >= 1 && page <= historyTotalPages) loadSalesHistory(page);
}

async function loadViewWithServer(
  request: ListRequest,
  isLatestLoad: () => boolean,
): Promise<ListView | null> {
  showListMessage(makeElement('span', { className: 'spinner' }), 'Загрузка истории...');
  // Unsent sales are merged only into the current shift. A chosen day comes from the server alone.
  if (isDesktop() && !request.day) {
    try {
      return await loadMergedView(request);
    } catch (error) {
      console.warn('Мерж оффлайн-истории не удался, fallback на серверную:', error);
    }
  }
  try {
    // After a failed merge a newer load may already be running, and then a second request would be
    // wasted.
    return isLatestLoad() ? await loadServerView(request) : null;
  } catch (error) {
    console.error('Ошибка загрузки истории:', error);
  }
  // Must stay before the change of isOnline: the failure of an outdated load says nothing about
  // the connection and must not switch the till to offline.
  if (!isLatestLoad()) return null;
  if (!isDesktop()) return { rows: [], emptyText: 'Ошибка загрузки' };
  isOnline = false;
  setOnlineStatus(false);
  return loadLocalView(request).catch(emptyViewOnError('Ошибка загрузки'));
}

function emptyViewOnError(emptyText: string): (error: unknown) => ListView {
  return (error) => {
    console.error('Ошибка загрузки истории:', error);
    return { rows: [], emptyText };
  };
}

function drawView({ rows, emptyText, localSales, paging }: ListView): void {
  if (rows.length === 0) {
    showListMessage(emptyText);
    return;
  }
  // Must be set before showRows, because makeHistoryRow looks up each local row in this cache.
  if (localSales) offlineSalesCache = localSales;
  // Only views with the server's list have paging, so its presence also tells the rows which kind
  // of list they are in.
  showRows(rows, Boolean(paging));
  if (!paging) {
    hideListFooter();
    return;
  }
  // The footer functions take no arguments and read these globals, so they are set first.
  historyCurrentPage = paging.page;
  historyTotalPages = paging.pages;
  historyTotalSales = paging.count;
  historyTotalAmount = paging.amount;
  updateHistoryPagination();
  updateHistorySummary();
}

function showListMessage(...content: (Node | string)[]): void {
  setListContent(makeElement('p', { className: 'list-notice' }, ...content));
  hideListFooter();
}
