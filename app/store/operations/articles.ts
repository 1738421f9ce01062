/*
 * Stores the shop's articles as one list and answers from it with a page of summaries or with one
 * article's card. A stored article carries copies of its products in `variants` and `others`. On
 * reading, the catalogue's row for the same product id is laid over the copy, so prices and stock
 * follow the catalogue without another sync of articles.
 */
import type { Article, ArticleCard, ArticleSummary, Product } from '../../records/product.ts';
import type { IpcResult } from '../../records/result.ts';
import { findInList, replaceList, searchList } from '../lists.ts';
import { type PageInfo, paginate } from '../pagination.ts';
import { productById } from '../products.ts';
import { searchWordsOf, toSearchText } from '../search-words.ts';
import type { Store } from '../store.ts';
import {
  asTextOrNull,
  isProduct,
  selectUsableRows,
  type UnusableField,
  unusableField,
} from '../unusable-rows.ts';

export function syncArticles(
  db: Store,
  sent: Article[],
): IpcResult & UnusableField & { articles: number; variants: number } {
  let { rows, unusable } = selectUsableRows(sent);
  // Adds to the outer `unusable`, so that count is complete only after `articles` has been built
  // below. A list that is missing or is not an array counts as empty, not as unusable.
  function selectUsable<Row>(list: Row[] | undefined, productOf: (row: Row) => Product): Row[] {
    const all = Array.isArray(list) ? list : [];
    const kept = all.filter((row) => row && isProduct(productOf(row)));
    unusable += all.length - kept.length;
    return kept;
  }
  const articles = rows.map((article) => ({
    ...article,
    variants: selectUsable(article.variants, (variant) => variant.product),
    others: selectUsable(article.others, (product) => product),
  }));
  // The search text holds only the article's own name, so a query for a variant's name or barcode
  // does not find the article here.
  replaceList(
    db,
    'article',
    articles.map((record) => ({ id: record.id, words: toSearchText(record.name ?? ''), record })),
  );
  const variants = articles.reduce((sum, article) => sum + article.variants.length, 0);
  return { success: true, articles: articles.length, variants, ...unusableField(unusable) };
}

export function getArticles(
  db: Store,
  page = 1,
  pageSize = 20,
  query = '',
): PageInfo & { items: ArticleSummary[] } {
  // The page is cut out first, because each summary looks up all products of its article in the
  // catalogue.
  const found = paginate(searchList<Article>(db, 'article', searchWordsOf(query)), page, pageSize);
  return { ...found, items: found.items.map((article) => summarizeArticle(db, article)) };
}

function summarizeArticle(
  db: Store,
  { id, name, photo, variants = [], others = [] }: Article,
): ArticleSummary {
  const products = [...variants.map((variant) => variant.product), ...others].map(withCatalogueData(db));
  // A price that is missing or not a number counts as 0 and so pulls `price_min` down to 0.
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
    variants: variants.map((variant) => ({ ...variant, product: withCatalogueData(db)(variant.product) })),
    others: others.map(withCatalogueData(db)),
  };
}

/**
 * An article contains copies of its products. The catalogue's data replace these copies, because they are
 * newer.
 */
const withCatalogueData = (db: Store) => (product: Product) => ({
  ...product,
  barcode: asTextOrNull(product.barcode) as string,
  ...productById(db, product.id),
});
