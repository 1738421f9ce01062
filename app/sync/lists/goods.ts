/*
 * Requests two lists through `pullList`, which gets the matching apply function as a callback.
 * That function checks the answer, stores it in the database and passes the result through
 * `reportUnusableRows`. The apply functions are also returned, so a caller that already has an
 * answer can store it by the same path.
 */
import type { ServerAnswer } from '../../host.ts';
import type { SyncResult } from '../../records/result.ts';
import { reportUnusableRows } from '../unusable-rows.ts';
import { type ListsHost, pullList } from './pull-list.ts';

/**
 * Downloads the products that the cashier chooses by touch: quick products, and articles with their variants.
 */
export function createGoodsSync(host: ListsHost) {
  function syncQuickProductsFromServer(): Promise<SyncResult> {
    return pullList(host, '/api/cashier-app/quick-products', applyQuickProductsData);
  }

  async function applyQuickProductsData(data: ServerAnswer): Promise<SyncResult> {
    if (!data.success || !data.categories) {
      return { success: false, error: data.error || 'Ошибка получения быстрых товаров' };
    }
    const result = await host.database.syncQuickProducts(data.categories, data.products || []);
    return reportUnusableRows(host, 'quick_products', result);
  }

  function syncArticlesFromServer(): Promise<SyncResult> {
    return pullList(host, '/api/cashier-app/articles', applyArticlesData);
  }

  async function applyArticlesData(data: ServerAnswer): Promise<SyncResult> {
    // An empty array passes and is stored, while an answer without the list leaves the stored
    // articles untouched.
    if (!data.success || !Array.isArray(data.articles)) {
      return { success: false, error: data.error || 'Ошибка получения артикулов' };
    }
    return reportUnusableRows(host, 'articles', await host.database.syncArticles(data.articles));
  }

  return {
    syncQuickProductsFromServer,
    applyQuickProductsData,
    syncArticlesFromServer,
    applyArticlesData,
  };
}
