/** The back office. It needs no sign-in, because the shop accepts connections only from this computer. */
import { readFileSync } from 'node:fs';
import { Answer, type Call, htmlAnswer, type Routes, refuse } from '../http.ts';
import { goodsPage } from '../office/goods-page.ts';
import { headerData, unfiscalizedCount } from '../office/header-data.ts';
import { newProductWindow } from '../office/new-product-window.ts';
import { officePage } from '../office/office-page.ts';
import { createProduct, deleteProducts, nextScalesNumber, suggestProduct } from '../office/products.ts';
import { receiptContent, salesPage } from '../office/sales-page.ts';
import { todayPage } from '../office/today-page.ts';

/**
 * The pattern admits only lowercase letters and hyphens before the extension, so a name can hold
 * no slash or parent folder and the path stays inside office/browser. For `goods.js` the second
 * match element is `js`, which selects the content type.
 */
function serveBrowserFile({ params }: Call): object {
  const [, kind] = /^[a-z-]+\.(css|js)$/.exec(params.file!) ?? refuse(404, 'Не найдено');
  // With no-cache the browser may keep a copy but must ask the server before using it again. The
  // file is read from disk on each request, so an edit shows up without a restart.
  const headers = {
    'content-type': `text/${kind === 'js' ? 'javascript' : 'css'}; charset=utf-8`,
    'cache-control': 'no-cache',
  };
  try {
    return new Answer(
      200,
      readFileSync(new URL(`../office/browser/${params.file}`, import.meta.url)),
      headers,
    );
  } catch {
    // Any read error ends here, so a well-formed name without a file gets the same 404 as a
    // malformed one.
    return refuse(404, 'Не найдено');
  }
}

/** Accepts only JSON. A browser does not let web pages of other sites send JSON here. */
const requireJson = (change: (call: Call) => object) => (call: Call) =>
  call.headers['content-type']?.startsWith('application/json')
    ? change(call)
    : refuse(415, 'Content-Type: application/json');

/**
 * The two routes that change products are wrapped in requireJson, and a new changing route needs
 * the same wrapper. The quick categories are limited to those with at least one quick product, so
 * an empty category doesn't appear.
 */
export const officeRoutes: Routes = {
  'GET /': todayPage,
  'GET /products': goodsPage,
  'GET /products/new': (call: Call) => htmlAnswer(newProductWindow(call)),
  'GET /sales': salesPage,
  'GET /sales/:id': receiptContent,
  'GET /devices': (call: Call) =>
    officePage(call, { main: '<iframe class="counter" src="/counter" title="Учебный прилавок"></iframe>' }),
  'GET /office/:file': serveBrowserFile,

  'GET /api/bootstrap': headerData,
  'GET /api/notifications/unfiscalized': unfiscalizedCount,
  'GET /api/products/global-suggest/:barcode': suggestProduct,
  'GET /api/products/next-scales-number': nextScalesNumber,
  'GET /api/quick-categories': ({ db }: Call) => ({
    categories: db
      .prepare(
        'SELECT id, name, icon FROM categories WHERE id IN (SELECT category_id FROM products WHERE is_quick) ORDER BY id',
      )
      .all(),
  }),
  'POST /api/products': requireJson(createProduct),
  'POST /api/products/delete': requireJson(deleteProducts),
};
