/** The back office. Nobody signs in to it: the practice shop listens to this computer alone. */
import { readFileSync } from 'node:fs';
import { Answer, type Call, html, type Routes, refuse } from '../http.ts';
import { frame } from '../office/frame.ts';
import { goodsPage } from '../office/goods-page.ts';
import { bootstrap, unfiscalized } from '../office/header.ts';
import { newProductWindow } from '../office/new-product-window.ts';
import { createProduct, deleteProducts, nextScalesNumber, suggest } from '../office/products.ts';
import { receipt, salesPage } from '../office/sales-page.ts';
import { todayPage } from '../office/today-page.ts';

function browserFile({ params }: Call): object {
  const [, kind] = /^[a-z-]+\.(css|js)$/.exec(params.file!) ?? refuse(404, 'Не найдено');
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
    return refuse(404, 'Не найдено');
  }
}

/** A page of another address can't send JSON unasked. */
const changing = (change: (call: Call) => object) => (call: Call) =>
  call.headers['content-type']?.startsWith('application/json')
    ? change(call)
    : refuse(415, 'Content-Type: application/json');

export const office: Routes = {
  'GET /': todayPage,
  'GET /products': goodsPage,
  'GET /products/new': (call: Call) => html(newProductWindow(call)),
  'GET /sales': salesPage,
  'GET /sales/:id': receipt,
  'GET /devices': (call: Call) =>
    frame(call, { main: '<iframe class="counter" src="/counter" title="Учебный прилавок"></iframe>' }),
  'GET /office/:file': browserFile,

  'GET /api/bootstrap': bootstrap,
  'GET /api/notifications/unfiscalized': unfiscalized,
  'GET /api/products/global-suggest/:barcode': suggest,
  'GET /api/products/next-scales-number': nextScalesNumber,
  'GET /api/quick-categories': ({ db }: Call) => ({
    categories: db
      .prepare(
        'SELECT id, name, icon FROM categories WHERE id IN (SELECT category_id FROM products WHERE is_quick) ORDER BY id',
      )
      .all(),
  }),
  'POST /api/products': changing(createProduct),
  'POST /api/products/delete': changing(deleteProducts),
};
