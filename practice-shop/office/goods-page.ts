/*
 * Builds the product list page. The query's search words, category and state become one FROM and
 * WHERE text, which serves both the count and the rows, so the footer's total always describes the
 * same products as the table. The finished list goes into the full page and is also handed to
 * `officePage` on its own, which decides which of the two to send.
 */
import type { SQLInputValue } from 'node:sqlite';
import { searchWordsOf } from '../../app/store/search-words.ts';
import { type Call, escapeHtml } from '../http.ts';
import {
  countRows,
  emptyNote,
  filterSelect,
  formatNumber,
  moneyMarkup,
  pageLimitAndFooter,
  searchBar,
} from './list-markup.ts';
import { officePage } from './office-page.ts';
import { listCategories } from './products.ts';
import { GOODS_STATES } from './states.ts';

function productRow(product: Record<string, unknown>): string {
  const { id, name, barcode, category, price, unit, stock_quantity: stock, is_universal } = product;
  // A stock of null leaves the cell without text, while a stock of 0 is still written out with its
  // unit.
  const stockText = stock === null ? '' : `${formatNumber(stock)} ${escapeHtml(unit)}`;
  // A universal product may have the price 0 and then shows 0 ₸. Another product without a price
  // gets the red mark instead.
  const priceMarkup = price || is_universal ? moneyMarkup(price) : '<span class="bad">нет цены</span>';
  return `<tr>
  <td class="tick"><input class="check row-check" type="checkbox" value="${id}" aria-label="${escapeHtml(name)}" onchange="onSelectionChange()"></td>
  <td>${escapeHtml(name)}<small>${[barcode, category].filter(Boolean).map(escapeHtml).join(' · ')}</small></td>
  <td class="amount${Number(stock) > 0 ? '' : ' bad'}">${stockText}</td>
  <td class="amount"><b>${priceMarkup}</b></td>
</tr>`;
}

/** The newest products come first, so a product that was just made is at the top. */
function goodsList({ db, query }: Call): string {
  // Each search word becomes one condition with its own placeholder, and a product must match them
  // all. The values must stay in the order of the placeholders: first the words, then the
  // category. Inside the SQL, `coalesce` matters because a product without extra codes would
  // otherwise make the whole joined text null and never match.
  const values: SQLInputValue[] = searchWordsOf(query.get('search') ?? '');
  const conditions = values.map(
    () =>
      `instr(name_lower || ' ' || barcode || ' ' ||
         coalesce((SELECT group_concat(code, ' ') FROM product_codes WHERE product_id = products.id), ''), ?)`,
  );
  if (query.get('category')) {
    conditions.push('category_id = ?');
    // A category that is not a number is bound as 0 instead of NaN.
    values.push(Number(query.get('category')) || 0);
  }
  // The state is only a key into `GOODS_STATES`, so its text never enters the SQL. An unknown or
  // absent state adds `true`, which also keeps the WHERE clause valid when there is no other
  // condition.
  conditions.push(GOODS_STATES[query.get('state') ?? '']?.where ?? 'true');
  const from = `products WHERE ${conditions.join(' AND ')}`;
  const total = countRows(db, from, ...values);
  if (!total) return emptyNote('Таких товаров нет');
  const { limit, foot } = pageLimitAndFooter(query, total);
  const rows = db
    .prepare(
      `SELECT *, (SELECT name FROM categories WHERE id = category_id) AS category FROM ${from} ORDER BY id DESC ${limit}`,
    )
    .all(...values);
  return `<div class="rows"><table>
<thead><tr>
  <th class="tick"><input class="check" id="check-all" type="checkbox" aria-label="Выбрать все" onchange="toggleSelectAll(this, '.row-check')"></th>
  <th>Наименование</th><th class="amount">Остаток</th><th class="amount">Цена</th>
</tr></thead>
<tbody>${rows.map(productRow).join('')}</tbody>
</table></div>${foot}`;
}

export function goodsPage(call: Call): object {
  const { db, query } = call;
  const partial = goodsList(call);
  const states = Object.entries(GOODS_STATES).map(([state, { label }]) => [state, label] as const);
  const main = `<section class="sheet">
  ${searchBar(query, 'Название или штрихкод')}
  <div id="list" class="table-container">${partial}</div>
</section>
<aside>
  <div class="tools">
    ${filterSelect(query, 'category', 'Категория', listCategories(db))}
    ${filterSelect(query, 'state', 'Показать', states)}
    <button class="btn btn-danger" id="delete-products" type="button" disabled>
      <span class="icon icon-trash-2"></span>Удалить <span id="selected-count"></span>
    </button>
  </div>
  <button class="btn btn-main btn-corner" id="new-product" type="button">НОВЫЙ ТОВАР</button>
</aside>`;
  return officePage(call, { main, partial, scripts: ['goods'] });
}
