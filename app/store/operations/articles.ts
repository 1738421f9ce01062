import type { Article, ArticleCard, ArticleSummary } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

export function syncArticles(
  _db: Store,
  _articles: Article[],
): IpcResult & { articles: number; variants: number } {
  throw new Error('not built');
}

export function getArticles(
  _db: Store,
  _page?: number,
  _pageSize?: number,
  _query?: string,
): { items: ArticleSummary[]; page: number; pages: number; total: number } {
  throw new Error('not built');
}

export function getArticleVariants(_db: Store, _articleId: number): ArticleCard | null {
  throw new Error('not built');
}
