/*
 * Lets a till find goods by code, words, ids, quick buttons or articles, add a product for an
 * unknown barcode, and set a price. Product lists come from `findProducts`, to which the handlers
 * pass the end of the SQL query and its values. Longer lists are read in full and then cut by
 * `pageOfRows`. Adding and pricing belong together: a new product starts at price 0 with the
 * `quick_added` mark, and that mark lets `updatePrice` change it even when price editing is
 * switched off.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { ArticleSummary, Product } from '../../app/records/product.ts';
import { inOtherKeyboardLayout, searchWordsOf, toSearchText } from '../../app/store/search-words.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { jsonAnswer, type Routes, refuse } from '../http.ts';
import { findProductByCode, findProducts } from '../products.ts';
import { addProduct } from '../seed.ts';
import { readArticle } from './reference-lists.ts';

const productNotFound = () => jsonAnswer({ success: false, error: 'Товар не найден' }, 404);

/**
 * Finds the same products as the till's own search. Every word must be in the name; a word with a digit may
 * also be in the barcode. Names that begin with the first word come first. If nothing is found, the words are
 * tried as if they were typed in the other keyboard layout.
 */
function searchProducts({ db, query }: CashierCall): object {
  const words = searchWordsOf(query.get('q') ?? '');
  const products = productsWithWords(db, words);
  return {
    success: true,
    products: products.length ? products : productsWithWords(db, words.map(inOtherKeyboardLayout)),
  };
}

function productsWithWords(db: DatabaseSync, words: string[]): Product[] {
  // Without words there would be nothing between WHERE and ORDER BY, and the query would not be
  // valid SQL.
  if (!words.length) return [];
  // Each word gets its own condition with one placeholder. 'milk' is looked for in the name alone,
  // '460' in the name, a space and the barcode. The space keeps a word from matching across the
  // end of the name and the start of the barcode.
  const conditions = words.map(
    (word) => `instr(name_lower || ${/\d/.test(word) ? "' ' || barcode" : "''"}, ?)`,
  );
  // The values are bound in order: one for each condition, then the first word again for the
  // sorting. The comparison gives 1 for a name that begins with that word, so DESC puts such names
  // on top.
  return findProducts(
    db,
    `WHERE ${conditions.join(' AND ')} ORDER BY instr(name_lower, ?) = 1 DESC, name_lower LIMIT 50`,
    ...words,
    words[0]!,
  );
}

/** An unknown code becomes a new product. Its price must still be set. */
function findOrAddProduct({ db, settings, params }: CashierCall): object {
  const barcode = params.barcode!;
  // A known product is returned before the setting is checked, so this call also works as a plain
  // lookup when quick adding is off.
  const known = findProductByCode(db, barcode);
  if (known) return known;
  // Only codes of 4 to 13 digits may become products.
  if (!settings.quick_add_product_enabled || !/^\d{4,13}$/.test(barcode)) return productNotFound();
  const id = addProduct(db, {
    name: `Новый товар ${barcode}`,
    price: 0,
    barcode,
    stock_quantity: 0,
    quick_added: 1,
  });
  // The new row is read back so that the answer has the same form as for a known product.
  return findProducts(db, 'WHERE id = ?', id)[0]!;
}

function updatePrice({ db, settings, params, body }: CashierCall): object {
  const price = Number(body.sale_price);
  const product = db.prepare('SELECT quick_added FROM products WHERE id = ?').get(Number(params.id));
  if (!product) return productNotFound();
  // Written as a negation so that NaN, from a missing or non-numeric price, is refused as well;
  // `price <= 0` would let it through.
  if (!(price > 0)) refuse(400, 'Неверная цена');
  // The update below leaves `quick_added` as it is, so such a product can be priced again later.
  if (!settings.pos_allow_price_edit && !product.quick_added)
    refuse(403, 'Изменение цены на кассе отключено');
  db.prepare('UPDATE products SET price = ? WHERE id = ?').run(price, Number(params.id));
  return { success: true };
}

/** One page of a list. Pages are counted from 1. */
function pageOfRows<Row>(rows: Row[], asked: string | null, size: number) {
  // 50 rows with a size of 24 make 3 pages. Asking for page 9 gives page 3 with the last 2 rows,
  // and a missing or non-numeric page gives page 1. An empty list still counts as one page.
  const pages = Math.max(1, Math.ceil(rows.length / size));
  const page = Math.min(pages, Math.max(1, Number(asked) || 1));
  return { items: rows.slice((page - 1) * size, page * size), page, pages, total: rows.length };
}

function listQuickProducts({ db, query }: CashierCall): object {
  // A missing category becomes 0, and then the answer lists the categories that have quick
  // products. `type` tells the till which of the two it got.
  const category = Number(query.get('category_id'));
  if (category) {
    const products = findProducts(db, 'WHERE is_quick AND category_id = ? ORDER BY id', category);
    return { success: true, type: 'products', ...pageOfRows(products, query.get('page'), 24) };
  }
  const groups = db
    .prepare(
      'SELECT * FROM categories WHERE id IN (SELECT category_id FROM products WHERE is_quick) ORDER BY id',
    )
    .all();
  return { success: true, type: 'categories', ...pageOfRows(groups, query.get('page'), 24) };
}

function listArticles({ db, query }: CashierCall): object {
  // The joins leave out an article that has no variants.
  const rows = db
    .prepare(
      `SELECT articles.id, articles.name, min(price) AS price_min, max(price) AS price_max,
         total(stock_quantity) AS stock
       FROM articles JOIN article_variants ON article_id = articles.id JOIN products ON products.id = product_id
       WHERE instr(articles.name_lower, ?) GROUP BY articles.id ORDER BY articles.name_lower`,
    )
    .all(toSearchText(query.get('q') ?? '').trim()) as unknown as ArticleSummary[];
  const page = pageOfRows(rows, query.get('page'), 20);
  // Photos are read one article at a time, so this waits until the list is cut to at most 20 rows.
  const items = page.items.map((row) => ({ ...row, photo: readArticle(db, row.id)?.photo }));
  return { success: true, ...page, items };
}

function showArticle({ db, params }: CashierCall): object {
  const found = readArticle(db, Number(params.id));
  if (!found) return jsonAnswer({ success: false, error: 'Артикул не найден' }, 404);
  // Whatever else `readArticle` returns goes into the answer beside the article, so a field added
  // there also reaches the till.
  const { id, name, photo, ...choice } = found;
  return { success: true, article: { id, name, photo }, ...choice };
}

/**
 * For `products-by-ids` the ids are bound as one JSON array, so the SQL text is the same for any
 * number of them. Ids without a product are simply absent from the answer.
 */
export const goodsRoutes: Routes = routesForCashiers({
  'GET /api/pos/product/:barcode': ({ db, params }): Product | object =>
    findProductByCode(db, params.barcode!) ?? productNotFound(),
  'GET /api/pos/search': searchProducts,
  'POST /api/pos/quick-add/:barcode': findOrAddProduct,
  'POST /api/pos/update-price/:id': updatePrice,
  'POST /api/pos/products-by-ids': ({ db, body }) => ({
    success: true,
    products: findProducts(
      db,
      'WHERE id IN (SELECT value FROM json_each(?))',
      JSON.stringify(body.ids ?? []),
    ),
  }),
  'GET /api/pos/quick-products': listQuickProducts,
  'GET /api/pos/articles': listArticles,
  'GET /api/pos/articles/:id': showArticle,
});
