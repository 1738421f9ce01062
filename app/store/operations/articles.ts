import type { Article, ArticleCard, ArticleSummary, Product } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import { findInList, replaceList, searchList } from '../lists.ts';
import { asText, isProduct, sift, type Unusable, unusable } from '../odd-rows.ts';
import { type Page, pageOf } from '../pages.ts';
import { productById } from '../products.ts';
import type { Store } from '../store.ts';
import { fold, wordsOf } from '../words.ts';

export function syncArticles(
  db: Store,
  sent: Article[],
): IpcResult & Unusable & { articles: number; variants: number } {
  let { rows, odd } = sift(sent);
  function usable<Row>(list: Row[] | undefined, productOf: (row: Row) => Product): Row[] {
    const all = Array.isArray(list) ? list : [];
    const kept = all.filter((row) => row && isProduct(productOf(row)));
    odd += all.length - kept.length;
    return kept;
  }
  const articles = rows.map((article) => ({
    ...article,
    variants: usable(article.variants, (variant) => variant.product),
    others: usable(article.others, (product) => product),
  }));
  replaceList(
    db,
    'article',
    articles.map((record) => ({ id: record.id, words: fold(record.name ?? ''), record })),
  );
  const variants = articles.reduce((sum, article) => sum + article.variants.length, 0);
  return { success: true, articles: articles.length, variants, ...unusable(odd) };
}

export function getArticles(
  db: Store,
  page = 1,
  pageSize = 20,
  query = '',
): Page & { items: ArticleSummary[] } {
  const found = pageOf(searchList<Article>(db, 'article', wordsOf(query)), page, pageSize);
  return { ...found, items: found.items.map((article) => summary(db, article)) };
}

function summary(db: Store, { id, name, photo, variants = [], others = [] }: Article): ArticleSummary {
  const products = [...variants.map((variant) => variant.product), ...others].map(fresh(db));
  const prices = products.map((product) => Number(product.price) || 0);
  return {
    id,
    name,
    price_min: Math.min(...prices),
    price_max: Math.max(...prices),
    stock: products.reduce((sum, product) => sum + (product.stock_quantity ?? 0), 0),
    photo: photo ?? null,
  };
}

export function getArticleVariants(db: Store, articleId: number): ArticleCard | null {
  const article = findInList<Article>(db, 'article', 'id', articleId);
  if (!article) return null;
  const { id, name, photo, attributes = [], variants = [], others = [] } = article;
  return {
    article: { id, name, photo: photo ?? null },
    attributes,
    variants: variants.map((variant) => ({ ...variant, product: fresh(db)(variant.product) })),
    others: others.map(fresh(db)),
  };
}

/** The catalogue is newer than the copy that came with the article. */
const fresh = (db: Store) => (product: Product) => ({
  ...product,
  barcode: asText(product.barcode) as string,
  ...productById(db, product.id),
});
