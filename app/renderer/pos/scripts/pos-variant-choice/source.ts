/** Models and their variants: from the server, or from the till where that is away. Nothing here throws. */
import type { ArticleCard, ArticleSummary } from '../../../../records/product.ts';
import { isCutOff } from '../../lib/context.ts';
import { type Answer, askServer } from '../../lib/server.ts';
import type { Paging } from '../../lib/tiles.ts';

type ArticleList = Answer<Paging & { items: ArticleSummary[]; total: number }>;
type Card = Answer<Pick<ArticleCard, 'article' | 'attributes' | 'variants' | 'others'>>;

/** An older host keeps no articles. */
export function _vcLocalApi(): Window['DesktopBridge'] {
  return window.DesktopBridge?.getArticlesOffline ? window.DesktopBridge : undefined;
}

function _vcUseLocal(): boolean {
  return Boolean(_vcLocalApi()) && (isCutOff() || localSearchMode);
}

export async function _vcArticlesCount(): Promise<number> {
  if (!isOnline && !_vcLocalApi()) return 0;
  return Number((await listOf('page=1', 1, ''))?.total) || 0;
}

/** Null when nobody can tell. */
export function _vcFetchArticles(page: number, query: string): Promise<ArticleList | null> {
  return listOf(`page=${page}&q=${encodeURIComponent(query)}`, page, query);
}

async function listOf(search: string, page: number, query: string): Promise<ArticleList | null> {
  if (!_vcUseLocal()) {
    const { ok, answer } = await askServer<ArticleList>(`/api/pos/articles?${search}`);
    if (ok) return answer;
  }
  const local = await _vcLocalApi()
    ?.getArticlesOffline?.(page, query)
    .catch(() => null);
  return local?.success ? local : null;
}

/** Null when nobody can tell; a model that is gone is an answer without success. */
export async function _vcFetchVariants(articleId: number): Promise<Card | null> {
  const local = _vcLocalApi();
  if (!_vcUseLocal()) {
    const path = `/api/pos/articles/${encodeURIComponent(articleId)}`;
    const { failure, status, answer } = await askServer<Card>(path);
    if (!failure && (status < 500 || !local)) return answer;
  }
  return (await local?.getArticleVariantsOffline?.(articleId).catch(() => null)) ?? null;
}
