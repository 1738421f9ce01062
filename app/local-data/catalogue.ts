import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import { listAnswer, singleAnswer, withErrorAnswer } from './answers.ts';

const ARTICLES_PER_PAGE = 20;

/** Handles requests for the products in the local database. */
export function catalogueHandlers(host: Pick<Host, 'database'>): RequestHandlers {
  return {
    'search-products-offline': (query) => listAnswer('products', () => host.database.searchProducts(query)),

    'get-product-by-barcode-offline': (barcode) =>
      singleAnswer('product', () => host.database.getProductByBarcode(barcode)),

    'get-product-by-id-offline': (id) => singleAnswer('product', () => host.database.getProductById(id)),

    'get-bundle-items-offline': (bundleId) =>
      listAnswer('items', () => host.database.getBundleItems(bundleId)),

    async 'upsert-products-offline'(products) {
      const answer = await withErrorAnswer(() => host.database.upsertProductsFromServer(products || []));
      if (!answer.success) console.error('Ошибка upsert-products-offline:', answer.error);
      return answer;
    },

    'get-quick-categories-offline': (page) =>
      pagedAnswer('categories', () => host.database.getQuickCategories(page || 1)),

    'get-quick-products-offline': (categoryId, page) =>
      pagedAnswer('items', () => host.database.getQuickProductsByCategory(categoryId, page || 1)),

    'get-articles-offline': (page, query) =>
      pagedAnswer('items', () => host.database.getArticles(page || 1, ARTICLES_PER_PAGE, query || '')),

    'get-article-variants-offline': (articleId) =>
      withErrorAnswer(async () => {
        const article = await host.database.getArticleVariants(articleId);
        return article ? { success: true, ...article } : { success: false, error: 'Артикул не найден' };
      }),

    async 'get-category-restrictions'() {
      try {
        return await host.database.getCategoryRestrictions();
      } catch (error) {
        console.error('Ошибка get-category-restrictions:', errorText(error));
        return [];
      }
    },
  };
}

function pagedAnswer<Page extends object>(
  key: 'items' | 'categories',
  read: () => Promise<Page>,
): Promise<IpcResult & Page> {
  const emptyPage = { [key]: [], page: 1, pages: 1, total: 0 } as unknown as Page;
  return withErrorAnswer(async () => ({ success: true, ...(await read()) }), emptyPage);
}
