/** Articles and their variants, from the server or, without it, from the local database. Never throws. */
import type { ArticleCard, ArticleSummary } from '../../../../records/product.ts';
import { isTillOffline } from '../../lib/context.ts';
import { type Answer, askServer } from '../../lib/server.ts';
import type { Paging } from '../../lib/tiles.ts';

type ArticleListAnswer = Answer<Paging & { items: ArticleSummary[]; total: number }>;
type ArticleCardAnswer = Answer<Pick<ArticleCard, 'article' | 'attributes' | 'variants' | 'others'>>;

/** Undefined in a browser, or if the host is too old to store articles. */
export function _vcLocalApi(): Window['DesktopBridge'] {
  return window.DesktopBridge?.getArticlesOffline ? window.DesktopBridge : undefined;
}

function _vcUseLocal(): boolean {
  return Boolean(_vcLocalApi()) && (isTillOffline() || localSearchMode);
}

export async function _vcArticlesCount(): Promise<number> {
  if (!isOnline && !_vcLocalApi()) return 0;
  return Number((await fetchArticleList('page=1', 1, ''))?.total) || 0;
}

/** Null when neither the server nor the local database has answered. */
export function _vcFetchArticles(
  page: number,
  query: string,
  signal?: AbortSignal,
): Promise<ArticleListAnswer | null> {
  return fetchArticleList(`page=${page}&q=${encodeURIComponent(query)}`, page, query, signal);
}

async function fetchArticleList(
  queryString: string,
  page: number,
  query: string,
  signal?: AbortSignal,
): Promise<ArticleListAnswer | null> {
  if (!_vcUseLocal()) {
    const { ok, answer } = await askServer<ArticleListAnswer>(`/api/pos/articles?${queryString}`, { signal });
    if (ok) return answer;
  }
  const local = await _vcLocalApi()
    ?.getArticlesOffline?.(page, query)
    .catch(() => null);
  return local?.success ? local : null;
}

/**
 * Null when neither the server nor the local database has answered. For an article that no longer exists,
 * there is an answer without `success`.
 */
export async function _vcFetchVariants(
  articleId: number,
  signal?: AbortSignal,
): Promise<ArticleCardAnswer | null> {
  const local = _vcLocalApi();
  if (!_vcUseLocal()) {
    const path = `/api/pos/articles/${encodeURIComponent(articleId)}`;
    const { failure, status, answer } = await askServer<ArticleCardAnswer>(path, { signal });
    if (!failure && (status < 500 || !local)) return answer;
  }
  return (await local?.getArticleVariantsOffline?.(articleId).catch(() => null)) ?? null;
}
